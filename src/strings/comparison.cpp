/*
 * Orders two texts and stops at the earliest bytes that settle it. RuntimeStringCompare looks at
 * the first byte, CompareSimilar at up to 32, and what they leave open goes through
 * CompareInOneEncoding, which finds one encoding for both and hands them to CompareIgnoringCase.
 * StringStrCompare takes the same way with CompareWithCase, or compares bare bytes. The shortcuts
 * fold and rank ASCII as the long way does; a change to one that isn't made in the others gives a
 * list two orders. EncodingToSort tells by which encoding's order a whole list can be sorted.
 */
#include "strings/comparison.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "strings/TextEncodingUtil.h"
#include "strings/TextKind.h"
#include "strings/bytetext.h"
#include "strings/lettercase.h"
#include "strings/thirtytwobytes.h"
#include "strings/unicode.h"

namespace qz {
namespace {
int Sign(int64_t difference) { return (difference > 0) - (difference < 0); }

bool IsASCII(char byte) { return !(byte & 0x80); }
int Capital(char byte) { return byte >= 'a' && byte <= 'z' ? byte - 'a' + 'A' : byte; }

// By the first place where `order(unit)` differs; then the shorter text comes first.
template <class Units, class Order>
int CompareUnits(const Units& a, const Units& b, Order order) {
  // Units that differ but rank alike don't end the search: without case, "a" and "A" go on to the
  // next place.
  for (size_t i = 0, common = std::min(a.size(), b.size()); i < common; ++i)
    if (a[i] != b[i])
      if (int difference = order(a[i]) - order(b[i])) return Sign(difference);
  return Sign(static_cast<int64_t>(a.size()) - static_cast<int64_t>(b.size()));
}

// Surrogates come behind all other units, so that UTF-16 has the order of UTF-8.
int UnitOrder(uint16_t unit) {
  // 0xD800 to 0xDFFF share their top five bits. U+1F600 begins with 0xD83D, which ranks as 0x1D83D
  // and so behind U+FF21; by its bare number it would come before.
  bool isSurrogate = (unit & 0xF800) == 0xD800;
  return isSurrogate ? 0x10000 + unit : static_cast<int>(UnicodeCharToUpper(unit));
}

// Drops what both begin with, eight bytes at a time and whole characters of UTF-8.
void SkipEqualBeginning(std::string_view& a, std::string_view& b) {
  size_t equal = 0, shorter = std::min(a.size(), b.size());
  while (equal + 8 <= shorter && memcmp(a.data() + equal, b.data() + equal, 8) == 0) equal += 8;
  // The last block can end inside a character: after seven letters, é (C3 A9) and è (C3 A8) share
  // their C3, so one step back gives both rests a whole character. Where the shorter text is used
  // up, there is no byte to look at, and its rest is empty.
  auto isInside = [&](std::string_view text) { return (text[equal] & 0xC0) == 0x80; };
  while (equal && equal < shorter && (isInside(a) || isInside(b))) --equal;
  a.remove_prefix(equal);
  b.remove_prefix(equal);
}

int CompareIgnoringCase(std::string_view a, std::string_view b, uint32_t encoding) {
  if (encoding == kUTF8) {
    SkipEqualBeginning(a, b);
    // This is what sorting calls, and most texts differ early and in ASCII.
    size_t i = 0;
    // Stops at the first byte beyond ASCII in either text. What came before is ASCII, so both
    // rests begin with a whole character; the end of a text is left to UTF8StringCompare, too.
    for (size_t shorter = std::min(a.size(), b.size()); i < shorter && !((a[i] | b[i]) & 0x80); ++i)
      if (int difference = Capital(a[i]) - Capital(b[i])) return Sign(difference);
    return UTF8StringCompare(a.substr(i), b.substr(i), true);
  }
  if (encoding == kUTF16) return CompareUnits(UTF16Units(a), UTF16Units(b), UnitOrder);
  const CharTables& tables = SelectCharTables(encoding);
  // Characters of two bytes can't be ranked byte by byte as below, so both texts get their
  // capitals first.
  if (tables.doubleByte) return ustrcmp(Uppercase({a, encoding}).Bytes(), Uppercase({b, encoding}).Bytes());
  return CompareUnits(a, b, [&](uint8_t byte) { return tables.sortPosition[tables.uppercase[byte]]; });
}

int CompareWithCase(std::string_view a, std::string_view b, uint32_t encoding, bool byBytes) {
  if (encoding == kUTF8) return UTF8StringCompare(a, b, false);
  if (encoding == kUTF16) return UCS2StringCompare(a, b, false);
  const CharTables& tables = SelectCharTables(encoding);
  // By bytes, the first letter that differs decides, its case included: "ab" comes before "Aa".
  // CompareText puts "Aa" first, because there the second letter weighs more than the case of the
  // first.
  if (!byBytes || tables.doubleByte) return CompareText(a, b, encoding);
  return CompareUnits(a, b, [&](uint8_t byte) { return tables.sortPosition[byte]; });
}

bool IsUnlabelled(const stringStorage* text) { return text->encoding == kUnknownEncoding; }

// Of a text that isn't empty, in UTF-8 or in the system's encoding.
uint32_t TakeCharacter(std::string_view& text, uint32_t encoding) {
  // Made at the first call: what each byte of the system's encoding is in Unicode. Later calls
  // just look it up.
  static const auto characters = [] {
    std::array<uint32_t, 256> made;
    for (size_t i = 0; i < made.size(); ++i) {
      const string character({reinterpret_cast<const char*>(&i), 1}, GetSystemEncoding());
      made[i] = UTF8Decode(ConvertText(character, character.Encoding(), kUTF8).Bytes());
    }
    return made;
  }();
  if (encoding != GetSystemEncoding()) return UTF8DecodeAndAdvance(text);
  const auto byte = static_cast<uint8_t>(text[0]);
  text.remove_prefix(1);
  return characters[byte];
}

bool IsPlain(const stringStorage* text) {  // its bytes of ASCII are characters, in the order of their codes
  return text->encoding == kUTF8 || text->encoding == kASCII || IsUnlabelled(text);
}

// Where texts differ in ASCII first, nobody needs to know how they are read.
std::optional<int> CompareASCII(std::string_view a, std::string_view b) {
  const size_t shorter = std::min(a.size(), b.size());
  size_t i = 0;
  while (i < shorter && Capital(a[i]) == Capital(b[i])) ++i;
  if (i == shorter) return Sign(static_cast<int64_t>(a.size()) - static_cast<int64_t>(b.size()));
  // Equal bytes beyond ASCII were passed over, but a difference there is left open: in UTF-8, "äb"
  // and "äC" are settled by B and C, "äb" and "Äb" aren't.
  if (!IsASCII(a[i]) || !IsASCII(b[i])) return {};
  return Sign(Capital(a[i]) - Capital(b[i]));
}

// Of which one is unlabelled at least: that equals the same bytes in any encoding. Nothing is converted that may be
// much longer than the other.
template <class Compare>
[[gnu::noinline]] int CompareAsRead(stringStorage* a, stringStorage* b, bool ignoresCase, Compare compare) {
  std::string_view restOfA = Bytes(a), restOfB = Bytes(b);
  if (IsPlain(a) && IsPlain(b)) {
    SkipEqualBeginning(restOfA, restOfB);
    // With case, this can settle it only when a rest is empty, as CompareASCII takes "a" and "A"
    // for equal.
    if (ignoresCase || restOfA.empty() || restOfB.empty())
      if (const std::optional<int> order = CompareASCII(restOfA, restOfB)) return *order;
  } else if (restOfA == restOfB) {
    return 0;
  }
  uint32_t ofA = EncodingToRead(a), ofB = EncodingToRead(b);
  const uint32_t common = CommonEncoding(ofA, ofB, false);
  if (common != kUnknownEncoding && !NeedsUTF16(common)) return compare(restOfA, restOfB, common);

  // Has to outlive the loop below, since a rest points into it. There is one for both texts, so a
  // second conversion would take away the bytes of the first.
  string converted;  // the labelled one
  auto read = [&](stringStorage* text, std::string_view& rest, uint32_t& encoding) {
    if (encoding == kUTF8 || encoding == kASCII || encoding == GetSystemEncoding()) return;
    converted = ReadAsUTF8(string(text));
    // The rest begins anew at the text's first byte. That fits the other rest as long as nothing
    // was skipped, and above only pairs of plain texts are shortened.
    rest = converted.Bytes();
    encoding = kUTF8;
  };
  read(a, restOfA, ofA);
  read(b, restOfB, ofB);
  while (!restOfA.empty() && !restOfB.empty())
    if (int order = CompareUnicodeChars(TakeCharacter(restOfA, ofA), TakeCharacter(restOfB, ofB), ignoresCase))
      return order;
  // The text with characters left comes last; 0 means that both ended together.
  return !restOfA.empty() - !restOfB.empty();
}

// compare(a, b, encoding) gets two texts in one encoding; neither is empty.
template <class Compare>
int CompareInOneEncoding(stringStorage* a, stringStorage* b, bool ignoresCase, Compare compare) {
  if (a == b) return 0;
  // Lengths come before labels, since RuntimeStringCompare sends null this way. The empty text
  // comes before "a".
  if (!Length(a) || !Length(b)) return Length(a) ? 1 : -1;
  if (IsUnlabelled(a) || IsUnlabelled(b)) return CompareAsRead(a, b, ignoresCase, compare);
  if (a->encoding == b->encoding && !NeedsUTF16(a->encoding)) return compare(Bytes(a), Bytes(b), a->encoding);
  // Also the way for two texts in one encoding that needs UTF-16. The pair holds the converted
  // texts until compare has returned.
  TextPair both = ConvertToSameEncoding(string(a), string(b));
  return compare(both.first.Bytes(), both.second.Bytes(), both.encoding);
}
int CompareAnyCase(stringStorage* a, stringStorage* b) { return CompareInOneEncoding(a, b, true, CompareIgnoringCase); }

// Most texts are equal, or the first 32 bytes tell their order.
[[gnu::noinline]] int CompareSimilar(stringStorage* a, stringStorage* b) {
  // Equal bytes prove nothing under different labels: C3 A9 is one character in UTF-8 and two in
  // MacRoman.
  if (a->encoding == b->encoding && Bytes(a) == Bytes(b)) return 0;
  if (!IsPlain(a) || !IsPlain(b)) return CompareAnyCase(a, b);
  const size_t shorter = std::min(a->length, b->length), length = std::min(shorter, sizeof(ThirtyTwoBytes));
  const char *aEnd = CString(a) + length, *bEnd = CString(b) + length;
  const ThirtyTwoBytes ofA = ThirtyTwoBytes(aEnd, length).SmallLetters();
  if (uint32_t differences = ofA.DifferencesFrom(ThirtyTwoBytes(bEnd, length).SmallLetters())) {
    // Places are counted back from the ends: with a length of 5, a difference in the first byte is
    // bit 27, and 27 - 32 = -5 leads from the end to that byte.
    const int i = std::countr_zero(differences) - int{sizeof(ThirtyTwoBytes)};
    // Small letters find the place, but capitals rank it, as in CompareASCII: "_" is 5F, between A
    // (41) and a (61), so "a" has to come before "_".
    if (IsASCII(aEnd[i]) && IsASCII(bEnd[i])) return Capital(aEnd[i]) < Capital(bEnd[i]) ? -1 : 1;
  } else if (length == shorter && ofA.IsASCII()) {
    // The whole shorter text has been compared and is ASCII, so the lengths decide: "abc" comes
    // before "ABCD".
    return (a->length > b->length) - (a->length < b->length);
  }
  return CompareAnyCase(a, b);
}
}  // namespace

std::optional<uint32_t> EncodingToSort(std::span<stringStorage* const> texts) {
  auto isASCII = [](const stringStorage* text) {
    return ContainsASCII(EncodingOf(text)) && ContainsOnlyLowBytes(CString(text), Length(text));
  };
  // Has no value while only ASCII has been seen, which leaves the choice to the texts that follow.
  std::optional<uint32_t> common;
  for (size_t i = 0; i < texts.size(); ++i) {
    if (i + 16 < texts.size()) __builtin_prefetch(texts[i + 16]);  // they lie anywhere in memory
    stringStorage* const text = texts[i];
    uint32_t encoding = EncodingOf(text);
    const bool isUnlabelled = encoding == kUnknownEncoding;
    if (isUnlabelled) encoding = EncodingToRead(text);
    // A label of ASCII is checked against the bytes, because an "É" from a C string carries it,
    // too.
    if (encoding == kASCII && (isUnlabelled || isASCII(text))) continue;
    if (common.value_or(encoding) != encoding) {
      // Two encodings still have one order if all texts are ASCII, such as "abc" in MacRoman and
      // in UTF-8. This second pass runs at most once, as both outcomes return.
      if (std::all_of(texts.begin(), texts.end(), isASCII)) return kUTF8;
      return std::nullopt;
    }
    common = encoding;
  }
  if (!common) return kUTF8;
  return *common == kUTF16 || NeedsUTF16(*common) ? std::nullopt : common;
}

string ReadAsUTF8(const string& text) {
  string read = text;
  if (text.Encoding() != kUnknownEncoding)
    read = ConvertEncoding(text, kUTF8);
  else if (const uint32_t from = EncodingToRead(text); from != kUTF8 && from != kASCII)
    read = ConvertText(text, from, kUTF8);
  // Bytes that were not converted just get the label: unlabelled "abc" becomes UTF-8 with the same
  // bytes.
  return read.empty() || read.Encoding() == kUTF8 ? read : string(text.Bytes(), kUTF8);
}

QZ_EXPORT int32_t RuntimeStringCompare(stringStorage* a, stringStorage* b) {
  if (!a || !b) return CompareAnyCase(a, b);
  const char first = *CString(a), other = *CString(b);  // where most differ
  const int order = first == other ? 0 : Capital(first) - Capital(other);
  if (!order) return CompareSimilar(a, b);
  // The first byte tells the order of plain texts only: "b" in UTF-16 begins with 0, which is half
  // a unit.
  if (IsASCII(first) && IsASCII(other) && IsPlain(a) && IsPlain(b)) return order < 0 ? -1 : 1;
  return CompareAnyCase(a, b);
}

// By bytes, labels don't count: é in UTF-8 and é in MacRoman differ there and are equal in the
// other modes. A mode that is neither of the two named here gets the order of CompareText.
QZ_EXPORT int32_t StringStrCompare(stringStorage* a, stringStorage* b, int32_t mode) {
  if (mode == kCompareBytes) return ustrcmp(Bytes(a), Bytes(b));
  return CompareInOneEncoding(a, b, false, [&](std::string_view first, std::string_view second, uint32_t encoding) {
    return CompareWithCase(first, second, encoding, mode == kCompareLetters);
  });
}
}  // namespace qz
