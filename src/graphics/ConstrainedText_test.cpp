#include <gtest/gtest.h>

#include "graphics/Graphics.h"
#include "support/Drawn.h"

namespace qz {
namespace {
// A text as a list of its characters: whichever of them fit are to be drawn, and the ellipsis behind.
TEST(ConstrainedText, KeepsWhatFits) {
  struct {
    uint32_t encoding;
    std::vector<std::string> characters;
  } cases[] = {
      {kASCII, {"i", "i", "i", "i", "i", "i", "i", "i", "W", "W", "W", "W", "W", "W", "i", "i", "W"}},
      {kUTF8, {"\u00c4", "w", "\u20ac", "\u00e9", "x", "\u00c4", "w", "\u20ac", "\u00e9", "\u00c4", "w", "\u20ac"}},
      {kUnknownEncoding, {"\u00c4", "w", "\u20ac", "\u00e9", "x", "\u00c4", "w", "\u20ac", "\u00e9", "\u00c4"}},
      {kUTF16,
       {std::string("\0W", 2), std::string("\0i", 2), "\xD8\x35\xDC\x00", "\x04\x10", std::string("\0W", 2),
        std::string("\0W", 2), std::string("\0W", 2)}},
  };
  GWorld world = NewGWorld(32, {0, 0, 30, 200});
  Graphics graphics(world.get());
  auto drawn = [&](auto draw) {
    graphics.SelectGraphics();
    EraseRect({0, 0, 30, 200});  // white; the graphics would make it transparent
    draw();
    return Drawn(world.get());
  };
  for (const auto& c : cases) {
    auto text = [&](size_t count) {
      std::string bytes;
      for (size_t i = 0; i < count; ++i) bytes += c.characters[i];
      return string(bytes, c.encoding);
    };
    for (int width : {1, 8, 20, 35, 50}) {
      graphics.TextFace(kCondense);
      const string whole = text(c.characters.size());
      ASSERT_GT(graphics.StringWidth(whole), width);
      const int room = width - graphics.StringWidth("...");
      size_t count = 0;
      while (count < c.characters.size() && graphics.StringWidth(text(count + 1)) < room) ++count;
      const std::string want = drawn([&] {
        if (room <= 0) return;
        graphics.DrawString(text(count), 5, 20);
        graphics.DrawString("...", 5 + graphics.StringWidth(text(count)), 20);
      });
      graphics.TextFace(0);
      EXPECT_EQ(drawn([&] { graphics.DrawConstrainedString(whole, 5, 20, width, "..."); }), want)
          << c.encoding << " in " << width;
      EXPECT_EQ(graphics.State().textFace, 0);
    }
  }
}

TEST(ConstrainedText, IsCondensedFirst) {
  GWorld world = NewGWorld(32, {0, 0, 30, 200});
  Graphics graphics(world.get());
  const string text = "Hardly too wide";
  const int plain = graphics.StringWidth(text);
  graphics.TextFace(kCondense);
  ASSERT_LT(graphics.StringWidth(text), plain);
  graphics.DrawString(text, 5, 20);
  const std::string condensed = Drawn(world.get());
  EraseRect({0, 0, 30, 200});
  graphics.TextFace(0);
  graphics.DrawConstrainedString(text, 5, 20, plain - 1, "...");
  EXPECT_EQ(Drawn(world.get()), condensed);
}
}  // namespace
}  // namespace qz
