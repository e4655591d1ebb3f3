// Controls as the theme draws them, beside the same done with cairo and pango directly.
#include <pango/pangocairo.h>

#include <numbers>

#include "bench.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/Theme.h"

void BenchControls() {
  using namespace qz;
  // Top, left, bottom, right: 80 wide and 20 high. The peer's outline below runs from 10.5 to 89.5
  // and 29.5, because a line of width 1 fills whole pixels only when centred between their edges.
  constexpr Rect kButton{10, 10, 30, 90};
  GWorld world = NewGWorld(32, {0, 0, 100, 100});
  SetPort(world.get());

  Surface surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 100, 100));
  std::unique_ptr<cairo_t, CairoDestroy> painter(cairo_create(surface.get()));
  PangoLayout* layout = pango_layout_new(pango_font_map_create_context(pango_cairo_font_map_new()));
  PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans");
  // An absolute size is in pixels and not in points, so the screen's resolution doesn't change it.
  pango_font_description_set_absolute_size(font, kSystemFontSize * PANGO_SCALE);
  pango_layout_set_font_description(layout, font);
  pango_font_description_free(font);
  pango_layout_set_text(layout, "Cancel", -1);

  // Takes red, green and blue from the top down, eight bits each: 0xFF8000 gives 1, 0.502 and 0.
  // Red isn't masked, so the bits above it must be 0.
  auto setColor = [&](uint32_t color) {
    cairo_set_source_rgb(painter.get(), (color >> 16) / 255.0, (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0);
  };
  auto drawPeers = [&] {
    constexpr double kRadius = 4.5, kQuarter = std::numbers::pi / 2;
    cairo_t* context = painter.get();
    cairo_new_path(context);
    // Clockwise from the top right corner. cairo joins each arc to the one before by a straight
    // line, and closing the path adds the top edge.
    cairo_arc(context, 89.5 - kRadius, 10.5 + kRadius, kRadius, -kQuarter, 0);
    cairo_arc(context, 89.5 - kRadius, 29.5 - kRadius, kRadius, 0, kQuarter);
    cairo_arc(context, 10.5 + kRadius, 29.5 - kRadius, kRadius, kQuarter, 2 * kQuarter);
    cairo_arc(context, 10.5 + kRadius, 10.5 + kRadius, kRadius, 2 * kQuarter, 3 * kQuarter);
    cairo_close_path(context);
    setColor(theme::kButton);
    // Keeps the path, which the stroke still needs for the outline.
    cairo_fill_preserve(context);
    setColor(theme::kLine);
    cairo_set_line_width(context, 1);
    cairo_stroke(context);
    setColor(theme::kText);
    int width, height;
    pango_layout_get_pixel_size(layout, &width, &height);
    // Centres the label in whole pixels: one 41 wide starts at 10 + 39 / 2 = 29.
    cairo_move_to(context, 10 + (80 - width) / 2, 10 + (20 - height) / 2);
    pango_cairo_show_layout(context, layout);
  };
  Report("draw a button with its label", Measure([&] { DrawThemeButton(kButton, "Cancel"); }, 20'000),
         "cairo and pango", Measure(drawPeers, 20'000));
  g_object_unref(layout);
}
