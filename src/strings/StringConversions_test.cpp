/*
 * Takes texts through the foreign forms and back. Structure fields sit inside a larger record
 * whose other bytes must stay untouched, and wide arrays are followed through their counts until
 * the number of large blocks is as before. Texts returned as pointers are adopted, so that they
 * are released at the end of the scope.
 */
#include "qzruntime/strings/StringConversions.h"

#include <gtest/gtest.h>

#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "strings/KOVAstring.h"
#include "support/Alerts.h"

namespace qz {
namespace {
TEST(StructureString, FillsItsField) {
  // The asterisks are what the record held before. Those behind the width show that nothing is
  // written past the field, and those within it must turn into zeros where the text is shorter.
  struct {
    const char* text;
    int width;
    std::string_view field;
    const char* read;
  } cases[] = {
      {"ab", 8, {"ab\0\0\0\0\0\0**", 10}, "ab"},
      {"abcdef", 4, {"abcd******", 10}, "abcd"},
      {"", 3, {"\0\0\0*******", 10}, ""},
      {"abc", 0, "**********", ""},
      {"abc", -1, "**********", ""},
  };
  for (auto& c : cases) {
    char record[] = "!**********";
    // Offset 1 keeps the '!' in front of the field, so the offset is tested as well as the width.
    RuntimeSetStructureString(record, 1, c.width, string(c.text).storage());
    EXPECT_EQ(std::string_view(record + 1, 10), c.field) << c.text << " " << c.width;
    string read = string::Adopt(RuntimeGetStructureString(record, 1, c.width));
    EXPECT_EQ(read.Bytes(), c.read) << c.text << " " << c.width;
    EXPECT_EQ(read.Encoding(), read.empty() ? kASCII : kUnknownEncoding);
  }
}

TEST(StructureString, RefusesWhatIsNoField) {
  char record[] = "****";
  string text = "ab";
  // Offset -1 from here still lies inside the record, so a write would show as changed asterisks.
  RuntimeSetStructureString(record + 2, -1, 2, text.storage());
  RuntimeSetStructureString(nullptr, 0, 2, text.storage());
  EXPECT_STREQ(record, "****");
  auto alerts = TakeAlerts();
  ASSERT_EQ(alerts.size(), 2u);
  EXPECT_NE(alerts[0].find("offset >= 0"), std::string::npos);
  EXPECT_NE(alerts[1].find("buf"), std::string::npos);
}

TEST(OSType, PadsAndCuts) {
  struct {
    string text;
    uint32_t code;
  } cases[] = {{"TEXT", 0x54455854},
               {"ab", 0x61620000},
               {"", 0x3F3F3F3F},
               {"abcdef", 0x61626364},
               {string("é", kUTF8), 0x8E000000}};
  // Letters are counted after conversion: the two UTF-8 bytes of "é" become the single byte 0x8E,
  // followed by three zeros.
  for (auto& c : cases) EXPECT_EQ(StringToOSType(c.text.storage()), c.code) << c.text.Bytes();
  string text = string::Adopt(StringFromOSType(0x61620000));
  // The padding zeros stay in the text; a code always gives four bytes.
  EXPECT_EQ(text.Bytes(), std::string_view("ab\0\0", 4));
  EXPECT_EQ(text.Encoding(), kMacRoman);
}

TEST(WString, HoldsUnitsInTheMachinesOrder) {
  struct {
    string text;
    std::u16string want;
  } cases[] = {{"A", u"A"},
               {"", u""},
               {string("a€😀", kUTF8), u"a€😀"},
               {string("\x8E", kUnknownEncoding), u"é"},
               {string("\0a\0", kUTF16), u""},
               {string("a\xE0", 23), u"a\uFFFD"},  // nobody knows this encoding
               {"caf\x8E", u"café"},               // as C strings come
               {"café", u"café"}};
  for (auto& c : cases) {
    uint16_t* made = StringToWString(c.text.storage());
    // Comparing with a u16string reads up to the first zero unit, so this also checks that the
    // array is closed.
    EXPECT_EQ(reinterpret_cast<char16_t*>(made), c.want) << c.text.Bytes();
    UnlockWString(made);
  }
}

TEST(WString, IsCounted) {
  int64_t before = CountLargeBlocks();
  uint16_t* made = StringToWString(string("A").storage());
  // A null text still gives an array, which holds just the closing zero and must be released like
  // others.
  uint16_t* other = StringToWString(nullptr);
  LockWString(made);
  // The count of `made` goes from 2 to 3 here and `other` is freed. Two unlocks leave 1, so the
  // array can still be read below, and the last unlock frees it.
  SwapWStringLocks(made, other);
  UnlockWString(made);
  UnlockWString(made);
  EXPECT_EQ(made[0], 'A');
  UnlockWString(made);
  EXPECT_EQ(CountLargeBlocks(), before);
  uint16_t foreign[] = {0};
  // This array is on the stack: unlocking it must do nothing, as freeing it would break the heap.
  LockWString(foreign), UnlockWString(foreign), UnlockWString(nullptr);
}

TEST(StringFrom, ForeignForms) {
  struct {
    stringStorage* made;
    std::string_view bytes;
    uint32_t encoding;
  } cases[] = {
      {StringFromPString(reinterpret_cast<const unsigned char*>("\3abcd")), "abc", kASCII},
      {StringFromCString("abc"), "abc", kASCII},
      {StringFromWString(L"aé"), {"\0a\0\xE9", 4}, kUTF16},
      {StringFromPString(nullptr), "", kASCII},
      {StringFromCString(nullptr), "", kASCII},
      {StringFromWString(nullptr), "", kASCII},
      {StringFromCFString(nullptr), "", kASCII},
  };
  for (auto& c : cases) {
    string text = string::Adopt(c.made);
    EXPECT_EQ(text.Bytes(), c.bytes);
    EXPECT_EQ(text.Encoding(), c.encoding) << c.bytes;
  }
}

TEST(CFString, CarriesTextOfEveryEncoding) {
  CFStringRef made = StringToCFString(string("caf\xE9", 0x500).storage());
  LockCFString(made);
  // Releases the reference added just before; the first one keeps the CFString alive for the next
  // line.
  SwapCFStringLocks(nullptr, made);
  EXPECT_EQ(string::Adopt(StringFromCFString(made)).Bytes(), "café");
  UnlockCFString(made);
}
}  // namespace
}  // namespace qz
