// What an input method is composing: the user has chosen none of it yet.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace qz {
struct ComposedText {
  enum Look : uint8_t { kRaw, kSelectedRaw, kConverted, kSelectedConverted };
  struct Part {
    uint32_t start, length;
    Look look;
  };
  std::u16string text{};  // empty: it composes no more
  uint32_t caret = 0;     // an offset in it
  std::vector<Part> parts{};
  bool operator==(const ComposedText&) const = default;
};
}  // namespace qz
