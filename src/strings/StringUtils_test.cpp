/*
 * Checks the searches for one text in another, from the public calls down to TextSearch. Tables of
 * rows pin down what is found: the StringInStr family counts from 1 and says 0 for nothing found,
 * while InStr and TextSearch count bytes from 0 and say -1. Random texts are then searched from
 * each start, and the answers compared with a slow reference, IsMatch, which judges one place at a
 * time and asks BeginsCharacter where characters begin. The last test takes long texts that repeat
 * themselves, where many places almost match.
 */
#include "strings/StringUtils.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "strings/TextEncodingUtil.h"
#include "strings/lettercase.h"
#include "strings/unicode.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
constexpr uint32_t kMacJapanese = 1, kMacGreek = 6;

// Positions count characters in labelled text and bytes in unlabelled text: in "für Äpfel" the Ä
// is character 5 but begins at byte 6, as ü takes two. An empty `find` gives back the start
// unchanged, even INT32_MIN, unless the source is empty too, which gives 0.
TEST(StringInStr, CountsCharacters) {
  struct {
    int32_t start;
    string source, find;
    int32_t want;
  } cases[] = {
      {1, "abc", "", 1},
      {0, "abc", "", 0},
      {INT32_MIN, "abc", "", INT32_MIN},
      {5, "abc", "", 5},
      {1, "", "a", 0},
      {1, "", "", 0},
      {1, "Hello", "LL", 3},
      {-5, "abc", "a", 1},
      {INT32_MIN, "abc", "a", 1},
      {4, "abc", "c", 0},
      {INT32_MAX, "abc", "c", 0},
      {3, "xyzxyz", "xyz", 4},
      {1, "ab", "abc", 0},
      {1, {"a\xC3\xA9z", kUTF8}, "z", 3},
      {1, {"a\xC3\xA9z", kUTF8}, {"\xC3\x89", kUTF8}, 2},
      {3, {"\xC3\xA9\xC3\xA9\xC3\xA9", kUTF8}, {"\xC3\xA9", kUTF8}, 3},
      {9, {"\xC3\xA9\xC3\xA9\xC3\xA9", kUTF8}, {"\xC3\xA9", kUTF8}, 0},
      {1, {"\0a\4\x30\0b"sv, kUTF16}, {"\4\x10\0B"sv, kUTF16}, 2},
      {2, {"\0a\0a\0a"sv, kUTF16}, {"\0A"sv, kUTF16}, 2},
      {1, {"\0a\0a\0a"sv, kUTF16}, {"a\0"sv, kUTF16}, 0},   // between the units
      {1, {"a\x8E z", kMacRoman}, {"\x83", kMacRoman}, 2},  // the capital in Mac Roman
      {1, {"a\x8E z", kMacRoman}, " Z", 3},
      {1, {"a\x8E z", kMacRoman}, {"\xC3\x89 Z", kUTF8}, 2},  // both become UTF-8
      {1, {"a\xC3\xA9z", kUTF8}, {"\0z"sv, kUTF16}, 3},
      {1, "a\xC3\xA9z", {"\xC3\xA9Z", kUTF8}, 2},                              // a C string is labelled ASCII
      {1, {"\x82\xA0\x82\x60", kMacJapanese}, {"\x82\x81", kMacJapanese}, 3},  // the small letter of full width
      {1, {"\x83\x82\x60z", kMacJapanese}, {"\x82\x60", kMacJapanese}, 0},     // inside of two characters
      {2, {"\x82\x82\x82\x82", kMacJapanese}, {"\x82\x82", kMacJapanese}, 3},
      {1, {"\x82\xA0z", kMacJapanese}, "Z", 3},
      // Unlabelled texts are read as UTF-8, or in the system's encoding; their positions count bytes.
      {1, {"für Äpfel", kUnknownEncoding}, {"äpfel", kUTF8}, 6},
      {1, {"f\x9Fr \x80pfel", kUnknownEncoding}, {"äpfel", kUTF8}, 5},
      {1, {"für Äpfel", kUnknownEncoding}, {"\x8Apfel", kMacRoman}, 6},
      {1, {"für Äpfel", kUnknownEncoding}, {"\0\xE4"sv, kUTF16}, 6},
      {1, {"für Äpfel", kUTF8}, {"äpfel", kUnknownEncoding}, 5},
      {1, {"für Äpfel", kUTF8}, {"\x8Apfel", kUnknownEncoding}, 5},
      {1, {"für Äpfel", kUnknownEncoding}, {"\x8Apfel", kUnknownEncoding}, 6},
      {7, {"für Äpfel", kUnknownEncoding}, {"ä", kUTF8}, 0},
      {1, {"\xFF\xFEÄpfel", kUnknownEncoding}, {"äpfel", kUTF8}, 3},  // within other data
      {1, {"\xFF\xD8\xFF\xE0", kUnknownEncoding}, {"\xFF\xE0", kUnknownEncoding}, 3},
      // A byte that marks a place, where it could also be a part of a letter.
      {1, {"Müller;Köln\xC8", kUnknownEncoding}, {"\xC8", kUnknownEncoding}, 14},
      {1, {"\xB6Müller;Köln", kUnknownEncoding}, {"\xB6", kUnknownEncoding}, 1},
      {1, {"Mü»ller", kUnknownEncoding}, {"\xC8", kUnknownEncoding}, 0},  // which is » in Mac Roman
      {1, "CAFÉ zu", {"é", kUTF8}, 4},
      {1, {"caf\x8E zu", kMacRoman}, "É", 4},
      {1, "CAF\x83 zu", {"é", kUTF8}, 4},
  };
  for (auto& c : cases) {
    // The rows have no names, so a failure reports the index of the row, counted from 0.
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(StringInStr(c.start, c.source.storage(), c.find.storage()), c.want);
    EXPECT_EQ(StringExtendsInStr(c.source.storage(), c.start, c.find.storage()), c.want);
    EXPECT_EQ(StringDBCSInStr(c.start, c.source.storage(), c.find.storage()), c.want);
  }
}

TEST(StringInStrB, ComparesBytes) {
  // The text at index 95 is position 96 for these calls. A start of 97 is already behind the first
  // byte of the only `abcab`, so nothing is found from there.
  std::string longText(100, 'x');
  longText.replace(95, 5, "abcab");
  struct {
    int32_t start;
    string source, find;
    int32_t want;
  } cases[] = {
      {0, "abc", "", 0},
      {INT32_MIN, "abc", "", INT32_MIN},
      {5, "abc", "", 5},
      {1, "", "a", 0},
      {1, "Hello", "LL", 0},
      {1, "Hello", "ll", 3},
      {INT32_MIN, "abc", "a", 1},
      {4, "abc", "c", 0},
      {1, {"a\xC3\xA9z", kUTF8}, {"\xA9", kUnknownEncoding}, 3},
      {1, {longText, kASCII}, "abcab", 96},
      {97, {longText, kASCII}, "abcab", 0},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(StringInStrB(c.start, c.source.storage(), c.find.storage()), c.want);
    EXPECT_EQ(StringExtendsInStrB(c.source.storage(), c.start, c.find.storage()), c.want);
  }
}

// Here `b`, in the second UTF-16 unit, is at byte 2. An empty `find` returns its start even behind
// the end, as 7 does for three bytes, but in an empty source it isn't found.
TEST(InStr, FindsBytesOfTheSource) {
  EXPECT_EQ(InStr(0, {"\0a\0B"sv, kUTF16}, "b"), 2);
  EXPECT_EQ(InStr(0, {"\x8E;", kMacRoman}, {";", kUTF8}), 1);
  EXPECT_EQ(InStr(0, {"what?", kMacRoman}, {"\xE6\x97\xA5", kUTF8}), -1);  // not a question mark
  EXPECT_EQ(InStr(-3, "abc", "B"), 1);
  EXPECT_EQ(InStr(7, "abc", ""), 7);
  EXPECT_EQ(InStr(0, "", ""), -1);
}

// Matches are what replacing cuts out. They would differ in length if the case of a character changed its size.
TEST(TextSearch, EveryCharacterIsAsLongAsItsCapital) {
  char small[5], capital[5];
  for (uint32_t character = 0; character <= 0xFFFF; ++character)
    EXPECT_EQ(UTF8Encode(character, small), UTF8Encode(UnicodeCharToUpper(character), capital)) << character;
}

bool BeginsCharacter(const string& text, size_t at) {
  // The end counts as a beginning, since a match may stop there. This has to come first, as there
  // is no byte at the end to look at.
  if (at == text.Length()) return true;
  size_t character = 0;
  switch (KindOf(text)) {
    case TextKind::kUTF8:
      return (text.Bytes()[at] & 0xC0) != 0x80;
    case TextKind::kUTF16:
      return at % 2 == 0;
    // A second byte can look like a first one, so only a walk from the front tells. In 83 82 60 7A
    // the walk goes from 0 to 2 and passes 1, so the pair 82 60 there is no character.
    case TextKind::kDoubleByte:
      while (character < at) character += 1 + IsCharDBCS(text.Bytes()[character], text.Encoding());
      return character == at;
    default:
      return true;
  }
}

// Whole characters with the same capitals.
bool IsMatch(const string& source, const string& find, size_t at) {
  // Near the end of the source the part can come out shorter than `find`. That is refused before
  // BeginsCharacter gets a position behind the end, so the order of the conditions matters.
  string part = mid(source, at, find.Length());
  return !find.empty() && part.Length() == find.Length() && BeginsCharacter(source, at) &&
         BeginsCharacter(source, at + find.Length()) && Uppercase(part).Bytes() == Uppercase(find).Bytes();
}

TEST(TextSearch, FindsEveryMatchAndNothingElse) {
  struct {
    uint32_t encoding;
    std::vector<std::string_view> pieces;  // characters and fragments of them
  } texts[] = {
      {kASCII, {"a", "A", "b", "i", "I"}},
      {kMacRoman, {"i", "I", "\xF5", "\x8E", "\x83", "e"}},  // F5: i without a dot
      {kMacGreek, {"\xF3", "\xF7", "\xAA", "a"}},            // three forms of sigma
      {kUTF8, {"k", "K", "\xE2\x84\xAA", "\xC3\xA9", "\xC3\x89", "\xC3", "\xA9", "\xD1\x80", "\xD0\xA0"}},
      {kUTF8, {"σ", "ς", "Σ", "a"}},
      {kUTF8, {"µ", "μ", "Μ", "m"}},
      {kUTF16, {"\3\xC3"sv, "\3\xC2"sv, "\3\xA3"sv, "\0a"sv}},
      {kUTF16, {"\0a"sv, "\0A"sv, "a\0"sv, "\4\x40"sv, "\4\x20"sv, "a"}},
      {kMacJapanese, {"a", "A", "\x82\x60", "\x82\x81", "\x82", "\x60"}},
  };
  // The fixed seed makes the same texts each time, so the encoding and run in a failure message
  // are enough to get the case back.
  std::minstd_rand random(1);
  for (auto& t : texts) {
    auto make = [&](int pieces) {
      std::string text;
      while (pieces--) text += t.pieces[random() % t.pieces.size()];
      return string(text, t.encoding);
    };
    for (int run = 0; run < 400; ++run) {
      // Even runs have sources of up to 199 pieces, odd ones of up to 19. As some pieces are
      // fragments, `find` may begin or end within a character.
      string source = make(random() % (run % 2 ? 20 : 200)), find = make(1 + random() % 4);
      TextSearch search(source.Bytes(), source.Encoding(), find);
      std::vector<int64_t> matches;
      // Only as much of `find` is compared as TextSearch itself looks for; if that is nothing,
      // IsMatch refuses each place. Going upwards keeps `matches` sorted, which lower_bound needs.
      for (size_t at = 0; at < source.Length(); ++at)
        if (IsMatch(source, left(find, search.matchLength()), at)) matches.push_back(at);
      // One search object serves all the starts, which only go up, as Next demands. The last one
      // is the end of the text.
      for (size_t start = 0; start <= source.Length(); ++start) {
        auto next = std::lower_bound(matches.begin(), matches.end(), start);
        ASSERT_EQ(search.Next(start), next == matches.end() ? -1 : *next)
            << "encoding " << t.encoding << ", run " << run << ", from " << start;
      }
    }
  }
}

TEST(TextSearch, ManagesTextsThatRepeatThemselves) {
  std::string repeated;
  while (repeated.size() < 6000) repeated += "ab";
  // `find` is `ab` 100 times and then `aa`. At each even place before 5800, 201 characters agree
  // and only the last one differs.
  string find(repeated.substr(0, 200) + "aa", kUTF8), source(repeated + "aAb" + repeated + "AAb", kUTF8);
  for (uint32_t encoding : {kASCII, kUTF8, kUTF16}) {
    string text = ConvertEncoding(source, encoding);
    TextSearch search(text.Bytes(), encoding, find);
    size_t unit = encoding == kUTF16 ? 2 : 1;
    // `aA` stands at 6000 behind 200 matching characters, so the match begins at 5800. The later
    // `AA` is at 6000 + 3 + 6000 = 12003, which gives 11803. UTF-16 doubles each place.
    EXPECT_EQ(search.Next(0), static_cast<int64_t>(5800 * unit));
    EXPECT_EQ(search.Next(5801 * unit), static_cast<int64_t>(11803 * unit));
    EXPECT_EQ(search.Next(11804 * unit), -1);
  }
}
}  // namespace
}  // namespace qz
