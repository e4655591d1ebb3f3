// Texts as keys of a table, and the hash that places them.
//
// Two texts are one key when they have the same characters without regard to case, whatever their encodings: when the
// language's `=` calls them equal as Unicode texts. That rule sorts all texts into keys, which `=` itself can't do: it
// compares the bytes of unlabelled texts with those of any other, and gives some letters another case in some old sets
// (a dotless i). Unlabelled texts are read as UTF-8 where they are well-formed, else in the system's encoding.
//
// The hash has a seed of the process, so that nobody outside can choose texts that share one.
#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>

#include "strings/KOVAstring.h"
#include "strings/eightbytes.h"

namespace qz {
extern const std::array<uint64_t, 6> kHashSeeds;  // other ones in each process
inline uint64_t MixWords(uint64_t a, uint64_t b) {
  auto product = static_cast<unsigned __int128>(a) * b;
  return static_cast<uint64_t>(product) ^ static_cast<uint64_t>(product >> 64);
}
inline uint64_t SeededHash(uint64_t a, uint64_t b) { return MixWords(a ^ kHashSeeds[0], b ^ kHashSeeds[1]); }

// What a table keeps of a text. Texts of which it differs are two keys. Where it is the same and holds all letters,
// they are one; else HaveSameLetters decides.
struct TextKey {
  uint64_t hash;
  uint32_t length;      // in bytes, as UTF-8
  uint64_t letters[4];  // the last 32 bytes in one case

  bool HoldsAll() const { return length <= sizeof letters; }

  bool HasSameLetters(const TextKey& other) const {
    return !((letters[0] ^ other.letters[0]) | (letters[1] ^ other.letters[1]) | (letters[2] ^ other.letters[2]) |
             (letters[3] ^ other.letters[3]));
  }

  [[gnu::always_inline]] void Set(stringStorage* text) {
    bool isShort = text && text->length <= sizeof letters;
    if (isShort && (text->encoding == kUTF8 || text->encoding == kASCII || text->encoding == kUnknownEncoding)) {
      SetLetters(text, 0);
      if (!((letters[0] | letters[1] | letters[2] | letters[3]) & kHighBits)) return;
    }
    SetAny(text);
  }

 private:
  void SetAny(stringStorage* text);
  // In front of a text's end there are always as many bytes to read: those of its head, where it is short.
  [[gnu::always_inline]] void SetLetters(const stringStorage* text, uint64_t hashBefore) {
    static_assert(sizeof(stringStorage) + 1 >= sizeof letters);
    using Half = uint8_t __attribute__((vector_size(sizeof letters / 2)));
    static constexpr auto kMask = [] {
      std::array<uint8_t, 2 * sizeof letters> mask{};
      std::fill(mask.begin() + sizeof letters, mask.end(), 0xFF);
      return mask;
    }();
    length = text->length;
    const char* last = CString(text) + length - sizeof letters;
    const uint8_t* mask = &kMask[std::min<size_t>(length, sizeof letters)];
    for (size_t i = 0; i < 2; ++i) {
      Half half, wanted;
      memcpy(&half, last + i * sizeof half, sizeof half);
      memcpy(&wanted, mask + i * sizeof half, sizeof half);
      half &= wanted;
      half |= (half - 'A' < 26) & 0x20;
      memcpy(&letters[2 * i], &half, sizeof half);
    }
    hash = hashBefore ^ length ^ MixWords(letters[0] ^ kHashSeeds[0], letters[1] ^ kHashSeeds[1]) ^
           MixWords(letters[2] ^ kHashSeeds[2], letters[3] ^ kHashSeeds[3]);
  }
};
bool HaveSameLetters(stringStorage* a, stringStorage* b);
}  // namespace qz
