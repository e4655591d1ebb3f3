// Vector contexts, each made for one operation, beside cairo with one context for all.
#include "bench.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/CoreGraphics.h"

namespace {
using namespace qz;

// The context keeps a reference to the surface, so the surface outlives the local variable and
// goes with the context.
std::unique_ptr<cairo_t, CairoDestroy> PainterOn(cairo_format_t format, int width, int height) {
  Surface surface(cairo_image_surface_create(format, width, height));
  return std::unique_ptr<cairo_t, CairoDestroy>(cairo_create(surface.get()));
}

struct Size {
  const char* name;
  int16_t width, height;
  int64_t repetitions;
};

void BenchShapes(cairo_t* painter, GrafPtr port) {
  constexpr Size kOvals[] = {{"smooth oval, 10 x 10", 10, 10, 5000}, {"smooth oval, 200 x 100", 200, 100, 1000}};
  for (const Size& size : kOvals) {
    // Half the size is both the centre and the scale of a circle of radius 1: for 200 x 100 it is
    // moved to 100, 50 and stretched by the same, so the oval fills 0, 0 to 200, 100.
    double x = size.width / 2.0, y = size.height / 2.0;
    double ours = Measure(
        [&] {
          CGContext context = CreateCGContextForPort(port);
          CGContextSetRGBFillColor(context.get(), 1, 0, 0, 0.5);
          CGContextSaveGState(context.get());
          CGContextTranslateCTM(context.get(), x, y);
          CGContextScaleCTM(context.get(), x, y);
          CGContextAddArc(context.get(), 0, 0, 1, 0, 6.2831853);
          // Ends the scaling before the fill. The path stays, since it isn't part of the saved
          // state.
          CGContextRestoreGState(context.get());
          CGContextFillPath(context.get());
        },
        size.repetitions);
    double cairos = Measure(
        [&] {
          // This context serves all repetitions, so the scaling has to be undone each time or it
          // would pile up. cairo_fill also clears the path for the next one.
          cairo_save(painter);
          cairo_translate(painter, x, y);
          cairo_scale(painter, x, y);
          cairo_arc(painter, 0, 0, 1, 0, 6.2831853);
          cairo_restore(painter);
          cairo_set_source_rgba(painter, 1, 0, 0, 0.5);
          cairo_fill(painter);
        },
        size.repetitions);
    Report(size.name, ours, "cairo", cairos);
  }

  constexpr int kCorners = 100;
  // Scattered but the same in each run and on both sides, between 0.5 and 499.5: corner 0 is at
  // 0.5, 0.5 and corner 1 at 419.5, 229.5, from 7919 % 500 and 104729 % 500.
  auto corner = [](int i) { return std::pair(i * 7919 % 500 + 0.5, i * 104729 % 500 + 0.5); };
  double ours = Measure(
      [&] {
        CGContext context = CreateCGContextForPort(port);
        // Set in each repetition, because the context is new each time.
        CGContextSetLineWidth(context.get(), 2);
        for (int i = 0; i < kCorners; ++i) CGContextAddLineToPoint(context.get(), corner(i).first, corner(i).second);
        CGContextStrokePath(context.get());
      },
      10);
  double cairos = Measure(
      [&] {
        cairo_set_source_rgb(painter, 0, 0, 0);
        cairo_set_line_width(painter, 2);
        // With no current point yet, the first cairo_line_to only starts the path there.
        for (int i = 0; i < kCorners; ++i) cairo_line_to(painter, corner(i).first, corner(i).second);
        cairo_stroke(painter);
      },
      10);
  Report("path of 100 lines", ours, "cairo", cairos);
}

// A picture of 800 x 600 with a soft mask.
void BenchImages(cairo_t* painter, GrafPtr port) {
  constexpr Rect kAll{0, 0, 600, 800};
  GWorld colors = NewGWorld(32, kAll), mask = NewGWorld(32, kAll);
  // FillRect and RGBForeColor work on the current port, so this sends the columns below into the
  // mask.
  SetPort(mask.get());
  // Draws columns one pixel wide, each a little lighter than the last. The greatest value is 799 *
  // 80 = 63,920, which still fits in 16 bits.
  for (int16_t h = 0; h < 800; ++h) {
    RGBForeColor({static_cast<uint16_t>(h * 80), static_cast<uint16_t>(h * 80), static_cast<uint16_t>(h * 80)});
    FillRect({0, h, 600, static_cast<int16_t>(h + 1)});
  }
  CGImageRef image = CreateCGImageForWorld(colors.get(), mask.get());
  auto picture = PainterOn(CAIRO_FORMAT_ARGB32, 800, 600);
  // Half transparent, so cairo has to blend each pixel and can't just copy.
  cairo_set_source_rgba(picture.get(), 0.4, 0.2, 0, 0.5);
  cairo_paint(picture.get());

  constexpr Size kSizes[] = {{"picture blended, 800 x 600", 800, 600, 20},
                             {"picture made smaller, to 300 x 200", 300, 200, 20},
                             {"picture made bigger, to 1000 x 750", 1000, 750, 20},
                             {"picture made an icon, 32 x 24", 32, 24, 20}};
  for (const Size& size : kSizes) {
    double ours = Measure(
        [&] {
          CGContext context = CreateCGContextForPort(port);
          // Multiplying by 1.0 makes doubles of the integers, which the braces wouldn't convert by
          // themselves.
          CGContextDrawImage(context.get(), {0, 0, 1.0 * size.width, 1.0 * size.height}, image);
        },
        size.repetitions);
    double cairos = Measure(
        [&] {
          cairo_save(painter);
          // The scale applies to the source too: for 300 x 200 it is 0.375 across and a third
          // down.
          cairo_scale(painter, size.width / 800.0, size.height / 600.0);
          cairo_set_source_surface(painter, cairo_get_target(picture.get()), 0, 0);
          cairo_paint(painter);
          cairo_restore(painter);
        },
        size.repetitions);
    Report(size.name, ours, "cairo", cairos);
    if (size.width != 300) continue;
    double width = 300;
    double first = Measure(
        [&] {
          // Gives 301, 300, 301 and so on, so no size is asked for twice running.
          width = 601 - width;  // it remembers the last size only
          CGContext context = CreateCGContextForPort(port);
          CGContextDrawImage(context.get(), {0, 0, width, 200}, image);
        },
        size.repetitions);
    // Set against cairo's time for 300 x 200, measured just above; the one pixel more in every
    // other picture is ignored.
    Report("the same for the first time", first, "cairo", cairos);
  }
}
}  // namespace

void BenchVectors() {
  // A Rect has top, left, bottom, right, so this is 1280 wide and 800 high, as the surface for
  // cairo is.
  GWorld world = NewGWorld(32, {0, 0, 800, 1280});
  auto painter = PainterOn(CAIRO_FORMAT_RGB24, 1280, 800);
  BenchShapes(painter.get(), world.get());
  BenchImages(painter.get(), world.get());
}
