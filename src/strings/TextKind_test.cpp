/*
 * Checks which kind each label gives, what the tables hold for single-byte and double-byte
 * encodings, and where the walks over double-byte text arrive. Expectations without an encoding
 * rely on the current font's script being MacRoman.
 */
#include "strings/TextKind.h"

#include <gtest/gtest.h>

#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr uint32_t kMacJapanese = 1, kCyrillic = 7, kEUCJapanese = 0x920, kGB18030 = 0x632, kWindowsLatin1 = 0x500;

TEST(KindOf, GoesByTheLabel) {
  for (uint32_t encoding : {kMacJapanese, kEUCJapanese, kGB18030, 2u, 3u, 25u, 0xA01u})
    EXPECT_EQ(KindOf(encoding), TextKind::kDoubleByte) << std::hex << encoding;
  // 0x820 and kUTF32 are here although their characters take more bytes: the kind alone doesn't
  // tell that, so NeedsUTF16 has to be asked as well.
  for (uint32_t encoding : {kMacRoman, kASCII, kUnknownEncoding, kCyrillic, 5u, 0x820u, kUTF32})
    EXPECT_EQ(KindOf(encoding), TextKind::kSingleByte) << std::hex << encoding;
  EXPECT_EQ(KindOf(kUTF8), TextKind::kUTF8);
  EXPECT_EQ(KindOf(kUTF16), TextKind::kUTF16);
  EXPECT_EQ(KindOf(string()), TextKind::kSingleByte);
}

TEST(CharTables, HoldCaseAndOrder) {
  const CharTables& roman = SelectCharTables(kMacRoman);
  bool taken[256] = {};
  for (int byte = 0; byte < 256; ++byte) {
    EXPECT_EQ(roman.uppercase[byte], utoupper(static_cast<uint8_t>(byte))) << byte;
    // No two bytes may share a place: exchange marks the place and answers whether it was taken
    // before.
    EXPECT_FALSE(std::exchange(taken[roman.sortPosition[byte]], true)) << byte;
  }
  EXPECT_EQ(roman.lowercase[0x83], 0x8E);
  EXPECT_EQ(roman.sortPosition['A'], roman.sortPosition['a'] + 1);
  // é is 0x8E, far behind 'f' by its code, and yet sorts between 'E' and 'f', as it stays behind
  // the ASCII letter it follows.
  EXPECT_LT(roman.sortPosition['E'], roman.sortPosition[0x8E]);
  EXPECT_LT(roman.sortPosition[0x8E], roman.sortPosition['f']);
  EXPECT_EQ(SelectCharTables(kWindowsLatin1).uppercase[0xE9], 0xC9);
  // The same object, not equal contents: the unknown encoding is resolved to the font's script
  // before the tables are looked up.
  EXPECT_EQ(&SelectFontCharTables(), &roman);
}

TEST(CharTables, MarkLeadBytes) {
  struct {
    uint8_t byte;
    uint32_t encoding;
    bool isLead;
  } cases[] = {{0x81, kMacJapanese, true}, {0xB1, kMacJapanese, false},
               {'a', kMacJapanese, false}, {0x85, kMacJapanese, true},   // of characters without a meaning
               {0xB1, kEUCJapanese, true}, {0x8F, kEUCJapanese, false},  // begins three: the other two stay together
               {0x81, kMacRoman, false},   {0x81, kGB18030, true}};
  for (auto& c : cases) EXPECT_EQ(IsCharDBCS(c.byte, c.encoding), c.isLead) << int{c.byte} << " " << c.encoding;
  EXPECT_FALSE(IsCharDBCS(0x81));
}

TEST(DBCSCharStart, WalksFromTheFirstByte) {
  const CharTables& tables = SelectCharTables(kMacJapanese);
  // The interesting end is the cut character: in "a\x82" the second one ends at 3, although the
  // text has two bytes. Whoever cuts by these positions has to limit them.
  struct {
    const char* text;
    int n;
    size_t start, end;
  } cases[] = {
      {"\x82\xA0"
       "abc",
       0, 0, 0},
      {"\x82\xA0"
       "abc",
       1, 1, 2},
      {"\x82\xA0"
       "abc",
       2, 3, 3},
      {"\x82\xA0"
       "abc",
       4, 5, 5},
      {"\x82\xA0"
       "abc",
       9, 6, 6},
      {"a\x82", 2, 2, 3},
      {"a\x82", 3, 4, 4},
      {"", 1, 1, 1},
  };
  for (auto& c : cases) {
    EXPECT_EQ(DBCSCharStart(tables, c.text, c.n), c.start) << c.text << " " << c.n;
    EXPECT_EQ(DBCSCharEnd(tables, c.text, c.n), c.end) << c.text << " " << c.n;
  }
}
}  // namespace
}  // namespace qz
