/*
 * Decodes and encodes UTF-8, steps through it by characters, and changes or ignores case in UTF-8
 * and UTF-16. Two indexes, built by the compiler from one table of case pairs, answer every
 * question of case. Functions on whole texts take eight bytes of ASCII at a time where they can,
 * and go through the decoder and the indexes for the rest. Ill-formed bytes get numbers above all
 * characters, so they pass through comparisons and changes of case as themselves.
 */
#include "strings/unicode.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <iterator>

#include "platform/ByteOrder.h"
#include "strings/TextKind.h"
#include "strings/bytetext.h"
#include "strings/eightbytes.h"

namespace qz {
namespace {
struct CasePair {
  uint16_t capital, folded;
};
constexpr CasePair kCasePairs[] = {
#include "strings/CaseTable.inc"
};

constexpr uint16_t kFinalSigma = 0x3C2;

// A pair whose first member is one of the second small letters leads from small letter to small
// letter, as from µ (0xB5) to μ (0x3BC). It may give a lower case, but must not be taken for the
// upper case of μ.
constexpr bool IsCapital(const CasePair& pair) {
  return std::none_of(std::begin(kSecondSmallLetters), std::end(kSecondSmallLetters),
                      [&](auto& letters) { return letters.other == pair.capital; });
}

// Places in the case table by character, in pages of 256. The many pages without letters take no room.
class CaseIndex {
 public:
  // Entries are places plus one, so that the zeros of a fresh page mean "none". By capital, the
  // final sigma is left out and so has no other lower case; by folded form, the pairs that lead to
  // no real capital are.
  constexpr explicit CaseIndex(uint16_t CasePair::*key) {
    for (int i = std::size(kCasePairs); i > 0; --i) {  // downwards: of several pairs the first one counts
      const CasePair& pair = kCasePairs[i - 1];
      if (key == &CasePair::capital ? pair.capital != kFinalSigma : IsCapital(pair)) At(pair.*key) = i;
    }
    if (key == &CasePair::folded)
      for (auto& letters : kSecondSmallLetters) At(letters.other) = At(letters.letter);
  }
  // Characters above 0xFFFF, and with them the numbers of ill-formed bytes, use no page and have
  // no case.
  constexpr int operator[](uint32_t codePoint) const {  // -1 where there is none
    uint8_t page = codePoint <= 0xFFFF ? pageOf_[codePoint >> 8] : 0;
    return page ? pages_[page - 1][codePoint & 0xFF] - 1 : -1;
  }

 private:
  // Gives a character's page a number when it is first needed. Pages count from 1, since 0 marks
  // one that isn't there.
  constexpr uint16_t& At(uint16_t character) {
    uint8_t& page = pageOf_[character >> 8];
    if (!page) page = ++used_;
    return pages_[page - 1][character & 0xFF];
  }

  uint8_t pageOf_[256] = {};
  uint8_t used_ = 0;
  // Both indexes are constant expressions, so a table that needs a twelfth page doesn't compile.
  uint16_t pages_[11][256] = {};
};
constexpr CaseIndex kCapitals(&CasePair::capital), kFoldedForms(&CasePair::folded);
}  // namespace

size_t UTF8Encode(uint32_t codePoint, char* buffer) {
  auto put = [&](size_t size, uint32_t mark) {
    buffer[size] = 0;
    // Fills the following bytes from the last to the second, six bits each; what is left goes into
    // the first. For 0xE9 the second byte is 0x80 | 0x29 = 0xA9, and the remaining 3 makes the
    // first 0xC3.
    for (size_t i = size; --i; codePoint >>= 6) buffer[i] = static_cast<char>(0x80 | (codePoint & 0x3F));
    buffer[0] = static_cast<char>(mark | codePoint);
    return size;
  };
  if (codePoint < 0x80) return put(1, 0);
  if (codePoint < 0x800) return put(2, 0xC0);
  if (codePoint < 0x10000) return put(3, 0xE0);
  if (codePoint < kIllFormed) return put(4, 0xF0);
  buffer[0] = 0;
  return 0;
}

uint32_t UTF8DecodeAndAdvance(std::string_view& text) {
  // The six bits that a following byte adds; more than 0x3F when it doesn't belong to the character.
  auto following = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) ^ 0x80u : 0x100; };
  auto take = [&](size_t size, uint32_t character) {
    text.remove_prefix(size);
    return character;
  };
  uint32_t first = static_cast<uint8_t>(text[0]);
  if (first < 0x80) return take(1, first);
  uint32_t second = following(1);
  if (first < 0xE0) {
    // 0xC0 and 0xC1 could only begin characters below 0x80, written too long. For 0xC3 0xA9 this
    // gives 3 << 6 | 0x29 = 0xE9.
    if (first >= 0xC2 && second < 0x40) return take(2, (first & 0x1F) << 6 | second);
  } else if (first < 0xF0) {
    uint32_t third = following(2), character = (first & 0xF) << 12 | second << 6 | third;
    // One comparison tests all following bytes, as a wrong or absent one sets a bit from 0x40 up.
    // The lower limit turns away what fits in two bytes.
    if ((second | third) < 0x40 && character >= 0x800) return take(3, character);
  } else if (first < 0xF8) {
    uint32_t third = following(2), fourth = following(3);
    uint32_t character = (first & 7) << 18 | second << 12 | third << 6 | fourth;
    if ((second | third | fourth) < 0x40 && character >= 0x10000) return take(4, character);
  }
  // Only one byte is taken, so that a good character right behind it is still found, and loops
  // over a text always move on. The cut-off 0xE3 0x81 gives 0x2000E3, then 0x200081.
  return take(1, kIllFormed + first);
}

uint32_t UTF8Decode(std::string_view text) { return UTF8DecodeAndAdvance(text); }

int FindLowerCaseIndex(uint16_t character) { return kFoldedForms[character]; }
int FindUpperCaseIndex(uint16_t character) { return kCapitals[character]; }

uint32_t UnicodeCharToUpper(uint32_t codePoint) {
  // A capital isn't found as a folded form and stays as it is.
  int i = kFoldedForms[codePoint];
  return i < 0 ? codePoint : kCasePairs[i].capital;
}

uint32_t UnicodeCharToLower(uint32_t codePoint) {
  int i = kCapitals[codePoint];
  return i < 0 ? codePoint : kCasePairs[i].folded;
}

bool IsUnicodeSpace(uint32_t codePoint) {
  if (codePoint < 0x1680)
    return codePoint == ' ' || (codePoint >= 9 && codePoint <= 13) || codePoint == 0x85 || codePoint == 0xA0;
  return codePoint == 0x1680 || codePoint == 0x180E || (codePoint >= 0x2000 && codePoint <= 0x200A) ||
         codePoint == 0x2028 || codePoint == 0x2029 || codePoint == 0x202F || codePoint == 0x205F ||
         codePoint == 0x3000;
}

namespace {
constexpr bool BeginsCharacter(char byte) { return (byte & 0xC0) != 0x80; }

int CountBeginnings(const char* eight) {  // of characters
  // A following byte has bit 7 set and bit 6 clear; the shift brings bit 6 up beside bit 7. The
  // multiplication adds the eight flags in the top byte. An é and six letters have one such byte,
  // which makes 7 beginnings.
  auto bytes = LoadLittle<uint64_t>(eight);
  return 8 - static_cast<int>(((bytes & ~(bytes << 1) & kHighBits) >> 7) * EachByte(1) >> 56);
}

// ASCII letters in upper case where `uppers` has the high bit, the others in lower case.
constexpr uint64_t InCase(uint64_t bytes, uint64_t uppers) {
  uint64_t small = SmallLetters(bytes);
  // The high bit of a byte, shifted by two, is 0x20, the bit between small letters and capitals.
  return small ^ (BytesBetween(small, 'a', 'z') & uppers) >> 2;
}

enum class Case { kUpper, kLower, kTitle };

// Both write the other case of what the text begins with, and take it off the text. `toUpper` holds for the first
// character; in title case they set it for the one that follows. They may write more than they answer, but no more than
// the text had.
size_t ChangeASCII(std::string_view& text, char* to, Case wanted, bool& toUpper) {
  bool isLong = text.size() >= 8;
  uint64_t bytes = isLong ? LoadLittle<uint64_t>(text.data()) : text[0];
  // The first byte is the lowest, so the zeros below the first high bit count the ASCII bytes in
  // front of it: with "ab" before an é there are 23, and 23 / 8 = 2. Without a high bit it is 64 /
  // 8 = 8. The caller has seen that the first byte is ASCII, so the count is never 0.
  size_t count = isLong ? std::countr_zero(bytes & kHighBits) / 8 : 1;
  uint64_t uppers = toUpper ? kHighBits : 0;
  if (wanted == Case::kTitle) {
    uint64_t spaces = BytesBetween(bytes, '\t', '\r') | BytesBetween(bytes, ' ', ' ');
    // A space raises the byte behind it; the first byte goes by what the call before has left.
    uppers = spaces << 8 | (toUpper ? 0x80 : 0);
    // Whether the last byte taken is a space; bytes beyond the count come again in the next call.
    toUpper = spaces >> (8 * count - 1) & 1;
  }
  if (isLong)
    StoreLittle<uint64_t>(to, InCase(bytes, uppers));
  else
    *to = static_cast<char>(InCase(bytes, uppers));
  text.remove_prefix(count);
  return count;
}

size_t ChangeCharacter(std::string_view& text, char* to, Case wanted, bool& toUpper) {
  std::string_view before = text;
  uint32_t character = UTF8DecodeAndAdvance(text);
  uint32_t changed = toUpper ? UnicodeCharToUpper(character) : UnicodeCharToLower(character);
  if (wanted == Case::kTitle) toUpper = IsUnicodeSpace(character);
  // An ill-formed byte never changes, so it is copied below and doesn't reach UTF8Encode, which
  // would drop it.
  if (changed != character) return UTF8Encode(changed, to);
  size_t size = before.size() - text.size();
  if (before.size() >= 4)
    memcpy(to, before.data(), 4);  // a fixed size is faster
  else
    memcpy(to, before.data(), size);
  return size;
}

// "flatten" inlines the calls of a loop over long texts, which keeps its state in registers.
[[gnu::flatten]] string ChangeUTF8(std::string_view text, Case wanted) {
  string result;
  char* bytes = result.AllocateBuffer(text.size());  // no character has a longer one in the case table
  if (!bytes) return result;
  result.Label(kUTF8);
  bool toUpper = wanted != Case::kLower;
  size_t length = 0;
  while (!text.empty())
    length += text[0] & 0x80 ? ChangeCharacter(text, bytes + length, wanted, toUpper)
                             : ChangeASCII(text, bytes + length, wanted, toUpper);
  result.Shorten(length);
  return result;
}

[[gnu::flatten]] string ChangeUCS2(std::string_view text, Case wanted) {
  UTF16Units units(text);
  string result;
  char* bytes = result.AllocateBuffer(text.size());
  if (!bytes) return result;
  // An even length overwrites this byte in the loop.
  bytes[text.size() - 1] = text.back();  // where that is half a unit
  result.Label(kUTF16);
  bool toUpper = wanted != Case::kLower;
  for (size_t i = 0; i < units.size(); ++i) {
    StoreBig<uint16_t>(bytes + 2 * i, toUpper ? UnicodeCharToUpper(units[i]) : UnicodeCharToLower(units[i]));
    if (wanted == Case::kTitle) toUpper = IsUnicodeSpace(units[i]);
  }
  return result;
}
}  // namespace

size_t CountUTF8(std::string_view text) {
  size_t count = 0, i = 0;
  for (; i + 8 <= text.size(); i += 8) count += CountBeginnings(&text[i]);
  for (; i < text.size(); ++i) count += BeginsCharacter(text[i]);
  return count;
}

size_t AdvanceUTF8(std::string_view text, size_t position, int64_t count) {
  // Looks at the eight bytes after the position, and skips them only if they begin fewer
  // characters than are wanted. Otherwise the target may be among them, and the loop below finds
  // it byte by byte.
  for (int begun; position + 8 < text.size() && (begun = CountBeginnings(&text[position + 1])) < count; count -= begun)
    position += 8;
  while (count > 0 && position < text.size())
    if (++position < text.size()) count -= BeginsCharacter(text[position]);
  return position;
}

size_t BackupUTF8(std::string_view text, size_t position, int64_t count) {
  for (int begun; position > 8 && (begun = CountBeginnings(&text[position - 8])) < count; count -= begun) position -= 8;
  while (count > 0 && position > 0) count -= BeginsCharacter(text[--position]);
  return position;
}

string UTF8ToUpper(std::string_view text) { return ChangeUTF8(text, Case::kUpper); }
string UTF8ToLower(std::string_view text) { return ChangeUTF8(text, Case::kLower); }
string UTF8Capitalize(std::string_view text) { return ChangeUTF8(text, Case::kTitle); }
string UCS2ToUpper(std::string_view text) { return ChangeUCS2(text, Case::kUpper); }
string UCS2ToLower(std::string_view text) { return ChangeUCS2(text, Case::kLower); }
string UCS2Capitalize(std::string_view text) { return ChangeUCS2(text, Case::kTitle); }

bool UTF8IsCaseless(std::string_view text) {
  while (!text.empty()) {
    uint32_t character = UTF8DecodeAndAdvance(text);
    // Both indexes are needed: a capital may be missing from the first, and the final sigma is
    // missing from the second.
    if (kFoldedForms[character] >= 0 || kCapitals[character] >= 0) return false;
  }
  return true;
}

int CompareUnicodeChars(uint32_t a, uint32_t b, bool ignoreCase) {
  // Order goes by the capitals: "a" counts as 0x41 and comes before "_" (0x5F), though its own
  // code is higher.
  if (ignoreCase && a != b) a = UnicodeCharToUpper(a), b = UnicodeCharToUpper(b);
  return (a > b) - (a < b);
}

[[gnu::flatten]] int UTF8StringCompare(std::string_view a, std::string_view b, bool ignoreCase) {
  if (!ignoreCase) return ustrcmp(a, b);  // UTF-8 has the order of its code points
  while (!a.empty() && !b.empty()) {
    if (std::min(a.size(), b.size()) >= 8) {
      auto first = LoadLittle<uint64_t>(a.data()), second = LoadLittle<uint64_t>(b.data());
      // Only for ASCII is it certain that eight bytes cut no character in two, and that
      // SmallLetters covers every change of case. Eight that differ go on below, character by
      // character.
      if (!((first | second) & kHighBits) && SmallLetters(first) == SmallLetters(second)) {
        a.remove_prefix(8);
        b.remove_prefix(8);
        continue;
      }
    }
    // The two calls may run in either order, as each moves only its own text.
    if (int order = CompareUnicodeChars(UTF8DecodeAndAdvance(a), UTF8DecodeAndAdvance(b), true)) return order;
  }
  return !a.empty() - !b.empty();
}

int UCS2StringCompare(std::string_view a, std::string_view b, bool ignoreCase) {
  UTF16Units first(a), second(b);
  for (size_t i = 0; i < std::min(first.size(), second.size()); ++i)
    if (int order = CompareUnicodeChars(first[i], second[i], ignoreCase)) return order;
  // Sizes are in units, so half a unit at the end doesn't make a text longer.
  return (first.size() > second.size()) - (first.size() < second.size());
}
}  // namespace qz
