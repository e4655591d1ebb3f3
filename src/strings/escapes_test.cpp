#include "strings/escapes.h"

#include <gtest/gtest.h>

#include <string>

namespace qz {
namespace {
using namespace std::string_literals;

struct Case {
  std::string text, want;
};

TEST(Escapes, URLComponents) {
  Case encoded[] = {{"", ""}, {"a b/c~", "a%20b%2Fc%7E"}, {"caf\xC3\xA9", "caf%C3%A9"}, {"Az09-_.", "Az09-_."}};
  for (auto& c : encoded) {
    string text = EncodeURLComponent(string(c.text, kUTF8));
    EXPECT_EQ(text.Bytes(), c.want);
    EXPECT_EQ(text.Encoding(), kASCII);
    EXPECT_EQ(DecodeURLComponent(text, kUTF8).Bytes(), c.text);
  }
  Case decoded[] = {{"a%2fb%2Fc", "a/b/c"}, {"a+b", "a+b"},     {"%25%32%35", "%25"},   {"100%", "100%"},
                    {"1%4", "1%4"},         {"%zzab", "%zzab"}, {"50% off", "50% off"}, {"%%41", "%%41"}};
  for (auto& c : decoded) EXPECT_EQ(DecodeURLComponent(c.text.c_str(), kUTF8).Bytes(), c.want) << c.text;
  EXPECT_EQ(DecodeURLComponent("a", kMacRoman).Encoding(), kMacRoman);
}

TEST(Escapes, Backslashes) {
  std::string all;
  for (int byte = 0; byte < 256; ++byte) all += static_cast<char>(byte);
  string encoded = EncodeBackslashEscape(string(all, kMacRoman));
  EXPECT_EQ(encoded.Bytes().substr(0, 4 * 7 + 2 * 7 + 4), R"(\x00\x01\x02\x03\x04\x05\x06\a\b\t\n\v\f\r\x0E)");
  EXPECT_EQ(encoded.Encoding(), kASCII);
  EXPECT_EQ(DecodeBackslashEscape(encoded).Bytes(), all);

  EXPECT_EQ(EncodeBackslashEscape(string("\t'??\"\\ \x7F\xC8", kMacRoman)).Bytes(), R"(\t\'\?\?\"\\ \x7F\xC8)");
  Case decoded[] = {{R"(\x41\x6ab)", "Ajb"}, {R"(\q)", "q"},     {R"(a\)", "a\\"},    {R"(\\\)", "\\\\"},
                    {R"(\x)", "x"},          {R"(\x4)", "\x04"}, {R"(\x4?)", "\x04"}, {R"(\xzz1)", "S1"}};
  for (auto& c : decoded) EXPECT_EQ(DecodeBackslashEscape(c.text.c_str()).Bytes(), c.want) << c.text;
  EXPECT_EQ(DecodeBackslashEscape("a").Encoding(), kUTF8);
}

TEST(Escapes, ExportsHandOverAReference) {
  string text = "a\n";
  string encoded = string::Adopt(EncodeBackslashEscapeString(text.storage()));
  EXPECT_EQ(encoded.Bytes(), "a\\n");
  EXPECT_EQ(string::Adopt(DecodeBackslashEscapeString(encoded.storage())).Bytes(), "a\n");
  EXPECT_EQ(DecodeBackslashEscapeString(nullptr), nullptr);
}
}  // namespace
}  // namespace qz
