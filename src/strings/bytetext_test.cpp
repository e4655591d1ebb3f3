/*
 * Checks the comparisons and the search against expected results. The two lists are written in
 * ascending order, and each text is compared with all of its list, both ways round and with
 * itself, so the positions give the expected sign. Nulls have checks of their own.
 */
#include "strings/bytetext.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace qz {
namespace {
using namespace std::string_literals;

TEST(ByteText, CompareKeepsOneOrder) {
  // Each text comes before all that follow it.
  std::vector<std::string> byBytes = {"",   "\0"s, "\0\0"s, "A",    "A\0"s, "A\0B"s,
                                      "AB", "B",   "a",     "\x7F", "\x80", "\x80\x41"};
  // "ab" comes before "ABC" as the shorter one, and 0xF5 after "b" because its capital is 'I'.
  std::vector<std::string> byLetters = {"",     "1",    "A",    "A\0B"s,    "ab",       "ABC",      "b",
                                        "\xF5", "\x80", "\x8A", "\x80\x41", "\x8A\x41", "\xC3\x80", "\xC3\x8A"};
  for (size_t i = 0; i < byBytes.size(); ++i)
    for (size_t j = 0; j < byBytes.size(); ++j)
      EXPECT_EQ(ustrcmp(byBytes[i], byBytes[j]), (i > j) - (i < j)) << i << ' ' << j;
  for (size_t i = 0; i < byLetters.size(); ++i)
    for (size_t j = 0; j < byLetters.size(); ++j)
      EXPECT_EQ(ustrcmpi(byLetters[i], byLetters[j]), (i > j) - (i < j)) << i << ' ' << j;
}

TEST(ByteText, CompareIgnoresTheCaseOfASCII) {
  EXPECT_EQ(ustrcmpi("abc[Z]"s, "ABC[z]"s), 0);
  EXPECT_EQ(ustrcmpi("abc", "ABCD"), -1);
  // Taken as single bytes, 0xA9 and 0x89 have different capitals.
  EXPECT_NE(ustrcmpi("\xC3\xA9", "\xC3\x89"), 0);  // in UTF-8
  EXPECT_EQ(ustrcmpi(nullptr, nullptr), 0);
  EXPECT_EQ(ustrcmpi(nullptr, ""), -1);
  EXPECT_EQ(ustrcmpi("", nullptr), 1);
}

TEST(ByteText, Search) {
  // In "aaab" the needle "aab" fails at 0 after two matching bytes and is found at 1.
  struct {
    std::string haystack, needle;
    int64_t want;
  } cases[] = {{"aaab", "aab", 1}, {"a\0b"s, "\0b"s, 1}, {"ab", "abc", -1}, {"ab", "", -1}, {"", "a", -1}};
  for (auto& c : cases) EXPECT_EQ(umemcmp(c.haystack, c.needle), c.want) << c.haystack << " / " << c.needle;
}
}  // namespace
}  // namespace qz
