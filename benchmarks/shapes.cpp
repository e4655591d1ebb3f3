// Shapes with smooth edges as an application draws them, beside cairo with one context for all.
#include "bench.h"
#include "graphics/Graphics.h"
#include "platform/drawing/Port.h"

namespace {
using namespace qz;

// Draws each shape twice, once through Graphics into an offscreen world and once through cairo
// into an image of the same size, both in red. The report lambda takes the two as a pair of
// callables and measures them with the same number of repetitions. Fill and stroke in cairo use up
// the path, so each callable builds its path anew. The coordinates of the cairo side are chosen so
// that its shapes cover the same pixels.
constexpr double kTurn = 6.283185307;

// Adds only the four corners; cairo_arc itself draws a straight line from the current point to the
// start of its arc, and that makes the sides. The path must be new, or a line from an old point
// would join it. For 10, 10, 100, 30 and radius 6 the centres lie at x 16 and 104, y 16 and 34.
void AddRoundRect(cairo_t* painter, double x, double y, double width, double height, double radius) {
  const double left = x + radius, top = y + radius, right = x + width - radius, bottom = y + height - radius;
  cairo_new_path(painter);
  cairo_arc(painter, right, bottom, radius, 0, kTurn / 4);
  cairo_arc(painter, left, bottom, radius, kTurn / 4, kTurn / 2);
  cairo_arc(painter, left, top, radius, kTurn / 2, kTurn * 3 / 4);
  cairo_arc(painter, right, top, radius, kTurn * 3 / 4, kTurn);
  cairo_close_path(painter);
}
}  // namespace

void BenchShapes() {
  constexpr int64_t kRepetitions = 5000;
  constexpr Place kCorners[] = {{150, 10}, {240, 280}, {10, 110}, {290, 110}, {60, 280}};
  GWorld world = NewGWorld(32, {0, 0, 300, 300});
  Graphics graphics(world.get());
  // Full red has 0xFFFF in 16 bits here and 1.0 in cairo below.
  graphics.RGBForeColor({0xFFFF, 0, 0});

  Surface surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 300, 300));
  std::unique_ptr<cairo_t, CairoDestroy> owner(cairo_create(surface.get()));
  cairo_t* painter = owner.get();
  cairo_set_source_rgb(painter, 1, 0, 0);
  cairo_set_line_width(painter, 1);

  auto report = [&](const char* shape, auto ours, auto cairos) {
    Report(shape, Measure(ours, kRepetitions), "cairo", Measure(cairos, kRepetitions));
  };
  auto rectangle = [&](double x, double y, double width, double height) {
    cairo_rectangle(painter, x, y, width, height);
  };
  report(
      "filled rectangle, 100 x 30",
      [&] {
        // Top, left, bottom, right: 100 wide and 30 high.
        graphics.FillRect({10, 10, 40, 110});
      },
      [&] {
        rectangle(10, 10, 100, 30);
        cairo_fill(painter);
      });
  report(
      "framed rectangle, 100 x 30",
      [&] {
        graphics.FrameRect({10, 10, 40, 110});
      },
      [&] {
        // A stroke lies half on each side of its path. With a width of 1, a path from 10.5 to
        // 109.5 covers the pixels from 10 to 110, the same outer size as the filled one.
        rectangle(10.5, 10.5, 99, 29);
        cairo_stroke(painter);
      });
  report(
      "filled button, 100 x 30",
      [&] {
        // The corners are given by the width and height of their oval, 12, which is a radius of 6
        // for cairo.
        graphics.FillRoundRect({10, 10, 40, 110}, 12, 12);
      },
      [&] {
        AddRoundRect(painter, 10, 10, 100, 30, 6);
        cairo_fill(painter);
      });
  report(
      "framed button, 100 x 30",
      [&] {
        graphics.FrameRoundRect({10, 10, 40, 110}, 12, 12);
      },
      [&] {
        // Half a pixel less than 6, since the stroke reaches out by the other half.
        AddRoundRect(painter, 10.5, 10.5, 99, 29, 5.5);
        cairo_stroke(painter);
      });
  report(
      "filled circle, 20 x 20",
      [&] {
        graphics.FillOval({10, 10, 30, 30});
      },
      [&] {
        cairo_arc(painter, 20, 20, 10, 0, kTurn);
        cairo_fill(painter);
      });
  report(
      "framed circle, 20 x 20",
      [&] {
        graphics.FrameOval({10, 10, 30, 30});
      },
      [&] {
        // 9.5 and half the line's width make the radius of 10 that the filled circle has.
        cairo_arc(painter, 20, 20, 9.5, 0, kTurn);
        cairo_stroke(painter);
      });
  // Both start at 10, 10 in each repetition, and h and v are the end. The cairo side adds 0.5 to
  // run through the middle of the pixels.
  auto line = [&](const char* name, int h, int v) {
    report(
        name,
        [&] {
          graphics.MoveTo(10, 10);
          graphics.LineTo(h, v);
        },
        [&] {
          cairo_move_to(painter, 10.5, 10.5);
          cairo_line_to(painter, h + 0.5, v + 0.5);
          cairo_stroke(painter);
        });
  };
  line("straight line of 100", 110, 10);
  // Stays set from here on, but after the slanting line nothing is stroked any more.
  cairo_set_line_cap(painter, CAIRO_LINE_CAP_ROUND);
  line("slanting line of 100", 100, 50);
  report(
      "filled star, 300 x 300", [&] { graphics.DrawPolygon(kCorners, true); },
      [&] {
        // After a fill there is no current point, so the first call just sets one. The fill closes
        // the outline from the last corner to the first.
        for (const Place& corner : kCorners) cairo_line_to(painter, corner.h, corner.v);
        cairo_fill(painter);
      });
}
