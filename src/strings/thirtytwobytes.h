// Up to 32 bytes of a text at once, without a branch for their number.
#pragma once
#include <emmintrin.h>

#include <array>
#include <cstddef>
#include <cstdint>

#include "strings/KOVAstring.h"
#include "strings/eightbytes.h"

namespace qz {
struct ThirtyTwoBytes {
  __m128i halves[2];

  ThirtyTwoBytes() : halves{_mm_setzero_si128(), _mm_setzero_si128()} {}
  // The last `length` bytes before `end`, which is in a storage; 0 in front of them. There are always 32 to read: those
  // of the storage's head, where the text is short.
  [[gnu::always_inline]] ThirtyTwoBytes(const char* end, size_t length) {
    static_assert(sizeof(stringStorage) >= sizeof *this);
    static constexpr auto kMask = [] {
      std::array<uint8_t, 2 * sizeof(ThirtyTwoBytes)> mask{};
      for (size_t i = mask.size() / 2; i < mask.size(); ++i) mask[i] = 0xFF;
      return mask;
    }();
    auto load = [](const void* bytes) { return _mm_loadu_si128(static_cast<const __m128i*>(bytes)); };
    // The very beginning of a head has just been written, where somebody counted a reference: reading it would wait.
    const char* first = end - 16 - 16 * (length > 16);
    halves[0] = _mm_and_si128(load(first), load(&kMask[length]));
    halves[1] = _mm_and_si128(load(end - 16), load(&kMask[length + 16]));
  }

  [[gnu::always_inline]] ThirtyTwoBytes SmallLetters() const {  // in place of the capitals of ASCII
    ThirtyTwoBytes small = *this;
    for (__m128i& half : small.halves) {
      // These comparisons are signed: what is added makes the capitals the largest numbers.
      __m128i isCapital = _mm_cmpgt_epi8(_mm_add_epi8(half, _mm_set1_epi8(127 - 'Z')), _mm_set1_epi8(127 - 26));
      half = _mm_or_si128(half, _mm_and_si128(isCapital, _mm_set1_epi8(0x20)));
    }
    return small;
  }
  bool IsASCII() const { return !_mm_movemask_epi8(_mm_or_si128(halves[0], halves[1])); }

  bool operator==(const ThirtyTwoBytes& other) const {
    __m128i first = _mm_cmpeq_epi8(halves[0], other.halves[0]), second = _mm_cmpeq_epi8(halves[1], other.halves[1]);
    return _mm_movemask_epi8(_mm_and_si128(first, second)) == 0xFFFF;
  }
  uint32_t DifferencesFrom(const ThirtyTwoBytes& other) const {  // a bit for each byte, the lowest for the first
    auto equal = [&](int i) {
      return static_cast<uint32_t>(_mm_movemask_epi8(_mm_cmpeq_epi8(halves[i], other.halves[i])));
    };
    return ~(equal(0) | equal(1) << 16);
  }
};
}  // namespace qz
