#include "graphics/runPicture.h"

#include <gtest/gtest.h>

#include "graphics/RuntimeGraphics.h"
#include "graphics/Shapes2D.h"
#include "platform/ByteOrder.h"
#include "qzruntime/graphics/RGBSurface.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Drawn.h"
#include "support/Memory.h"

namespace qz {
namespace {
Object New(int32_t width, int32_t height, int32_t depth = 32) {
  return Object::Adopt(newPicture(width, height, depth));
}
Object GraphicsOf(const Object& picture) { return Object::Adopt(pictureGraphicsGetter(picture.get(), 0)); }
Object MaskOf(const Object& picture) { return Object::Adopt(pictureMaskGetter(picture.get(), 0)); }

void Fill(const Object& picture, uint32_t color, int32_t x, int32_t y, int32_t width = 1, int32_t height = 1) {
  const Object graphics = GraphicsOf(picture);
  graphicsForeColorSetter(graphics.get(), 0, color);
  RuntimeGraphicsFillRect(graphics.get(), x, y, width, height);
}

std::string Packed(const Object& picture) {  // the numbers
  const string packed = string::Adopt(PicturePacker(picture.get()));
  std::string numbers;
  for (size_t at = 0; at < packed.Length(); at += 4) {
    char text[12];
    snprintf(text, sizeof text, at ? " %X" : "%X", LoadBig<uint32_t>(packed.CString() + at));
    numbers += text;
  }
  return numbers;
}

TEST(Picture, HasOneGraphicsAndOneMask) {
  const Object picture = New(3, 2);
  EXPECT_EQ(GraphicsOf(picture).get(), GraphicsOf(picture).get());
  EXPECT_EQ(GraphicsOf(picture).get(), Object::Adopt(pluginPictureGraphicsGetter(picture.get())).get());
  const Object mask = MaskOf(picture);
  EXPECT_EQ(mask.get(), MaskOf(picture).get());
  EXPECT_EQ(Drawn(ImageOf(mask.get())->World()), "###\n###\n") << "all of the picture shows";

  // Another picture of the same image finds the mask as it is.
  Fill(mask, 0xFFFFFF, 0, 0);
  const Object twin = Object::Adopt(pictureIndexedImage(picture.get(), 7));
  EXPECT_EQ(Drawn(ImageOf(MaskOf(twin).get())->World()), ".##\n###\n");
}

TEST(Picture, SharesItsImageWithItsPages) {
  Object picture = New(2, 1);
  const Object page = Object::Adopt(pictureIndexedImage(picture.get(), 7)), graphics = GraphicsOf(picture);
  Fill(picture, 0xFF0000, 0, 0);
  EXPECT_EQ(Drawn(ImageOf(page.get())->World()), "r.\n");

  picture = {};
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, 2, 1);
  EXPECT_EQ(Drawn(ImageOf(page.get())->World()), "r.\n") << "the graphics outlives its picture, but draws no more";
}

TEST(Picture, LivesAsLongAsItsSurface) {
  Object picture = New(1, 1);
  const Object graphics = GraphicsOf(picture), surface = Object::Adopt(pictureRGBSurfaceGetter(picture.get(), 0));
  picture = {};
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, 1, 1);
  EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), 0, 0), 0u);
}

TEST(Picture, ReadsTheImagesOfAFile) {
  struct File : DrawablePageProvider {
    int32_t CountPages() override { return 3; }
    DrawableRef Page(int32_t index) override { return index == 3 ? DrawableRef() : NewDrawablePane(index + 1, 1, 32); }
  };
  const Object picture = New(9, 9);
  EXPECT_EQ(pictureImageCountGetter(picture.get(), 0), 1);
  ImageOf(picture.get())->SetPages(std::make_unique<File>());
  EXPECT_EQ(pictureImageCountGetter(picture.get(), 0), 3);
  EXPECT_EQ(pictureWidthGetter(Object::Adopt(pictureIndexedImage(picture.get(), 2)).get(), 0), 3);
  EXPECT_EQ(pictureIndexedImage(picture.get(), 3), nullptr);
}

TEST(Picture, FailsWhereItsPixelsCannotBe) {
  const Object picture = Object::Adopt(CreateInstance(PictureClass()));
  for (int32_t width : {-1, 0, 32768, 65636, INT32_MAX}) {
    EXPECT_EQ(newPicture(width, 1, 32), nullptr) << width;
    EXPECT_EQ(Caught([&] { PictureConstructor(picture.get(), width, 1, 32); }), "OutOfMemoryException") << width;
  }
  EXPECT_EQ(Caught([&] { PictureConstructor(picture.get(), 4, 3, 16); }), "");
  EXPECT_EQ(pictureWidthGetter(picture.get(), 0), 4);
  EXPECT_EQ(PictureDepthGetter(picture.get(), 0), 16);
}

// One of vector objects alone, and one that was never constructed.
TEST(Picture, GoesOnWithoutPixels) {
  const Object vectors = New(100, 50, 0), blank = Object::Adopt(CreateInstance(PictureClass())),
               group = Object::Adopt(NewGroup2D());
  pictureGroup2DSetter(vectors.get(), 0, group.get());
  EXPECT_EQ(Object::Adopt(pictureGroup2DGetter(vectors.get(), 0)).get(), group.get());
  EXPECT_EQ(pictureWidthGetter(vectors.get(), 0), 100);
  EXPECT_EQ(pictureHeightGetter(vectors.get(), 0), 50);
  EXPECT_EQ(pictureWidthGetter(blank.get(), 0), 0);
  for (RuntimeObject* picture : {vectors.get(), blank.get()}) {
    PictureHResSetter(picture, 0, 300);
    PictureVResSetter(picture, 0, 300);
    EXPECT_EQ(PictureHResGetter(picture, 0), 72);
    EXPECT_EQ(PictureVResGetter(picture, 0), 72);
    EXPECT_EQ(PictureDepthGetter(picture, 0), 0);
    EXPECT_EQ(pictureImageCountGetter(picture, 0), 0);
    for (auto* getter : {pictureGraphicsGetter, pictureMaskGetter, pictureRGBSurfaceGetter})
      EXPECT_EQ(getter(picture, 0), nullptr);
    EXPECT_EQ(pictureIndexedImage(picture, 0), nullptr);
  }
}

TEST(DrawPicture, TakesTheTargetsSizeForThePart) {
  const Object picture = New(3, 2), canvas = New(4, 2);
  Fill(picture, 0xFF0000, 0, 0);
  Fill(picture, 0x00FF00, 2, 0);
  Fill(canvas, 0x0000FF, 0, 0, 4, 2);
  const Object graphics = GraphicsOf(canvas);
  constexpr int32_t kNotGiven = -10000;
  auto draw = [&](int32_t x, int32_t width, int32_t from) {
    RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), x, 0, width, kNotGiven, from, 0, kNotGiven, kNotGiven);
    return Drawn(ImageOf(canvas.get())->World(), {0, 0, 1, 4});
  };
  EXPECT_EQ(draw(3, 1, 2), "bbbg\n");
  EXPECT_EQ(draw(0, kNotGiven, 0), "r.gg\n");
  pictureTransparentSetter(picture.get(), 0, 1);
  EXPECT_EQ(draw(1, kNotGiven, 0), "rrgg\n");
  EXPECT_EQ(pictureTransparentGetter(picture.get(), 0), 1);
}

TEST(DrawPicture, ShowsTheColorsThatADepthOf16Keeps) {
  const Object picture = New(2, 1, 16), canvas = New(2, 1);
  Fill(picture, 0x123456, 0, 0);
  const Object graphics = GraphicsOf(canvas);
  RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), 0, 0, 2, 1, 0, 0, 2, 1);
  EXPECT_EQ(Packed(canvas), "2 1 103152 FFFFFF");
}

TEST(PicturePacker, WritesWhatThePictureShows) {
  const Object picture = New(2, 1);
  Fill(picture, 0xFF0000, 0, 0);
  Fill(picture, 0x0000FF, 1, 0);
  EXPECT_EQ(Packed(picture), "2 1 FF0000 FF");
  Fill(MaskOf(picture), 0xFFFFFF, 0, 0);
  EXPECT_EQ(Packed(picture), "2 1 FFFFFF FF");

  for (int32_t depth : {8, 16}) {
    const Object coarse = New(1, 1, depth);
    Fill(coarse, 0x123456, 0, 0);
    EXPECT_EQ(Packed(coarse), depth == 16 ? "1 1 103050" : "1 1 123456");
  }
  EXPECT_EQ(PicturePacker(nullptr), nullptr);
}

TEST(PicturePacker, GivesNothingForWhatIsTooLarge) {
  const Object vectors = New(0x20000, 0x20000, 0);
  EXPECT_EQ(Packed(vectors), "") << "2^36 bytes";
  EXPECT_TRUE(TakeAlerts().empty());

  const Object wide = New(40000, 1, 0);
  EXPECT_EQ(Packed(wide), "");
  EXPECT_EQ(TakeAlerts().size(), 1u) << "no picture is as wide";

  const Object picture = New(4100, 4100);  // larger than any block that the heap keeps
  FailingMemory memory(1);
  EXPECT_EQ(Caught([&] { EXPECT_EQ(PicturePacker(picture.get()), nullptr); }), "") << "there is no memory";
  EXPECT_TRUE(memory.failed());
}
}  // namespace
}  // namespace qz
