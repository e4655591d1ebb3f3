/*
 * Draws computed pictures into offscreen worlds as CGImages and checks single pixels of the
 * result. The tests paint worlds with Picture, wrap one as an image, perhaps with a mask, and pass
 * it to Draw, which takes coordinates from the top left corner; At then reads the colours back.
 * They go from exact copies over masks and alpha to smaller, moved, clipped and enlarged drawings,
 * with a tolerance where rounding may show.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/toolbox/CoreGraphics.h"
#include "support/PaintedWorld.h"

namespace qz {
namespace {
uint32_t At(const GWorld& world, int h, int v) { return *world->Direct().At(h, v) & 0xFFFFFF; }

// (h, v) is the top left corner on the port.
void Draw(const GWorld& world, const CGImageRef& image, double h, double v, double width, double height) {
  CGContext context = CreateCGContextForPort(world.get());
  // Core Graphics counts upwards from the bottom edge, so the corner has to be turned over: at v =
  // 3, a picture 23 high in a world 40 high starts at 40 - 3 - 23 = 14.
  CGContextDrawImage(context.get(), {h, world->Bounds().bottom - v - height, width, height}, image);
}

TEST(CGImage, ArrivesAsItIs) {
  // Both factors are primes far above the picture's sides, so no two of its pixels share a colour,
  // and a shifted or mirrored copy can't pass.
  ColorAt colors = [](int h, int v) -> uint32_t { return (h * 7919 + v * 104729) & 0xFFFFFF; };
  GWorld picture = Picture(37, 23, colors), target = Picture(60, 40, [](int, int) { return 0x123456; });
  CGImageRef image = CreateCGImageForWorld(picture.get(), nullptr);
  Draw(target, image, 5, 3, 37, 23);
  Draw(target, image, 50, 30, 37, 23);  // partly outside
  for (int v = 0; v < 40; ++v) {
    for (int h = 0; h < 60; ++h) {
      uint32_t wanted = h >= 50 && v >= 30                     ? colors(h - 50, v - 30)
                        : h >= 5 && h < 42 && v >= 3 && v < 26 ? colors(h - 5, v - 3)
                                                               : 0x123456;
      ASSERT_EQ(At(target, h, v), wanted) << h << ", " << v;
    }
  }
}

TEST(CGImage, IsAsOpaqueAsItsMaskIsDark) {
  GWorld picture = Picture(4, 1, [](int, int) { return 0xFF8000; });
  GWorld mask = Picture(4, 1, [](int h, int) { return h == 0 ? 0 : h == 1 ? 0x7F7F7F : 0xFFFFFF; });
  GWorld target = Picture(4, 2, [](int, int) { return 0x0000FF; });
  Draw(target, CreateCGImageForWorld(picture.get(), mask.get()), 0, 1, 4, 1);
  EXPECT_EQ(At(target, 0, 0), 0x0000FFu);
  EXPECT_EQ(At(target, 0, 1), 0xFF8000u);
  // A mask of 0x7F leaves an opacity of 0x80 in 0xFF: red becomes 0x80, green 0x80 * 0x80 / 0xFF =
  // 0x40, and the blue below keeps 0x7F.
  EXPECT_EQ(At(target, 1, 1), 0x80407Fu);
  EXPECT_EQ(At(target, 2, 1), 0x0000FFu);

  GWorld narrow = Picture(1, 5, [](int, int) { return 0; });
  Draw(target, CreateCGImageForWorld(picture.get(), narrow.get()), 0, 0, 4, 1);
  EXPECT_EQ(At(target, 0, 0), 0xFF8000u);
  EXPECT_EQ(At(target, 1, 0), 0x0000FFu);  // there is no mask here

  CGContext context = CreateCGContextForPort(target.get());
  CGContextSetAlpha(context.get(), 0.5);
  CGContextDrawImage(context.get(), {3, 0, 1, 2}, CreateCGImageForWorld(picture.get(), nullptr));
  EXPECT_EQ(At(target, 3, 0), 0x80407Fu);
}

// Fine stripes, whose mean is the same everywhere, must not leave coarser ones behind.
TEST(CGImage, KeepsItsMeanWhenItShrinks) {
  GWorld picture = Picture(601, 400, [](int h, int) { return h % 2 ? 0xFFFFFF : 0; });
  CGImageRef image = CreateCGImageForWorld(picture.get(), nullptr);
  for (int width : {301, 100, 73, 50, 11, 3, 1}) {
    GWorld target = Picture(width, 20, [](int, int) { return 0xFF0000; });
    Draw(target, image, 0, 0, width, 20);
    // The fewer stripes a pixel covers, the more a single one may tip its mean, so the tolerance
    // depends on the width: 128 * 301 / 601 + 2 = 66 at 301, but 2 at 1. A pixel left undrawn has
    // no blue and fails.
    for (int h = 0; h < width; ++h)
      EXPECT_NEAR(At(target, h, 10) & 0xFF, 0x80, 0x80 * width / 601 + 2) << h << " of " << width;
  }
}

// Only what shows is made smaller, and the next drawing goes on with it where it can.
TEST(CGImage, LooksTheSameInPartsAndWhenItMoves) {
  const GWorld picture =
      Picture(300, 200, [](int h, int v) { return uint32_t(h * h + v * v * 3) * 0x10305 & 0xFFFFFF; });
  const GWorld mask = Picture(300, 200, [](int h, int v) -> uint32_t { return (h + v) % 256 * 0x10101; });
  constexpr int kSize = 100;
  constexpr Rect kAll{0, 0, kSize, kSize};
  // The order matters: all of these are drawn from one kept image, so each may find what the ones
  // before it have left there.
  struct {
    int left, top;
    Rect clip;
  } drawings[] = {{0, 0, {10, 10, 20, 30}}, {0, 0, kAll},     {-9, 0, kAll},  {-9, -7, kAll},
                  {-2, -12, kAll},          {-30, 20, kAll},  {5, 5, kAll},   {5, 5, {0, 50, 60, 100}},
                  {4, 6, {60, 0, 100, 40}}, {-60, -30, kAll}, {-59, 0, kAll}, {0, 0, {0, 0, 1, 1}}};
  for (GrafPtr through : {GrafPtr{}, mask.get()})
    for (double scale : {0.04, 0.35, 0.5, 0.7, 0.8, 1.0, 2.5}) {
      const CGImageRef kept = CreateCGImageForWorld(picture.get(), through);
      for (const auto& drawing : drawings) {
        auto draw = [&](const CGImageRef& image, const Rect& clip) {
          GWorld target = Picture(kSize, kSize, [](int, int) { return 0x204060; });
          SetPort(target.get());
          SetClip(Region(clip));
          Draw(target, image, drawing.left, drawing.top, std::round(300 * scale), std::round(200 * scale));
          return target;
        };
        // The reference comes from a new image, drawn with the clip wide open, so nothing from
        // earlier drawings can reach it.
        const GWorld seen = draw(kept, drawing.clip), whole = draw(CreateCGImageForWorld(picture.get(), through), kAll);
        int most = 0;
        // Outside the clip the first target keeps its background, so only the inside is compared.
        for (int v = drawing.clip.top; v < drawing.clip.bottom; ++v)
          for (int h = drawing.clip.left; h < drawing.clip.right; ++h)
            for (int shift : {0, 8, 16})
              most =
                  std::max(most, std::abs(int(At(seen, h, v) >> shift & 0xFF) - int(At(whole, h, v) >> shift & 0xFF)));
        EXPECT_LE(most, 2) << scale << ", drawing " << &drawing - drawings << (through ? ", masked" : "");
      }
    }
}

TEST(CGImage, StaysWhiteHoweverSmallItGets) {
  GWorld picture = Picture(1500, 700, [](int, int) { return 0xFFFFFF; });
  const CGImageRef image = CreateCGImageForWorld(picture.get(), nullptr);
  for (int width : {1000, 601, 375, 90, 7, 1}) {
    GWorld target = Picture(width, 20, [](int, int) { return 0; });
    // In whole numbers 1 * 7 / 15 is 0, but the height must still be one pixel.
    Draw(target, image, 0, 0, width, std::max(width * 7 / 15, 1));
    for (int h = 0; h < width; ++h) ASSERT_EQ(At(target, h, 0), 0xFFFFFFu) << h << " of " << width;
  }
}

TEST(CGImage, HasSharpEdgesHoweverBigItGets) {
  GWorld picture = Picture(2, 2, [](int h, int v) { return v ? 0x00FF00 : h ? 0xFF0000 : 0; });
  CGImageRef image = CreateCGImageForWorld(picture.get(), nullptr);
  GWorld target = Picture(50, 50, [](int, int) { return 0xFFFFFF; });
  Draw(target, image, 10, 10, 30, 30);
  EXPECT_EQ(At(target, 10, 10), 0u);
  EXPECT_EQ(At(target, 39, 10), 0xFF0000u);
  EXPECT_EQ(At(target, 10, 39), 0x00FF00u);
  EXPECT_EQ(At(target, 9, 39), 0xFFFFFFu);
  // Column 25 begins the right half, so copying the nearest pixel would give full red there.
  EXPECT_NE(At(target, 25, 10) & 0xFF0000, 0xFF0000u);  // smooth between them

  GWorld row = Picture(1000, 1, [](int h, int) { return h == 700 ? 0x0000FF : 0xFFFFFF; });
  Draw(target, CreateCGImageForWorld(row.get(), nullptr), 10 - 700 * 30, 0, 1000 * 30, 50);  // one pixel shows
  // Pixel 700 lands on columns 10 to 39, so its middle lies between 24 and 25. Blue has no red and
  // white has 255, so less than 10 means that the large offset has hardly shifted it.
  for (int h : {24, 25}) EXPECT_LT(At(target, h, 25) >> 16, 10u) << h;                       // the others are white
}
}  // namespace
}  // namespace qz
