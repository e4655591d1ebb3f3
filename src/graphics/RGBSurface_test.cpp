#include "graphics/RGBSurface.h"

#include <gtest/gtest.h>

#include <array>
#include <random>
#include <utility>
#include <vector>

#include "graphics/Drawable.h"
#include "qzruntime/graphics/RGBSurface.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
constexpr uint32_t kWhite = 0xFFFFFF;

Object NewSurface(int32_t width, int32_t height, int32_t depth = 32) {
  Object picture = Object::Adopt(newPicture(width, height, depth));
  return Object::Adopt(pictureRGBSurfaceGetter(picture.get(), 0));
}

struct Image {
  int32_t width, height;
  std::vector<uint32_t> pixels = std::vector<uint32_t>(width * height, kWhite);

  uint32_t& At(int32_t x, int32_t y) { return pixels[y * width + x]; }
  void ForEach(auto use) {
    for (int32_t y = 0; y < height; ++y)
      for (int32_t x = 0; x < width; ++x) use(x, y, At(x, y));
  }
  void Fill(int32_t x, int32_t y, uint32_t color) {
    const uint32_t old = At(x, y);
    if (old == color) return;
    std::vector<std::array<int32_t, 2>> open{{x, y}};
    while (!open.empty()) {
      auto [h, v] = open.back();
      open.pop_back();
      if (h < 0 || h >= width || v < 0 || v >= height || At(h, v) != old) continue;
      At(h, v) = color;
      open.insert(open.end(), {{h + 1, v}, {h - 1, v}, {h, v + 1}, {h, v - 1}});
    }
  }
};

// Fills the same area in a picture, and pixel by pixel in the image.
void ExpectSameFill(Image image, int32_t x, int32_t y, uint32_t color, int32_t depth = 32) {
  Object surface = NewSurface(image.width, image.height, depth);
  image.ForEach([&](int32_t h, int32_t v, uint32_t pixel) { rgbSurfaceSetPixel(surface.get(), h, v, pixel); });
  rgbSurfaceSeedFill(surface.get(), x, y, color);
  image.Fill(x, y, color & kWhite);
  Image result{image.width, image.height};
  result.ForEach([&](int32_t h, int32_t v, uint32_t& pixel) { pixel = rgbSurfaceGetPixel(surface.get(), h, v); });
  EXPECT_TRUE(result.pixels == image.pixels) << image.width << " x " << image.height << " from " << x << ", " << y;
}

ArrayReference NewMap(int32_t count, int32_t (*value)(int32_t)) {
  ArrayReference map = NewArray(kElementInt32, count);
  for (int32_t i = 0; i < count; ++i) Elements<int32_t>(map.get())[i] = value(i);
  return map;
}
}  // namespace

TEST(RGBSurface, KeepsColors) {
  struct {
    int32_t depth;
    uint32_t set, want;
  } cases[] = {{32, 0xFF0000, 0xFF0000}, {32, 0xAB123456, 0x123456}, {24, 0x123456, 0x123456},
               {16, 0xFF0000, 0xF80000}, {16, 0x123456, 0x103050},   {16, 0x070707, 0}};
  for (auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.depth << " bits, " << std::hex << c.set);
    Object surface = NewSurface(3, 2, c.depth);
    rgbSurfaceSetPixel(surface.get(), 2, 1, c.set);
    EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), 2, 1), c.want);
    EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), 1, 1), c.depth == 16 ? 0xF8F8F8 : kWhite);
  }
}

TEST(RGBSurface, IsBlackOutside) {
  Object surface = NewSurface(3, 2);
  for (auto [x, y] : {std::array{-1, 0}, {3, 0}, {0, -1}, {0, 2}, {INT32_MIN, INT32_MAX}}) {
    rgbSurfaceSetPixel(surface.get(), x, y, kWhite);
    EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), x, y), 0u) << x << ", " << y;
    EXPECT_EQ(Caught([&] { rgbSurfaceSeedFill(surface.get(), x, y, 0); }), "OutOfBoundsException") << x << ", " << y;
  }
}

TEST(RGBSurface, FillsWhatIsConnected) {
  std::minstd_rand random;
  auto below = [&](int32_t limit) { return static_cast<int32_t>(random() % limit); };
  for (int i = 0; i < 300; ++i) {
    Image image{1 + below(70), 1 + below(20)};
    const int32_t oneIn = 2 + below(20);
    image.ForEach([&](int32_t, int32_t, uint32_t& pixel) { pixel = below(oneIn) ? 0xF8F8F8 : 0x102030; });
    // Some fill with the colour that is there, some with one that has a top byte.
    const uint32_t color = i % 3 ? 0xFF8000F8 : 0xF8F8F8;
    ExpectSameFill(image, below(image.width), below(image.height), color, i % 2 ? 32 : 16);
  }
}

TEST(RGBSurface, FillsManyBranches) {
  Image comb{30'000, 3};
  for (int32_t x = 1; x < comb.width; x += 2) comb.At(x, 1) = comb.At(x, 2) = 0;
  ExpectSameFill(comb, 0, 0, 0xFF);
}

TEST(RGBSurface, TransformsEachPartOfTheColors) {
  ArrayReference inverted = NewMap(256, [](int32_t value) { return 255 - value; });
  ArrayReference same = NewMap(256, [](int32_t value) { return value - 256; });  // the low eight bits count
  ArrayReference shifted = NewMap(256, [](int32_t value) { return value + 1; });
  for (int32_t depth : {24, 32}) {
    Object surface = NewSurface(2, 2, depth);
    rgbSurfaceSetPixel(surface.get(), 1, 1, 0x102030);
    rgbSurfaceTransformRGB(surface.get(), inverted.get(), same.get(), shifted.get());
    EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), 1, 1), 0xEF2031u);
    EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), 0, 1), 0x00FF00u);
    rgbSurfaceTransform(surface.get(), inverted.get());
    EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), 1, 1), 0x10DFCEu);
  }
}

TEST(RGBSurface, TellsThePictureOfChanges) {
  const DrawableRef picture = NewDrawablePane(2, 2, 32);
  const Object surface = Object::Adopt(NewRGBSurface(picture.get(), nullptr));
  const ArrayReference black = NewMap(256, [](int32_t) { return 0; });
  uint32_t changes = picture->Changes();
  auto hasChanged = [&] { return std::exchange(changes, picture->Changes()) != changes; };
  rgbSurfaceSetPixel(surface.get(), 0, 0, 0xFF);
  EXPECT_TRUE(hasChanged());
  rgbSurfaceSeedFill(surface.get(), 1, 1, 0xFF);
  EXPECT_TRUE(hasChanged());
  rgbSurfaceTransform(surface.get(), black.get());
  EXPECT_TRUE(hasChanged());
}

TEST(RGBSurface, TransformNeedsWholeMapsAndColors) {
  auto messageOf = [](int32_t depth, int32_t red, int32_t green) {
    Object surface = NewSurface(1, 1, depth);
    ArrayReference redMap = NewMap(red, [](int32_t) { return 0; }), greenMap = NewMap(green, [](int32_t) { return 0; });
    RuntimeHandler record;
    RuntimeOpenHandler(&record);
    rgbSurfaceTransformRGB(surface.get(), redMap.get(), greenMap.get(), greenMap.get());
    RuntimeCloseHandler(&record);
    Object raised = Object::Adopt(record.caught);
    return raised ? std::string(Bytes(Instance<RuntimeException>(raised.get())->message)) : "";
  };
  EXPECT_EQ(messageOf(32, 256, 100), "Transform map UBound must be 255, not 99");
  EXPECT_EQ(messageOf(32, 0, 100), "Transform map UBound must be 255, not 4294967295");
  EXPECT_EQ(messageOf(16, 256, 257), "Transform map UBound must be 255, not 256");
  EXPECT_EQ(messageOf(16, 256, 256), "Transform depth must be 24 or 32, not 16");
  Object surface = NewSurface(1, 1);
  EXPECT_EQ(Caught([&] { rgbSurfaceTransform(surface.get(), nullptr); }), "NilObjectException");

  surface = Object::Adopt(CreateInstance(RGBSurfaceClass()));  // without a picture
  EXPECT_EQ(Caught([&] { rgbSurfaceTransform(surface.get(), NewMap(256, [](int32_t) { return 0; }).get()); }), "");
}
}  // namespace qz
