/*
 * Runs tables of texts through the field and join functions and compares bytes and labels
 * together. Split and Join wrap the storage-level functions so that tests deal in string values,
 * and Show turns those into pairs that a right text with a wrong label can't pass. One row serves
 * splitting, counting and picking, so these must agree with each other. Other tests cover what
 * depends on earlier calls, on shared storage or on size, and the helpers that fill lists and key
 * arrays.
 */
#include "strings/fields.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "support/Alerts.h"
#include "support/Caught.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
using Texts = std::vector<string>;
// In this script a second byte can equal an ASCII one: "\x83|" is a single character, so its '|'
// separates nothing.
constexpr uint32_t kMacJapanese = 1;

// With their encodings; so a failed test shows them.
using Shown = std::vector<std::pair<std::string, uint32_t>>;
Shown Show(const auto& texts) {
  Shown shown;
  for (const string& text : texts) shown.emplace_back(text.Bytes(), text.Encoding());
  return shown;
}

// Takes over the array that the function answers. The strings are made from its elements before
// `array` goes away at the return, so the result doesn't depend on it.
Texts Split(RuntimeArray* (*function)(stringStorage*, stringStorage*), const string& source, const string& separator) {
  auto array = ArrayReference::Adopt(function(source.storage(), separator.storage()));
  EXPECT_TRUE(array);
  std::span elements = Elements<stringStorage*>(array.get());
  return Texts(elements.begin(), elements.end());
}

ArrayReference MakeArray(const Texts& texts) {
  ArrayReference array = NewArray(kElementString);
  for (const string& text : texts) AppendString(array.get(), text.storage());
  return array;
}
// The temporary array lives until the whole expression is done, so StringJoin can read it
// throughout.
string Join(const Texts& texts, const string& separator) {
  return string::Adopt(StringJoin(MakeArray(texts).get(), separator.storage()));
}

// One separator more makes one field more, also at the ends, but an empty source has no field at
// all. Matches don't overlap: "aaaa" holds "aa" at 0 and at 2, which leaves three empty fields.
// Case is ignored, and the separator is compared as characters, not bytes: 0x8E in Mac Roman finds
// both é and É in UTF-8.
TEST(Fields, LieBetweenSeparators) {
  struct {
    string source, separator;
    std::vector<std::string_view> want;
  } cases[] = {
      {"a,b,,c", ",", {"a", "b", "", "c"}},
      {"a,", ",", {"a", ""}},
      {",", ",", {"", ""}},
      {"", ",", {}},
      {"abc", ",", {"abc"}},
      {"aaaa", "aa", {"", "", ""}},
      {"a, b,c, d,", ", ", {"a", "b,c", "d,"}},
      {"aXbxc", "x", {"a", "b", "c"}},
      {"one AND two", " and ", {"one", "two"}},
      {{"1é2É3", kUTF8}, {"\x8E", kMacRoman}, {"1", "2", "3"}},
      {{"a?b", kMacRoman}, {"日", kUTF8}, {"a?b"}},  // which Mac Roman lacks
      {{"\0a\0X\0b"sv, kUTF16}, "x", {"\0a"sv, "\0b"sv}},
      {{"a\0,\0\0,\0b"sv, kUTF16}, ",", {"a\0,\0"sv, "\0b"sv}},  // also between the units
      {{"\0\0\0a\0\0\0,\0\0\0b"sv, kUTF32}, ",", {"\0\0\0a"sv, "\0\0\0b"sv}},
      {{"\x83|a|b", kMacJapanese}, "|", {"\x83|a", "b"}},  // also inside of a character
      {{"a\xFF,b", kUnknownEncoding}, ",", {"a\xFF", "b"}},
      {{"a\xFF,b", kUnknownEncoding}, {std::string_view("\0,", 2), kUTF16}, {"a\xFF", "b"}},
  };
  for (auto& c : cases) {
    // Names the row by its index when a check below fails.
    SCOPED_TRACE(&c - cases);
    Texts want;
    // Fields take the label of the source, whatever the separator's is.
    for (std::string_view field : c.want) want.emplace_back(field, c.source.Encoding());
    EXPECT_EQ(Show(Split(StringSplit, c.source, c.separator)), Show(want));
    EXPECT_EQ(countFields(c.source, c.separator), std::ssize(want));
    Texts fields;
    // Fields are numbered from 1, so picking them one after the other must give the same list as
    // splitting.
    for (int n = 1; n <= std::ssize(want); ++n) fields.push_back(nthField(c.source, c.separator, n));
    EXPECT_EQ(Show(fields), Show(want));
    // Numbers outside of 1 to the count find nothing. The two extremes would overflow in careless
    // arithmetic on n.
    for (int n : {INT32_MIN, -1, 0, static_cast<int>(want.size()) + 1, INT32_MAX})
      EXPECT_TRUE(nthField(c.source, c.separator, n).empty()) << n;
  }
}

// The B functions compare bytes, so case counts: "x" leaves "aXb" whole.
TEST(Fields, LieBetweenBytes) {
  string source("aXbx\0c\xC3\xA9"sv, kUTF8);
  EXPECT_EQ(Show(Split(StringSplitB, source, "x")), Show(Texts{{"aXb", kUTF8}, {"\0c\xC3\xA9"sv, kUTF8}}));
  // 0xA9 is the second byte of é in UTF-8. It separates here although it cuts a character and is
  // labelled otherwise, and the field behind it is empty.
  EXPECT_EQ(countFieldsB(source, {"\xA9", kMacRoman}), 2);
  EXPECT_EQ(nthFieldB(source, {"\0"sv, kMacRoman}, 2).Bytes(), "c\xC3\xA9");
  EXPECT_TRUE(nthFieldB(source, "x", 3).empty());
  // Splitting nothing gives an array without elements, not null; Split checks that.
  EXPECT_EQ(Split(StringSplitB, "", "x").size(), 0);
}

TEST(Fields, AreFoundInLongTexts) {
  // The seed is fixed, so a failure comes back with the same texts.
  std::minstd_rand random(1);
  // Some of these can overlap themselves: in ",b,b," only the first ",b," counts, as the search
  // goes on behind it.
  for (const std::string& separator : std::vector<std::string>{",", ",,", ",b,", "b", std::string(65, ',')}) {
    std::string source;
    for (size_t length = random() % 1000; source.size() < length;) source += ",,,ab"[random() % 5];
    // Guarantees at least one match, also for the 65 commas that chance hardly ever makes.
    source += separator + "a";
    // These are plain pairs, not strings, so the label of an empty field, kASCII, has to be
    // spelled out.
    Shown want;
    size_t begin = 0;
    for (size_t end; (end = source.find(separator, begin)) != source.npos; begin = end + separator.size())
      want.emplace_back(source.substr(begin, end - begin), end == begin ? kASCII : kUTF8);
    want.emplace_back(source.substr(begin), begin == source.size() ? kASCII : kUTF8);
    // Both must agree here, as the texts are ASCII and have no capitals.
    for (auto* function : {StringSplit, StringSplitB})
      EXPECT_EQ(Show(Split(function, {source, kUTF8}, {separator, kUTF8})), want) << separator;
  }
}

// An empty separator makes StringSplit give characters and StringSplitB single bytes. What makes
// no whole character stays a field of its own: half of a surrogate pair, an odd last byte, or a
// first byte without its second.
TEST(Fields, WithoutASeparatorAreCharacters) {
  struct {
    string source;
    std::vector<std::string_view> want;
  } cases[] = {
      {"abc", {"a", "b", "c"}},
      {"", {}},
      {{"aé😀", kUTF8}, {"a", "é", "😀"}},
      {{"\0a\xD8\x3D\xDE\x00\xD8\x3D\0b\0"sv, kUTF16}, {"\0a"sv, "\xD8\x3D\xDE\x00"sv, "\xD8\x3D", "\0b"sv, "\0"sv}},
      {{"\x82\xA0z\x82", kMacJapanese}, {"\x82\xA0", "z", "\x82"}},
      {{"\x8E?", kMacRoman}, {"\x8E", "?"}}};
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Texts want, bytes;
    for (std::string_view character : c.want) want.emplace_back(character, c.source.Encoding());
    // Single bytes lose the label of the source.
    for (char byte : c.source.Bytes()) bytes.emplace_back(std::string_view(&byte, 1), kUnknownEncoding);
    EXPECT_EQ(Show(Split(StringSplit, c.source, "")), Show(want));
    EXPECT_EQ(Show(Split(StringSplitB, c.source, "")), Show(bytes));
    // Counting doesn't follow splitting here: "abc" splits into three, yet counts as one field,
    // and picking the first answers nothing.
    EXPECT_EQ(countFields(c.source, ""), !c.source.empty());
    EXPECT_EQ(countFieldsB(c.source, ""), !c.source.empty());
    EXPECT_TRUE(nthField(c.source, "", 1).empty());
  }
}

// The place of the last field is remembered.
TEST(NthField, AnswersInAnyOrder) {
  string first("a,b,c", kUTF8), second("1,2;3", kUTF8), comma(","), semicolon(";");
  EXPECT_EQ(nthField(first, comma, 3).Bytes(), "c");
  EXPECT_EQ(nthField(first, comma, 3).Bytes(), "c");
  // Field 3 was just found, but there is no fourth; the remembered place mustn't be answered
  // instead.
  EXPECT_EQ(nthField(first, comma, 4).Bytes(), "");
  // Field 2 lies before the remembered one, so the search can't just go on from there.
  EXPECT_EQ(nthField(first, comma, 2).Bytes(), "b");
  // Now the source changes, then the separator; a place found for one pair says nothing about
  // another.
  EXPECT_EQ(nthField(second, comma, 2).Bytes(), "2;3");
  EXPECT_EQ(nthField(second, semicolon, 2).Bytes(), "3");
  EXPECT_EQ(nthField(second, "3", 1).Bytes(), "1,2;");

  string letters("axbXc", kUTF8);
  EXPECT_EQ(nthField(letters, "x", 2).Bytes(), "b");
  // Text, separator and number are the same as before, but bytes keep their case: only the first x
  // separates.
  EXPECT_EQ(nthFieldB(letters, "x", 2).Bytes(), "bXc");

  string relabelled("\0a\0,\0b"sv, kUTF8);
  EXPECT_EQ(nthField(relabelled, comma, 2).Bytes(), "\0b"sv);
  // Storage and bytes stay, only the label changes. Read as UTF-8, the first field would be
  // "\0a\0"; as UTF-16 the comma takes two bytes, which leaves "\0a".
  relabelled.storage()->encoding = kUTF16;
  EXPECT_EQ(nthField(relabelled, comma, 1).Bytes(), "\0a"sv);
}

// Without a match the only field is the source, and it comes as the same storage, not as a copy.
TEST(NthField, SharesAWholeText) {
  string source("abc", kUTF8);
  EXPECT_EQ(nthField(source, ",", 1).storage(), source.storage());
  EXPECT_EQ(Split(StringSplit, source, ",")[0].storage(), source.storage());
}

// A single text ignores the separator and its label. Texts of different encodings meet in one that
// holds them all, and one unlabelled text with high bytes leaves the result unlabelled.
TEST(Join, PutsSeparatorsBetweenTexts) {
  std::string longText(40, 'x');
  struct {
    Texts texts;
    string separator;
    string want;
  } cases[] = {
      {{}, ",", ""},
      {{{"a", kMacRoman}}, {",", kUTF8}, {"a", kMacRoman}},
      {{"a", "", "b"}, ",", "a,,b"},
      {{"", ""}, ",", ","},
      {{"", ""}, "", ""},
      {{"a", "b"}, "", "ab"},
      {{"a", {longText, kASCII}, "b"},
       "; and then, after a while, ",
       {"a; and then, after a while, " + longText + "; and then, after a while, b", kASCII}},
      {{{"é", kUTF8}, {"\x8E", kMacRoman}, "a"}, {"\x8E", kMacRoman}, {"ééééa", kUTF8}},
      {{{"\x8E", kMacRoman}, "a"}, {"日", kUTF8}, {"é日a", kUTF8}},  // which Mac Roman lacks
      {{"a", {"\0b"sv, kUTF16}}, ",", {"\0a\0,\0b"sv, kUTF16}},
      {{"", {"é", kUTF8}}, {",", kUnknownEncoding}, {",é", kUTF8}},
      {{{"é", kUTF8}, {"é", kUTF8}}, {"\xFE", kUnknownEncoding}, {"é\xFEé", kUnknownEncoding}},
      {{{"\0\0\0a"sv, kUTF32}, {"\0\0\0b"sv, kUTF32}}, {",", kUnknownEncoding}, {"\0\0\0a\0\0\0,\0\0\0b"sv, kUTF32}},
      // Unlabelled bytes stay as they are, and the others are readable beside them.
      {{{"é", kUTF8}, {"\xFF", kUnknownEncoding}, {"\x8E", kMacRoman}}, ",", {"é,\xFF,é", kUnknownEncoding}},
      {{{"\xFF", kUnknownEncoding}, {"\0\xE9"sv, kUTF16}}, {"\0,"sv, kUTF16}, {"\xFF,é", kUnknownEncoding}},
      {{{"\x8E", kMacRoman}, "a", {"\xFF", kUnknownEncoding}},
       {"\x8E", kMacRoman},
       {"\x8E\x8E"
        "a\x8E\xFF",
        kUnknownEncoding}},
      {{{"\x8E", kMacRoman}, {"\xFF", kUnknownEncoding}}, {"日", kUTF8}, {"é日\xFF", kUnknownEncoding}},
      {{{"\xFE", kUnknownEncoding}, {"\xFF", kUnknownEncoding}}, "", {"\xFE\xFF", kUnknownEncoding}},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(Show(Texts{Join(c.texts, c.separator)}), Show(Texts{c.want}));
  }
  // No array gives null, which differs from an empty array only for callers that look at arrays.
  EXPECT_EQ(StringJoin(nullptr, string(",").storage()), nullptr);
}

TEST(Join, TooLongIsOutOfMemory) {
  // 2048 texts of 2^20 bytes make 2^31, one more than an int32_t holds. The null separator adds
  // nothing.
  string part(std::string(1 << 20, 'x'), kASCII);
  ArrayReference array = MakeArray(Texts(2048, part));
  EXPECT_EQ(Caught([&] { EXPECT_EQ(StringJoin(array.get(), nullptr), nullptr); }), "OutOfMemoryException");
}

TEST(SplitString, CutsAtACharacter) {
  SimpleVector<string> fields;
  auto split = [&](const string& source, int32_t separator) {
    // `fields` still holds the previous result; SplitString has to replace it, or the lists below
    // would grow.
    SplitString(source, separator, fields);
    std::vector<std::string> found;
    for (const string& field : fields) found.emplace_back(field.Bytes());
    return found;
  };
  using Found = std::vector<std::string>;
  // Nothing follows the last separator, so no empty field is made for it, unlike in StringSplit.
  // Empty fields before it stay.
  EXPECT_EQ(split("a.b.", '.'), (Found{"a", "b"}));
  EXPECT_EQ(fields[1].Encoding(), kUTF8);
  EXPECT_EQ(split(".a..b", '.'), (Found{"", "a", "", "b"}));
  EXPECT_EQ(split(".", '.'), Found{""});
  EXPECT_EQ(split("", '.'), Found{});
  EXPECT_EQ(split("aXbx", 'x'), Found{"aXb"});
  // The separator is a code point: 0xE9 is é, which Mac Roman writes as 0x8E.
  EXPECT_EQ(split({"a\x8E"
                   "b",
                   kMacRoman},
                  0xE9),
            (Found{"a", "b"}));
  EXPECT_EQ(TakeAlerts().size(), 0);
  EXPECT_EQ(split({"a€b", kUTF8}, 0x20AC), (Found{"a", "b"}));
  EXPECT_EQ(split("ab", -1), Found{"ab"});
  // Two alerts in all for the last two calls: 0x20AC cuts nevertheless, and -1 leaves the text
  // whole.
  EXPECT_EQ(TakeAlerts().size(), 2);
}

// Unlike SplitString, this one adds to what the list holds.
TEST(Fields, AreAppendedToLists) {
  SimpleVector<string> fields;
  fields.Append("before");
  split("aXb", "x", fields);
  EXPECT_EQ(Show(fields), Show(Texts{"before", "a", "b"}));
}

TEST(ExtractKeyValuePairs, TakesPairsApart) {
  string *keys = nullptr, *values = nullptr;
  EXPECT_EQ(ExtractKeyValuePairs("a=1", "=", "&", &keys, &values), 0);
  EXPECT_EQ(keys, nullptr);
  // "b" has no "=" and is passed over; "c=3=4" keeps only "3", what stands before the second "=".
  // One empty entry follows the pairs in both arrays.
  ASSERT_EQ(ExtractKeyValuePairs("a=1&b&c=3=4", "=", "&", &keys, &values), 2);
  EXPECT_EQ(Show(std::span(keys, 3)), Show(Texts{"a", "c", ""}));
  EXPECT_EQ(Show(std::span(values, 3)), Show(Texts{"1", "3", ""}));
  // The arrays belong to the caller.
  delete[] keys;
  delete[] values;
}
}  // namespace
}  // namespace qz
