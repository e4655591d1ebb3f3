/*
 * Checks how texts are made, cut, joined, compared and converted. Tables pair texts with the bytes
 * and encoding expected of them, and the results are read back through Bytes() and Encoding().
 * Where copying matters the tests compare storage(), since texts that share a block return the
 * same pointer. Wrong arguments should raise an alert and leave the text as it was or empty, which
 * ExpectAlert and a look at the bytes confirm together.
 */
#include "strings/KOVAstring.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/Alerts.h"
#include "support/Caught.h"

namespace qz {
namespace {
using namespace std::literals;
// Joined with text of another encoding this gives kUnknownEncoding, and CFString() gives null for
// it.
constexpr uint32_t kNobodysEncoding = 0x7777;

// What a failing row shows.
std::string Show(const string& text) { return testing::PrintToString(text.Bytes()); }

void ExpectAlert(const std::string& condition) {
  // Taking the alerts also empties the list, so each call sees just those raised since the last
  // one. The ASSERT below leaves the function before alerts[0] could be read from an empty list.
  std::vector<std::string> alerts = TakeAlerts();
  ASSERT_EQ(alerts.size(), 1u);
  EXPECT_NE(alerts[0].find("Location: KOVAstring\rFailure Condition: " + condition + "\r"), std::string::npos)
      << alerts[0];
}

TEST(String, OneBlockIsReadInThreeWays) {
  string text(std::string(300, 'x'), kUTF8);
  // The length byte stops at 255 for longer texts, so a reader of the Pascal form sees a cut text
  // while the C form still has all 300 bytes.
  EXPECT_EQ(text.PString()[0], 255);
  EXPECT_EQ(text.PString() + 1, reinterpret_cast<const unsigned char*>(text.CString()));
  EXPECT_EQ(strlen(text.CString()), 300u);
  // One length byte, 300 bytes of text and the closing zero make 302.
  EXPECT_EQ(text.storage()->bufferSize, 302u);
  EXPECT_EQ(string("four").PString()[0], 4);

  string none("");
  // An empty text has no block at all, yet both pointer forms must still point at something
  // readable.
  EXPECT_EQ(none.storage(), nullptr);
  EXPECT_EQ(none.PString()[0], 0);
  EXPECT_STREQ(none.CString(), "");
  EXPECT_EQ(none.Encoding(), kASCII);
}

TEST(String, BytesMayBeItsOwn) {
  string text("abcdef");
  // The source lies in the block that is being replaced, so the old block has to live until its
  // bytes are copied.
  text.ConstructFromBuffer(text.CString() + 2, 3);
  EXPECT_EQ(text.Bytes(), "cde");
  EXPECT_EQ(text.Encoding(), kUnknownEncoding);
}

// Positions count from 0, and a range is cut to the part that lies in the text. mid(text, -2, 5)
// covers -2 to 2, of which 0 to 2 exist, hence "abc". A negative count means the whole text for
// left but nothing for right. The INT_MAX rows would overflow if start and count were added as
// int.
TEST(String, Slices) {
  string text("abcdef", kUTF8);
  struct {
    string slice;
    const char* want;
  } cases[] = {{left(text, 2), "ab"},
               {left(text, 0), ""},
               {left(text, 7), "abcdef"},
               {left(text, -1), "abcdef"},
               {right(text, 2), "ef"},
               {right(text, 7), "abcdef"},
               {right(text, -1), ""},
               {mid(text, 4), "ef"},
               {mid(text, 6), ""},
               {mid(text, -3), "abcdef"},
               {mid(text, 1, 2), "bc"},
               {mid(text, -2, 5), "abc"},
               {mid(text, 0, 6), "abcdef"},
               {mid(text, 4, INT_MAX), "ef"},
               {mid(text, INT_MIN, 100), ""},
               {mid(text, INT_MAX, INT_MAX), ""},
               {mid(text, 2, -1), ""}};
  for (auto& c : cases) {
    EXPECT_EQ(c.slice.Bytes(), c.want);
    // An empty slice has no block to hold a label, so it reports kASCII whatever the source was.
    EXPECT_EQ(c.slice.Encoding(), c.slice.empty() ? kASCII : kUTF8);
    EXPECT_EQ(c.slice.storage() == text.storage(), c.slice.Bytes() == text.Bytes()) << "whole texts are shared";
  }
}

// Spaces and tabs go from the ends, while a line feed stays and so does a tab between other
// characters. The UTF-16 row must be trimmed by whole units.
TEST(String, Trims) {
  struct {
    string text;
    std::string_view left, right, both;
  } cases[] = {{"\t a b ", "a b ", "\t a b", "a b"},
               {" \t ", "", "", ""},
               {"", "", "", ""},
               {"\na", "\na", "\na", "\na"},
               // U+2009 and U+2020 are no spaces, though they are made of such bytes
               {{"\0 \x20\x09\0\t\x20\x20\0 "sv, kUTF16},
                "\x20\x09\0\t\x20\x20\0 "sv,
                "\0 \x20\x09\0\t\x20\x20"sv,
                "\x20\x09\0\t\x20\x20"sv}};
  for (auto& c : cases) {
    EXPECT_EQ(ltrim(c.text).Bytes(), c.left) << Show(c.text);
    EXPECT_EQ(rtrim(c.text).Bytes(), c.right) << Show(c.text);
    EXPECT_EQ(trim(c.text).Bytes(), c.both) << Show(c.text);
  }
}

// ASCII takes on the other side's encoding, and two known encodings that differ meet in UTF-8.
// Once unlabelled bytes beyond ASCII take part, nothing is converted: the bytes are put side by
// side and the sum is unlabelled too. In the kMail row the escape that ends the first text and the
// one that begins the second drop out, leaving a single run.
TEST(String, JoinedTextsGetOneEncoding) {
  string raw("\xE9", kUnknownEncoding), roman("\x8E", kMacRoman), utf8("é", kUTF8), utf16("\0\xE9"sv, kUTF16);
  constexpr uint32_t kMail = 0x820;  // ISO-2022-JP, which switches between sets of characters
  struct {
    string first, second;
    std::string_view want;
    uint32_t encoding;
  } cases[] = {{"a", "b", "ab", kASCII},
               {"a", utf8, "aé", kUTF8},
               {roman, "b",
                "\x8E"
                "b",
                kMacRoman},
               {roman, utf8, "éé", kUTF8},
               {"a", utf16, "\0a\0\xE9"sv, kUTF16},
               {utf16, utf8, "éé", kUTF8},
               {raw, "b",
                "\xE9"
                "b",
                kUnknownEncoding},
               {utf8, raw, "é\xE9", kUnknownEncoding},
               {raw, raw, "\xE9\xE9", kUnknownEncoding},
               {roman, {"\xE0", kNobodysEncoding}, "\x8E\xE0", kUnknownEncoding},
               {{"\x1B$BF|\x1B(B", kMail}, {"\x1B$B8l\x1B(B", kMail}, "\x1B$BF|8l\x1B(B", kMail},
               {"", roman, "\x8E", kMacRoman},
               {roman, "", "\x8E", kMacRoman}};
  for (auto& c : cases) {
    // The operators + and += are separate ways to the same result, so each row goes through both.
    string sum = c.first + c.second, grown = c.first;
    grown += c.second;
    for (const string& text : {sum, grown}) {
      EXPECT_EQ(text.Bytes(), c.want) << Show(c.first) << Show(c.second);
      EXPECT_EQ(text.Encoding(), c.encoding) << Show(c.first) << Show(c.second);
    }
  }
  // With one side empty the other's block is shared, not copied.
  EXPECT_EQ((roman + string()).storage(), roman.storage());
  EXPECT_EQ((string() + roman).storage(), roman.storage());
}

TEST(String, AppendsBytes) {
  EXPECT_EQ(("abc"s + '\xE9'), (string("abc") + '\xE9').Bytes());
  // A byte beyond ASCII tells nothing about its encoding, so an ASCII text loses its label, while
  // a plain 'd' leaves it alone.
  EXPECT_EQ((string("abc") + '\xE9').Encoding(), kUnknownEncoding);
  EXPECT_EQ((string("abc") + 'd').Encoding(), kASCII);
  EXPECT_EQ((string("é", kUTF8) + 'd').Bytes(), "éd");
  EXPECT_EQ((string("é", kUTF8) + 'd').Encoding(), kUTF8);

  string text("é", kUTF8);
  text += "";
  // Bytes appended from a C string take the label of the text they join, even where, as here, they
  // aren't valid in it.
  text += "\x8E";
  EXPECT_EQ(text.Bytes(), "é\x8E");
  EXPECT_EQ(text.Encoding(), kUTF8);
  string none;
  none += "a";
  // An empty text has no label to pass on, so the appended bytes count as unlabelled although they
  // are ASCII.
  EXPECT_EQ(none.Encoding(), kUnknownEncoding);
}

TEST(String, GrowsWithoutCopyingEachTime) {
  string text("x"), early;
  std::string want = "x";
  int copies = 0;
  for (int i = 0; i < 10000; ++i) {
    const stringStorage* before = text.storage();
    text += string("yz");
    want += "yz";
    // A new address means that the block was moved. Fewer than 100 moves in 10000 appends requires
    // spare room that grows with the text.
    copies += text.storage() != before;
    // This shares the block after 101 appends, with 1 + 101 * 2 = 203 bytes. Later appends must
    // not show in it.
    if (i == 100) early = text;
  }
  EXPECT_LT(copies, 100);
  EXPECT_EQ(text.Bytes(), want);
  EXPECT_EQ(early.Bytes(), std::string_view(want).substr(0, 203));

  text = "ab";
  // The text is source and target at once; three doublings turn 2 bytes into 16.
  for (int i = 0; i < 3; ++i) text += text;
  EXPECT_EQ(text.Bytes(), "abababababababab");
  // The source points into the block that may move while growing. From offset 14 the first append
  // adds 2 bytes, making 18, and the second adds 4, making 22.
  text += text.CString() + 14;
  text += text.CString() + 14;
  EXPECT_EQ(text.Bytes(),
            "abababababababab"
            "ababab");
  // Both the length byte and the closing zero must follow each append in place.
  EXPECT_EQ(text.PString()[0], 22);
  EXPECT_EQ(strlen(text.CString()), 22u);
}

TEST(String, ComparesInOneOrder) {
  // Each text comes before all that follow it.
  std::vector<std::vector<string>> orders = {
      {"", "a", {"a\0"sv, kASCII}, {"a\0b"sv, kASCII}, {"a\0c"sv, kASCII}, "ab", "b", {"é", kUTF8}, {"éa", kUTF8}},
      {"", {"\0a"sv, kUTF16}, {"\0a\0a"sv, kUTF16}, {"\0b"sv, kUTF16}, {"\1\0"sv, kUTF16}, {"\x20\x0A"sv, kUTF16}}};
  // Each pair is compared in both directions, and each text with itself. The second row orders
  // UTF-16 by units with the high byte first: 0x0062 comes before 0x0100, and that before 0x200A.
  for (auto& order : orders)
    for (size_t i = 0; i < order.size(); ++i)
      for (size_t j = 0; j < order.size(); ++j) {
        // The wanted sign is -1, 0 or 1; i = 0 and j = 2 give 0 - 1 = -1. CompareWithCase must
        // return just these values, while of Compare only the sign counts.
        int want = (i > j) - (i < j), byLetters = order[i].Compare(order[j]);
        EXPECT_EQ(order[i].CompareWithCase(order[j]), want) << Show(order[i]) << Show(order[j]);
        EXPECT_EQ((byLetters > 0) - (byLetters < 0), want) << Show(order[i]) << Show(order[j]);
      }
}

TEST(String, ComparesAcrossCaseAndEncoding) {
  string utf8("é", kUTF8), roman("\x8E", kMacRoman), raw("\x8E", kUnknownEncoding), utf16("\0a\1a"sv, kUTF16);
  EXPECT_EQ(string("aBc").Compare("AbC"), 0);
  EXPECT_GT(string("aBc").CompareWithCase("AbC"), 0);
  EXPECT_EQ(utf16.Compare(string("\0A\1a"sv, kUTF16)), 0);
  EXPECT_GT(utf16.Compare(string("\0A\1A"sv, kUTF16)), 0) << "U+0141 is no capital of U+0161";
  EXPECT_NE(string("\x83\x41", 1).Compare(string("\x83\x61", 1)), 0) << "no letters: halves of two kana";
  EXPECT_EQ(utf8.Compare(roman), 0);
  EXPECT_EQ(utf8.CompareWithCase(roman), 0);
  EXPECT_EQ(raw.CompareWithCase(roman), 0) << "the bytes count where an encoding isn't known";
  EXPECT_NE(raw.CompareWithCase(utf8), 0);
  EXPECT_EQ(string("abc").CompareWithCase("abc"), 0);
  EXPECT_LT(string("abc").CompareWithCase("abcd"), 0);
}

TEST(String, MutableCharWritesOneTextOnly) {
  string text("abc", kUTF8), other = text;
  // The block is shared with `other` here, so it must be copied before the write. At the next
  // write the text owns its block alone and keeps it.
  text.MutableChar(1) = 'X';
  EXPECT_EQ(text.Bytes(), "aXc");
  EXPECT_EQ(text.Encoding(), kUTF8);
  EXPECT_EQ(other.Bytes(), "abc");
  const stringStorage* unshared = text.storage();
  text.MutableChar(2) = 'Y';
  EXPECT_EQ(text.storage(), unshared);

  for (int position : {-1, 3, INT_MAX, INT_MIN}) {
    // The returned reference must be writable even for a bad position, but the write may not reach
    // the text.
    text.MutableChar(position) = '!';
    ExpectAlert("not (pos < 0 || pos >= Length())");
  }
  EXPECT_EQ(text.Bytes(), "aXY");
  string none;
  // Position 0 of an empty text is accepted silently and position 1 is not; ExpectAlert would fail
  // if both raised an alert.
  none.MutableChar(0) = '!';
  none.MutableChar(1) = '!';
  ExpectAlert("not pos");
  EXPECT_TRUE(none.empty());
}

TEST(String, TakesWideText) {
  string text;
  // Three wide characters become four units, as the last one needs the pair D83D DE00. Units are
  // stored with the high byte first.
  text.ConstructFromWString(L"a中😀", 3);
  EXPECT_EQ(text.Bytes(), "\0a\x4E\x2D\xD8\x3D\xDE\x00"sv);
  EXPECT_EQ(text.Encoding(), kUTF16);
  EXPECT_EQ(text.GetUTF8String().Bytes(), "a中😀");

  text.ConstructFromUTF16String(reinterpret_cast<const uint16_t*>(u"a中"), 2);
  EXPECT_EQ(text.Bytes(), "\0a\x4E\x2D"sv);
  EXPECT_EQ(text.Encoding(), kUTF16);
  text.ConstructFromUTF16String(nullptr, -1);
  EXPECT_TRUE(text.empty());

  HFSUniStr255 name = {2, {'a', 0xE9}};
  text.ConstructFromHFSUniStr255(&name);
  EXPECT_EQ(text.Bytes(), "aé");
  EXPECT_EQ(text.Encoding(), kUTF8);
  name.length = 0xFFFF;
  text.ConstructFromHFSUniStr255(&name);
  // The record holds 255 units, so the false length is cut to that. In UTF-8 they take 1 byte for
  // 'a', 2 for 0xE9 and 1 for each of the 253 zeros: 256.
  EXPECT_EQ(text.Length(), 256u) << "a name ends with its record";
  text.ConstructFromHFSUniStr255(nullptr);
  ExpectAlert("unistr");
  EXPECT_TRUE(text.empty());
}

TEST(String, PassesThroughCFStrings) {
  // The caller owns the CFString and has to release it. Its length counts UTF-16 units, not bytes.
  CFStringRef wide = string("aé中", kUTF8).CFString();
  EXPECT_EQ(CFStringGetLength(wide), 3u);
  string text;
  text.ConstructFromCFString(wide);
  EXPECT_EQ(text.Bytes(), "aé中");
  EXPECT_EQ(text.Encoding(), kUTF8);
  text.ConstructFromCFString(wide, kMacRoman);
  EXPECT_EQ(text.Bytes(), "a\x8E\xA5") << "a bullet stands for what the encoding lacks";
  CFRelease(wide);
  text.ConstructFromCFString(nullptr);
  EXPECT_TRUE(text.empty());

  // Empty text gives an empty CFString; null is kept for text that can't be converted.
  wide = string().CFString();
  EXPECT_EQ(CFStringGetLength(wide), 0u);
  CFRelease(wide);
  wide = string("é", kUnknownEncoding).CFString(kUTF8);
  EXPECT_EQ(CFStringGetCharacters(wide)[0], 0xE9);
  CFRelease(wide);
  EXPECT_EQ(string("\xE0", kNobodysEncoding).CFString(), nullptr);
}

TEST(String, ReadsUnlabelledTextInTheSystemsEncoding) {
  string raw("a\x8E", kUnknownEncoding);
  EXPECT_EQ(raw.GetUTF16String().Bytes(), "\0a\0\xE9"sv);
  EXPECT_EQ(raw.Encoding(), kUnknownEncoding);
  EXPECT_EQ(raw.GetUTF8String().Bytes(), "aé");
  // Unlabelled bytes that form valid UTF-8 are read as such before the system's encoding is
  // considered.
  EXPECT_EQ(string("é", kUnknownEncoding).GetUTF8String().Bytes(), "é");
  string old("a\x8E", kUTF8);  // as a text stream gives it
  EXPECT_EQ(old.GetUTF16String().Bytes(), "\0a\0\xE9"sv);
  EXPECT_EQ(old.GetUTF8String().Bytes(), "aé");
  EXPECT_EQ(string("ß, a\x8E, 🎉", kUTF8).GetUTF8String().Bytes(), "ß, aé, 🎉") << "the others stay";
}

TEST(String, ContainsOnlyASCII) {
  EXPECT_TRUE(string().ContainsOnlyASCII());
  EXPECT_TRUE(string("a", kMacRoman).ContainsOnlyASCII());
  EXPECT_FALSE(string("a\x80", kMacRoman).ContainsOnlyASCII());
  // Both bytes are below 0x80, so the bytes alone can't decide this; the encoding counts as well.
  EXPECT_FALSE(string("\0a"sv, kUTF16).ContainsOnlyASCII());
}

// A code point above 0xFFFF is split for UTF-16: 0x1F600 - 0x10000 = 0xF600, whose upper ten bits
// 0x3D give D83D and lower ten bits 0x200 give DE00. Half of such a pair is stored as it is. ASCII
// characters keep the label that was asked for.
TEST(String, UnicodeChar) {
  struct {
    uint32_t codePoint, encoding;
    std::string_view want;
  } cases[] = {{0x4E2D, kUTF16, "\x4E\x2D"sv}, {0x4E2D, kUTF8, "中"}, {'A', kMacRoman, "A"},
               {0xE9, kMacRoman, "\x8E"},      {0x1F600, kUTF8, "😀"}, {0x1F600, kUTF16, "\xD8\x3D\xDE\x00"sv},
               {0xD83D, kUTF16, "\xD8\x3D"sv}};
  for (auto& c : cases) {
    string text = UnicodeChar(c.codePoint, c.encoding);
    EXPECT_EQ(text.Bytes(), c.want) << std::hex << c.codePoint;
    EXPECT_EQ(text.Encoding(), c.encoding) << std::hex << c.codePoint;
  }
}

TEST(String, TooLongIsOutOfMemory) {
  // A failed operation must leave the text empty, not with its former contents.
  auto expectRaised = [](auto make) {
    string text("before");
    EXPECT_EQ(Caught([&] { make(text); }), "OutOfMemoryException");
    EXPECT_TRUE(text.empty());
  };
  string half;
  ASSERT_TRUE(half.AllocateBuffer(size_t{1} << 30));  // its pages aren't touched
  expectRaised([](string& text) { EXPECT_FALSE(text.AllocateBuffer(kLongestText + 1)); });
  // Two halves of 1 << 30 bytes make 1 << 31, one more than an int32_t can hold.
  expectRaised([&](string& text) { text = half + half; });
  expectRaised([&](string& text) {
    text = half;
    text += half;
  });
}
}  // namespace
}  // namespace qz
