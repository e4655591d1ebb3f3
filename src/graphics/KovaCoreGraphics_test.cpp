#include "graphics/KovaCoreGraphics.h"

#include <gtest/gtest.h>

#include "strings/KOVAstring.h"

namespace qz {
namespace {
TEST(KovaCoreGraphics, ReadsAnyBytes) {
  constexpr uint32_t kJapanese = 1, kNobodys = 0x777;
  struct {
    std::string_view text;
    uint32_t encoding;
    std::u16string_view want;
  } cases[] = {
      {"", kUTF8, u""},
      {"\x11\x41\x05\x06\x07", kMacRoman, u"\u2318A\u21E7\u2303\u2325"},
      {{"\0\x1F \t\r\n", 6}, kMacRoman, u"\u2400\u241F \t\r\n"},
      {"\x11", kUTF8, u"\x11"},
      {"gr\xC3\xBC\xC3", kUTF8, u"gr\u00FC\uFFFD"},
      {"gr\xFCn", kUTF8, u"gr\uFFFDn"},
      {"\xFC", kUTF8, u"\uFFFD"},
      {"a\xEF\xBF\xBD\x62", kUTF8, u"a\uFFFD\u0062"},  // a real one
      {{"\0a\xD8\x34\xDD\x1E\0", 7}, kUTF16, u"a\U0001D11E"},
      {"\x82\xA0\x82", kJapanese, u"\u3042\uFFFD"},
      {"ab\xFC", kNobodys, u"ab\uFFFD"},
  };
  for (const auto& c : cases) EXPECT_EQ(ToUniChars(c.text, c.encoding), c.want) << &c - cases;
}
}  // namespace
}  // namespace qz
