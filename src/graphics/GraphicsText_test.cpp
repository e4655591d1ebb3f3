#include <gtest/gtest.h>

#include "graphics/Graphics.h"
#include "platform/toolbox/Fonts.h"
#include "strings/TextEncodingUtil.h"
#include "support/Drawn.h"
#include "support/ResidentMemory.h"

namespace qz {
namespace {
constexpr Rect kBounds{0, 0, 100, 120};
constexpr uint32_t kJapanese = 1;

template <class Draw>
std::string Picture(bool old, Draw draw) {
  GWorld world = NewGWorld(32, kBounds);
  Graphics graphics(world.get());
  graphics.UseOldRenderer(old);
  draw(graphics);
  return Drawn(world.get());
}

TEST(GraphicsText, DrawsLines) {
  const string ascii = "one\rtwo\n\r\nfour\r";
  for (bool old : {false, true}) {
    auto lines = [&](std::vector<std::pair<int, const char*>> lines) {
      return Picture(old, [&](Graphics& graphics) {
        for (auto [line, text] : lines) graphics.DrawString(text, 5, 15 + line * graphics.FontHeight());
      });
    };
    const std::string all = lines({{0, "one"}, {1, "two"}, {3, "four"}});
    EXPECT_NE(all, lines({}));
    for (const string& text : {ascii, ascii.GetUTF16String()})
      EXPECT_EQ(Picture(old, [&](Graphics& graphics) { graphics.DrawString(text, 5, 15); }), all) << old;

    // A clip rectangle leaves out whole lines.
    auto clipped = [&](int top, int bottom) {  // from the first baseline, in lines
      return Picture(old, [&](Graphics& graphics) {
        const int height = graphics.FontHeight();
        const Rect clip = ToRect(0, 15 + top * height, 1, (bottom - top) * height);
        graphics.DrawString(ascii, 5, 15, &clip);
      });
    };
    EXPECT_EQ(clipped(0, 3), all);
    EXPECT_EQ(clipped(0, 2), lines({{0, "one"}, {1, "two"}}));
    EXPECT_EQ(clipped(2, 9), lines({{1, "two"}, {3, "four"}}));
    EXPECT_EQ(clipped(-2, -1), lines({}));
  }
}

TEST(GraphicsText, DrawsFromTheOrigin) {
  for (bool old : {false, true}) {
    const std::string want = Picture(old, [](Graphics& graphics) { graphics.DrawString("Text", 10, 40); });
    EXPECT_EQ(Picture(old,
                      [](Graphics& graphics) {
                        graphics.SetOrigin(2'000'000'000, -2'000'000'000);
                        graphics.DrawString("Text", 2'000'000'010, -1'999'999'960);
                        graphics.DrawString("Text", -2'000'000'000, 2'000'000'000);
                      }),
              want)
        << old;
  }
}

TEST(GraphicsText, DrawsWhatReachesOutOfItsLine) {
  // The clip ends where the text begins, and shows the part of the letter on its left.
  auto draw = [](std::optional<Rect> clip) {
    return Picture(false, [&](Graphics& graphics) {
      graphics.TextSize(40);
      graphics.TextFace(kItalic);
      if (clip) graphics.ClipRect(*clip);
      graphics.DrawString("j", 30, 50);
    });
  };
  const std::string all = draw({}), left = draw(Rect{0, 0, 100, 30});
  const size_t row = all.find('\n') + 1;
  bool reaches = false;
  for (size_t at = 0; at < all.size(); ++at) {
    if (at % row >= 30) continue;
    reaches |= all[at] != '.';
    ASSERT_EQ(left[at], all[at]) << at;
  }
  EXPECT_TRUE(reaches);
}

TEST(GraphicsText, Measures) {
  GWorld world = NewGWorld(32, kBounds);
  for (bool old : {false, true}) {
    Graphics graphics(world.get());
    graphics.UseOldRenderer(old);
    const int height = graphics.FontHeight(), width = graphics.StringWidth("m");
    EXPECT_EQ(height, graphics.FontAscent() + graphics.FontDescent() + graphics.FontLeading());
    EXPECT_EQ(graphics.StringWidth(""), 0);
    EXPECT_EQ(graphics.StringWidth(string(std::string(40'000, 'm'), kASCII)), 40'000 * width) << old;
    graphics.TextSize(24);
    EXPECT_GT(graphics.FontHeight(), height);
    EXPECT_GT(graphics.StringWidth("m"), width);
    graphics.TextSize(1);
    EXPECT_GT(graphics.FontHeight(), 0);
  }
}

TEST(GraphicsText, ReadsUnlabelledTextInItsFont) {
  GWorld world = NewGWorld(32, kBounds);
  const string labelled("\x82\xA0\x82\xA2", kJapanese), unlabelled("\x82\xA0\x82\xA2", kUnknownEncoding);
  for (bool old : {false, true}) {
    Graphics graphics(world.get());
    graphics.UseOldRenderer(old);
    EXPECT_EQ(graphics.GetDefaultEncoding(), kMacRoman);
    EXPECT_NE(graphics.StringWidth(unlabelled), graphics.StringWidth(labelled));
    graphics.TextFont("Osaka");
    EXPECT_EQ(graphics.GetDefaultEncoding(), kJapanese);
    EXPECT_EQ(graphics.StringWidth(unlabelled), graphics.StringWidth(labelled));
    EXPECT_EQ(graphics.StringWidth(labelled.GetUTF8String()), graphics.StringWidth(labelled));
    for (const char* font : {"Geneva", "Osaka"}) {
      graphics.TextFont(font);
      EXPECT_EQ(graphics.StringWidth(string("Größe", kUnknownEncoding)), graphics.StringWidth(string("Größe", kUTF8)));
    }
    graphics.TextFont("Geneva");
  }
}

TEST(GraphicsText, KnowsTheDirection) {
  GWorld world = NewGWorld(32, kBounds);
  Graphics graphics(world.get());
  const string hebrew("\u05E9\u05DC\u05D5\u05DD", kUTF8);
  EXPECT_EQ(graphics.GetStringDirection(""), 0);
  EXPECT_EQ(graphics.GetStringDirection("left"), 0);
  EXPECT_EQ(graphics.GetStringDirection(hebrew), 1);
  graphics.UseOldRenderer(true);
  EXPECT_EQ(graphics.GetStringDirection(""), 0);
  EXPECT_EQ(graphics.GetStringDirection(hebrew), -1);
}

#ifndef __SANITIZE_ADDRESS__
TEST(GraphicsText, LeavesNoLargeLettersInMemory) {
  for (bool old : {false, true}) {
    const int64_t before = ResidentMemory();
    Picture(old, [](Graphics& graphics) {
      for (int size = 400; size < 500; size += 2) {
        graphics.TextSize(size);
        graphics.DrawString("Some large letters", 0, 99);
      }
    });
    EXPECT_LT(ResidentMemory() - before, 10);
  }
}
#endif

TEST(GraphicsText, HasTheColorAndTheOpacity) {
  auto darkest = [](float alpha, int size) {
    GWorld world = NewGWorld(32, kBounds);
    Graphics graphics(world.get());
    graphics.RGBForeColor({0xFFFF, 0, 0});
    graphics.SetAlpha(alpha);
    graphics.TextSize(size);
    graphics.DrawString("M", 10, 90);
    uint32_t found = 0xFFFFFF;
    for (int v = 0; v < 100; ++v)
      for (int h = 0; h < 120; ++h) found = std::min(found, *world->Direct().At(h, v) & 0xFFFFFF);
    return found;
  };
  for (int size : {40, 100}) {
    EXPECT_EQ(darkest(1, size), 0xFF0000u);
    EXPECT_NEAR(darkest(0.5, size) & 0xFF, 0x80, 1);
    EXPECT_EQ(darkest(0, size), 0xFFFFFFu);
  }
}
}  // namespace
}  // namespace qz
