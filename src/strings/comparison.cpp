#include "strings/comparison.h"

#include <algorithm>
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
  for (size_t i = 0, common = std::min(a.size(), b.size()); i < common; ++i)
    if (a[i] != b[i])
      if (int difference = order(a[i]) - order(b[i])) return Sign(difference);
  return Sign(static_cast<int64_t>(a.size()) - static_cast<int64_t>(b.size()));
}

// Surrogates come behind all other units, so that UTF-16 has the order of UTF-8.
int UnitOrder(uint16_t unit) {
  bool isSurrogate = (unit & 0xF800) == 0xD800;
  return isSurrogate ? 0x10000 + unit : static_cast<int>(UnicodeCharToUpper(unit));
}

// Drops what both begin with, eight bytes at a time and whole characters of UTF-8.
void SkipEqualBeginning(std::string_view& a, std::string_view& b) {
  size_t equal = 0, shorter = std::min(a.size(), b.size());
  while (equal + 8 <= shorter && memcmp(a.data() + equal, b.data() + equal, 8) == 0) equal += 8;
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
    for (size_t shorter = std::min(a.size(), b.size()); i < shorter && !((a[i] | b[i]) & 0x80); ++i)
      if (int difference = Capital(a[i]) - Capital(b[i])) return Sign(difference);
    return UTF8StringCompare(a.substr(i), b.substr(i), true);
  }
  if (encoding == kUTF16) return CompareUnits(UTF16Units(a), UTF16Units(b), UnitOrder);
  const CharTables& tables = SelectCharTables(encoding);
  if (tables.doubleByte) return ustrcmp(Uppercase({a, encoding}).Bytes(), Uppercase({b, encoding}).Bytes());
  return CompareUnits(a, b, [&](uint8_t byte) { return tables.sortPosition[tables.uppercase[byte]]; });
}

int CompareWithCase(std::string_view a, std::string_view b, uint32_t encoding, bool byBytes) {
  if (encoding == kUTF8) return UTF8StringCompare(a, b, false);
  if (encoding == kUTF16) return UCS2StringCompare(a, b, false);
  const CharTables& tables = SelectCharTables(encoding);
  if (!byBytes || tables.doubleByte) return CompareText(a, b, encoding);
  return CompareUnits(a, b, [&](uint8_t byte) { return tables.sortPosition[byte]; });
}

// compare(a, b, encoding) gets two texts in one encoding; neither is empty.
template <class Compare>
int CompareInOneEncoding(stringStorage* a, stringStorage* b, Compare compare) {
  if (a == b) return 0;
  if (!Length(a) || !Length(b)) return Length(a) ? 1 : -1;
  if (a->encoding == b->encoding && !NeedsUTF16(a->encoding)) return compare(Bytes(a), Bytes(b), a->encoding);
  TextPair both = ConvertToSameEncoding(string(a), string(b));
  return compare(both.first.Bytes(), both.second.Bytes(), both.encoding);
}

bool IsPlain(const stringStorage* text) { return text->encoding == kUTF8 || text->encoding == kASCII; }

// Most texts are equal, or the first 32 bytes tell their order.
[[gnu::noinline]] int CompareSimilar(stringStorage* a, stringStorage* b) {
  if (a->encoding == b->encoding && Bytes(a) == Bytes(b)) return 0;
  if (!IsPlain(a) || !IsPlain(b)) return CompareInOneEncoding(a, b, CompareIgnoringCase);
  const size_t shorter = std::min(a->length, b->length), length = std::min(shorter, sizeof(ThirtyTwoBytes));
  const char *aEnd = CString(a) + length, *bEnd = CString(b) + length;
  const ThirtyTwoBytes ofA = ThirtyTwoBytes(aEnd, length).SmallLetters();
  if (uint32_t differences = ofA.DifferencesFrom(ThirtyTwoBytes(bEnd, length).SmallLetters())) {
    const int i = std::countr_zero(differences) - int{sizeof(ThirtyTwoBytes)};
    if (IsASCII(aEnd[i]) && IsASCII(bEnd[i])) return Capital(aEnd[i]) < Capital(bEnd[i]) ? -1 : 1;
  } else if (length == shorter && ofA.IsASCII()) {
    return (a->length > b->length) - (a->length < b->length);
  }
  return CompareInOneEncoding(a, b, CompareIgnoringCase);
}
}  // namespace

std::optional<uint32_t> EncodingToSort(std::span<stringStorage* const> texts) {
  auto isASCII = [](const stringStorage* text) {
    return ContainsASCII(EncodingOf(text)) && ContainsOnlyLowBytes(CString(text), Length(text));
  };
  std::optional<uint32_t> common;
  for (stringStorage* text : texts) {
    uint32_t encoding = EncodingOf(text);
    if (encoding == kASCII && isASCII(text)) continue;
    if (common.value_or(encoding) != encoding) {
      if (std::all_of(texts.begin(), texts.end(), isASCII)) return kUTF8;
      return std::nullopt;
    }
    common = encoding;
  }
  if (!common) return kUTF8;
  return ContainsASCII(*common) ? common : std::nullopt;
}

string ReadAsUTF8(const string& text) {
  string read = text;
  if (text.Encoding() != kUnknownEncoding) {
    read = ConvertEncoding(text, kUTF8);
  } else if (!ContainsOnlyLowBytes(text.CString(), text.Length())) {
    const uint32_t from = EncodingToRead(string(text.Bytes(), kASCII));
    if (from != kUTF8) read = ConvertText(text, from, kUTF8);
  }
  return read.empty() || read.Encoding() == kUTF8 ? read : string(text.Bytes(), kUTF8);
}

QZ_EXPORT int32_t RuntimeStringCompare(stringStorage* a, stringStorage* b) {
  if (!a || !b) return CompareInOneEncoding(a, b, CompareIgnoringCase);
  const char first = *CString(a), other = *CString(b);  // where most differ
  const int order = first == other ? 0 : Capital(first) - Capital(other);
  if (!order) return CompareSimilar(a, b);
  if (IsASCII(first) && IsASCII(other) && IsPlain(a) && IsPlain(b)) return order < 0 ? -1 : 1;
  return CompareInOneEncoding(a, b, CompareIgnoringCase);
}

QZ_EXPORT int32_t StringStrCompare(stringStorage* a, stringStorage* b, int32_t mode) {
  if (mode == 0) return ustrcmp(Bytes(a), Bytes(b));
  return CompareInOneEncoding(a, b, [&](std::string_view first, std::string_view second, uint32_t encoding) {
    return CompareWithCase(first, second, encoding, mode == 1);
  });
}
}  // namespace qz
