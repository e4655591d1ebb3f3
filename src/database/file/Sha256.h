// The SHA-256 of bytes that come in pieces.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace qz::database {
class Sha256 {
 public:
  void Add(std::string_view bytes);
  std::string Result() const;  // 32 bytes; more can be added afterwards

  static bool mixesByProcessor;  // where it can

 private:
  void Mix(const char* block);

  std::array<uint32_t, 8> state_ = {0x6A09E667, 0xBB67AE85, 0x3C6EF372, 0xA54FF53A,
                                    0x510E527F, 0x9B05688C, 0x1F83D9AB, 0x5BE0CD19};
  std::string rest_;  // of less than a block
  uint64_t length_ = 0;
};
}  // namespace qz::database
