#include "graphics/PixMapRotate.h"

#include <gtest/gtest.h>

#include <cmath>

#include "graphics/Drawable.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr Rect kSquare{0, 0, 10, 10};

std::string Turned(double angle, OutsidePixels outside = OutsidePixels::kWhite) {
  const GWorld from = NewGWorld(32, kSquare), to = NewGWorld(32, kSquare);
  const PixMap source = GetGWorldPixMap(from.get()), target = GetGWorldPixMap(to.get());
  auto paint = [&](int x, int y, uint32_t color) { source.baseAddr[y * source.rowBytes / 4 + x] = color; };
  for (int y = 3; y < 7; ++y)
    for (int x = 3; x < 7; ++x) paint(x, y, 0);
  paint(3, 3, 0xFF0000);
  paint(6, 3, 0x00FF00);
  paint(3, 6, 0x0000FF);
  for (int i = 0; i < 100; ++i) target.baseAddr[i / 10 * target.rowBytes / 4 + i % 10] = 0xFF0000;
  RotatePixMaps(source, target, angle, outside);
  return Drawn(to.get(), {3, 3, 8, 8});
}

TEST(RotatePixMaps, MakesExactQuarterTurns) {
  const char *upright = "r##g.\n####.\n####.\nb###.\n.....\n", *left = ".....\ng###.\n####.\n####.\nr##b.\n",
             *over = ".....\n.###b\n.####\n.####\n.g##r\n", *right = ".b##r\n.####\n.####\n.###g\n.....\n";
  const struct {
    double angle;
    const char* want;
  } cases[] = {{0, upright},        {M_PI / 2, left},           {M_PI, over},         {-M_PI, over}, {-M_PI / 2, right},
               {1.5 * M_PI, right}, {2 * M_PI + 1e-5, upright}, {-20.5 * M_PI, right}};
  for (const auto& each : cases) EXPECT_EQ(Turned(each.angle), each.want) << each.angle;
}

TEST(RotatePixMaps, BlendsWithWhatIsOutside) {
  const GWorld from = NewGWorld(32, kSquare), to = NewGWorld(32, kSquare);
  const PixMap source = GetGWorldPixMap(from.get()), target = GetGWorldPixMap(to.get());
  for (OutsidePixels outside : {OutsidePixels::kWhite, OutsidePixels::kOwn}) {
    for (int i = 0; i < 100; ++i) source.baseAddr[i / 10 * source.rowBytes / 4 + i % 10] = 0;
    for (int i = 0; i < 100; ++i) target.baseAddr[i / 10 * target.rowBytes / 4 + i % 10] = 0;
    RotatePixMaps(source, target, M_PI / 4, outside);
    const std::string drawn = Drawn(to.get());
    EXPECT_EQ(drawn[0], outside == OutsidePixels::kWhite ? '.' : '#');
    EXPECT_EQ(drawn[5 * 11 + 5], '#');
  }
}
}  // namespace
}  // namespace qz
