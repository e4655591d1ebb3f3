// The loop that changes the case of a text whose ASCII characters are their own bytes. They go by eights; the encoding
// is asked only for the others.
#pragma once
#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/ByteOrder.h"

namespace qz {
// Eight bytes as one number, the first one lowest.
namespace eight {
constexpr uint64_t kEach = 0x0101010101010101, kHighBits = 0x80 * kEach;

// The high bit of each ASCII byte from `first` to `last`.
constexpr uint64_t Between(uint64_t bytes, uint8_t first, uint8_t last) {
  uint64_t low = bytes & ~kHighBits;
  return (low + kEach * (0x80 - first)) & ~(low + kEach * (0x7F - last)) & ~bytes & kHighBits;
}

// ASCII letters in upper case where `uppers` has the high bit, the others in lower case.
constexpr uint64_t InCase(uint64_t bytes, uint64_t uppers) {
  uint64_t letters = Between(bytes | 0x20 * kEach, 'a', 'z');
  return (bytes | letters >> 2) ^ (letters & uppers) >> 2;  // 0x80 >> 2 is what tells "a" from "A"
}
}  // namespace eight

enum class Case { kUpper, kLower, kTitle };  // kTitle: upper at the start and behind white space, otherwise lower

// Writes the text in that case, in at most as many bytes, and answers how many. `changeOther`(text, result, toUpper)
// takes a character outside ASCII off the text, adds its other case to the result and answers whether it is white
// space.
template <class ChangeOther>
size_t ChangeCase(std::string_view text, char* result, Case wanted, ChangeOther changeOther) {
  using namespace eight;
  char* to = result;
  bool toUpper = wanted != Case::kLower;  // the next character
  while (!text.empty()) {
    if (text[0] & 0x80) {
      bool isSpace = changeOther(text, to, toUpper);
      if (wanted == Case::kTitle) toUpper = isSpace;
      continue;
    }
    bool isLong = text.size() >= 8;
    uint64_t bytes = isLong ? LoadLittle<uint64_t>(text.data()) : text[0];
    size_t count = isLong ? std::countr_zero(bytes & kHighBits) / 8 : 1;  // of ASCII characters
    uint64_t uppers = toUpper ? kHighBits : 0;
    if (wanted == Case::kTitle) {
      uint64_t spaces = Between(bytes, '\t', '\r') | Between(bytes, ' ', ' ');
      uppers = spaces << 8 | (toUpper ? 0x80 : 0);
      toUpper = spaces >> (8 * count - 1) & 1;
    }
    if (isLong)
      StoreLittle<uint64_t>(to, InCase(bytes, uppers));
    else
      *to = static_cast<char>(InCase(bytes, uppers));
    text.remove_prefix(count);
    to += count;
  }
  return to - result;
}
}  // namespace qz
