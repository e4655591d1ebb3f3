/*
 * Checks the functions that cut, measure and number texts, by bytes and by characters. Small
 * lambdas wrap the exported functions, so that each result is owned by a string and freed. Tables
 * cover known texts and the limits of int32_t; after them, loops over the convertible encodings
 * compare the functions with each other and feed them arbitrary bytes. Many checks compare storage
 * pointers, because a cut that keeps everything has to return the same text, and an empty result
 * is null.
 */
#include "qzruntime/strings/basicstr.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "qzruntime/strings/StringUtils.h"
#include "qzruntime/strings/fields.h"
#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
constexpr uint32_t kMacJapanese = 1, kGB18030 = 0x632, kEUCJP = 0x920;

// The exported functions hand over ownership, so a result that isn't adopted would leak.
string Take(stringStorage* owned) { return string::Adopt(owned); }

TEST(BasicStr, CutsBytes) {
  // Labelled UTF-8 on purpose: a plain literal would be ASCII, and a label lost in cutting might
  // go unnoticed.
  string s("uvwxyz", kUTF8);
  auto left = [&](int32_t count) { return Take(StringLeft(s.storage(), count)); };
  auto right = [&](int32_t count) { return Take(StringRight(s.storage(), count)); };
  auto mid = [&](int32_t start) { return Take(StringMid2(s.storage(), start)); };
  auto mid3 = [&](int32_t start, int32_t length) { return Take(StringMid3(s.storage(), start, length)); };
  // Places before the text use up the length: mid3(-1, 3) covers the places -1, 0 and 1, of which
  // just 1 exists, so it is "u". With mid3(-2, 3) the last place is 0 and nothing is left.
  struct {
    string got;
    const char* want;
  } cases[] = {
      {left(0), ""},
      {left(2), "uv"},
      {right(-1), ""},
      {right(2), "yz"},
      {mid(2), "vwxyz"},
      {mid(7), ""},
      {mid(INT32_MAX), ""},
      {mid3(2, 3), "vwx"},
      {mid3(5, INT32_MAX), "yz"},
      {mid3(0, 3), "uv"},
      {mid3(-1, 3), "u"},
      {mid3(-2, 3), ""},
      {mid3(2, -1), ""},
      {mid3(INT32_MIN, INT32_MAX), ""},
      {mid3(INT32_MIN, INT32_MIN), ""},
      {mid3(7, 1), ""},
  };
  for (auto& c : cases) {
    EXPECT_EQ(c.got.Bytes(), c.want) << &c - cases;
    // An empty result has no label to keep, so it isn't asked for one.
    if (!c.got.empty()) {
      EXPECT_EQ(c.got.Encoding(), kUTF8);
    }
  }
  // By bytes a negative count for Left means the whole text, while Right gives nothing for it. The
  // character functions below give nothing in both cases.
  for (const string& whole : {left(6), left(-1), left(INT32_MIN), right(6), right(INT32_MAX), mid(1), mid(0),
                              mid(INT32_MIN), mid3(1, 6), mid3(1, INT32_MAX), mid3(0, 7)})
    EXPECT_EQ(whole.storage(), s.storage());
}

// Each text is three characters, the first of them 'a'.
TEST(BasicStr, CutsCharacters) {
  struct {
    uint32_t encoding;
    std::string_view first, second, third;
    // For the Unicode encodings this is the code point, for the others the character's bytes read
    // as one number, such as 0x8FABB1 for three bytes.
    uint32_t secondCode;
  } texts[] = {
      {kMacRoman, "a", "\x8E", "b", 0x8E},
      {kUTF8, "a", "\xC3\xA9", "\xF0\x9F\x98\x80", 0xE9},
      {kUTF16, "\0a"sv, "\x20\xAC", "\xD8\x3D", 0x20AC},
      {kMacJapanese, "a", "\x82\xA0", "\x82\x82", 0x82A0},
      {kEUCJP, "a", "\x8F\xAB\xB1", "\xC6\xFC", 0x8FABB1},
      {kGB18030, "a", "\xD6\xD0", "\x94\x39\xFC\x36", 0xD6D0},
      {kUTF32, "\0\0\0a"sv, "\0\0\x20\xAC"sv, "\0\1\xF6\0"sv, 0x20AC},
  };
  for (auto& t : texts) {
    SCOPED_TRACE(t.encoding);
    std::string all = std::string(t.first) + std::string(t.second) + std::string(t.third);
    std::string firstTwo = all.substr(0, t.first.size() + t.second.size()), lastTwo = all.substr(t.first.size());
    string s(all, t.encoding);
    auto mid3 = [&](int32_t start, int32_t length) { return Take(StringDBCSMid3(s.storage(), start, length)); };
    auto mid = [&](int32_t start) { return Take(StringDBCSMid2(s.storage(), start)); };
    auto left = [&](int32_t count) { return Take(StringDBCSLeft(s.storage(), count)); };
    auto right = [&](int32_t count) { return Take(StringDBCSRight(s.storage(), count)); };

    EXPECT_EQ(StringDBCSLen(s.storage()), 3);
    // By bytes the length is that of the whole buffer, whatever the label says.
    EXPECT_EQ(StringLen(s.storage()), static_cast<int32_t>(all.size()));
    EXPECT_EQ(left(2).Bytes(), firstTwo);
    EXPECT_EQ(right(1).Bytes(), t.third);
    EXPECT_EQ(right(2).Bytes(), lastTwo);
    EXPECT_EQ(mid(2).Bytes(), lastTwo);
    EXPECT_EQ(mid3(2, 1).Bytes(), t.second);
    EXPECT_EQ(mid3(2, INT32_MAX).Bytes(), lastTwo);
    EXPECT_EQ(mid3(0, 2).Bytes(), t.first);
    // Covers the places -3 to 1, so just the first character is left of five.
    EXPECT_EQ(mid3(-3, 5).Bytes(), t.first);
    EXPECT_EQ(mid3(2, 1).Encoding(), t.encoding);
    EXPECT_EQ(StringDBCSAsc(s.storage()), 'a');
    EXPECT_EQ(static_cast<uint32_t>(StringDBCSAsc(mid(2).storage())), t.secondCode);

    // The storage has to be the same even where the cut is made on a UTF-8 copy, as for UTF-32.
    // mid3(-1, 5) reaches exactly to the third character.
    for (const string& whole : {left(3), left(INT32_MAX), right(3), right(INT32_MAX), mid(1), mid(0), mid(INT32_MIN),
                                mid3(1, 3), mid3(1, INT32_MAX), mid3(-1, 5)})
      EXPECT_EQ(whole.storage(), s.storage());
    // Nothing left means null, not a text of length 0. mid3(0, 1) covers just the place in front
    // of the text.
    for (const string& none : {left(0), left(-1), right(0), right(INT32_MIN), mid(4), mid(INT32_MAX), mid3(1, 0),
                               mid3(0, 1), mid3(INT32_MIN, INT32_MAX), mid3(4, 1), mid3(INT32_MAX, INT32_MAX)})
      EXPECT_EQ(none.storage(), nullptr);
  }
}

template <class Use>
void EachEncoding(Use use) {
  // Goes through the numbers and leaves out those that can't be converted. The Unicode bases are
  // skipped here, and forms of 0x100 follow in the second loop.
  for (uint32_t set = 0; set <= 0xA08; ++set)
    if (!IsUnicodeBase(set) && CanConvertText(set, kUTF8)) use(set);
  for (uint32_t form = 1; form < 8; ++form) use(CreateTextEncoding(0x100, 0, form));
}

// Len, Left, Mid, InStr, Split and NthField mean the same characters.
TEST(BasicStr, AgreesAboutCharactersInEveryEncoding) {
  EachEncoding([](uint32_t encoding) {
    SCOPED_TRACE(testing::Message() << std::hex << encoding);
    const auto read = [](stringStorage* owned) { return std::string(Take(owned).GetUTF8String().Bytes()); };
    std::vector<std::string> letters;
    for (const char* each : {"a", "é", "ж", "α", "א", "ش", "ก", "日", "中", "ー", "한", "ı", "€", "😀", "𠀀", "z"}) {
      const string letter(each, kUTF8);
      // A set has just some of these letters. One that doesn't survive the way there and back is
      // left out, so that the counts below hold for each set.
      if (ConvertEncoding(letter, encoding).GetUTF8String().Bytes() == letter.Bytes()) letters.push_back(each);
    }
    if (letters.empty()) return;  // Dingbats
    std::string all;
    for (const std::string& letter : letters) all += letter;
    const string text = ConvertEncoding(string(all, kUTF8), encoding);
    const auto count = static_cast<int32_t>(letters.size());
    ASSERT_EQ(StringDBCSLen(text.storage()), count);
    // ASCII can be joined in place where the encoding contains it. Else both texts go to UTF-8,
    // the encoding that can hold them.
    EXPECT_EQ((text + "x").Encoding(), ContainsASCII(encoding) ? encoding : kUTF8);
    for (int32_t i = 1; i <= count; ++i) {
      const std::string& letter = letters[static_cast<size_t>(i - 1)];
      const string found(letter, kUTF8);
      EXPECT_EQ(read(StringDBCSMid3(text.storage(), i, 1)), letter);
      // Two cuts at the same place must fit together: a character lost or doubled between them
      // would show here.
      EXPECT_EQ(read(StringDBCSLeft(text.storage(), i)) + read(StringDBCSMid2(text.storage(), i + 1)), all);
      // The letters all differ, so each one used as separator occurs once, and the second field is
      // everything behind it.
      EXPECT_EQ(read(StringNthField(text.storage(), found.storage(), 2)), all.substr(all.find(letter) + letter.size()));
      EXPECT_EQ(StringInStr(1, text.storage(), found.storage()), i) << letter;
    }
  });
}

// Whatever the bytes are, none is lost between two characters.
TEST(BasicStr, CutsAnyBytesWithoutLoss) {
  // The fixed seed gives the same bytes in each run, so a failure can be repeated.
  std::minstd_rand random(1);
  EachEncoding([&](uint32_t encoding) {
    // UTF-8 can't keep this promise: "\x80\x80z" counts as one character, and the first one is
    // "\x80\x80", so joining would miss the z.
    if (encoding == kUTF8 || SwitchesSets(encoding)) return;
    for (int i = 0; i < 100; ++i) {
      std::string bytes(1 + random() % 12, 0), joined;
      // About two bytes of three are 0x80 or above, so that lead bytes, whole characters and
      // broken ones all come up often.
      for (char& byte : bytes) byte = static_cast<char>(random() % 3 ? 0x80 | random() : random());
      const string text(bytes, encoding);
      const int32_t count = StringDBCSLen(text.storage());
      for (int32_t at = 1; at <= count; ++at) joined += Take(StringDBCSMid3(text.storage(), at, 1)).Bytes();
      ASSERT_EQ(joined, bytes) << std::hex << encoding;
    }
  });
}

TEST(BasicStr, MeasuresLongUTF8Text) {
  std::string text;
  for (int length = 1; length < 40; ++length) {
    // Adds one character per round: two bytes, except at multiples of three, where it is one byte
    // for odd lengths and four for even ones. Length 3 adds "\x7F", length 6 the four bytes.
    text += length % 3 ? "\xC3\xA9" : length % 2 ? "\x7F" : "\xF0\x9F\x98\x80";
    EXPECT_EQ(StringDBCSLen(string(text, kUTF8).storage()), length);
  }
}

TEST(BasicStr, StaysInsideIllFormedText) {
  struct {
    uint32_t encoding;
    std::string_view bytes;
    int32_t length, code;
    // The two ends needn't agree about a broken text. "\0a\1" has one whole unit, which Left takes
    // as "\0a", while Right takes the last two bytes, "a\1".
    std::string_view left, right;  // one character of each end
  } cases[] = {
      {kUTF8, "\xF0", 1, 0xF0, "\xF0", "\xF0"},
      {kUTF8, "\x80\x80z", 1, 0x80, "\x80\x80", "z"},
      {kUTF16, "\1", 0, 0, "\1", "\1"},
      {kUTF16, "\0a\1"sv, 1, 'a', "\0a"sv, "a\1"},
      {kMacJapanese, "\x82", 1, 0x82, "\x82", "\x82"},
      {kMacJapanese, "a\x82", 2, 'a', "a", "\x82"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    string s(c.bytes, c.encoding);
    EXPECT_EQ(StringDBCSLen(s.storage()), c.length);
    EXPECT_EQ(StringDBCSAsc(s.storage()), c.code);
    EXPECT_EQ(Take(StringDBCSLeft(s.storage(), 1)).Bytes(), c.left);
    EXPECT_EQ(Take(StringDBCSRight(s.storage(), 1)).Bytes(), c.right);
    // Nine is more than any of these texts has, so each comes back whole, with its odd or broken
    // bytes.
    EXPECT_EQ(Take(StringDBCSMid3(s.storage(), 1, 9)).storage(), s.storage());
  }
}

TEST(BasicStr, CharacterCodes) {
  struct {
    int32_t code;
    std::string_view byte, character;
    // One label serves both functions. 0x82A0 gives "\xA0" by bytes and "\x82\xA0" by characters,
    // unlabelled in both cases. Of 65536 + 65 the upper bits are dropped, so two bytes, 0 and 'A',
    // are left.
    uint32_t byteEncoding;
  } cases[] = {{0, "\0"sv, "\0"sv, kASCII},
               {65, "A", "A", kASCII},
               {200, "\xC8", "\xC8", kUnknownEncoding},
               {-1, "\xFF", "\xFF", kUnknownEncoding},
               {321, "A", "\x01\x41", kUnknownEncoding},
               {0x82A0, "\xA0", "\x82\xA0", kUnknownEncoding},
               {65536 + 65, "A", "\0A"sv, kUnknownEncoding}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.code);
    EXPECT_EQ(Take(StringChr(c.code)).Bytes(), c.byte);
    EXPECT_EQ(Take(StringChr(c.code)).Encoding(), c.byteEncoding);
    EXPECT_EQ(Take(StringDBCSChr(c.code)).Bytes(), c.character);
    EXPECT_EQ(Take(StringDBCSChr(c.code)).Encoding(), c.byteEncoding);
  }
  // The byte function ignores the label: 0xC8 alone is no whole UTF-8 character, and its value is
  // returned all the same.
  EXPECT_EQ(StringAsc(string("\xC8", kUTF8).storage()), 0xC8);
}

TEST(BasicStr, EmptyTextStaysEmpty) {
  // Null is the empty text, for which lengths and codes are all 0.
  EXPECT_EQ(StringDBCSLen(nullptr) + StringLen(nullptr) + StringDBCSAsc(nullptr) + StringAsc(nullptr), 0);
  for (stringStorage* none : {StringDBCSLeft(nullptr, 1), StringDBCSRight(nullptr, 1), StringDBCSMid2(nullptr, 1),
                              StringDBCSMid3(nullptr, 1, 1), StringLeft(nullptr, -1), StringRight(nullptr, 1),
                              StringMid2(nullptr, 1), StringMid3(nullptr, 1, 1)})
    EXPECT_EQ(none, nullptr);
}
}  // namespace
}  // namespace qz
