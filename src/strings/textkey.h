// Texts as keys of a table, and the hash that places them.
//
// Two texts are one key when they have the same characters without regard to case, whatever their encodings: when the
// language's `=` calls them equal as Unicode texts. That rule sorts all texts into keys, which `=` itself can't do: to
// it unlabelled texts equal the same bytes with any label, and some letters have another case in some old sets (a
// dotless i). EncodingToRead tells how unlabelled texts are read.
//
// No hash is kept with a text, since whoever owns it may write to it in place. To read a short one again hardly takes
// longer.
#pragma once
#include <optional>

#include "strings/KOVAstring.h"
#include "strings/thirtytwobytes.h"

namespace qz {
struct HashSeeds {  // other ones in each process, so that nobody outside can choose texts that share a hash
  __m128i added[2];
  uint64_t factors[4];  // odd
};
extern const HashSeeds kHashSeeds;

// What a table keeps of a text. Texts of which it differs are two keys. Where it is the same and holds all letters,
// they are one; else HaveSameLetters decides.
struct TextKey {
  uint32_t hash;           // never 0
  uint32_t length;         // in bytes, as UTF-8
  ThirtyTwoBytes letters;  // the last ones, in one case

  TextKey(uint32_t length, const ThirtyTwoBytes& letters, uint64_t before = 0)  // `before` stands for earlier letters
      : hash(Hash(letters, before)), length(length), letters(letters) {}
  explicit TextKey(stringStorage* text);

  bool HoldsAll() const { return length <= sizeof letters; }

 private:
  // A sum of products that all contain secrets: two texts have the same one by chance only, once in 2^32 times.
  [[gnu::always_inline]] static uint32_t Hash(const ThirtyTwoBytes& letters, uint64_t before) {
    auto multiply = [&](int i) {
      __m128i seeded = _mm_add_epi32(letters.halves[i], kHashSeeds.added[i]);
      return _mm_mul_epu32(seeded, _mm_srli_epi64(seeded, 32));
    };
    __m128i sum = _mm_add_epi64(multiply(0), multiply(1));
    sum = _mm_add_epi64(sum, _mm_shuffle_epi32(sum, 0xEE));
    return static_cast<uint32_t>((before + _mm_cvtsi128_si64(sum)) * kHashSeeds.factors[0] >> 32) | 1u << 31;
  }
};
bool HaveSameLetters(stringStorage* a, stringStorage* b);

// The same key where no text must be made for it, which takes memory and time: of all texts in ASCII, and of short ones
// in UTF-8. ShortKey is quicker still, and none where a text isn't as most are: short and in ASCII.
std::optional<TextKey> QuickKey(const stringStorage* text);
[[gnu::always_inline]] inline std::optional<TextKey> ShortKey(const stringStorage* text) {
  if (!text || text->length > sizeof(ThirtyTwoBytes)) return {};
  if (text->encoding != kUTF8) [[unlikely]]
    if (text->encoding != kASCII && text->encoding != kUnknownEncoding && text->encoding != kMacRoman) return {};
  const ThirtyTwoBytes letters = ThirtyTwoBytes(CString(text) + text->length, text->length).SmallLetters();
  if (!letters.IsASCII()) return {};
  return TextKey(text->length, letters);
}
}  // namespace qz
