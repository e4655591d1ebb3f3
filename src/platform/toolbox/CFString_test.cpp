/*
 * Checks the counted texts from both sides: bytes in several encodings become UTF-16 units, and
 * units become bytes again. The cases cover embedded zeros, malformed UTF-8, surrogate pairs, a
 * character that the target lacks and an unknown encoding. The last steps follow the reference
 * count through retain and release.
 */
#include "platform/toolbox/CFString.h"

#include <gtest/gtest.h>

#include <string>

namespace qz {
namespace {
using namespace std::literals;
constexpr uint32_t kMacRoman = 0, kUTF16 = 0x100, kUTF8 = 0x08000100;

std::u16string Units(CFStringRef text) {
  return {reinterpret_cast<const char16_t*>(CFStringGetCharacters(text)), CFStringGetLength(text)};
}

TEST(CFString, ReadsBytes) {
  struct {
    std::string_view bytes;
    uint32_t encoding;
    std::u16string_view want;
  } cases[] = {{"a\0é中😀"sv, kUTF8, u"a\0é中😀"sv},
               {"a\xC3(\xFF", kUTF8, u"a\uFFFD(\uFFFD"},
               {"\0a\x4E\x2D"sv, kUTF16, u"a中"},
               {"\x8E", kMacRoman, u"é"},
               {"", kUTF8, u""}};
  for (auto& c : cases) {
    CFStringRef text = CFStringCreateWithBytes(c.bytes.data(), c.bytes.size(), c.encoding);
    EXPECT_EQ(Units(text), c.want);
    CFRelease(text);
  }
  EXPECT_EQ(CFStringCreateWithBytes("a", 1, 0x7777), nullptr);
}

TEST(CFString, WritesBytes) {
  CFStringRef text = CFStringCreateWithCharacters(reinterpret_cast<const uint16_t*>(u"aé中"), 3);
  struct {
    uint32_t encoding;
    std::string_view want;
  } cases[] = {{kUTF8, "aé中"}, {kUTF16, "\0a\0\xE9\x4E\x2D"sv}, {kMacRoman, "a\x8E?"}, {0x7777, ""}};
  for (auto& c : cases) {
    // Measured first, then filled at just that size; a star left in the string would show that too
    // little was written.
    std::string bytes(CFStringGetBytes(text, c.encoding, '?', nullptr, 0), '*');
    EXPECT_EQ(CFStringGetBytes(text, c.encoding, '?', bytes.data(), bytes.size()), c.want.size());
    EXPECT_EQ(bytes, c.want);
  }
  char two[3] = "**";
  // The answer is the full length, 3, though only two bytes fit; the array's last zero stays and
  // ends the string for the next check.
  EXPECT_EQ(CFStringGetBytes(text, kMacRoman, '?', two, 2), 3u);
  EXPECT_STREQ(two, "a\x8E");

  EXPECT_EQ(CFRetain(text), text);
  CFRelease(text);
  // The release above took back only the retained reference, so the text can still be read here.
  EXPECT_EQ(Units(text), u"aé中");
  CFRelease(text);
  CFRelease(CFRetain(nullptr));
}
}  // namespace
}  // namespace qz
