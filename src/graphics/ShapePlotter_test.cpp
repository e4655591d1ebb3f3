#include "graphics/ShapePlotter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

#include "graphics/Drawable.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/runPicture.h"
#include "platform/ByteOrder.h"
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

std::string KindOf(const Object& shape) {
  std::string letters(4, ' ');
  StoreBig<uint32_t>(letters.data(), static_cast<uint32_t>(As<Object2D>(shape).kind));
  return letters;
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

  As<Object2D>(rect).SetXY({0, 0});  // places below 0 are rounded as all others
  for (bool old : {false, true}) EXPECT_EQ(Canvas(old).Draw(rect, 6, 6).substr(39, 12), "..rrrrrrrr..") << old;
}

// The quarter of a circle that the canvas shows, in three ways: none is a polygon of whole points.
TEST(ShapePlotter, DrawsCurvesSmoothly) {
  constexpr double kRadius = 10, kControl = kRadius * 0.5523;  // that of a cubic curve
  const Object figure = Object::Adopt(CreateInstance(FigureShapeClass())),
               arc = NewRect(ArcShapeClass(), 0, 0, 2 * kRadius, 2 * kRadius),
               round = NewRect(RoundRectShapeClass(), 0, 0, 2 * kRadius, 2 * kRadius);
  FigureShapeAddLine(figure.get(), 0, 0, kRadius, 0);
  FigureShapeAddCubic(figure.get(), kRadius, 0, 0, kRadius, kRadius, kControl, kControl, kRadius);
  As<RoundRectShape>(round).cornerWidth = As<RoundRectShape>(round).cornerHeight = 2 * kRadius;

  auto covered = [](int32_t x, int32_t y) {  // how much of a pixel lies within the circle
    constexpr int kParts = 16;
    int count = 0;
    for (int i = 0; i < kParts * kParts; ++i)
      count += std::hypot(x + (i / kParts + 0.5) / kParts, y + (i % kParts + 0.5) / kParts) < kRadius;
    return double(count) / (kParts * kParts);
  };
  for (const Object& shape : {figure, arc, round}) {
    const Canvas canvas;
    canvas.Draw(shape);
    for (int32_t x = 0; x < kSide; ++x)
      for (int32_t y = 0; y < kSide; ++y)
        EXPECT_NEAR(1 - (canvas.At(x, y) & 0xFF) / 255.0, covered(x, y), 0.08) << KindOf(shape) << " " << x << " " << y;
  }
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

  const Object image = NewRect(PixmapShapeClass(), 0, 0, 0, 0);
  for (int32_t depth : {1, 8, 16, 32}) {
    const Object black = Object::Adopt(newPicture(4, 4, depth));
    RuntimeGraphicsFillRect(Object::Adopt(pictureGraphicsGetter(black.get(), 0)).get(), 0, 0, 4, 4);
    PixmapShapeImageCtor(image.get(), black.get());
    As<Object2D>(image).SetXY({6, 6});
    As<Object2D>(image).fill = 0.4;
    smooth.Draw(image);
    EXPECT_EQ(smooth.At(6, 6), 0x999999u) << depth;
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

// ---- Pictures of shapes ----

void DrawPart(const Canvas& canvas, const Object& picture, const Rect& to, const Rect& part) {
  RuntimeGraphicsDrawPicture(canvas.graphics.get(), picture.get(), to.left, to.top, to.right - to.left,
                             to.bottom - to.top, part.left, part.top, part.right - part.left, part.bottom - part.top);
}

TEST(DrawPicture, PlacesAndScalesShapes) {
  const Object picture = Object::Adopt(newPicture(6, 4, 0)),
               group = Object::Adopt(pictureGroup2DGetter(picture.get(), 0));
  Group2DAppend(group.get(), NewRect(RectShapeClass(), 3, 2, 2, 2).get());
  struct {
    const char* name;
    Rect to, part;
    Rect want;
  } cases[] = {{"as it is", {4, 3, 8, 9}, {0, 0, 4, 6}, {5, 5, 7, 7}},
               {"doubled", {0, 0, 8, 12}, {0, 0, 4, 6}, {2, 4, 6, 8}},
               {"doubled elsewhere", {4, 3, 12, 15}, {0, 0, 4, 6}, {6, 7, 10, 11}},
               {"halved", {6, 4, 8, 7}, {0, 0, 4, 6}, {7, 5, 8, 6}},
               {"only wider", {4, 0, 8, 12}, {0, 0, 4, 6}, {5, 4, 7, 8}},
               {"a part", {1, 1, 5, 5}, {2, 3, 4, 5}, {1, 1, 3, 3}},
               {"nothing", {1, 1, 5, 5}, {2, 3, 2, 5}, {}}};
  for (bool old : {false, true}) {
    for (const auto& c : cases) {
      const Canvas canvas(old), wanted(old);
      DrawPart(canvas, picture, c.to, c.part);
      RuntimeGraphicsFillRect(wanted.graphics.get(), c.want.left, c.want.top, c.want.right - c.want.left,
                              c.want.bottom - c.want.top);
      EXPECT_EQ(Drawn(ImageOf(canvas.picture.get())->World()), Drawn(ImageOf(wanted.picture.get())->World()))
          << c.name << " " << old;
    }
    const Canvas canvas(old);
    const GraphicsClipSaver clip(*ContextOf(canvas.graphics.get()), {0, 0, 4, 12});
    DrawPart(canvas, picture, {0, 0, 8, 12}, {0, 0, 4, 6});
    EXPECT_EQ(canvas.At(5, 3), 0u);
    EXPECT_EQ(canvas.At(5, 4), 0xFFFFFFu) << "outside of what it may draw on";
  }
}

TEST(DrawPicture, LooksLikeItsShapesInThatSize) {
  const Object image = Object::Adopt(newPicture(4, 4, 32)), pixels = NewRect(PixmapShapeClass(), 0, 0, 0, 0),
               text = Object::Adopt(CreateInstance(StringShapeClass())),
               curve = Object::Adopt(CreateInstance(CurveShapeClass())),
               figure = Object::Adopt(CreateInstance(FigureShapeClass()));
  RuntimeGraphicsFillRect(Object::Adopt(pictureGraphicsGetter(image.get(), 0)).get(), 0, 0, 2, 4);
  PixmapShapeImageCtor(pixels.get(), image.get());
  As<Object2D>(pixels).SetXY({3, 3});
  RemoveReference(std::exchange(As<StringShape>(text).text, string("o").Detach()));
  As<StringShape>(text).textSize = 8;
  As<Object2D>(text).SetXY({3, 5});
  As<CurveShape>(curve).x2 = As<CurveShape>(curve).y2 = 5;
  FigureShapeAddQuad(figure.get(), 0, 0, 4, 4, 4, 0);
  for (const Object& shape :
       {pixels, text, curve, figure, NewRect(RectShapeClass(), 3, 3, 4, 4), NewRect(OvalShapeClass(), 3, 3, 4, 4),
        NewRect(ArcShapeClass(), 3, 3, 4, 4), NewRect(RoundRectShapeClass(), 3, 3, 4, 4)}) {
    // Letters begin at whole points, which another size has more of.
    for (double turn : {0.0, As<Object2D>(shape).kind == ShapeKind::kString ? M_PI : 0.5}) {
      const Object picture = Object::Adopt(newPicture(6, 6, 0)), group = Object::Adopt(NewGroup2D());
      pictureGroup2DSetter(picture.get(), 0, group.get());
      Group2DAppend(group.get(), shape.get());
      As<Object2D>(group).x = As<Object2D>(group).y = 3;
      As<Object2D>(group).SetRotation(turn);
      for (bool old : {false, true}) {
        const Canvas canvas(old), scaled(old);
        DrawPart(canvas, picture, {0, 0, 12, 12}, {0, 0, 6, 6});
        As<Object2D>(group).SetScale(2);
        scaled.Draw(group, 3, 3);
        As<Object2D>(group).SetScale(1);
        int32_t dark = 0;
        for (int32_t x = 0; x < kSide; ++x)
          for (int32_t y = 0; y < kSide; ++y) {
            dark += canvas.At(x, y) != 0xFFFFFF;
            EXPECT_NEAR(canvas.At(x, y) & 0xFF, scaled.At(x, y) & 0xFF, 2)
                << KindOf(shape) << " " << turn << old << " " << x << " " << y;
          }
        EXPECT_GT(dark, 5) << KindOf(shape);
      }
    }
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
