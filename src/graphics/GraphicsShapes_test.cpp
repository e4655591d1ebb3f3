#include <gtest/gtest.h>

#include "graphics/Graphics.h"
#include "support/Caught.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr RGBColor kRed{0xFFFF, 0, 0};

// What a Graphics draws on white.
template <class Draw>
std::string Picture(int16_t width, int16_t height, bool usesOldRenderer, Draw draw) {
  GWorld world = NewGWorld(32, {0, 0, height, width});
  Graphics graphics(world.get());
  graphics.UseOldRenderer(usesOldRenderer);
  draw(graphics);
  return Drawn(world.get());
}

struct Drawing {
  const char* name;
  void (*draw)(Graphics&);
  std::string want;
};

TEST(Shapes, WholePointsAreTheSameInBothRenderers) {
  const Drawing drawings[] = {
      {"frame",
       [](Graphics& g) {
         g.FrameRect({1, 1, 4, 6});
       },
       "........\n.#####..\n.#...#..\n.#####..\n........\n"},
      {"edges in any order",
       [](Graphics& g) {
         g.FillRect({3, 6, 1, 2});
       },
       "........\n..####..\n..####..\n........\n........\n"},
      {"the origin",
       [](Graphics& g) {
         g.SetOrigin(30, -2);
         g.FillRect(ToRect(31, -1, 2, 2));
         g.MoveTo(35, 0);
         g.Line(2, 0);
       },
       "........\n.##.....\n.##..###\n........\n........\n"},
      {"beyond 16 bits", [](Graphics& g) { g.FillRect(ToRect(1, 1, 40000, 1)); },
       "........\n.#######\n........\n........\n........\n"},
      {"a wide pen",
       [](Graphics& g) {
         g.PenSize(2, 2);
         g.FrameRect({0, 1, 5, 8});
       },
       ".#######\n.#######\n.##...##\n.#######\n.#######\n"},
      {"no pen",
       [](Graphics& g) {
         g.PenSize(0, 0);
         g.FrameRect({0, 0, 5, 8});
         g.FrameOval({0, 0, 5, 8});
         g.LineTo(5, 5);
       },
       "........\n........\n........\n........\n........\n"},
      {"lines go on from the last place",
       [](Graphics& g) {
         g.MoveTo(6, 3);
         g.Line(-4, 0);
         g.Line(0, -2);
         g.LineTo(4, 1);
       },
       "........\n..###...\n..#.....\n..#####.\n........\n"},
      {"polygons are closed, and begin at the origin",
       [](Graphics& g) {
         constexpr Place kCorners[] = {{101, 101}, {105, 101}, {105, 103}, {101, 103}};
         g.SetOrigin(100, 100);
         g.DrawPolygon(kCorners, false);
         g.DrawPolygon({}, false);
       },
       "........\n.#####..\n.#...#..\n.#####..\n........\n"},
      {"a full polygon lies between its corners",
       [](Graphics& g) {
         constexpr Place kCorners[] = {{1, 1}, {5, 1}, {5, 3}, {1, 3}};
         g.PenSize(3, 3);
         g.DrawPolygon(kCorners, true);
       },
       "........\n.####...\n.####...\n........\n........\n"},
      {"round corners of no size",
       [](Graphics& g) {
         g.FrameRoundRect({0, 0, 3, 4}, 0, 5);
         g.FillRoundRect({0, 5, 3, 8}, 5, -1);
       },
       "####.###\n#..#.###\n####.###\n........\n........\n"},
      {"empty ones",
       [](Graphics& g) {
         g.PenSize(2, 4);
         g.FrameRect({1, 1, 1, 5});
         g.FrameOval({1, 1, 4, 1});
         g.FillOval({1, 1, 1, 5});
       },
       "........\n........\n........\n........\n........\n"},
  };
  for (const Drawing& drawing : drawings) {
    EXPECT_EQ(Picture(8, 5, false, drawing.draw), drawing.want) << drawing.name;
    EXPECT_EQ(Picture(8, 5, true, drawing.draw), drawing.want) << drawing.name << ", old renderer";
  }
}

TEST(Shapes, RoundFramesStayInsideAndLeaveNothingPaleWhenTheyFillAll) {
  for (int16_t size = 3; size < 12; ++size) {
    for (int pen = 1; pen < 8; ++pen) {
      for (int corner : {1, 4, 1000}) {
        SCOPED_TRACE(testing::Message() << "size " << size << ", pen " << pen << ", corner " << corner);
        GWorld world = NewGWorld(32, {0, 0, 16, 16});
        Graphics graphics(world.get());
        graphics.PenSize(pen, pen);
        graphics.FrameRoundRect(ToRect(2, 2, size, size), corner, corner);
        const int16_t end = 2 + size, middle = 2 + size / 2;
        for (const Rect& outside : {Rect{0, 0, 2, 16}, Rect{0, 0, 16, 2}, Rect{end, 0, 16, 16}, Rect{0, end, 16, 16}})
          EXPECT_EQ(Drawn(world.get(), outside).find_first_not_of(".\n"), std::string::npos) << Drawn(world.get());
        EXPECT_EQ(graphics.getPixel(middle, middle).red == 0, size <= 2 * pen) << Drawn(world.get());
      }
    }
  }
}

TEST(Shapes, CornersCanBeVeryFlat) {
  GWorld world = NewGWorld(32, {0, 0, 2000, 2000});
  Graphics graphics(world.get());
  graphics.FrameRoundRect({0, 0, 2000, 2000}, 2000, 1);
  EXPECT_EQ(Drawn(world.get(), {1000, 0, 1001, 3}), "#..\n");
  EXPECT_EQ(Drawn(world.get(), {1997, 1000, 2000, 1001}), ".\n.\n#\n");
  graphics.FillRoundRect({0, 0, 2000, 2000}, 1, 2000);
  EXPECT_EQ(Drawn(world.get(), {1000, 1997, 1001, 2000}), "###\n");
}

TEST(Shapes, OpacityMixesColors) {
  GWorld world = NewGWorld(32, {0, 0, 10, 10});
  Graphics graphics(world.get());
  graphics.SetAlpha(0.5);
  graphics.FillRect({0, 0, 4, 4});
  graphics.FrameRect({4, 0, 8, 4});
  graphics.FillOval({0, 4, 4, 8});
  for (const Place& place : {Place{1, 1}, Place{0, 5}, Place{5, 1}})
    EXPECT_NEAR(graphics.getPixel(place.h, place.v).red, 0x8000, 0x200) << place.h;
}

TEST(Shapes, ErasesInTheBackColorOrToNothing) {
  struct WorldPane : Pane {
    WorldPane() : Pane({0, 0, 2, 4}) {}
    void EstablishDrawingSurface() override { SetPort(world.get()); }
    GWorld world = NewGWorld(32, {0, 0, 2, 4});
  } pane;
  Graphics graphics(&pane);
  graphics.FillRect({0, 0, 2, 4});
  graphics.EraseRect({0, 0, 1, 2});
  graphics.RGBBackColor(kRed);
  graphics.EraseRect({0, 2, 1, 4});
  EXPECT_EQ(Drawn(pane.world.get()), "..rr\n####\n");
  Pane::AboutToYield();

  auto erase = [](Graphics& g) { g.EraseRect({0, 0, 1, 2}); };
  EXPECT_EQ(Picture(4, 1, false, erase), "##..\n");  // a world has no opacity
  EXPECT_EQ(Picture(4, 1, true, erase), "....\n");
}

TEST(Shapes, DrawsNothingWhereNothingShows) {
  struct HiddenPane : Pane {
    HiddenPane() : Pane({0, 0, 2, 4}) {}
    void EstablishDrawingSurface() override { SetPort(world.get()); }
    bool IsShown() const override { return isShown; }
    GWorld world = NewGWorld(32, {0, 0, 2, 4});
    bool isShown = false;
  } pane;
  Graphics graphics(&pane);
  graphics.FillRect({0, 0, 2, 4});
  graphics.DrawStandardIcon(Graphics::Icon::kStop, 0, 0, 4, 4);
  graphics.LineTo(3, 0);
  EXPECT_EQ(Caught([&] { graphics.setPixel(9, 9, kRed); }), "");
  EXPECT_EQ(Drawn(pane.world.get()), "....\n....\n");
  pane.isShown = true;
  graphics.Line(1, 0);  // the pen hasn't moved
  EXPECT_EQ(Drawn(pane.world.get()), "##..\n....\n");
  Pane::AboutToYield();
}

TEST(Shapes, PixelsOutsideThePortRaise) {
  GWorld world = NewGWorld(32, {0, 0, 4, 4});
  Graphics graphics(world.get());
  graphics.SetOrigin(100, 0);
  graphics.setPixel(101, 2, kRed);
  EXPECT_EQ(Drawn(world.get()), "....\n....\n.r..\n....\n");
  EXPECT_EQ(graphics.getPixel(101, 2).blue, 0);

  auto both = [&](int32_t h, int32_t v) {
    RGBColor color{};
    const std::string reading = Caught([&] { color = graphics.getPixel(h, v); });
    return std::tuple(reading, color.red, Caught([&] { graphics.setPixel(h, v, {}); }));
  };
  const std::string kRaised = "OutOfBoundsException";
  for (const Place& place : {Place{104, 0}, Place{99, 0}, Place{100, 4}, Place{INT32_MIN, 0}, Place{100, 70000}})
    EXPECT_EQ(both(place.h, place.v), std::tuple(kRaised, 0, kRaised)) << place.h << ", " << place.v;

  graphics.ClipRect({0, 101, 4, 110});
  EXPECT_EQ(both(101, 2), std::tuple("", 0xFFFF, ""));
  EXPECT_EQ(both(100, 0), std::tuple("", 0xFFFF, ""));  // shows what is there, but doesn't change it
  EXPECT_EQ(both(99, 0), std::tuple("", 0xFFFF, ""));   // beyond the clip
  EXPECT_EQ(both(105, 0), std::tuple(kRaised, 0, kRaised));
  EXPECT_EQ(Drawn(world.get()), "....\n....\n.#..\n....\n");
}

TEST(StandardIcons, FillTheirPlaceInTheirOwnColors) {
  using Icon = Graphics::Icon;
  for (Icon icon : {Icon::kStop, Icon::kNote, Icon::kCaution, Icon::kQuestion}) {
    GWorld world = NewGWorld(32, {0, 0, 50, 50});
    Graphics graphics(world.get());
    graphics.SetOrigin(1000, 1000);
    graphics.SetAlpha(0);
    graphics.DrawStandardIcon(icon, 1000, 1000, 0, 32);
    graphics.DrawStandardIcon(icon, 1008, 1010, 32, 32);
    const std::string all = Drawn(world.get()), inside = Drawn(world.get(), {10, 8, 42, 40});
    EXPECT_EQ(std::ranges::count(all, '.') - std::ranges::count(inside, '.'), 50 * 50 - 32 * 32) << all;
    EXPECT_GT(std::ranges::count(inside, '?'), 400) << all;
  }
}
}  // namespace
}  // namespace qz
