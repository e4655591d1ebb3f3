/*
 * Turns texts into keys that are equal where the characters are, without regard to case or
 * encoding. QuickKey reads the text where it lies or in a small buffer, while the constructor of
 * TextKey may convert it and change its case in new storage. Both end in KeyOf, so they must
 * prepare a text alike.
 */
#include "strings/textkey.h"

#include <algorithm>
#include <array>
#include <bit>
#include <functional>
#include <random>

#include "platform/toolbox/TextEncodingConverter.h"
#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"

namespace qz {
// Drawn once, at static initialization. A key made earlier, by another file's initializer, would
// have a different hash.
const HashSeeds kHashSeeds = [] {
  std::random_device random;
  std::array<uint32_t, sizeof(HashSeeds) / 4> numbers;
  std::generate(numbers.begin(), numbers.end(), std::ref(random));
  auto seeds = std::bit_cast<HashSeeds>(numbers);
  // Multiplying by an odd number modulo 2^64 maps no two values to one.
  for (uint64_t& factor : seeds.factors) factor |= 1;
  return seeds;
}();

namespace {
uint64_t MixWords(uint64_t a, uint64_t b) {
  auto product = static_cast<unsigned __int128>(a) * b;
  return static_cast<uint64_t>(product) ^ static_cast<uint64_t>(product >> 64);
}

bool IsASCII(const string& text) { return ContainsOnlyLowBytes(text.CString(), text.Length()); }

string AsUTF8(stringStorage* storage) {
  const string text(storage);
  const uint32_t encoding = EncodingToRead(text);
  return encoding == kUTF8 || encoding == kASCII ? text : ConvertText(text, encoding, kUTF8);
}

// Of a text in UTF-8, in one case but for the letters of ASCII. In front of it there are 32 bytes to read.
TextKey KeyOf(std::string_view text) {
  std::string_view rest = text;
  uint64_t before = 0;
  while (rest.size() > sizeof(ThirtyTwoBytes)) {
    uint64_t eights[2];
    memcpy(eights, rest.data(), sizeof eights);
    before = MixWords(before ^ kHashSeeds.factors[1] ^ SmallLetters(eights[0]),
                      kHashSeeds.factors[2] ^ SmallLetters(eights[1]));
    // The last step is shorter, so that exactly 32 bytes are left. Of 40 bytes, the first 16 are
    // mixed in and 8 are taken off; bytes 8 to 15 count twice, which does no harm.
    rest.remove_prefix(std::min(rest.size() - sizeof(ThirtyTwoBytes), sizeof eights));
  }
  return {static_cast<uint32_t>(text.size()), ThirtyTwoBytes(rest.end(), rest.size()).SmallLetters(), before};
}
}  // namespace

std::optional<TextKey> QuickKey(const stringStorage* text) {
  if (!text) return TextKey(0, {});
  const std::string_view bytes = Bytes(text);
  if (ContainsASCII(text->encoding) && ContainsOnlyLowBytes(bytes.data(), bytes.size())) return KeyOf(bytes);
  if (text->encoding != kUTF8 || bytes.size() > sizeof(ThirtyTwoBytes)) return {};
  char room[6 * sizeof(ThirtyTwoBytes)];  // capitals can take more bytes
  char *begin = room + sizeof(ThirtyTwoBytes), *end = begin;
  for (std::string_view rest = bytes; !rest.empty();) {
    if (!(rest[0] & 0x80)) {
      *end++ = rest[0];
      rest.remove_prefix(1);
      continue;
    }
    const uint32_t character = UTF8DecodeAndAdvance(rest);
    // UTF8Encode writes nothing for such a byte, so it would vanish from the key.
    if (character >= kIllFormed) return {};
    end += UTF8Encode(UnicodeCharToUpper(character), end);
  }
  return KeyOf({begin, end});
}

TextKey::TextKey(stringStorage* storage) : TextKey(0, ThirtyTwoBytes()) {
  string text = AsUTF8(storage);
  // Upper case, because σ and ς meet only there: lower case leaves ς as it is.
  if (!IsASCII(text)) text = UTF8ToUpper(text.Bytes());
  if (!text.empty()) *this = KeyOf(text.Bytes());
}

bool HaveSameLetters(stringStorage* a, stringStorage* b) {
  if (EncodingOf(a) == EncodingOf(b) && Bytes(a) == Bytes(b)) return true;
  return UTF8StringCompare(AsUTF8(a).Bytes(), AsUTF8(b).Bytes(), true) == 0;
}
}  // namespace qz
