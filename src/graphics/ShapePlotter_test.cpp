#include "graphics/ShapePlotter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

#include "graphics/Drawable.h"
#include "graphics/runPicture.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Drawn.h"

namespace qz {
namespace {
template <class Shape>
Shape& As(const Object& object) {
  return *Instance<Shape>(object.get());
}

constexpr int32_t kSide = 12;

struct Canvas {
  explicit Canvas(bool old = false) { graphicsUseOldRendererSetter(graphics.get(), 0, old); }
  uint32_t At(int32_t x, int32_t y) const { return graphicsPixelGetter(graphics.get(), x, y); }
  std::string Draw(const Object& shape, int32_t dx = 0, int32_t dy = 0) const {
    RuntimeGraphicsClearRect(graphics.get(), 0, 0, kSide, kSide);
    RuntimeGraphicsDrawObjectXY(graphics.get(), shape.get(), dx, dy);
    return Drawn(ImageOf(picture.get())->World());
  }

  const Object picture = Object::Adopt(newPicture(kSide, kSide, 32));
  const Object graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
};

Object NewRect(ObjectDefinition* itsClass, double x, double y, double width, double height) {
  Object shape = Object::Adopt(CreateInstance(itsClass));
  auto& rect = As<RectShape>(shape);
  rect.shape.x = x;
  rect.shape.y = y;
  rect.width = width;
  rect.height = height;
  return shape;
}

TEST(ShapePlotter, DrawsTheSameShapesInBothRenderers) {
  const Object rect = NewRect(RectShapeClass(), 6, 6, 6, 4);
  As<Object2D>(rect).border = 1;
  As<Object2D>(rect).borderColor = 0xFF0000;
  As<Object2D>(rect).borderWidth = 2;
  for (bool old : {false, true}) {
    const Canvas canvas(old);
    EXPECT_EQ(canvas.Draw(rect),
              "............\n............\n............\n..rrrrrrrr..\n..rrrrrrrr..\n..rr####rr..\n"
              "..rr####rr..\n..rrrrrrrr..\n..rrrrrrrr..\n............\n............\n............\n")
        << old;
    EXPECT_EQ(canvas.Draw(rect, 3, -4).substr(0, 12), ".....rrrrrrr") << old;
  }
  EXPECT_EQ(As<Object2D>(rect).x, 6);
}

TEST(ShapePlotter, TakesPercentagesAsOpacityWhereThatExists) {
  const Object rect = NewRect(RectShapeClass(), 6, 6, 6, 4);
  const Canvas smooth, old(true);
  for (auto [fill, inSmooth, inOld] :
       {std::tuple(0.4, 0x999999u, 0xFFFFFFu), {0.6, 0x666666u, 0u}, {0.0, 0xFFFFFFu, 0xFFFFFFu}}) {
    As<Object2D>(rect).fill = fill;
    smooth.Draw(rect);
    old.Draw(rect);
    EXPECT_EQ(smooth.At(6, 6), inSmooth) << fill;
    EXPECT_EQ(old.At(6, 6), inOld) << fill;
  }
}

TEST(ShapePlotter, FramesArcsWithoutTheirRadii) {
  const Object arc = NewRect(ArcShapeClass(), 0, 0, 20, 20), whole = NewRect(ArcShapeClass(), 6, 6, 10, 10);
  As<Object2D>(arc).fill = 0;
  As<Object2D>(arc).border = 1;
  As<ArcShape>(whole).arcAngle = 2 * M_PI;
  for (bool old : {false, true}) {
    for (double width : {1.0, 4.0}) {
      As<Object2D>(arc).borderWidth = width;
      const Canvas canvas(old);
      canvas.Draw(arc);
      EXPECT_EQ(canvas.At(3, 3), 0xFFFFFFu);
      EXPECT_EQ(canvas.At(4, 0), 0xFFFFFFu);
      EXPECT_NE(canvas.At(10, 0), 0xFFFFFFu);
      EXPECT_NE(canvas.At(7, 7), 0xFFFFFFu);
    }
    const Canvas canvas(old);
    canvas.Draw(whole);
    for (int32_t x : {3, 8})
      for (int32_t y : {3, 8}) EXPECT_EQ(canvas.At(x, y), 0u) << "a pie with one slice";
  }
}

// A line has a border, wherever it is part of.
TEST(ShapePlotter, DrawsWideLines) {
  const Object curve = Object::Adopt(CreateInstance(CurveShapeClass())),
               figure = Object::Adopt(CreateInstance(FigureShapeClass()));
  As<CurveShape>(curve).shape.y = As<CurveShape>(curve).y2 = 6;
  As<CurveShape>(curve).x2 = 12;
  FigureShapeAddLine(figure.get(), 0, 6, 12, 6);
  FigureShapeAddLine(figure.get(), 12, 6, 12, 6);  // without length
  for (const Object& shape : {curve, figure}) {
    As<Object2D>(shape).border = 1;
    As<Object2D>(shape).borderWidth = 4;
    for (bool old : {false, true}) {
      const Canvas canvas(old);
      canvas.Draw(shape);
      EXPECT_EQ(canvas.At(6, 3), 0xFFFFFFu);
      EXPECT_EQ(canvas.At(6, 4), 0u);
      EXPECT_EQ(canvas.At(6, 7), 0u);
      EXPECT_EQ(canvas.At(6, 8), 0xFFFFFFu);
    }
  }
}

TEST(ShapePlotter, TurnsPictures) {
  const Object image = Object::Adopt(newPicture(4, 4, 32)), shape = NewRect(PixmapShapeClass(), 6, 6, 0, 0);
  const Object graphics = Object::Adopt(pictureGraphicsGetter(image.get(), 0));
  graphicsForeColorSetter(graphics.get(), 0, 0xFF0000);
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, 4, 2);
  PixmapShapeImageCtor(shape.get(), image.get());
  auto rows = [](const Canvas& canvas) {
    std::string text;
    for (int32_t y = 4; y < 8; ++y, text += ' ')
      for (int32_t x = 4; x < 8; ++x)
        text += canvas.At(x, y) == 0xFF0000   ? 'r'
                : canvas.At(x, y) == 0xFFFFFF ? '.'
                : canvas.At(x, y) == 0xFF     ? 'b'
                                              : '?';
    return text;
  };
  const Object background = NewRect(RectShapeClass(), 6, 6, 20, 20), scene = Object::Adopt(NewGroup2D());
  As<Object2D>(background).fillColor = 0xFF;
  Group2DAppend(scene.get(), background.get());
  Group2DAppend(scene.get(), shape.get());
  for (bool old : {false, true}) {
    for (int32_t transparent : {0, 1}) {
      pictureTransparentSetter(image.get(), 0, transparent);
      for (auto [turn, want] : {std::pair(0.0, "rrrr rrrr .... .... "),
                                {M_PI / 2, "..rr ..rr ..rr ..rr "},
                                {M_PI, ".... .... rrrr rrrr "},
                                {-M_PI, ".... .... rrrr rrrr "}}) {
        As<Object2D>(shape).rotation = turn;
        const Canvas canvas(old);
        canvas.Draw(scene);
        std::string wanted = want;
        if (transparent) std::replace(wanted.begin(), wanted.end(), '.', 'b');
        EXPECT_EQ(rows(canvas), wanted) << old << " " << turn;
        EXPECT_EQ(canvas.At(3, 5), 0xFFu);
      }
    }
  }

  // Only a part, which stays where it is.
  pictureTransparentSetter(image.get(), 0, 0);
  As<PixmapShape>(shape).sourceLeft = -2;
  for (bool old : {false, true}) {
    for (auto [turn, want] : {std::pair(0.0, "bbrr bbrr bb.. bb.. "), {M_PI / 2, "bbbb bbbb ..rr ..rr "}}) {
      As<Object2D>(shape).rotation = turn;
      const Canvas canvas(old);
      canvas.Draw(scene);
      EXPECT_EQ(rows(canvas), want) << old << " " << turn;
    }
  }

  // So large that nearly all of it lies outside.
  As<Object2D>(shape).SetScale(10000);
  for (bool old : {false, true}) {
    const Canvas canvas(old);
    canvas.Draw(scene);
    EXPECT_NE(canvas.At(0, 0), 0xFFFFFFu) << old;
  }
}

TEST(ShapePlotter, TurnsTexts) {
  const Object text = Object::Adopt(CreateInstance(StringShapeClass()));
  RemoveReference(std::exchange(As<StringShape>(text).text, string("|||").Detach()));
  As<StringShape>(text).textSize = 10;
  As<Object2D>(text).SetXY({6, 9});
  auto darkness = [](const Canvas& canvas, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    int sum = 0;
    for (int32_t y = top; y < bottom; ++y)
      for (int32_t x = left; x < right; ++x) sum += 255 - static_cast<int>(canvas.At(x, y) & 0xFF);
    return sum;
  };
  for (bool old : {false, true}) {
    const Canvas upright(old), turned(old), tiny(old);
    upright.Draw(text);
    EXPECT_GT(darkness(upright, 0, 0, kSide, 9), 1000);
    As<Object2D>(text).SetRotation(M_PI);
    turned.Draw(text, 0, -6);  // the letters hang from the baseline
    EXPECT_EQ(darkness(turned, 0, 0, kSide, 0), 0);
    EXPECT_GT(darkness(turned, 0, 3, kSide, kSide), 1000);
    As<Object2D>(text).SetScale(0.05);
    tiny.Draw(text);
    EXPECT_EQ(darkness(tiny, 0, 0, kSide, kSide), 0);
    As<Object2D>(text).SetScale(1);
    As<Object2D>(text).SetRotation(0);
  }
}

TEST(ShapePlotter, SkipsWhatCannotBeDrawn) {
  const Object group = Object::Adopt(NewGroup2D());
  for (ObjectDefinition* itsClass : {RectShapeClass(), RoundRectShapeClass(), OvalShapeClass(), ArcShapeClass()}) {
    for (double Object2D::*field : {&Object2D::x, &Object2D::rotation, &Object2D::scale}) {
      for (double wrong : {std::nan(""), std::numeric_limits<double>::infinity()}) {
        const Object shape = NewRect(itsClass, 6, 6, 4, 4);
        As<Object2D>(shape).*field = wrong;
        As<Object2D>(shape).border = 1;
        Group2DAppend(group.get(), shape.get());
      }
    }
  }
  Group2DAppend(group.get(), nullptr);
  for (int i = 0; i < 2; ++i) Group2DAppend(group.get(), group.get());  // drawn once all the same
  Group2DAppend(group.get(), Object::Adopt(CreateInstance(Object2DClass())).get());
  Group2DAppend(group.get(), Object::Adopt(CreateInstance(FigureShapeClass())).get());
  for (bool old : {false, true}) EXPECT_EQ(Canvas(old).Draw(group).find_first_not_of(".\n"), std::string::npos) << old;
  while (Group2DCount(group.get(), 0)) Group2DRemoveByIndex(group.get(), 0);
}
}  // namespace
}  // namespace qz
