#include "strings/encodings.h"

#include <gtest/gtest.h>

#include "qzruntime/strings/encodings.h"
#include "qzruntime/strings/lineendings.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
uint32_t TakeCode(RuntimeObject* encoding) { return GetEncodingFromTEObject(Object::Adopt(encoding).get()); }
uint32_t Internet(const char* name) { return TakeCode(getInternetTextEncoding(string(name).storage())); }

TEST(Encodings, AreFoundByNameAndNumber) {
  auto encodings = Object::Adopt(GetEncodingsObject());
  auto property = [&](int number) { return Object::Adopt(EncodingsGetter(encodings.get(), number)); };
  EXPECT_EQ(property(1).get(), property(1).get());
  Object first = property(4), second = property(4);
  EXPECT_NE(first.get(), second.get());
  EXPECT_TRUE(TextEncodingEquals(first.get(), second.get()));
  EXPECT_EQ(GetEncodingFromTEObject(property(77).get()), 0x500u);
  EXPECT_EQ(GetEncodingFromTEObject(property(3).get()), kUTF32);
  EXPECT_FALSE(property(93));

  struct {
    const char* name;
    uint32_t code;
  } cases[] = {{"utf-8", kUTF8},         {"UTF-16", kUTF16},
               {"iso-8859-1", 0x201},    {"Latin1", 0x201},
               {"windows-1252", 0x500},  {"Shift_JIS", 0xA01},
               {"us-ascii", kASCII},     {"utf8", kUTF8},
               {"UTF-16LE", 0x14000100}, {"nonsense", kUnknownEncoding},
               {"", kUnknownEncoding}};
  for (auto& c : cases) EXPECT_EQ(Internet(c.name), c.code) << c.name;
  EXPECT_EQ(string::Adopt(textEncodingInternetName(property(1).get(), 0)).Bytes(), "UTF-8");
  EXPECT_EQ(string::Adopt(textEncodingInternetName(property(43).get(), 0)).Bytes(), "ISO-8859-1");
  EXPECT_EQ(string::Adopt(textEncodingInternetName(property(56).get(), 0)).Bytes(), "IBM437");
}

TEST(Encodings, LabelAndConvertTexts) {
  string raw("\x8E", kUnknownEncoding);  // e acute in Mac Roman
  EXPECT_FALSE(StringGetEncoding(raw.storage()));
  auto roman = Object::Adopt(getTextEncoding(0, 0, 0)), utf8 = Object::Adopt(GetEncodingObjectFromCode(kUTF8));
  string text = string::Adopt(StringSetEncoding(raw.storage(), roman.get()));
  EXPECT_EQ(TakeCode(StringGetEncoding(text.storage())), kMacRoman);
  EXPECT_EQ(string::Adopt(StringConvertEncoding(text.storage(), utf8.get())).Bytes(), "\xC3\xA9");

  auto converter = Object::Adopt(getTextConverter(roman.get(), utf8.get()));
  string converted = string::Adopt(textConverterConvert(converter.get(), raw.storage()));
  EXPECT_EQ(textConverterConvert(nullptr, raw.storage()), nullptr);
  EXPECT_EQ(converted.Bytes(), "\xC3\xA9");
  EXPECT_EQ(converted.Encoding(), kUTF8);
  EXPECT_FALSE(getTextConverter(roman.get(), nullptr));

  auto shiftJIS = Object::Adopt(getTextEncoding(0xA01, 0, 0));
  EXPECT_EQ(string::Adopt(TextEncodingChr(shiftJIS.get(), 0x3042)).Bytes(), "\x30\x42");
  EXPECT_EQ(string::Adopt(TextEncodingChr(utf8.get(), 0x3042)).Bytes(), "\xE3\x81\x82");
}

TEST(Encodings, GuessJapanese) {
  struct {
    const char* bytes;
    uint32_t code;
  } cases[] = {{"\x1B$B", 0x820},      {"\x82\xA0", 0xA01},         {"\xA4\xA2", kUnknownEncoding},
               {"abc\xFD\xA1", 0x920}, {"plain", kUnknownEncoding}, {"\xE1\xFD", 0x920}};
  for (auto& c : cases)
    EXPECT_EQ(TakeCode(guessJapaneseEncoding(string(c.bytes, kUnknownEncoding).storage())), c.code) << c.bytes;
}

TEST(LineEndings, AreReplacedInEveryEncoding) {
  string text("a\r\nb\rc\n\r\n\r", kUTF8), windows("\r\n");
  auto replace = [](const string& source, const string& ending) {
    return string::Adopt(RuntimeReplaceLineEndings(source.storage(), ending.storage()));
  };
  EXPECT_EQ(replace(text, windows).Bytes(), "a\r\nb\r\nc\r\n\r\n\r\n");
  EXPECT_EQ(replace(text, string()).Bytes(), "abc");
  // In UTF-16 the halves of other characters look like line endings.
  string wide = string("\xE0\xA8\x8D\r\xE0\xB4\x80", kUTF8).GetUTF16String();  // U+0A0D, U+0D00
  EXPECT_EQ(replace(wide, string("-")).GetUTF8String().Bytes(), "\xE0\xA8\x8D-\xE0\xB4\x80");
  // What the compiler or a file gives is often unlabelled.
  string pair = string("a\r\nb", kUTF8).GetUTF16String();
  EXPECT_EQ(replace(pair, {"\n", kUnknownEncoding}).Bytes(), string("a\nb").GetUTF16String().Bytes());
  EXPECT_EQ(replace({"a\r\nb", kUnknownEncoding}, string("\n").GetUTF16String()).GetUTF8String().Bytes(), "a\nb");
  string wider = ConvertEncoding(pair, kUTF32);
  EXPECT_EQ(replace(wider, "\n").Bytes(), ConvertEncoding("a\nb", kUTF32).Bytes());
  EXPECT_EQ(string::Adopt(RuntimeEndOfLineAdd(nullptr, string("x").storage())).Bytes(), "\rx");
  EXPECT_EQ(string::Adopt(RuntimeEndOfLineAddRight(nullptr, string("x").storage())).Bytes(), "x\r");
}
}  // namespace
}  // namespace qz
