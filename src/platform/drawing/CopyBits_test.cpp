/*
 * Writes small pictures as rows of letters, copies them about and compares the letters that Drawn
 * gives back. Expected results are worked out by hand where a picture is small enough; elsewhere
 * two ways of drawing the same thing have to agree. Between them the cases take both ways through
 * the copying, row by row and with cairo, with clips, masks and overlapping places. Scrolling is
 * checked through the region it returns, and the last test repeats one drawing on surfaces of
 * several kinds.
 */
#include <gtest/gtest.h>

#include "platform/toolbox/QuickDraw.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr RGBColor kRed{0xFFFF, 0, 0}, kGreen{0, 0xFFFF, 0}, kBlue{0, 0, 0xFFFF}, kGray{0x8080, 0x8080, 0x8080};

// Rows of the letters that Drawn writes.
GWorld NewPicture(std::initializer_list<const char*> rows) {
  // The width is that of the first row, so the others must be as long.
  GWorld world = NewGWorld(32, {0, 0, static_cast<int16_t>(rows.size()), static_cast<int16_t>(strlen(*rows.begin()))});
  // The pointer runs on from one row into the next, which needs rows without a gap between them.
  // The top byte of each pixel is left 0.
  uint32_t* pixel = GetGWorldPixMap(world.get()).baseAddr;
  for (const char* row : rows) {
    for (const char* c = row; *c; ++c)
      *pixel++ = *c == '.'   ? 0xFFFFFF
                 : *c == 'r' ? 0xFF0000
                 : *c == 'g' ? 0xFF00
                 : *c == 'b' ? 0xFF
                 : *c == '?' ? 0x808080
                             : 0;
  }
  return world;
}

// Sizes that agree go row by row, the others through cairo. Beyond the source, for instance,
// everything moves by one each way and just the first row's r and white exist, so they land in row
// 1, columns 1 and 2, and the grey around them stays.
TEST(CopyBits, CopiesInsideAndBetweenPorts) {
  GWorld source = NewPicture({"r.g", "#b."});
  struct {
    const char* name;
    Rect from, to;
    int16_t mode;
    const char* want;
  } cases[] = {
      {"as it is", {0, 0, 2, 3}, {1, 1, 3, 4}, kSrcCopy, R"(
????????
?r.g????
?#b.????
????????
)"},
      {"without white", {0, 0, 2, 3}, {1, 1, 3, 4}, kTransparent, R"(
????????
?r?g????
?#b?????
????????
)"},
      {"beyond the target", {0, 0, 2, 3}, {-1, 5, 1, 8}, kSrcCopy, R"(
?????#b.
????????
????????
????????
)"},
      {"beyond the source", {-1, -1, 1, 2}, {0, 0, 2, 3}, kSrcCopy, R"(
????????
?r.?????
????????
????????
)"},
      {"twice as large", {0, 0, 2, 3}, {0, 0, 4, 6}, kSrcCopy, R"(
rr..gg??
rr..gg??
##bb..??
##bb..??
)"},
      {"twice as large, without white", {0, 0, 2, 3}, {0, 0, 4, 6}, kTransparent, R"(
rr??gg??
rr??gg??
##bb????
##bb????
)"},
      {"narrower, from beyond the source", {0, -3, 2, 6}, {1, 1, 3, 4}, kSrcCopy, R"(
????????
??.?????
??b?????
????????
)"},
  };
  for (auto& c : cases) {
    // A fresh grey target for each case, so that white which was copied differs from what was left
    // alone.
    GWorld target = NewPicture({"????????", "????????", "????????", "????????"});
    CopyBits(source.get(), target.get(), c.from, c.to, c.mode);
    EXPECT_EQ('\n' + Drawn(target.get()), c.want) << c.name;
  }
}

// The mask is read where the source is, from column 1 on: white, black, grey, white. So column 0
// stays black, 1 turns red, 2 becomes half red and 3 stays.
TEST(CopyBits, MasksTheSamePart) {
  GWorld source = NewPicture({"rrrrr"}), mask = NewPicture({"..#?."}), target = NewPicture({"#######", "#######"});
  CopyDeepMask(source.get(), mask.get(), target.get(), {0, 1, 1, 5}, {0, 0, 1, 4});
  EXPECT_EQ(Drawn(target.get()), "#r?####\n#######\n");
  SetPort(target.get());
  // 0x101 is one step of an 8-bit colour in 16 bits, which leaves room for rounding.
  EXPECT_NEAR(GetCPixel(2, 0).red, 0x7F7F, 0x101);
  // Now three columns go to six and one row to two, which takes the way through cairo. White
  // covers columns 0 and 1, black 2 and 3, grey 4 and 5; the red in column 1 is still that of the
  // first copy.
  CopyDeepMask(source.get(), mask.get(), target.get(), {0, 1, 1, 4}, {0, 0, 2, 6});
  EXPECT_EQ(Drawn(target.get()), "#rrr??#\n##rr??#\n");
  EXPECT_NEAR(GetCPixel(5, 1).red, 0x7F7F, 0x101);
}

// Read too late, the first r would run on through the whole row when it moves to the right.
// Without white, columns 2 and 6 keep their old g and r, as white would have come there.
TEST(CopyBits, ReadsBeforeItWrites) {
  struct {
    const char* name;
    int16_t dh, mode;
    const char* want;
  } cases[] = {{"to the right", 1, kSrcCopy, "rr.gb#.r\n"},
               {"to the left", -1, kSrcCopy, ".gb#.rgg\n"},
               {"without white", 1, kTransparent, "rrggb#rr\n"}};
  for (auto& c : cases) {
    for (bool isCut : {false, true}) {
      GWorld world = NewPicture({"r.gb#.rg"});
      SetPort(world.get());
      // Without column 3 the clip falls into two rectangles, so that the order of copying no
      // longer helps and the source has to be kept.
      if (isCut) SetClip(DiffRgn(GetClip(), Region({0, 3, 1, 4})));
      Rect all{0, 0, 1, 8};
      CopyBits(world.get(), world.get(), all, OffsetRect(all, c.dh, 0), c.mode);
      std::string want = c.want;
      // The hidden column still has the b that it began with.
      if (isCut) want[3] = 'b';
      EXPECT_EQ(Drawn(world.get()), want) << c.name << isCut;
    }
  }
}

// The target is its own mask, moved by one. Read too late, the red just written to column 1 would
// decide about column 2, which has to stay black.
TEST(CopyBits, ReadsTheMaskBeforeItWrites) {
  GWorld source = NewPicture({"rrrrrrrr"}), world = NewPicture({"#.#.#.#."});
  CopyDeepMask(source.get(), world.get(), world.get(), {0, 0, 1, 7}, {0, 1, 1, 8});
  EXPECT_EQ(Drawn(world.get()), "#r#r#r#r\n");
}

// Neighbours in the source differ, so a choice that is off by one pixel shows. The widths cover
// shrinking, growing and, at 25, the plain copy.
TEST(CopyBits, ScalesTheSameInParts) {
  GWorld source = NewPicture({"rgb#.?rgb#.?rgb#.?rgb#.?r"});
  for (int16_t width = 1; width < 60; ++width) {
    // For widths 1 and 2 the left third is empty, and the rest does it all.
    const Rect all{0, 0, 1, width}, left{0, 0, 1, static_cast<int16_t>(width / 3)};
    GWorld whole = NewGWorld(32, all), parts = NewGWorld(32, all);
    CopyBits(source.get(), whole.get(), {0, 0, 1, 25}, all, kSrcCopy);
    SetPort(parts.get());
    for (const Region& part : {Region(left), DiffRgn(Region(all), Region(left))}) {
      SetClip(part);
      CopyBits(source.get(), parts.get(), {0, 0, 1, 25}, all, kSrcCopy);
    }
    EXPECT_EQ(Drawn(parts.get()), Drawn(whole.get()));
  }
}

TEST(ScrollRect, AnswersWhatIsLeftToDraw) {
  // The returned region is painted white over the grey that ScrollRect erases with. Grey in the
  // result would be a place that was erased but not reported.
  auto scroll = [](const Rect& rect, int16_t dh, int16_t dv, const Rect& covered) {
    GWorld world = NewPicture({"rgb#rg", "gb#rgb", "b#rgb#", "#rgb#r"});
    SetPort(world.get());
    RGBBackColor(kGray);
    SetClip(DiffRgn(GetClip(), Region(covered)));
    Region rest = ScrollRect(rect, dh, dv);
    // Otherwise the clip would hide a region that reaches too far.
    SetClip(Region(kEverywhere));
    RGBForeColor({0xFFFF, 0xFFFF, 0xFFFF});
    PaintRgn(rest);
    return '\n' + Drawn(world.get());
  };
  EXPECT_EQ(scroll({0, 1, 4, 6}, 0, -1, {}), R"(
rb#rgb
g#rgb#
brgb#r
#.....
)");
  // The covered b in row 1, column 1 stays as it is. What would have come from it, row 2, column
  // 3, is reported as well, besides the strips at the top and the left.
  EXPECT_EQ(scroll({0, 0, 4, 6}, 2, 1, {1, 1, 2, 2}), R"(
......
.brgb#
..g.#r
..b#rg
)");
  // Shifted out altogether, so all four pixels are left to draw.
  EXPECT_EQ(scroll({1, 1, 3, 3}, 0, 32767, {}), R"(
rgb#rg
g..rgb
b..gb#
#rgb#r
)");
  EXPECT_EQ(scroll({1, 1, 3, 3}, 0, 0, {}), R"(
rgb#rg
gb#rgb
b#rgb#
#rgb#r
)");
}

// Pages keep what is drawn instead of pixels, and the Dock tile has its own opacity.
TEST(CopyBits, DrawsTheSameOnEverySurface) {
  GWorld source = NewPicture({"r.g", "#b."}), mask = NewPicture({".#?", "#?."});
  cairo_rectangle_t extents{0, 0, 24, 12};
  Surface page(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &extents));
  Surface tile(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 24, 12));
  Surface dense(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 48, 24));
  cairo_surface_set_device_scale(dense.get(), 2, 2);
  std::vector<std::string> drawn;
  GWorld world = NewGWorld(32, {0, 0, 12, 24});
  // Mixes fills, patterns, inversion and copies, both of the same size and scaled, so that later
  // steps work on what earlier ones left.
  auto draw = [&](GrafPtr port) {
    SetPort(port);
    EraseRect({0, 0, 12, 24});
    RGBForeColor(kBlue);
    RGBBackColor(kGreen);
    FillRect({0, 0, 2, 4});
    PenPat(kGrayPattern);
    PaintRect({0, 5, 3, 12});
    PenMode(kPatXor);
    PaintRect({1, 2, 4, 8});
    InvertRect({2, 10, 4, 14});
    CopyBits(source.get(), port, {0, 0, 2, 3}, {5, 0, 7, 3}, kSrcCopy);
    CopyBits(source.get(), port, {0, 0, 2, 3}, {1, 8, 3, 11}, kTransparent);
    CopyBits(source.get(), port, {0, 0, 2, 3}, {5, 8, 11, 17}, kTransparent);
    CopyDeepMask(source.get(), mask.get(), port, {0, 0, 2, 3}, {8, 0, 10, 3});
  };
  for (cairo_surface_t* surface : {page.get(), tile.get(), dense.get()}) {
    GrafPort port(surface, {0, 0, 12, 24});
    draw(&port);
  }
  draw(world.get());
  GWorld printed = NewGWorld(32, {0, 0, 12, 24});
  // Painting the recording plays back what was drawn on the page, and makes pixels of it that can
  // be compared.
  cairo_set_source_surface(printed->Painter(), page.get(), 0, 0);
  cairo_paint(printed->Painter());
  GrafPort ofTile(tile.get(), {0, 0, 12, 24}), ofDense(dense.get(), {0, 0, 12, 24});
  std::string want = Drawn(world.get());
  EXPECT_EQ(Drawn(printed.get()), want);
  EXPECT_EQ(Drawn(&ofTile), want);
  EXPECT_EQ(Drawn(&ofDense), want);
  // A white pixel of the plain copy. Its source has 0 in the top byte, so the tile would be
  // transparent here if pixels went over unchanged.
  EXPECT_EQ(*ofTile.Direct().At(1, 5) >> 24, 0xFFu);
}
}  // namespace
}  // namespace qz
