/*
 * Builds and hands out the tables that tell how the bytes of an encoding form, change case and
 * sort. SelectCharTables is the way to them, and KindOf and IsCharDBCS go through it. The two
 * walks over double-byte text get their tables from the caller instead, so that a loop looks them
 * up once.
 */
#include "strings/TextKind.h"

#include <algorithm>
#include <numeric>

#include "platform/toolbox/Script.h"
#include "runtime/IntegerMap.h"

namespace qz {
namespace {
CharTables MakeCharTables(uint32_t encoding) {
  CharTables made{};
  FillParseTable(made.leadByte, encoding);
  made.doubleByte = std::count(made.leadByte, std::end(made.leadByte), 1) > 0;
  // The other tables stay zero: a single byte has no case or place of its own where characters may
  // take two.
  if (made.doubleByte) return made;
  char order[256];
  std::iota(order, std::end(order), 0);
  std::copy_n(order, 256, made.uppercase);
  std::copy_n(order, 256, made.lowercase);
  UppercaseText(reinterpret_cast<char*>(made.uppercase), 256, encoding);
  LowercaseText(reinterpret_cast<char*>(made.lowercase), 256, encoding);
  // If 'a' and 'A' alone have the capital 0x41, both get 0x61 ^ 0x41 = 0x20. A byte that shares
  // its capital with no other gets 0.
  for (int byte = 0; byte < 256; ++byte)
    for (int other = 0; other < 256; ++other)
      if (made.uppercase[other] == made.uppercase[byte]) made.caseBits[byte] |= byte ^ other;
  std::sort(order, std::end(order), [&](char a, char b) { return CompareText({&a, 1}, {&b, 1}, encoding) < 0; });
  // Unicode texts are ordered by codes. So that lists of both kinds can be sorted, ASCII is in the same order here, and
  // any other character stays behind the ASCII one that it follows.
  uint8_t leader[256], last = 0;
  // Walks in the script's order. After 'e' or 'E' the leader is 0x45, and an é that follows
  // inherits it, so it stays in front of 'F' with 0x46. Bytes before the first ASCII one get 0.
  for (uint8_t byte : order) leader[byte] = last = byte < 0x80 ? made.uppercase[byte] : last;
  // Must be stable: bytes with the same leader keep the script's order among themselves.
  std::stable_sort(order, std::end(order), [&](uint8_t a, uint8_t b) { return leader[a] < leader[b]; });
  for (int place = 0; place < 256; ++place) made.sortPosition[static_cast<uint8_t>(order[place])] = place;
  return made;
}
}  // namespace

const CharTables& SelectCharTables(uint32_t encoding) {
  static auto& known = *new IntegerMap<const CharTables*>;
  // Replaced before the lookup, so that the tables follow the current font instead of being kept
  // under kUnknownEncoding.
  if (encoding == kUnknownEncoding) encoding = FontScript();
  const CharTables* tables;
  if (!known.Lookup(encoding, tables)) known.Insert(encoding, tables = new CharTables(MakeCharTables(encoding)));
  return *tables;
}

const CharTables& SelectFontCharTables() { return SelectCharTables(kUnknownEncoding); }

TextKind KindOf(uint32_t encoding) {
  if (encoding == kUTF8) return TextKind::kUTF8;
  if (encoding == kUTF16) return TextKind::kUTF16;
  return SelectCharTables(encoding).doubleByte ? TextKind::kDoubleByte : TextKind::kSingleByte;
}

// In "\x82\xA0" "abc" with n = 2, the first round steps over two bytes, then --n reaches 0 and the
// answer is 3. A lead byte at the very end still counts as two, so "a\x82" with n = 3 gives 4.
size_t DBCSCharStart(const CharTables& tables, std::string_view text, int64_t n) {
  if (n < 1) return 0;
  size_t position = 0;
  while (position < text.size() && --n) position += 1 + tables.leadByte[static_cast<uint8_t>(text[position])];
  return position + 1;
}

size_t DBCSCharEnd(const CharTables& tables, std::string_view text, int64_t n) {
  size_t start = DBCSCharStart(tables, text, n);
  bool isThere = start && start <= text.size();
  return isThere ? start + tables.leadByte[static_cast<uint8_t>(text[start - 1])] : start;
}

bool IsCharDBCS(uint8_t byte, uint32_t encoding) { return SelectCharTables(encoding).leadByte[byte]; }
bool IsCharDBCS(uint8_t byte) { return IsCharDBCS(byte, kUnknownEncoding); }
}  // namespace qz
