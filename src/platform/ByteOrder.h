// Numbers as bytes: in files, packets and packed texts, at any address. "Big" has the highest byte first.
//   LoadBig<uint16_t>(p)     StoreLittle<double>(p, value)
#pragma once
#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace qz {
template <class T>
concept Number = std::floating_point<T> ||(std::integral<T> && !std::same_as<T, bool>);

namespace byteorder {
template <size_t size>
using Unsigned =
    std::conditional_t<size == 1, uint8_t,
                       std::conditional_t<size == 2, uint16_t, std::conditional_t<size == 4, uint32_t, uint64_t>>>;

inline uint8_t Reversed(uint8_t bits) { return bits; }
inline uint16_t Reversed(uint16_t bits) { return __builtin_bswap16(bits); }
inline uint32_t Reversed(uint32_t bits) { return __builtin_bswap32(bits); }
inline uint64_t Reversed(uint64_t bits) { return __builtin_bswap64(bits); }

template <Number T, std::endian order>
T Load(const void* from) {
  Unsigned<sizeof(T)> bits;
  memcpy(&bits, from, sizeof bits);
  return std::bit_cast<T>(order == std::endian::native ? bits : Reversed(bits));
}
template <Number T, std::endian order>
void Store(void* to, T value) {
  auto bits = std::bit_cast<Unsigned<sizeof(T)>>(value);
  if (order != std::endian::native) bits = Reversed(bits);
  memcpy(to, &bits, sizeof bits);
}
}  // namespace byteorder

template <Number T>
T LoadBig(const void* from) {
  return byteorder::Load<T, std::endian::big>(from);
}
template <Number T>
T LoadLittle(const void* from) {
  return byteorder::Load<T, std::endian::little>(from);
}

// The type is always named: it is the width of the field, not that of the value at hand.
template <Number T>
void StoreBig(void* to, std::type_identity_t<T> value) {
  byteorder::Store<T, std::endian::big>(to, value);
}
template <Number T>
void StoreLittle(void* to, std::type_identity_t<T> value) {
  byteorder::Store<T, std::endian::little>(to, value);
}
}  // namespace qz
