/*
 * Measures, draws and breaks text, then checks the numbers and the pixels that result. The fixture
 * makes a world of 40 rows and 200 columns the current port, and Use gives that port the font,
 * size, face and mode that the text calls work with. Each test therefore calls Use before it
 * measures or draws.
 */
#include "platform/toolbox/QuickDrawText.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/drawing/Port.h"
#include "platform/toolbox/Fonts.h"

namespace qz {
namespace {
constexpr uint32_t kWhite = 0xFFFFFF;

struct PlainText : testing::Test {
  PlainText() { SetPort(world.get()); }
  void Use(const char* font, int16_t size, uint8_t face = 0, int16_t mode = kSrcOr) {
    SetPortText({GetFNum(font), size, face, mode});
  }
  uint32_t At(int h, int v) { return *world->Direct().At(h, v) & kWhite; }
  // A pixel counts when it has all bits of the color, so 0xFF8080 counts as red, 0xFF0000. White
  // has the bits of every color and counts only when white itself is asked for.
  int Count(uint32_t color, const Rect& rect) {  // also mixed with white, as at the edges of letters
    int count = 0;
    for (int v = rect.top; v < rect.bottom; ++v)
      for (int h = rect.left; h < rect.right; ++h)
        count += (At(h, v) & color) == color && (At(h, v) != kWhite || color == kWhite);
    return count;
  }
  GWorld world = NewGWorld(32, {0, 0, 40, 200});
};

TEST_F(PlainText, IsAsWideAsItsCharacters) {
  Use("Geneva", 12);
  const int width = TextWidth("AVAT");
  EXPECT_EQ(width, TextWidth("A") * 2 + TextWidth("V") + TextWidth("T"));  // no kerning
  EXPECT_EQ(TextWidth(""), 0);
  EXPECT_EQ(TextWidth("\x8E"), TextWidth("e"));  // an accent
  // More bytes than a 16-bit length could hold.
  EXPECT_EQ(TextWidth(std::string(70000, 'A')), TextWidth("A") * 70000);

  Use("Geneva", 32767);
  EXPECT_GT(TextWidth(std::string(200'000, 'A')), 1'000'000'000);  // beyond 32 bits
  EXPECT_GT(GetFontInfo().widMax, 0);
  Use("Geneva", 24);
  EXPECT_GT(TextWidth("AVAT"), width);
  Use("Geneva", 12, kBold);
  EXPECT_GT(TextWidth("AVAT"), width);
  Use("Geneva", 12, kCondense);
  // One point less for each of the four letters.
  EXPECT_EQ(TextWidth("AVAT"), width - 4);
  Use("Monaco", 12);
  EXPECT_EQ(TextWidth("iiii"), TextWidth("WWWW"));
  Use("Osaka", 12);
  EXPECT_EQ(TextWidth("\x82\xA0i"), TextWidth("\x82\xA0") + TextWidth("i"));  // two characters in three bytes
  EXPECT_GT(TextWidth("\x82\xA0"), TextWidth("i"));
}

TEST_F(PlainText, StandsOnThePensLine) {
  Use("Geneva", 12);
  const FontInfo info = GetFontInfo();
  EXPECT_GT(info.ascent, info.descent);
  world->foreColor = {0xFFFF, 0, 0};
  world->backColor = {0, 0, 0xFFFF};
  world->pen = {20, 50};
  DrawText("HHH");
  const int16_t end = static_cast<int16_t>(50 + TextWidth("HHH"));
  EXPECT_EQ(world->pen, (Point{20, end}));
  // The rectangle ends before row 20, the pen's line, so the letters reach down to row 19. An H
  // has nothing below that.
  EXPECT_GT(Count(0xFF0000, {static_cast<int16_t>(20 - info.ascent), 50, 20, end}), 20);
  EXPECT_EQ(Count(kWhite, {20, 0, 40, 200}), 20 * 200);
  EXPECT_EQ(Count(kWhite, {0, 0, 40, 50}), 40 * 50);
  EXPECT_EQ(Count(kWhite, {0, end, 40, 200}), 40 * (200 - end));

  TextMode(kSrcCopy);
  world->pen = {20, 50};
  DrawText("   ");
  // Blanks leave no ink: the blue here is the background, which this mode fills in behind the
  // text.
  EXPECT_EQ(At(51, 19), 0xFFu);
  TextMode(kSrcBic);
  world->pen = {20, 100};
  DrawText("HHH");
  EXPECT_GT(Count(0xFF, {0, 100, 20, 200}), 20);
}

TEST_F(PlainText, HiddenStillMovesThePen) {
  Use("Geneva", 12);
  world->hidden = 1;
  DrawText("HHH");
  EXPECT_EQ(world->pen.h, TextWidth("HHH"));
  EXPECT_EQ(Count(kWhite, {0, 0, 40, 200}), 40 * 200);
}

TEST_F(PlainText, BreaksBetweenWords) {
  struct {
    const char *font, *text, *fits;  // as wide as the line
    // In bytes, with the blanks behind the last word: 5 letters and 3 blanks make 8. Where nothing
    // fits, one character is taken all the same, 1 byte or 2 in Osaka, so that breaking a text
    // line by line gets to its end.
    size_t taken;
  } cases[] = {
      {"Geneva", "hello world", "hello", 6},  // the blank may stand out
      {"Geneva", "hello world", "hello worl", 6},
      {"Geneva", "hello world", "hello world", 11},
      {"Geneva", "hello   world", "hello", 8},
      {"Geneva", "hello", "hel", 3},
      {"Geneva", "hello", "", 1},
      {"Geneva", "", "", 0},
      {"Osaka", "\x82\xA0\x82\xA0\x82\xA0", "\x82\xA0\x82\xA0", 4},
      {"Osaka", "\x82\xA0\x82\xA0", "", 2},
      {"Osaka", "ab\x82\xA0", "ab", 2},
  };
  for (auto& c : cases) {
    Use(c.font, 12);
    EXPECT_EQ(StyledLineBreak(c.text, TextWidth(c.fits)), c.taken) << c.text << " / " << c.fits;
  }
}
}  // namespace
}  // namespace qz
