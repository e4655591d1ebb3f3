/*
 * Checks replacement in texts, by characters without regard to case and by bytes, through the C++
 * functions and through the runtime's functions on storages. A table of sources, patterns and
 * replacements in many encodings gives the expected bytes. The other tests hold the edges: a
 * result that shares the source's storage where nothing matches, one that moves to UTF-8 because
 * the source's encoding lacks a character, and one too long to make.
 */
#include "strings/replacing.h"

#include <gtest/gtest.h>

#include "support/Caught.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
constexpr uint32_t kMacJapanese = 1;

// Matches don't overlap, and the search goes on behind what was put in: "aaa" with "aa" replaced
// by "b" gives "ba", and "b" replaced by "bb" is not searched again. In one MacJapanese row the
// byte 0x60 is also the second half of two characters; there it must stay, and only the two that
// stand alone are replaced.
TEST(Replacing, PutsTextIntoText) {
  struct {
    string source, find, replacement;
    std::string_view first, all;
  } cases[] = {
      {"aXbx", "x", "-", "a-bx", "a-b-"},
      {"aaa", "aa", "b", "ba", "ba"},
      {"abc", "b", "bb", "abbc", "abbc"},
      {"ABab", "ab", "x", "xab", "xx"},
      {"abc", "ABC", "", "", ""},
      {"a, b, c", ", ", "", "ab, c", "abc"},
      {"a,b,c,", ",", "; and then, after a while, ", "a; and then, after a while, b,c,",
       "a; and then, after a while, b; and then, after a while, c; and then, after a while, "},
      {{"\xC3\xA9t\xC3\x89", kUTF8}, {"\xC3\x89", kUTF8}, "e", "et\xC3\x89", "ete"},
      {"caf\xC3\xA9", {"\xC3\xA9", kUTF8}, "e", "cafe", "cafe"},  // a C string is labelled ASCII
      {"CAFÉ à", {"é", kUTF8}, "e", "CAFe à", "CAFe à"},
      {{"Mac \x8E", kMacRoman}, {"\xC3\xA9", kUTF8}, {"\xC3\xBC", kUTF8}, "Mac \x9F", "Mac \x9F"},
      {{"\0a\0b\0c"sv, kUTF16}, "C", "de", "\0a\0b\0d\0e"sv, "\0a\0b\0d\0e"sv},
      {{"\0a\0a\0a"sv, kUTF16}, {"a\0"sv, kUTF16}, "x", "\0a\0a\0a"sv, "\0a\0a\0a"sv},  // between the units
      {{"\0a\0b"sv, kUTF16}, "A", {"\x8E", kUnknownEncoding}, "\0\xE9\0b"sv, "\0\xE9\0b"sv},
      {{"a,b,\xFF", kUnknownEncoding}, {"\0,"sv, kUTF16}, {"\0;"sv, kUTF16}, "a;b,\xFF", "a;b;\xFF"},
      {{"für Äpfel", kUnknownEncoding}, {"äpfel", kUTF8}, {"\x85l", kMacRoman}, "für Öl", "für Öl"},
      {{"f\x9Fr \x80pfel", kUnknownEncoding}, {"äpfel", kUTF8}, {"Öl", kUTF8}, "f\x9Fr \x85l", "f\x9Fr \x85l"},
      {{"f\x9Fr \x80", kUnknownEncoding}, {"ä", kUTF8}, {"日", kUTF8}, "für 日", "für 日"},
      {{"für %", kUnknownEncoding}, "%", {"\0\xE4"sv, kUTF16}, "für ä", "für ä"},
      {{"\xFF%", kUnknownEncoding}, "%", {"ä", kUTF8}, "\xFFä", "\xFFä"},
      {{"Köln\xC8", kUnknownEncoding}, {"\xC8", kUnknownEncoding}, "", "Köln", "Köln"},
      {{"\0\0a\0\0\0b\0\0\0\0B"sv, kUTF32}, "b", "", "\0\0a\0\0\0b\0"sv, "\0\0a\0\0\0b\0"sv},
      {{"\0a\0b"sv, kUTF16}, "A", {"x\xE0", 23}, "\0x\xFF\xFD\0b"sv, "\0x\xFF\xFD\0b"sv},  // nobody knows this one
      {{"abc", kMacJapanese}, "B", "-", "a-c", "a-c"},
      {{"\x83\x60`\x82\x60`", kMacJapanese}, "`", "'", "\x83\x60'\x82\x60`", "\x83\x60'\x82\x60'"},
      {{"\x82\x82\x82\x82", kMacJapanese}, {"\x82\x82", kMacJapanese}, "b", "b\x82\x82", "bb"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    string first = replace(c.source, c.find, c.replacement), all = replaceAll(c.source, c.find, c.replacement);
    EXPECT_EQ(first.Bytes(), c.first);
    EXPECT_EQ(all.Bytes(), c.all);
    // An empty result is labelled ASCII whatever the source was, as when "ABC" is taken out of
    // "abc".
    EXPECT_EQ(all.Encoding(), all.empty() ? kASCII : c.source.Encoding());
  }
}

TEST(Replacing, PutsBytesIntoBytes) {
  // The accent is the last byte of the source's é, under another label. A search by bytes heeds
  // neither labels nor the borders of characters, so it matches inside the é. It does heed case:
  // the X stays.
  string source("aXbx\xC3\xA9x", kUTF8), accent("\xA9", kMacRoman);
  EXPECT_EQ(replaceB(source, "x", "--").Bytes(), "aXb--\xC3\xA9x");
  EXPECT_EQ(replaceAllB(source, "x", "").Bytes(), "aXb\xC3\xA9");
  EXPECT_EQ(replaceAllB(source, accent, accent + accent).Bytes(), "aXbx\xC3\xA9\xA9x");
  EXPECT_EQ(replaceAllB(source, "x", "").Encoding(), kUTF8);
  EXPECT_EQ(replaceAllB("xx", "x", "").storage(), nullptr);
}

TEST(Replacing, WithoutAMatchTheSourceIsShared) {
  string source("What?", kMacRoman), missing("\xE6\x97\xA5", kUTF8), none;
  // Storages are compared by address, so an equal copy would fail.
  for (auto* function : {StringReplace, StringReplaceAll, StringReplaceB, StringReplaceAllB}) {
    EXPECT_EQ(string::Adopt(function(source.storage(), nullptr, missing.storage())).storage(), source.storage());
    EXPECT_EQ(string::Adopt(function(source.storage(), string("z").storage(), nullptr)).storage(), source.storage());
    // Mac Roman lacks the character; the question mark isn't it.
    EXPECT_EQ(string::Adopt(function(source.storage(), missing.storage(), nullptr)).storage(), source.storage());
    EXPECT_EQ(string::Adopt(function(source.storage(), string("z").storage(), missing.storage())).storage(),
              source.storage());
    EXPECT_EQ(function(nullptr, source.storage(), source.storage()), nullptr);
  }
  // The first is half a UTF-16 unit. Its byte equals the first one of the other text, but it is no
  // character and matches nothing.
  string half("\0"sv, kUTF16), wide("\0a\0b"sv, kUTF16);
  EXPECT_EQ(replaceAll(wide, half, "x").storage(), wide.storage());
}

TEST(Replacing, LosesNoCharacter) {
  string day("\xE6\x97\xA5", kUTF8);
  struct {
    string source;
    std::string_view want;
    uint32_t encoding;
  } cases[] = {{"a day", "a \xE6\x97\xA5", kUTF8},
               {"\xC3\xA9 day", "\xC3\xA9 \xE6\x97\xA5", kUTF8},  // a C string
               {{"\x8E day", kMacRoman}, "\xC3\xA9 \xE6\x97\xA5", kUTF8},
               {{"\0D\0a\0y"sv, kUTF16}, "\x65\xE5", kUTF16}};
  // ASCII and Mac Roman lack the new character, so the whole result becomes UTF-8, and the é that
  // was 0x8E becomes 0xC3 0xA9. UTF-16 has it and keeps its label.
  for (auto& c : cases) {
    string result = replaceAll(c.source, "DAY", day);
    EXPECT_EQ(result.Bytes(), c.want);
    EXPECT_EQ(result.Encoding(), c.encoding);
  }
}

TEST(Replacing, TooLongIsOutOfMemory) {
  // 65536 matches of 65536 bytes each make 2^32 bytes, which is 0 when counted in 32 bits.
  string source(std::string(1 << 16, 'x'), kASCII), replacement(std::string(1 << 16, 'y'), kASCII);
  for (auto* function : {StringReplaceAll, StringReplaceAllB}) {
    auto replace = [&] {
      EXPECT_EQ(function(source.storage(), string("x").storage(), replacement.storage()), nullptr);
    };
    EXPECT_EQ(Caught(replace), "OutOfMemoryException");
  }
}
}  // namespace
}  // namespace qz
