/*
 * Runs captions in several encodings through the stripping and compares bytes, encoding and
 * mnemonic. Where nothing is to change, the storage pointers are compared as well, which shows
 * that no copy was made.
 */
#include "strings/captions.h"

#include <gtest/gtest.h>

#include "platform/toolbox/Script.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
constexpr uint32_t kMacJapanese = 1;

TEST(Captions, StripAmpersand) {
  // In the last case 0xB1 is a whole character and 0x82 takes the "&" as its second byte, so only
  // the first "&" is a marker.
  struct {
    std::string_view caption, want;
    uint32_t mnemonic, encoding = kASCII;
  } cases[] = {
      {"&File", "File", 'F'},
      {"Save && Quit", "Save & Quit", 0},
      {"A&", "A", 0},
      {"O'Brien & &Sons", "O'Brien & Sons", 'S'},
      {"\0a\0&\0 \0b"sv, "\0a\0&\0 \0b"sv, 0, kUTF16},
      {"&a&b", "ab", 'b'},
      {"&a&&", "a&", 'a'},
      {"&&&c", "&c", 'c'},
      {"&\x83t", "\x83t", 0x83, kMacRoman},
      {"&\xC3\x89t\xC3\xA9", "\xC3\x89t\xC3\xA9", 0xC9, kUTF8},
      {"&\xC3", "\xC3", 0xC3, kUTF8},
      {"\x26\0\0&\x20\xAC\0&"sv, "\x26\0\x20\xAC"sv, 0x20AC, kUTF16},
      {"&\x82\xA0", "\x82\xA0", 0x3042, kMacJapanese},
      {"&\xB1\x82&a", "\xB1\x82&a", 0xB1, kMacJapanese},  // no marker: the second byte of a character
  };
  for (auto& c : cases) {
    // Not 0, so that the cases wanting 0 prove that it is written.
    uint32_t mnemonic = 1;
    string stripped = StripAmpersand(string(c.caption, c.encoding), &mnemonic);
    EXPECT_EQ(stripped.Bytes(), c.want);
    EXPECT_EQ(stripped.Encoding(), c.encoding);
    EXPECT_EQ(mnemonic, c.mnemonic) << c.want;
  }
  string plain = "Quit";
  EXPECT_EQ(StripAmpersand(plain).storage(), plain.storage());
}

TEST(Captions, ConvertToFontScript) {
  for (uint32_t encoding : {kASCII, kUnknownEncoding}) {
    string text("abc", encoding);
    EXPECT_EQ(ConvertToFontScript(text).storage(), text.storage());
  }
  // Only the label is checked, since the font's encoding depends on the current port.
  EXPECT_EQ(ConvertToFontScript(string("\xC3\xA9", kUTF8)).Encoding(), FontScript());
}
}  // namespace
}  // namespace qz
