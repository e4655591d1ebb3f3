/*
 * Draws shapes into small worlds and compares the pixels with pictures in text, one character for
 * a pixel and one line for a row. The calls draw into the current port with its pen, colors, clip
 * and origin, so each test sets the port first, and what it changes there holds for the drawings
 * that follow. Rect lists top, left, bottom, right and Point lists v, h, while MoveTo, LineTo and
 * the pixel calls take h first.
 */
#include "platform/toolbox/QuickDraw.h"

#include <gtest/gtest.h>

#include "support/Drawn.h"

namespace qz {
namespace {
constexpr RGBColor kRed{0xFFFF, 0, 0}, kBlue{0, 0, 0xFFFF};

// What each of them draws into a place of its own, ten points wide.
std::string SideBySide(std::initializer_list<std::function<void()>> drawings) {
  GWorld world = NewGWorld(32, {0, 0, 6, static_cast<int16_t>(10 * drawings.size())});
  SetPort(world.get());
  for (auto& draw : drawings) {
    // The drawings share one port, so each starts with the pen back at 0, 0 and in its normal
    // state.
    MoveTo(0, 0);
    PenNormal();
    draw();
    // The next drawing uses the same coordinates but lands ten pixels further right: once left is
    // -10, the coordinate 0 is at pixel 10.
    SetOrigin(static_cast<int16_t>(world->Bounds().left - 10), 0);
  }
  // The raw strings with the expected pictures begin with a line break, so the result gets one
  // too.
  return '\n' + Drawn(world.get());
}

TEST(QuickDraw, KeepsShapesInTheirRectangle) {
  Rect rect{0, 0, 6, 9};
  Region corner = DiffRgn(Region(rect), Region({0, 0, 3, 4}));
  // PenSize takes the width, then the height. A pen 5 wide fills the whole frame, as its two sides
  // meet within 9 columns, and a pen of no width draws nothing at all.
  EXPECT_EQ(SideBySide({
                [&] { FrameRect(rect); },
                [&] { PenSize(3, 2), FrameRect(rect); },
                [&] { PenSize(5, 1), FrameRect(rect); },
                [&] { PenSize(0, 1), FrameRect(rect), FrameOval(rect), FrameRgn(corner), LineTo(5, 5); },
                [&] { PenSize(2, 1), FrameOval(rect); },
                [&] { FillOval(rect); },
                [&] { FrameRoundRect(rect, 4, 4); },
                [&] { FillRoundRect(rect, 0, 4); },
                [&] { FrameRgn(corner); },
                [&] {
                  // The hole is row 4, columns 2 to 4.
                  PaintRgn(corner), EraseRgn(Region({4, 2, 5, 5}));
                },
            }),
            R"(
#########.#########.#########.............#####.....#####....#######..#########.....#####.....#####.
#.......#.#########.#########............##...##...#######..#.......#.#########.....#...#.....#####.
#.......#.###...###.#########...........##.....##.#########.#.......#.#########.....#...#.....#####.
#.......#.###...###.#########...........##.....##.#########.#.......#.#########.#####...#.#########.
#.......#.#########.#########............##...##...#######..#.......#.#########.#.......#.##...####.
#########.#########.#########.............#####.....#####....#######..#########.#########.#########.
)");
}

TEST(QuickDraw, HangsThePenBelowAndToTheRight) {
  Point triangle[] = {{0, 0}, {0, 5}, {5, 0}};
  // The first two draw one line from opposite ends and must give the same pixels. A line of no
  // length still leaves the pen's own 3 by 2 points. FramePoly doesn't draw the side from the last
  // point back to the first; FillPoly closes the shape and leaves out its right and lower edge, so
  // row 0 has 5 pixels and row 5 none.
  EXPECT_EQ(SideBySide({
                [&] { MoveTo(0, 1), Line(8, 3); },
                [&] { MoveTo(8, 4), Line(-8, -3); },
                [&] { PenSize(2, 1), MoveTo(3, 0), LineTo(1, 5); },
                [&] { PenSize(1, 3), MoveTo(7, 1), LineTo(2, 1); },
                [&] { PenSize(3, 2), LineTo(0, 0); },
                [&] { FramePoly(triangle); },
                [&] { FillPoly(triangle); },
            }),
            R"(
.......................##...............###.......######....#####.....
##........##...........##.......######..###...........#.....####......
..##........##........##........######...............#......###.......
....###.......###.....##........######..............#.......##........
.......##........##..##............................#........#.........
.....................##...........................#...................
)");
}

TEST(QuickDraw, LaysPatternsOnThePortsGrid) {
  // One byte for each row, the highest bit at the left. Set bits take the foreground color, the
  // others the background: 0x80 gives one red pixel and seven blue ones.
  constexpr Pattern kSteps{0x80, 0xC0, 0xE0, 0xF0, 0xF8, 0xFC, 0xFE, 0xFF};
  GWorld world = NewGWorld(32, {0, 0, 8, 20});
  SetPort(world.get());
  RGBForeColor(kRed);
  RGBBackColor(kBlue);
  PenPat(kSteps);
  PaintRect({0, 0, 8, 10});
  // The pattern counts from the port's 0, 0 and not from the rectangle's corner, so column 10
  // shows the third pixel of a cell and the two rectangles join without a seam.
  PaintRect({2, 10, 8, 20});
  FillRect({0, 18, 2, 20});  // whatever the pattern
  EXPECT_EQ('\n' + Drawn(world.get()), R"(
rbbbbbbbrb........rr
rrbbbbbbrr........rr
rrrbbbbbrrrbbbbbrrrb
rrrrbbbbrrrrbbbbrrrr
rrrrrbbbrrrrrbbbrrrr
rrrrrrbbrrrrrrbbrrrr
rrrrrrrbrrrrrrrbrrrr
rrrrrrrrrrrrrrrrrrrr
)");

  // Curves and pages get the same from cairo as the pixels above.
  std::string direct = Drawn(world.get(), {2, 0, 8, 20});
  // A line along row 2 with a pen 6 high covers rows 2 to 7 and columns 0 to 19, just what the
  // rectangles covered there.
  Point rect[] = {{2, 0}, {2, 19}};
  PenSize(1, 6);
  EraseRect(world->Bounds());
  FramePoly(rect);
  EXPECT_EQ(Drawn(world.get(), {2, 0, 8, 20}), direct);
}

TEST(QuickDraw, InvertsAndRestores) {
  GWorld world = NewGWorld(32, {0, 0, 20, 30});
  SetPort(world.get());
  RGBForeColor({0x1234, 0x5678, 0x9ABC});
  FillOval({3, 3, 17, 27});
  std::vector<std::function<void()>> ways = {
      [] { InvertRect({2, 2, 15, 15}); }, [] { PaintRect({2, 2, 15, 15}); },     [] { MoveTo(2, 3), LineTo(25, 17); },
      [] { FrameOval({0, 0, 20, 30}); },  [] { HighlightRect({2, 2, 15, 15}); },
  };
  // Done twice, an exclusive or gives back the old pixels, whatever colors are below.
  PenMode(kPatXor);
  PenPat(kGrayPattern);
  auto pixels = [&] {
    PixMap map = GetGWorldPixMap(world.get());
    // rowBytes counts bytes and a pixel has four, so 20 rows hold 20 * rowBytes / 4 of them.
    std::vector<uint32_t> all(map.baseAddr, map.baseAddr + 20 * map.rowBytes / 4);
    for (uint32_t& pixel : all) pixel &= 0xFFFFFF;
    return all;
  };
  auto before = pixels();
  for (size_t i = 0; i < ways.size(); ++i) {
    ways[i]();
    EXPECT_NE(pixels(), before) << i;
    ways[i]();
    EXPECT_EQ(pixels(), before) << i;
  }

  // This corner lies outside the oval, so it still has the background color, which highlighting
  // replaces.
  HighlightRect({0, 0, 1, 1});
  RGBColor behindText = LMGetHiliteRGB(), now = GetCPixel(0, 0);
  EXPECT_EQ(memcmp(&now, &behindText, sizeof now), 0);
}

TEST(QuickDraw, DrawsOnlyWhatIsOpen) {
  GWorld world = NewGWorld(32, {0, 0, 3, 8});
  SetPort(world.get());
  // Row 0 is open in columns 0 to 2, the rows below from column 4 on. The second part reaches
  // beyond the world.
  SetClip(UnionRgn(Region({0, 0, 1, 3}), Region({1, 4, 9, 9})));
  FillRect(world->Bounds());
  EXPECT_EQ('\n' + Drawn(world.get()), R"(
###.....
....####
....####
)");
  HidePen();
  HidePen();
  // Hiding is counted: after two calls of HidePen, one ShowPen isn't enough, and the three calls
  // below change nothing.
  ShowPen();
  EraseRect(world->Bounds());
  HighlightRect(world->Bounds());
  SetCPixel(0, 0, kRed);
  EXPECT_EQ(Drawn(world.get(), {0, 0, 1, 8}), "###.....\n");
  ShowPen();
  SetCPixel(0, 0, kRed);
  SetCPixel(7, 0, kRed);  // outside the clip
  EXPECT_EQ(Drawn(world.get(), {0, 0, 1, 8}), "r##.....\n");
  EXPECT_EQ(GetCPixel(0, 0).red, 0xFFFF);
  EXPECT_EQ(GetCPixel(7, 0).green, 0xFFFF);
  // Column 8 is outside the world, so this isn't the white of the background.
  EXPECT_EQ(GetCPixel(8, 0).green, 0);
}

TEST(QuickDraw, KeepsOutOfNarrowGapsInTheClip) {
  GWorld world = NewGWorld(32, {0, 0, 23, 23});
  SetPort(world.get());
  // Columns 10 and 11 are open and so is column 13, which leaves a gap of one column. The picture
  // starts at column 9, so column 12 is the fourth character of a row and must stay free.
  SetClip(UnionRgn(Region({9, 10, 22, 12}), Region({8, 13, 17, 14})));
  FillOval({1, 10, 18, 21});
  EXPECT_EQ('\n' + Drawn(world.get(), {7, 9, 18, 15}), R"(
......
....#.
.##.#.
.##.#.
.##.#.
.##.#.
..#.#.
..#.#.
....#.
....#.
......
)");
}

TEST(QuickDraw, LeavesNarrowGapsFree) {
  EXPECT_EQ(SideBySide({
                [] {
                  FrameOval({0, 0, 6, 3});
                },
                [] {
                  // The outline is 3 columns wide and open at the top; column 1 between its sides
                  // must stay free.
                  Point bow[] = {{0, 0}, {5, 0}, {5, 2}, {0, 2}};
                  FramePoly(bow);
                },
            }),
            R"(
.#........#.#.......
#.#.......#.#.......
#.#.......#.#.......
#.#.......#.#.......
#.#.......#.#.......
.#........###.......
)");
}

// Parts of a window are drawn one after another.
TEST(QuickDraw, DrawsTheSameInParts) {
  // The last point repeats the first, because a frame isn't closed by itself. Some points lie
  // outside the world.
  const Point star[] = {{-3, 20}, {39, 8}, {12, 45}, {13, -4}, {38, 31}, {-3, 20}};
  const std::function<void()> drawings[] = {[&] { FramePoly(star); }, [&] { FillPoly(star); },
                                            [] {
                                              FrameOval({3, 5, 39, 22});
                                            }};
  for (const auto& draw : drawings)
    for (int16_t h = 1; h < 40; h += 6) {
      GWorld whole = NewGWorld(32, {0, 0, 40, 40}), parts = NewGWorld(32, {0, 0, 40, 40});
      SetPort(whole.get());
      draw();
      SetPort(parts.get());
      const Region left({0, 0, 40, h});
      // The two clips share no pixel and leave none out, so both drawings together must equal the
      // one made at once.
      for (const Region& part : {left, DiffRgn(Region(whole->Bounds()), left)}) SetClip(part), draw();
      EXPECT_EQ(Drawn(parts.get()), Drawn(whole.get())) << &draw - drawings << " at " << h;
    }
}

TEST(QuickDraw, EndsWithAnyCoordinates) {
  constexpr int16_t kEdges[] = {-32768, 2, 32767};
  GWorld world = NewGWorld(32, {0, 0, 8, 8});
  for (int16_t origin : kEdges) {
    for (int i = 0; i < 81; ++i) {
      // The digits of i in base 3 choose the four sides, so 81 rounds try all combinations, empty
      // and reversed rectangles too. For i = 5 they are 2, 1, 0, 0: top 32767, left 2, bottom and
      // right -32768.
      Rect rect{kEdges[i % 3], kEdges[i / 3 % 3], kEdges[i / 9 % 3], kEdges[i / 27]};
      SetPort(world.get());
      SetOrigin(origin, origin);
      PenSize(rect.right, rect.bottom);
      PenMode(i % 2 ? kPatXor : kPatCopy);
      FrameRect(rect), PaintRect(rect), InvertRect(rect), HighlightRect(rect), FrameOval(rect), FillOval(rect);
      FrameRoundRect(rect, rect.left, rect.top), FillRoundRect(rect, rect.bottom, rect.right), FrameRgn(Region(rect));
      MoveTo(rect.left, rect.top), LineTo(rect.right, rect.bottom), Line(rect.left, rect.bottom);
      Point points[] = {{rect.top, rect.left}, {rect.bottom, rect.right}, {rect.top, rect.right}};
      FramePoly(points), FillPoly(points), FillPoly({}), FramePoly({points, 1});
      SetCPixel(rect.left, rect.top, GetCPixel(rect.right, rect.bottom));
      Rect bounds = world->Bounds();
      for (int16_t mode : {kSrcCopy, kTransparent}) {
        CopyBits(world.get(), world.get(), rect, bounds, mode);
        CopyBits(world.get(), world.get(), bounds, rect, mode);
        CopyBits(world.get(), world.get(), rect, OffsetRect(rect, 1, 1), mode);
      }
      CopyDeepMask(world.get(), world.get(), world.get(), bounds, rect);
      // What ScrollRect returns may not reach outside the world: nothing is left of it when the
      // bounds are taken away.
      EXPECT_TRUE(EmptyRgn(DiffRgn(ScrollRect(rect, rect.left, rect.top), Region(bounds))));

      SetPort(nullptr);
      FillRect(rect), FillOval(rect), HighlightRect(rect);
      CopyBits(GetPort(), world.get(), rect, rect, kSrcCopy);
      CopyBits(world.get(), GetPort(), rect, rect, kSrcCopy);
    }
  }
  // The last round ended without a port, and SetOrigin needs one.
  SetPort(world.get());
  SetOrigin(0, 0);
  EXPECT_EQ(cairo_status(world->Painter()), CAIRO_STATUS_SUCCESS);  // after an error it would draw no more
}
}  // namespace
}  // namespace qz
