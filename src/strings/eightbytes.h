// Eight bytes of a text at once, as one number in any byte order.
#pragma once
#include <cstdint>

namespace qz {
constexpr uint64_t EachByte(uint8_t value) { return value * UINT64_C(0x0101010101010101); }
constexpr uint64_t kHighBits = EachByte(0x80);

// The high bit of each ASCII byte from `first` to `last`.
constexpr uint64_t BytesBetween(uint64_t bytes, uint8_t first, uint8_t last) {
  uint64_t low = bytes & ~kHighBits;
  return (low + EachByte(0x80 - first)) & ~(low + EachByte(0x7F - last)) & ~bytes & kHighBits;
}

constexpr uint64_t SmallLetters(uint64_t bytes) {  // 0x80 >> 2 is what tells "a" from "A"
  return bytes | BytesBetween(bytes, 'A', 'Z') >> 2;
}
}  // namespace qz
