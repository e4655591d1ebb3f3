// What a program gives to others: one content in several types.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace qz {
enum class Exchange : uint8_t {
  kClipboard,
  kPrimary,  // what is selected somewhere, which the middle button pastes
  kDrag      // what is dragged from one program to another
};

// Bytes, or who makes them each time that somebody asks.
class OfferedBytes : public std::function<std::string()> {
 public:
  using function::function;
  OfferedBytes(std::string bytes) : isEmpty_(bytes.empty()) {
    function::operator=([kept = std::make_shared<const std::string>(std::move(bytes))] { return *kept; });
  }
  OfferedBytes(const char* bytes) : OfferedBytes(std::string(bytes)) {}
  bool IsEmpty() const { return isEmpty_; }  // false also where nobody has made them yet

 private:
  bool isEmpty_ = false;
};

using ClipboardData = std::vector<std::pair<std::string, OfferedBytes>>;  // by MIME type; "text/plain" is UTF-8
}  // namespace qz
