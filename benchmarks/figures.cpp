// Shapes as objects: a frame full of them beside cairo, which gets their outlines ready made, and a turned photograph
// beside GraphicsMagick, which shears as the old renderer does.
#define PrimitiveType MagickPrimitiveType  // the library has one, too
#include <magick/api.h>
#undef PrimitiveType

#include <cmath>

#include "bench.h"
#include "graphics/ShapePlotter.h"
#include "graphics/runPicture.h"
#include "platform/drawing/Port.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace {
using namespace qz;

// Two pictures are drawn by the runtime and by a peer. BenchScene draws one group of shapes into a
// 32-bit picture and then the same shapes, taken from that group as outlines and colors, into a
// cairo surface of equal size. BenchTurnedPhotograph fills a picture with a computed pattern,
// turns it with the old renderer, and hands the same pixels to GraphicsMagick. In both, everything
// is built before the measured work begins.
constexpr int kSide = 1000, kCount = 1000;

Object NewScene() {
  Object scene = Object::Adopt(NewGroup2D());
  ObjectDefinition* const classes[] = {RectShapeClass(), RoundRectShapeClass(), ArcShapeClass()};
  for (int i = 0; i < kCount; ++i) {
    const Object shape = Object::Adopt(CreateInstance(classes[i % 3]));
    auto& rect = *Instance<RoundRectShape>(shape.get());
    rect.rect.width = rect.rect.height = 20 + i % 40;
    // i % 3 also chose the class, so 1 means a round rectangle, which alone gets corner sizes.
    if (i % 3 == 1) rect.cornerWidth = rect.cornerHeight = 10;
    Object2D& placed = rect.rect.shape;
    // 37 and 91 share no factor with 1,000, so no two shapes have the same x or the same y. Shape
    // 28 lies at 1036 % 1000 = 36 and 2548 % 1000 = 548.
    placed.x = i * 37 % kSide;
    placed.y = i * 91 % kSide;
    placed.rotation = i * 0.1;
    // The product is taken before the mask. The largest, 999 * 0x123457 = 1,191,853,953, still
    // fits an int.
    placed.fillColor = i * 0x123457 & 0xFFFFFF;
    placed.border = 1;
    Group2DAppend(scene.get(), shape.get());
  }
  return scene;
}

void BenchScene() {
  const Object scene = NewScene(), picture = Object::Adopt(newPicture(kSide, kSide, 32));
  const Object graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
  const double ours = Measure([&] { RuntimeGraphicsDrawObject(graphics.get(), scene.get()); }, 20);

  struct Drawn {
    Outline outline;
    bool isOpen;  // an arc, whose last point is its centre
    RGBColor color;
  };
  std::vector<Drawn> shapes;
  for (const Object& item : Instance<Group2D>(scene.get())->items) {
    const Object2D& shape = *Instance<Object2D>(item.get());
    shapes.push_back({OutlineOf(shape), shape.kind == ShapeKind::kArc, ToRGBColor(uint32_t(shape.fillColor))});
  }
  const Surface surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, kSide, kSide));
  const std::unique_ptr<cairo_t, CairoDestroy> owner(cairo_create(surface.get()));
  cairo_t* painter = owner.get();
  cairo_set_line_width(painter, 1);
  auto draw = [&] {
    for (const Drawn& shape : shapes) {
      auto addLines = [&](size_t count) {
        // With no current point, cairo_line_to acts as a move, so the first point starts the path.
        for (size_t i = 0; i < count; ++i) cairo_line_to(painter, shape.outline[i].x, shape.outline[i].y);
      };
      cairo_set_source_rgb(painter, shape.color.red / 65535.0, shape.color.green / 65535.0, shape.color.blue / 65535.0);
      addLines(shape.outline.size());
      cairo_fill(painter);
      cairo_set_source_rgb(painter, 0, 0, 0);
      // cairo_fill has used up the path, so the outline is added again for the border. For an arc
      // the last point, its centre, is left out and the path stays open, so the fill is a slice
      // but the border follows just the curve.
      addLines(shape.outline.size() - shape.isOpen);
      if (!shape.isOpen) cairo_close_path(painter);
      cairo_stroke(painter);
    }
  };
  Report("DrawObject, 1,000 shapes", ours, "cairo", Measure(draw, 20));
}

void BenchTurnedPhotograph() {
  constexpr int32_t kWidth = 1200, kHeight = 900;
  constexpr double kDegrees = 10;
  const Object photograph = Object::Adopt(newPicture(kWidth, kHeight, 32));
  const PixMap pixels = GetGWorldPixMap(ImageOf(photograph.get())->World());
  // rowBytes counts bytes and a pixel takes four, hence the division. Stepping by rowBytes and not
  // by the width stays right if rows are padded.
  for (int32_t y = 0; y < kHeight; ++y)
    for (int32_t x = 0; x < kWidth; ++x)
      pixels.baseAddr[y * (pixels.rowBytes / 4) + x] = uint32_t(x * 7 + y * 3 + (x * y >> 6)) * 0x010203 & 0xFFFFFF;
  const Object shape = Object::Adopt(CreateInstance(PixmapShapeClass())),
               page = Object::Adopt(newPicture(1500, 1200, 32));
  PixmapShapeImageCtor(shape.get(), photograph.get());
  // This is the middle of the page. Turned by 10 degrees the photograph needs about 1338 x 1095
  // pixels, so the page of 1500 x 1200 has room for all of it.
  Instance<Object2D>(shape.get())->SetXY({750, 600});
  // The shape takes radians, while RotateImage below takes degrees.
  Instance<Object2D>(shape.get())->SetRotation(kDegrees / 180 * M_PI);
  const Object graphics = Object::Adopt(pictureGraphicsGetter(page.get(), 0));
  graphicsUseOldRendererSetter(graphics.get(), 0, 1);
  const double ours = Measure([&] { RuntimeGraphicsDrawObject(graphics.get(), shape.get()); }, 1);

  InitializeMagick(nullptr);
  ExceptionInfo problem;
  GetExceptionInfo(&problem);
  Image* image = ConstituteImage(kWidth, kHeight, "BGRP", CharPixel, pixels.baseAddr, &problem);
  // RotateImage returns a new image, so it is destroyed within the measured work and the source
  // remains for later.
  const double theirs = Measure([&] { DestroyImage(RotateImage(image, kDegrees, &problem)); }, 1);
  Report("turned photograph, 1200 x 900, in whole pixels", ours, "GraphicsMagick", theirs);
  DestroyImage(image);
  DestroyExceptionInfo(&problem);
  DestroyMagick();
}
}  // namespace

void BenchFigures() {
  BenchScene();
  BenchTurnedPhotograph();
}
