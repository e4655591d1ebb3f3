/*
 * Checks case changes and trimming with tables that give, for a label and its bytes, the exact
 * bytes wanted. The rows are mostly about bytes that look like letters or spaces but are parts of
 * other characters. Besides the bytes, the tests hold the functions to keeping the label, leaving
 * the source alone and sharing storage where nothing is trimmed. The last test calls the exports
 * directly, for their ownership and for null.
 */
#include "strings/lettercase.h"

#include <gtest/gtest.h>

#include <string>

namespace qz {
namespace {
using namespace std::literals;
constexpr uint32_t kShiftJIS = 1, kEUCJapanese = 0x920, kISO2022 = 0x820, kWindowsLatin1 = 0x500, kHebrew = 5;

// Letters change one by one: Σ becomes σ even at the end of a word, and ß has no single capital
// and stays. In the UTF-32 row the second character is U+6100, whose byte 0x61 must not be taken
// for an "a". In the ISO 2022 row the letters inside the escape sequences stay, and the last "a"
// gets no capital in the title, as no white space stands before it.
TEST(LetterCase, KeepsToTheEncodingOfTheText) {
  struct {
    uint32_t encoding;
    std::string_view text, upper, lower, title;
  } cases[] = {
      {kASCII, "hELLO  wORLD, 3D o'NEIL", "HELLO  WORLD, 3D O'NEIL", "hello  world, 3d o'neil",
       "Hello  World, 3d O'neil"},
      {kUTF8, "äX Äx", "ÄX ÄX", "äx äx", "Äx Äx"},
      {kASCII, "naïve \x8E", "NAÏVE \x8E", "naïve \x8E", "Naïve \x8E"},  // as C strings come
      {kUTF8, "ο μύλΟΣ μέλι", "Ο ΜΎΛΟΣ ΜΈΛΙ", "ο μύλοσ μέλι", "Ο Μύλοσ Μέλι"},
      {kUTF8, "ΟΣ ος", "ΟΣ ΟΣ", "οσ ος", "Οσ Ος"},
      {kUTF16, "\0a\0X"sv, "\0A\0X"sv, "\0a\0x"sv, "\0A\0x"sv},
      {kMacRoman, "\x8A\x80\xCA\x8A", "\x80\x80\xCA\x80", "\x8A\x8A\xCA\x8A", "\x80\x8A\xCA\x80"},
      {kWindowsLatin1, "\xE4\xC4", "\xC4\xC4", "\xE4\xE4", "\xC4\xE4"},
      {kUnknownEncoding, "\x8A\x80", "\x80\x80", "\x8A\x8A", "\x80\x8A"},
      {kUnknownEncoding, "Äpfel, Straße", "ÄPFEL, STRAßE", "äpfel, straße", "Äpfel, Straße"},
      // The second bytes of characters look like letters; the last byte begins a character that isn't there.
      {kShiftJIS, "x\x83\x61\x83\x41x\x81\x40x\x83", "X\x83\x61\x83\x41X\x81\x40X\x83",
       "x\x83\x61\x83\x41x\x81\x40x\x83", "X\x83\x61\x83\x41x\x81\x40X\x83"},
      {kISO2022, "a\x1B$B$\"\x1B(Ba", "A\x1B$B$\"\x1B(BA", "a\x1B$B$\"\x1B(Ba", "A\x1B$B$\"\x1B(Ba"},
      {kUTF32, "\0\0\0a\0\0\x61\0"sv, "\0\0\0A\0\0\x61\0"sv, "\0\0\0a\0\0\x61\0"sv, "\0\0\0A\0\0\x61\0"sv},
      {kHebrew, "a\xE0", "A\xE0", "a\xE0", "A\xE0"},
  };
  for (auto& c : cases) {
    string text(c.text, c.encoding);
    string upper = Uppercase(text), lower = Lowercase(text), title = Titlecase(text);
    EXPECT_EQ(upper.Bytes(), c.upper) << c.encoding;
    EXPECT_EQ(lower.Bytes(), c.lower) << c.encoding;
    EXPECT_EQ(title.Bytes(), c.title) << c.encoding;
    // Holds for unlabelled text too, whose bytes had to be read as some encoding.
    for (auto& result : {upper, lower, title}) EXPECT_EQ(result.Encoding(), c.encoding);
    // Script text is changed in place, so this would fail if that happened to the source and not
    // to a copy.
    EXPECT_EQ(text.Bytes(), c.text);
  }
}

// The same byte can be space or not: 0xCA is one in Mac Roman, but stays in ASCII and unlabelled
// text. In the UTF-16 row U+2061 has the byte 0x20 without being a space, so it ends the trimming
// on both sides.
TEST(Trim, TakesWhiteSpaceOfTheEncoding) {
  struct {
    uint32_t encoding;
    std::string_view text, left, right, both;
  } cases[] = {
      {kASCII, "\t\r a b \n", "a b \n", "\t\r a b", "a b"},
      {kASCII, " \v\f ", "", "", ""},
      {kASCII, "\xA0x\xCA", "\xA0x\xCA", "\xA0x\xCA", "\xA0x\xCA"},
      {kUnknownEncoding, " \xCAx ", "\xCAx ", " \xCAx", "\xCAx"},
      {kMacRoman, "\xCAx\xCA ", "x\xCA ", "\xCAx", "x"},
      {kUTF8, "\u3000\u00A0xà\u2009 ", "xà\u2009 ", "\u3000\u00A0xà", "xà"},
      {kUTF8, " \xC2 \x80", "\xC2 \x80", " \xC2 \x80", "\xC2 \x80"},
      {kUTF16, "\x30\0\0\x20\x20\x61\x20\x09"sv, "\x20\x61\x20\x09"sv, "\x30\0\0\x20\x20\x61"sv, "\x20\x61"sv},
      {kShiftJIS, "\x81\x40 \x81\x81 \x81\x40", "\x81\x81 \x81\x40", "\x81\x40 \x81\x81", "\x81\x81"},
      {kShiftJIS, " \x83", "\x83", " \x83", "\x83"},
      // Between the last two characters stand the bytes of a space.
      {kEUCJapanese, "\xA4\xA1\xA1\xA4", "\xA4\xA1\xA1\xA4", "\xA4\xA1\xA1\xA4", "\xA4\xA1\xA1\xA4"},
      {kEUCJapanese, "\xB0\xA1\xA1\xA1", "\xB0\xA1\xA1\xA1", "\xB0\xA1", "\xB0\xA1"},
      {kUTF32, "\0\0\0 \0\0 a\0\0\0 "sv, "\0\0 a\0\0\0 "sv, "\0\0\0 \0\0 a"sv, "\0\0 a"sv},
  };
  for (auto& c : cases) {
    string text(c.text, c.encoding);
    struct {
      string result;
      std::string_view want;
    } trimmed[] = {{string::Adopt(runLTrim(text.storage())), c.left},
                   {string::Adopt(runRTrim(text.storage())), c.right},
                   {string::Adopt(runTrim(text.storage())), c.both}};
    for (auto& t : trimmed) {
      EXPECT_EQ(t.result.Bytes(), t.want) << c.encoding;
      // An empty result is labelled kASCII whatever the source was.
      EXPECT_EQ(t.result.Encoding(), t.want.empty() ? kASCII : c.encoding);
      // Works both ways: an untouched text must be the same storage, and a trimmed one must not
      // be.
      EXPECT_EQ(t.result.storage() == text.storage(), t.want == c.text) << "whole texts are shared";
    }
  }
}

TEST(LetterCase, ExportsHandOverAReference) {
  for (auto* change : {StringUCase, StringLCase, StringTitleCase, runTrim, runLTrim, runRTrim}) {
    string text("a");
    // Adopt takes over a reference without adding one. Trimming "a" answers the source's own
    // storage, so an export that forgot to add a reference would have it released twice.
    string changed = string::Adopt(change(text.storage()));
    EXPECT_EQ(changed.Length(), 1u);
    EXPECT_EQ(change(nullptr), nullptr);
  }
}
}  // namespace
}  // namespace qz
