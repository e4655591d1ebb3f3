#include "strings/unicode.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace qz {
namespace {
using namespace std::literals;

std::string Encoded(uint32_t codePoint) {
  char bytes[5];
  return {bytes, UTF8Encode(codePoint, bytes)};
}

TEST(CaseTable, KeepsItsPlaces) {
  struct {
    int index;
    uint16_t capital, folded;
  } rows[] = {{0, 'A', 'a'},      {26, 0xB5, 0x3BC},   {119, 0x17F, 's'},     {214, 0x345, 0x3B9},  {233, 0x39C, 0x3BC},
              {654, 0x212A, 'k'}, {655, 0x212B, 0xE5}, {698, 0xFF21, 0xFF41}, {723, 0xFF3A, 0xFF5A}};
  for (auto& row : rows) {
    EXPECT_EQ(FindUpperCaseIndex(row.capital), row.index);
    EXPECT_EQ(UnicodeCharToLower(row.capital), row.folded) << row.index;
  }
  EXPECT_EQ(FindUpperCaseIndex('a'), -1);
  EXPECT_EQ(UnicodeCharToLower(0x3C2), 0x3C2u) << "a sigma at the end of a word is small";
  EXPECT_EQ(FindLowerCaseIndex('A'), -1);
  EXPECT_EQ(FindLowerCaseIndex('s'), 18) << "the first of two capitals";
}

TEST(UnicodeCharToUpper, TakesTheLowestCapital) {
  struct {
    uint32_t character, upper;
  } cases[] = {
      {'s', 'S'},     {'k', 'K'},       {0x3BC, 0x39C}, {0x3B9, 0x399},     {0x3C2, 0x3A3},
      {0x3C3, 0x3A3}, {0xDF, 0xDF},     {0x17F, 0x17F}, {0x10061, 0x10061}, {kIllFormed + 0xE4, kIllFormed + 0xE4},
      {0x44F, 0x42F}, {0xFF5A, 0xFF3A}, {0x1C6, 0x1C4}, {0x212A, 0x212A},   {0xB5, 0x39C},
      {0x345, 0x399}};
  for (auto& c : cases) EXPECT_EQ(UnicodeCharToUpper(c.character), c.upper) << std::hex << c.character;
}

TEST(UTF8, EncodesAndDecodes) {
  struct {
    uint32_t codePoint;
    std::string_view bytes;
  } cases[] = {{0, "\0"sv},
               {0x7F, "\x7F"},
               {0x80, "\xC2\x80"},
               {0x7FF, "\xDF\xBF"},
               {0x800, "\xE0\xA0\x80"},
               {0x20AC, "\xE2\x82\xAC"},
               {0xD800, "\xED\xA0\x80"},
               {0xFFFF, "\xEF\xBF\xBF"},
               {0x10000, "\xF0\x90\x80\x80"},
               {0x1FFFFF, "\xF7\xBF\xBF\xBF"}};
  for (auto& c : cases) {
    EXPECT_EQ(Encoded(c.codePoint), c.bytes);
    std::string text = std::string(c.bytes) + "a";
    std::string_view rest = text;
    EXPECT_EQ(UTF8DecodeAndAdvance(rest), c.codePoint);
    EXPECT_EQ(rest, "a") << std::hex << c.codePoint;
  }
  char bytes[] = "xxxxx";
  EXPECT_EQ(UTF8Encode(0x200000, bytes), 0u);
  EXPECT_EQ(bytes[0], 0);
}

TEST(UTF8, IllFormedBytesStandForThemselves) {
  std::string_view cases[] = {"\x80",          "\xBFz",    "\xC3z",        "\xE2\x82z",        "\xF0\x90\x80z",
                              "\xF8\x80\x80z", "\xC1\xA1", "\xE0\x81\xA1", "\xF0\x80\x81\xA1",  // too long for "a"
                              {"é", 1},        {"€", 2},   {"😀", 3}};                           // cut short
  for (std::string_view text : cases) {
    std::string_view rest = text;
    EXPECT_EQ(UTF8DecodeAndAdvance(rest), kIllFormed + static_cast<uint8_t>(text[0])) << testing::PrintToString(text);
    EXPECT_EQ(rest.size(), text.size() - 1);
  }
}

TEST(UTF8, WalksByCharacters) {
  const std::string text = "aébcdefghij€😀\x80klmnopqrstuvwxyz€";
  std::vector<size_t> starts;
  for (size_t i = 0; i < text.size(); ++i)
    if ((text[i] & 0xC0) != 0x80) starts.push_back(i);
  starts.push_back(text.size());
  int last = static_cast<int>(starts.size()) - 1;
  for (int from = 0; from <= last; ++from) {
    for (int count = 0; count <= last + 2; ++count) {
      EXPECT_EQ(AdvanceUTF8(text, starts[from], count), starts[std::min(from + count, last)]) << from << " " << count;
      EXPECT_EQ(BackupUTF8(text, starts[from], count), starts[std::max(from - count, 0)]) << from << " " << count;
    }
  }
  EXPECT_EQ(AdvanceUTF8(text, 3, -1), 3u);
  EXPECT_EQ(AdvanceUTF8(text, text.size() + 1, 1), text.size() + 1);
  EXPECT_EQ(BackupUTF8("\x80\x80", 2, 1), 0u);
}

// What changing case means, one character after the other.
std::string Changed(std::string_view text, bool upper, bool title) {
  std::string changed;
  while (!text.empty()) {
    char first = text[0];
    uint32_t character = UTF8DecodeAndAdvance(text);
    if (character < kIllFormed)
      changed += Encoded(upper ? UnicodeCharToUpper(character) : UnicodeCharToLower(character));
    else
      changed += first;
    if (title) upper = IsUnicodeSpace(character);
  }
  return changed;
}

TEST(UTF8, ChangesCaseWhereverACharacterStands) {
  const std::string_view text =
      "hELLO  wORLD\tok @[`{ 3D o'NEIL äxÄX\u00A0nBSP \u212Aelvin\u3000日x zZ\xF0\x90\x90\xA8\xFFi\xE2\x82 l\xC3";
  for (size_t start = 0; start < text.size(); ++start) {
    for (size_t length = 1; start + length <= text.size(); ++length) {
      std::vector<char> bytes(text.begin() + start, text.begin() + start + length);  // just these can be read
      std::string_view part(bytes.data(), length);
      EXPECT_EQ(UTF8ToUpper(part).Bytes(), Changed(part, true, false));
      EXPECT_EQ(UTF8ToLower(part).Bytes(), Changed(part, false, false));
      EXPECT_EQ(UTF8Capitalize(part).Bytes(), Changed(part, true, true));
    }
  }
}

TEST(UTF8, ChangesCase) {
  EXPECT_EQ(UTF8ToUpper("straße").Bytes(), "STRAßE");
  EXPECT_EQ(UTF8ToLower("\u212A").Bytes(), "k");  // the Kelvin sign
  EXPECT_EQ(UTF8Capitalize("hello  wORLD\tok").Bytes(), "Hello  World\tOk");
  EXPECT_EQ(UTF8ToUpper("a").Encoding(), kUTF8);
  EXPECT_EQ(UTF8ToUpper("").storage(), nullptr);
}

// The result is written into as many bytes as the text has.
TEST(UTF8, NoOtherCaseIsLonger) {
  for (uint32_t character = 0; character <= 0xFFFF; ++character) {
    EXPECT_LE(Encoded(UnicodeCharToUpper(character)).size(), Encoded(character).size()) << std::hex << character;
    EXPECT_LE(Encoded(UnicodeCharToLower(character)).size(), Encoded(character).size()) << std::hex << character;
  }
}

TEST(UCS2, ChangesCaseByUnits) {
  std::string_view text =
      "\0a\0\x20\x04\x4F\x04\x2F\xD8\x01\xDC\x28\x30\0\0z\0"sv;  // "a яЯ", a pair, a wide space, "z", half a unit
  EXPECT_EQ(UCS2ToUpper(text).Bytes(), "\0A\0\x20\x04\x2F\x04\x2F\xD8\x01\xDC\x28\x30\0\0Z\0"sv);
  EXPECT_EQ(UCS2ToLower(text).Bytes(), "\0a\0\x20\x04\x4F\x04\x4F\xD8\x01\xDC\x28\x30\0\0z\0"sv);
  EXPECT_EQ(UCS2Capitalize(text).Bytes(), "\0A\0\x20\x04\x2F\x04\x4F\xD8\x01\xDC\x28\x30\0\0Z\0"sv);
  EXPECT_EQ(UCS2ToUpper(text).Encoding(), kUTF16);
  EXPECT_EQ(UCS2ToUpper("a").Bytes(), "a");  // half a unit
}

TEST(UTF8IsCaseless, LooksForLetters) {
  for (auto text : {"", "123 !?", "ß日", "\xC3"}) EXPECT_TRUE(UTF8IsCaseless(text)) << text;
  for (auto text : {"12a", "12A", "ä", "\u212A"}) EXPECT_FALSE(UTF8IsCaseless(text)) << text;
}

TEST(StringCompare, OrdersByCharacters) {
  struct {
    const char *a, *b;
    int exact, ignoringCase;
  } cases[] = {{"", "", 0, 0},
               {"", "a", -1, -1},
               {"abc", "ABD", 1, -1},
               {"abc", "ab", 1, 1},
               {"A long text in ASCII", "a LONG text in ascii", -1, 0},
               {"A long text in ASCII", "a LONG text in ascii!", -1, -1},
               {"ends differently: x", "Ends differently: Y", 1, -1},
               {"[", "a", -1, 1},  // letters are compared as capitals
               {"Ärger im Büro", "äRGER IM BÜRO", -1, 0},
               {"z", "ä", -1, -1},
               {"\uFFFD", "😀", -1, -1}};
  for (auto& c : cases) {
    EXPECT_EQ(UTF8StringCompare(c.a, c.b, false), c.exact) << c.a << " / " << c.b;
    EXPECT_EQ(UTF8StringCompare(c.b, c.a, false), -c.exact) << c.a << " / " << c.b;
    EXPECT_EQ(UTF8StringCompare(c.a, c.b, true), c.ignoringCase) << c.a << " / " << c.b;
    EXPECT_EQ(UTF8StringCompare(c.b, c.a, true), -c.ignoringCase) << c.a << " / " << c.b;
    if (c.a[0] == '\xEF') break;  // a pair comes before U+FFFD
    string a = string(c.a, kUTF8).GetUTF16String(), b = string(c.b, kUTF8).GetUTF16String();
    EXPECT_EQ(UCS2StringCompare(a.Bytes(), b.Bytes(), false), c.exact) << c.a << " / " << c.b;
    EXPECT_EQ(UCS2StringCompare(a.Bytes(), b.Bytes(), true), c.ignoringCase) << c.a << " / " << c.b;
  }
}
}  // namespace
}  // namespace qz
