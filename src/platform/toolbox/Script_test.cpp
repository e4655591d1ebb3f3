/*
 * Checks case changes, character classes and dictionary order for texts in several encodings,
 * given as raw bytes. Two tests walk a table of cases, and the third takes its expectations from
 * the order of one sorted list. The encoding decides each result, since the same byte can be a
 * letter in one set and nothing known, or half of a character, in another.
 */
#include "platform/toolbox/Script.h"

#include <gtest/gtest.h>

#include <string>

namespace qz {
namespace {
constexpr uint32_t kRoman = 0, kJapanese = 1, kGeorgian = 23, kCyrillic = 7, kASCII = 0x600, kWindowsLatin1 = 0x500;

TEST(UppercaseText, KeepsToTheScriptOfTheText) {
  struct {
    uint32_t encoding;
    const char *lower, *upper;
  } cases[] = {
      {kRoman, "na\x95ve \xCF 1 \xA7", "NA\xECVE \xCE 1 \xA7"},  // "ß" has no capital of its own
      {kASCII, "caf\x8E", "CAF\x8E"},                            // no letter of this set
      {kWindowsLatin1, "caf\xE9", "CAF\xC9"},
      {kCyrillic, "\xEF\xF0\xDF", "\x8F\x90\x9F"},
      {kJapanese, "a\x82\x81\x83\x61", "A\x82\x60\x83\x61"},  // the last one's second byte is no "a"
      {kGeorgian, "a\xE9", "A\xE9"},                          // nobody knows its characters
  };
  for (auto& c : cases) {
    std::string text = c.lower;
    UppercaseText(text.data(), text.size(), c.encoding);
    EXPECT_EQ(text, c.upper) << c.encoding;
    // The capitals are turned back in place, so a case must survive the round trip: a letter whose
    // capital had a different small letter couldn't stand in this table.
    LowercaseText(text.data(), text.size(), c.encoding);
    EXPECT_EQ(text, c.lower) << c.encoding;
  }
}

TEST(CharacterType, TellsBlanksLettersAndCase) {
  struct {
    uint32_t encoding;
    const char* character;
    bool blank, letter, upper;
  } cases[] = {
      {kRoman, " ", true, false, false},          {kRoman, "\xCA", true, false, false},  // the space that doesn't break
      {kRoman, "\x8E", false, true, false},       {kRoman, "\x83", false, true, true},
      {kRoman, "1", false, false, false},         {kJapanese, "\x81\x40", true, false, false},
      {kJapanese, "\x82\x60", false, true, true}, {kGeorgian, "\xE0", false, false, false},
  };
  for (auto& c : cases) {
    CharacterClass found = CharacterType(c.character, c.encoding);
    EXPECT_EQ(found.blank, c.blank) << c.character;
    EXPECT_EQ(found.letter, c.letter) << c.character;
    EXPECT_EQ(found.upper, c.upper) << c.character;
  }
}

TEST(CompareText, OrdersAsADictionaryDoes) {
  const char* sorted[] = {"",        " a",      "1",      "\x81ngstrom", "cote", "Cote",
                          "cot\x8E", "c\x99te", "coteau", "coteau\x01",  "cow",  "zebra"};
  // The array's order is the expectation: each pair is compared both ways, and each text with
  // itself, by the addresses of its elements. So "cote" < "Cote" < "cot\x8E" < "coteau" demands
  // that case and accents only decide between texts that are otherwise equal.
  for (auto& first : sorted)
    for (auto& second : sorted)
      EXPECT_EQ(CompareText(first, second, kRoman), (&first > &second) - (&first < &second))
          << first << " / " << second;
  // Both characters begin with the same byte, so the second one has to decide.
  EXPECT_EQ(CompareText("\x82\xA0", "\x82\xA2", kJapanese), -1);
}
}  // namespace
}  // namespace qz
