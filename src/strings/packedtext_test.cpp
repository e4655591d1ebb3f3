/*
 * Compares the conversions with bytes written out, so that a swapped order shows.
 */
#include "strings/packedtext.h"

#include <gtest/gtest.h>

namespace qz {
namespace {
using namespace std::string_literals;

TEST(PackedText, FourCharCodes) {
  EXPECT_EQ(FourCharCodeToString("TEXT"_type).Bytes(), "TEXT");
  // The suffix s keeps all four zero bytes; a plain literal would end at the first.
  EXPECT_EQ(FourCharCodeToString(0).Bytes(), "\0\0\0\0"s);
  EXPECT_EQ(FourCharCodeToString("TEXT"_type).Encoding(), kMacRoman);

  EXPECT_EQ(StringToFourCharCode("TEXT"), "TEXT"_type);
  // é has two bytes in UTF-8 and one, 0x8E, in Mac Roman: the length counts after conversion.
  EXPECT_EQ(StringToFourCharCode(string("caf\xC3\xA9", kUTF8)), "caf\x8E"_type);
  for (const char* text : {"", "abc", "abcde"}) EXPECT_EQ(StringToFourCharCode(text), "????"_type);
}

TEST(PackedText, SaveInformation) {
  EXPECT_EQ(WriteShortAsBits(0x0182).Bytes(), "\x82\x01");
  EXPECT_EQ(WriteLongAsBits(0x01020384).Bytes(), "\x01\x02\x03\x84");
  EXPECT_EQ(ReadShortAsBits("\x82\x01"), 0x0182);
  EXPECT_EQ(ReadLongAsBits("\x01\x02\x03\x84"), 0x01020384u);
}
}  // namespace
}  // namespace qz
