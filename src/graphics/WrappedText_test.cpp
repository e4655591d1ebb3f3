#include <gtest/gtest.h>

#include <functional>

#include "graphics/Graphics.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr Rect kBounds{0, 0, 120, 120};
using Alignment = Graphics::Alignment;

TEST(WrappedText, CountsLines) {
  struct {
    std::string text;
    int width, lines;
  } cases[] = {
      {"", 100, 0},
      {"word", 100, 1},
      {"word\r", 100, 1},
      {"\r\r", 100, 2},
      {"a\r\rb", 100, 3},
      {"a\nb", 100, 2},
      {"a\r\nb", 100, 2},
      {"word word word", 40, 3},
      {"word", 0, 4},  // at least one character
      {std::string(40'000, 'i'), 0, 40'000},
  };
  GWorld world = NewGWorld(32, kBounds);
  for (bool old : {false, true}) {
    Graphics graphics(world.get());
    graphics.UseOldRenderer(old);
    for (const auto& c : cases)
      for (const string& text : {string(c.text, kASCII), string(c.text, kASCII).GetUTF16String()})
        EXPECT_EQ(graphics.GetWrapHeight(text, c.width), c.lines * graphics.FontHeight())
            << c.text.substr(0, 20) << " in " << c.width << (old ? ", old" : "");
  }
  // Characters of two units.
  EXPECT_EQ(Graphics(world.get()).GetWrapHeight(string("\U0001D11E\U0001D11E\U0001D11E", kUTF8), 0),
            3 * Graphics(world.get()).FontHeight());
}

std::string DrawnBy(const std::function<void(Graphics& graphics)>& draw) {
  GWorld world = NewGWorld(32, kBounds);
  Graphics graphics(world.get());
  draw(graphics);
  return Drawn(world.get());
}

TEST(WrappedText, BeginsWhereItsReadersDo) {
  const string hebrew("שלום", kUTF8), english("peace");
  constexpr Rect kRect{10, 10, 100, 75};
  EXPECT_EQ(DrawnBy([&](Graphics& graphics) {
              graphics.DrawWrapText(hebrew + string("\r") + english, kRect, Alignment::kLeft);
            }),
            DrawnBy([&](Graphics& graphics) {
              Rect next = kRect;
              next.top = ToCoordinate(next.top + graphics.FontHeight());
              graphics.DrawWrapText(hebrew, kRect, Alignment::kRight);
              graphics.DrawWrapText(english, next, Alignment::kLeft);
            }));
}

TEST(WrappedText, DrawsLines) {
  const string text = "first second\rthird and the last";
  const char* const lines[] = {"first ", "second", "third and ", "the last"};
  constexpr Rect kRect{10, 10, 100, 75};
  for (bool old : {false, true})
    for (Alignment alignment : {Alignment::kLeft, Alignment::kCenter, Alignment::kRight})
      for (int count : {2, 4}) {
        const std::string want = DrawnBy([&](Graphics& graphics) {
          graphics.UseOldRenderer(old);
          for (int i = 0; i < count; ++i) {
            const int room = kRect.right - kRect.left - graphics.StringWidth(rtrim(lines[i]));
            const int x = alignment == Alignment::kLeft ? 0 : alignment == Alignment::kRight ? room : room / 2;
            graphics.DrawString(lines[i], kRect.left + x,
                                kRect.top + graphics.FontAscent() + i * graphics.FontHeight());
          }
        });
        EXPECT_EQ(DrawnBy([&](Graphics& graphics) {
                    graphics.UseOldRenderer(old);
                    Rect rect = kRect;
                    if (count < 4) rect.bottom = ToCoordinate(rect.top + count * graphics.FontHeight());
                    graphics.DrawWrapText(text, rect, alignment);
                  }),
                  want)
            << old << static_cast<int>(alignment) << count;
      }
}
}  // namespace
}  // namespace qz
