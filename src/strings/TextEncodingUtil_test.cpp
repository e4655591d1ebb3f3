/*
 * Checks conversion between encodings, the reading of bytes whose label tells nothing, and the
 * choice of an encoding for two texts. Several tests are tables of inputs with the bytes and
 * labels expected, each walked by one loop. The tests of what is remembered look past the results:
 * they compare storage pointers, change texts in place and count large blocks. In those the order
 * of calls matters, as one call leaves behind what the next is to find.
 */
#include "strings/TextEncodingUtil.h"

#include <gtest/gtest.h>

#include <vector>

#include "qzruntime/strings/fields.h"
namespace qz {
namespace {
constexpr uint32_t kJapaneseMail = 0x820, kGeorgianMac = 23, kUTF16LittleEndian = 0x14000100;

TEST(ConvertEncoding, ConvertsCopiesOrLeavesAlone) {
  using namespace std::literals;
  struct {
    string text;
    uint32_t encoding;
    std::string_view bytes;
    // Where nothing is converted this is the old label: unlabelled bytes stay unlabelled, and
    // MacRoman text that is asked for in kUnknownEncoding stays MacRoman.
    uint32_t label;
  } cases[] = {
      {"abc", kMacRoman, "abc", kMacRoman},
      {"abc", kUTF16, "\0a\0b\0c"sv, kUTF16},
      {string("caf\x8E", kMacRoman), kUTF8, "café", kUTF8},
      {string("café", kUTF8), kMacRoman, "caf\x8E", kMacRoman},
      {string("caf\x8E", kUnknownEncoding), kUTF8, "caf\x8E", kUnknownEncoding},
      {string("Größe, caf\x8E", kUTF8), kUTF8, "Größe, caf\x8E", kUTF8},  // a path keeps its bytes
      {string("Größe, caf\x8E", kUTF8), kMacRoman,
       "Gr\x9A\xA7"
       "e, caf\x8E",
       kMacRoman},
      {"café", kUTF8, "café", kUTF8},  // a C string is labelled ASCII
      {"café", kMacRoman, "caf\x8E", kMacRoman},
      {"caf\x8E", kUTF8, "café", kUTF8},
      {string("caf\x8E", kMacRoman), kUnknownEncoding, "caf\x8E", kMacRoman},
      // Nobody knows this set, but ASCII is ASCII in it too.
      {string("a\xE0", kGeorgianMac), kUTF8, "a\xE0", kGeorgianMac},
      {string("abc", kGeorgianMac), kUTF16, "\0a\0b\0c"sv, kUTF16},
      // All bytes are below 0x80, but they are no ASCII text.
      {string("\x1B$BCf\x1B(B", kJapaneseMail), kUTF8, "中", kUTF8},
      {"abc", kUTF16LittleEndian, "a\0b\0c\0"sv, kUTF16LittleEndian},
  };
  for (auto& c : cases) {
    string result = ConvertEncoding(c.text, c.encoding);
    EXPECT_EQ(result.Bytes(), c.bytes);
    EXPECT_EQ(result.Encoding(), c.label) << c.text.Bytes();
  }
}

TEST(EncodingToRead, TellsWhatNoLabelDoes) {
  struct {
    std::string text;
    uint32_t encoding;
  } cases[] = {
      {"Strasse", kASCII},
      {"Straße", kUTF8},
      {"Stra\xA7"
       "e",
       kMacRoman},
      {"Größe \xE2\x82", kUTF8},  // the last letter is cut, as by Left,
      {"\x9F, Größe", kUTF8},     // or the first one
      {"Gr\xC3", kMacRoman},
      {"\x9F", kMacRoman},
      {"Größe \xFF", kMacRoman},
      {"Größe \xC3!", kMacRoman},
  };
  for (auto& c : cases)
    for (uint32_t label : {kUnknownEncoding, kASCII}) {
      EXPECT_EQ(EncodingToRead(string(c.text, label)), c.encoding) << c.text;
      // The 5000 spaces make the text long enough to be remembered, without changing what its
      // letters say.
      const string longText(std::string(5000, ' ') + c.text, label);
      // Behind the spaces 0x9F is no longer the first byte, so it can't be the rest of a letter
      // that was cut in front. "\x9F, Größe" is therefore UTF-8 alone but MacRoman here.
      const uint32_t encoding = c.text[0] == '\x9F' ? kMacRoman : c.encoding;
      // The first round reads the bytes, the second may go by what was remembered. Both must
      // answer the same.
      for (int time : {1, 2}) EXPECT_EQ(EncodingToRead(longText), encoding) << c.text << ", " << time;
    }
  // A label that tells something wins over the bytes: these are well-formed UTF-8 and are still
  // read as MacRoman.
  EXPECT_EQ(EncodingToRead(string("Straße", kMacRoman)), kMacRoman);
}

// What is known of a text goes on with the longer one that is made from it, which isn't read from its beginning again.
TEST(EncodingToRead, FollowsTextsThatGrow) {
  const std::string spaces(5000, ' ');
  struct {
    std::string begin, added;
    // `first` is the reading of the beginning alone, `then` that of the joined text. "\xC3" ends
    // as half a letter, and "\xB6" completes it to "ö", so the reading may turn from MacRoman to
    // UTF-8.
    uint32_t first, then;
  } cases[] = {
      {"", "plain", kASCII, kASCII},
      {"", "größer", kASCII, kUTF8},
      {"", "gr\x9A", kASCII, kMacRoman},
      {"größer", " \xFF", kUTF8, kMacRoman},
      {"\xC3", "\xB6", kMacRoman, kUTF8},  // a letter that came in two pieces
      {"ö\xC3", "\xB6", kUTF8, kUTF8},
      {"ö\xC3", "!", kUTF8, kMacRoman},
      {"\xFF", "größer", kMacRoman, kMacRoman},
  };
  for (auto& c : cases) {
    const string text(spaces + c.begin, kUnknownEncoding);
    // Has to come before the joining: it makes the reading of the shorter text known, which the
    // longer one then starts from.
    EXPECT_EQ(EncodingToRead(text), c.first) << c.begin;
    EXPECT_EQ(EncodingToRead(text + string(c.added, kUnknownEncoding)), c.then) << c.begin << c.added;
  }
  string text(spaces + "ö", kUnknownEncoding);
  EXPECT_EQ(EncodingToRead(text), kUTF8);
  // 0xFF can't occur in UTF-8, so a text read from its beginning would now be MacRoman. That the
  // answer is still UTF-8 after twenty joinings shows that each text took over what was known of
  // the one before.
  const_cast<char*>(text.CString())[0] = '\xFF';
  for (int step = 0; step < 20; ++step) text = text + string("!", kUnknownEncoding);
  EXPECT_EQ(EncodingToRead(text), kUTF8);
}

TEST(ConvertEncoding, RemembersTheLastText) {
  string text("caf\x8E", kMacRoman);
  string result = ConvertEncoding(text, kUTF8);
  // The same storage, not just the same bytes: the second call converted nothing.
  EXPECT_EQ(ConvertEncoding(text, kUTF8).storage(), result.storage());
  // The target counts too. Four characters make 8 bytes of UTF-16, where the remembered UTF-8
  // result has 5.
  EXPECT_EQ(ConvertEncoding(text, kUTF16).Length(), 8u);
  text.MutableChar(0) = 'C';
  // The text was changed in place and its storage may be the same, so an old result must not come
  // back. The units are big-endian: byte 0 is the zero, byte 1 the letter.
  EXPECT_EQ(ConvertEncoding(text, kUTF16).Bytes()[1], 'C');
  text.storage()->encoding = 7;  // as a plug-in does: now it is Cyrillic
  // Neither the bytes nor the storage changed, just the label, and 0x8E is another letter under
  // it. So what is remembered must depend on the label as well.
  EXPECT_EQ(ConvertEncoding(text, kUTF8).Bytes(), "CafО");
}

// Its readers stop at a unit of 0.
// Loops over some long texts convert each once. Beyond that nothing stays, however many texts there are.
TEST(ConvertEncoding, RemembersSomeTexts) {
  const int64_t before = CountLargeBlocks();
  std::vector<string> few, many;
  for (int i = 0; i < 100; ++i) few.push_back(string(std::string(100'000, '\x8E'), kMacRoman));
  // Bare pointers, which own nothing: the test itself doesn't keep the converted texts alive.
  std::vector<stringStorage*> converted;
  for (const string& text : few) converted.push_back(text.GetUTF8String().storage());
  // A second pass over all hundred texts finds each result of the first, not just the last one.
  for (size_t i = 0; i < few.size(); ++i) EXPECT_EQ(few[i].GetUTF8String().storage(), converted[i]);
  for (int i = 0; i < 4000; ++i) many.push_back(string(std::string(500, '\x8E'), kMacRoman));
  const string comma(",", kASCII);
  for (const string& text : many) {
    text.GetUTF8String();
    const string wide = ConvertText(text, kMacRoman, kUTF32);
    // 500 characters of four bytes are 2000. The text holds no comma, so its first field is the
    // whole of it.
    EXPECT_EQ(string::Adopt(StringNthField(wide.storage(), comma.storage(), 1)).Length(), 2000u);
  }
  // The 4100 source texts are still held by the two vectors. Beyond their number, fewer than 2500
  // large blocks may be left by all the conversions.
  EXPECT_LT(CountLargeBlocks() - before, 4100 + 2500);
  many.clear();
  few.clear();
  // Once the source texts are gone, nothing converted from them may stay either, so the count has
  // to be exactly the old one.
  EXPECT_EQ(CountLargeBlocks(), before);
}

// A unit has two bytes, so the single zero behind a C string wouldn't end the text. With one
// character the text is bytes 0 and 1, and bytes 2 and 3 must both be 0.
TEST(ConvertEncoding, EndsUTF16WithAWholeZero) {
  for (size_t length : {1, 100, 1'000'000}) {
    string result = ConvertEncoding(string(std::string(length, '\x8E'), kMacRoman), kUTF16);
    ASSERT_EQ(result.Length(), length * 2);
    EXPECT_EQ(result.CString()[length * 2], 0);
    EXPECT_EQ(result.CString()[length * 2 + 1], 0);
    EXPECT_GE(result.storage()->bufferSize, length * 2 + 3);
  }
}

TEST(CommonEncoding, SharesBytesWhereItCan) {
  struct {
    uint32_t first, second;
    // kASCII and kUTF8 share kUTF8 in both columns, as ASCII's bytes are the same there. kMacRoman
    // and kUTF8 share nothing until a form of Unicode is allowed.
    uint32_t bytes, any;  // without and with a form of Unicode
  } cases[] = {
      {kMacRoman, kMacRoman, kMacRoman, kMacRoman}, {kASCII, kUTF8, kUTF8, kUTF8},
      {kASCII, kMacRoman, kMacRoman, kMacRoman},    {kASCII, kUTF16, kUnknownEncoding, kUTF16},
      {kASCII, kUTF32, kUnknownEncoding, kUTF8},    {kMacRoman, kUTF16, kUnknownEncoding, kUTF16},
      {kMacRoman, kUTF8, kUnknownEncoding, kUTF8},  {kUTF8, kUTF16, kUnknownEncoding, kUTF8},
      {kMacRoman, 7, kUnknownEncoding, kUTF8},
  };
  // Each pair is asked in both orders, because the answer must not depend on which text comes
  // first.
  for (auto& c : cases) {
    EXPECT_EQ(CommonEncoding(c.first, c.second, false), c.bytes) << c.first << " " << c.second;
    EXPECT_EQ(CommonEncoding(c.second, c.first, false), c.bytes) << c.first << " " << c.second;
    EXPECT_EQ(CommonEncoding(c.first, c.second, true), c.any) << c.first << " " << c.second;
    EXPECT_EQ(CommonEncoding(c.second, c.first, true), c.any) << c.first << " " << c.second;
  }
}

TEST(ConvertToSameEncoding, ConvertsOnlyWhereItMust) {
  string roman("\x8E", kMacRoman);
  // An empty text takes the encoding of the other. Where one text is unlabelled or in a set that
  // can't be converted, both keep their bytes and the pair is kUnknownEncoding.
  struct {
    string first, second;
    uint32_t encoding;
    std::string_view firstBytes, secondBytes;
  } cases[] = {
      {"", "", kASCII, "", ""},
      {"", roman, kMacRoman, "", "\x8E"},
      {roman, "", kMacRoman, "\x8E", ""},
      {roman, "a", kMacRoman, "\x8E", "a"},
      {roman, string("é", kUTF8), kUTF8, "é", "é"},
      {roman, string("\x20\xAC", kUTF16), kUTF16, std::string_view("\0\xE9", 2), "\x20\xAC"},
      {roman, string("\x8E", kUnknownEncoding), kUnknownEncoding, "\x8E", "\x8E"},
      {string("\xE0", kGeorgianMac), roman, kUnknownEncoding, "\xE0", "\x8E"},
  };
  for (auto& c : cases) {
    TextPair both = ConvertToSameEncoding(c.first, c.second);
    EXPECT_EQ(both.encoding, c.encoding);
    EXPECT_EQ(both.first.Bytes(), c.firstBytes);
    EXPECT_EQ(both.second.Bytes(), c.secondBytes);
  }
}

TEST(GetEncodingFromFont, KnowsTheSystemFonts) {
  // Case doesn't matter, and a longer name such as "Systematic" is accepted, while the shorter
  // "Sys" below is not.
  for (const char* name : {"System", "SYSTEM", "Systematic", "smallsystem"})
    EXPECT_EQ(GetEncodingFromFont(name), kMacRoman) << name;
  for (const char* name : {"", "Sys", "No such font"}) EXPECT_EQ(GetEncodingFromFont(name), kUnknownEncoding) << name;
  EXPECT_EQ(GetSystemEncoding(), kMacRoman);
}

TEST(ContainsOnlyLowBytes, FindsAHighByteAnywhere) {
  std::vector<char> bytes(150, 'a');
  // Different starts and a length of 140 also try a check that takes several bytes at a time, at
  // its unaligned ends. The 150 bytes suffice for the last start: 7 + 140 is 147.
  for (size_t start : {0, 1, 7}) {
    EXPECT_TRUE(ContainsOnlyLowBytes(&bytes[start], 140));
    for (size_t i = 0; i < 140; ++i) {
      bytes[start + i] = '\x80';
      EXPECT_FALSE(ContainsOnlyLowBytes(&bytes[start], 140)) << i;
      // With length i the text ends just before the high byte, which must not count then.
      EXPECT_TRUE(ContainsOnlyLowBytes(&bytes[start], i)) << i;
      // Put back, so that each round has one high byte and no more.
      bytes[start + i] = 'a';
    }
  }
}
}  // namespace
}  // namespace qz
