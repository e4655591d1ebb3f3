// Classic drawing, beside the same done with cairo.
#include <string>

#include "bench.h"
#include "platform/drawing/Port.h"

namespace {
using namespace qz;

constexpr int16_t kWidth = 1280, kHeight = 800;

struct Canvas {
  explicit Canvas(cairo_format_t format) : surface(cairo_image_surface_create(format, kWidth, kHeight)) {
    painter.reset(cairo_create(surface.get()));
    // A new surface is all zero and the default source is opaque black. On A8 this leaves an
    // opacity of one half everywhere, the counterpart of the grey mask; on RGB24 it stays black.
    cairo_paint_with_alpha(painter.get(), 0.5);
  }
  Surface surface;
  std::unique_ptr<cairo_t, CairoDestroy> painter;
};

void BenchSize(int16_t width, int16_t height, int64_t repetitions) {
  // Rect takes top, left, bottom, right, so the height comes before the width.
  Rect all{0, 0, kHeight, kWidth}, rect{0, 0, height, width};
  GWorld picture = NewGWorld(32, all), mask = NewGWorld(32, all), world = NewGWorld(32, all);
  SetPort(mask.get());
  // Medium grey in the mask makes CopyDeepMask mix picture and target about equally.
  RGBForeColor({0x8000, 0x8000, 0x8000});
  FillRect(all);
  // This port stays set for the rest of the function. The filling, inverting and scrolling below
  // name no target and work on the current port.
  SetPort(world.get());
  RGBForeColor({0xFFFF, 0, 0});

  Canvas colors(CAIRO_FORMAT_RGB24), opacities(CAIRO_FORMAT_A8), canvas(CAIRO_FORMAT_RGB24);
  cairo_t* painter = canvas.painter.get();
  // Without smoothed edges, as in classic drawing; otherwise cairo would have more to do for the
  // oval.
  cairo_set_antialias(painter, CAIRO_ANTIALIAS_NONE);
  auto fill = [&] {
    cairo_rectangle(painter, 0, 0, width, height);
    cairo_fill(painter);
  };

  std::string size = ", " + std::to_string(width) + " x " + std::to_string(height);
  auto report = [&](const char* work, auto ours, auto peers) {
    Report((work + size).c_str(), Measure(ours, repetitions), "cairo", Measure(peers, repetitions));
  };
  report(
      "fill a rectangle", [&] { FillRect(rect); },
      [&] {
        cairo_set_source_rgb(painter, 1, 0, 0);
        fill();
      });
  report(
      "fill an oval", [&] { FillOval(rect); },
      [&] {
        cairo_save(painter);
        // Scaling turns a circle of radius 1 around (1, 1) into the oval: for 100 x 30 it spans 0
        // to 100 and 0 to 30. The path survives cairo_restore, so the fill runs with the normal
        // scale.
        cairo_scale(painter, width / 2.0, height / 2.0);
        cairo_arc(painter, 1, 1, 1, 0, 6.283185307);
        cairo_restore(painter);
        cairo_set_source_rgb(painter, 1, 0, 0);
        cairo_fill(painter);
      });
  report(
      "invert", [&] { InvertRect(rect); },
      [&] {
        cairo_set_source_rgb(painter, 1, 1, 1);
        // The difference from white is 1 minus the colour, which inverts it. The operator is set
        // back afterwards because the same painter serves the next measurements.
        cairo_set_operator(painter, CAIRO_OPERATOR_DIFFERENCE);
        fill();
        cairo_set_operator(painter, CAIRO_OPERATOR_OVER);
      });
  report(
      "copy a picture", [&] { CopyBits(picture.get(), world.get(), rect, rect, kSrcCopy); },
      [&] {
        cairo_set_source_surface(painter, colors.surface.get(), 0, 0);
        fill();
      });
  report(
      "blend a picture", [&] { CopyDeepMask(picture.get(), mask.get(), world.get(), rect, rect); },
      [&] {
        cairo_save(painter);
        cairo_rectangle(painter, 0, 0, width, height);
        // cairo_mask_surface would otherwise paint the whole surface, however small the rectangle
        // is. The restore takes the clip away again.
        cairo_clip(painter);
        cairo_set_source_surface(painter, colors.surface.get(), 0, 0);
        cairo_mask_surface(painter, opacities.surface.get(), 0, 0);
        cairo_restore(painter);
      });
  report(
      "scroll", [&] { Keep(ScrollRect(rect, 0, -5)); },
      [&] {
        cairo_save(painter);
        cairo_rectangle(painter, 0, 0, width, height);
        cairo_clip(painter);
        // Source and target are the same surface here, so the moved picture is first painted into
        // a group and then copied back from it.
        cairo_push_group(painter);
        cairo_set_source_surface(painter, canvas.surface.get(), 0, -5);
        cairo_paint(painter);
        cairo_pop_group_to_source(painter);
        cairo_paint(painter);
        cairo_restore(painter);
      });
}
}  // namespace

void BenchDrawing() {
  // The larger the area, the fewer the repetitions: 2, 15 and about 20 million pixels for each
  // kind of work.
  BenchSize(10, 10, 20'000);
  BenchSize(100, 30, 5'000);
  BenchSize(kWidth, kHeight, 20);
}
