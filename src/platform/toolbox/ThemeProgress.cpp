#include <numbers>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
constexpr int kLarge = 17;  // higher ones are drawn thicker

Rect BarIn(const Rect& bounds) {
  const int height = bounds.bottom - bounds.top, shown = std::min(height, height > kLarge ? 14 : 8);
  return RectAt(bounds.left, bounds.top + (height - shown) / 2, bounds.right - bounds.left, shown);
}
}  // namespace

void DrawThemeProgressBar(const Rect& bounds, double done, const ThemeState& state) {
  const Rect bar = BarIn(bounds);
  const double radius = (bar.bottom - bar.top) / 2.0;
  theme::DrawBox(bar, {theme::kDimLine, state.enabled ? theme::kLine : theme::kDimLine, radius});
  const int width = static_cast<int>((bar.right - bar.left) * std::clamp(done, 0.0, 1.0));
  if (!width) return;
  const theme::BoxLook look = state.enabled ? theme::BoxLook{theme::kAccent, theme::kAccentLine, radius}
                                            : theme::BoxLook{theme::kLine, theme::kLine, radius};
  theme::DrawBox(RectAt(bar.left, bar.top, width, bar.bottom - bar.top), look);
}

void DrawThemeBusyBar(const Rect& bounds, int phase, const ThemeState& state) {
  constexpr int kStripe = 16, kStep = kStripe / kBusyPhases;
  DrawThemeProgressBar(bounds, 1, state);
  const Rect bar = BarIn(bounds);
  cairo_t* painter = GetPort()->Painter();
  if (!painter || !state.enabled) return;
  cairo_save(painter);
  cairo_new_path(painter);
  constexpr double kQuarter = std::numbers::pi / 2;
  const double height = bar.bottom - bar.top, middle = bar.top + height / 2, radius = height / 2 - 1;
  cairo_arc(painter, bar.right - height / 2, middle, radius, -kQuarter, kQuarter);
  cairo_arc(painter, bar.left + height / 2, middle, radius, kQuarter, 3 * kQuarter);
  cairo_clip(painter);
  for (double x = bar.left - kStripe + phase % kBusyPhases * kStep; x < bar.right; x += kStripe) {
    cairo_move_to(painter, x, bar.bottom);
    cairo_rel_line_to(painter, height, -height);
    cairo_rel_line_to(painter, kStripe / 2.0, 0);
    cairo_rel_line_to(painter, -height, height);
    cairo_close_path(painter);
  }
  cairo_set_source_rgba(painter, 1, 1, 1, 0.3);
  cairo_fill(painter);
  cairo_restore(painter);
  GetPort()->Touch(bar);
}
}  // namespace qz
