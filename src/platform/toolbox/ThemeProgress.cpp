/*
 * Draws progress bars and striped busy bars with round ends, centered across the bounds they get.
 * Both take the bar's place from BarIn. The busy bar first draws a full progress bar and then lays
 * translucent slanted stripes over it, which move when the caller passes another phase.
 */
#include <numbers>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
constexpr int kLarge = 17;  // in more room they are drawn thicker

// From the bottom to the top instead of from the left to the right.
bool IsUpright(const Rect& bounds) { return bounds.bottom - bounds.top > bounds.right - bounds.left; }

Rect BarIn(const Rect& bounds) {
  const int width = bounds.right - bounds.left, height = bounds.bottom - bounds.top, room = std::min(width, height);
  // Room 16 gives 8 thick with a margin of 4, room 20 gives 14 with 3, and room 7 gives 7 with
  // none, so the bar stays within its bounds.
  const int thickness = std::min(room, room > kLarge ? 14 : 8), margin = (room - thickness) / 2;
  return IsUpright(bounds) ? RectAt(bounds.left + margin, bounds.top, thickness, height)
                           : RectAt(bounds.left, bounds.top + margin, width, thickness);
}
}  // namespace

void DrawThemeProgressBar(const Rect& bounds, double done, const ThemeState& state) {
  const Rect bar = BarIn(bounds);
  const int width = bar.right - bar.left, height = bar.bottom - bar.top;
  const double radius = std::min(width, height) / 2.0;
  theme::DrawBox(bar, {theme::kDimLine, state.enabled ? theme::kLine : theme::kDimLine, radius});
  // Keeps the filled part inside the bar: 1.5 fills it whole, -1 leaves it empty.
  done = std::clamp(done, 0.0, 1.0);
  Rect filled = bar;
  if (IsUpright(bounds))
    filled.top = ToCoordinate(bar.bottom - static_cast<int>(height * done));
  else
    filled.right = ToCoordinate(bar.left + static_cast<int>(width * done));
  const theme::BoxLook look = state.enabled ? theme::BoxLook{theme::kAccent, theme::kAccentLine, radius}
                                            : theme::BoxLook{theme::kLine, theme::kLine, radius};
  theme::DrawBox(filled, look);
}

void DrawThemeBusyBar(const Rect& bounds, int phase, const ThemeState& state) {
  constexpr int kStripe = 16, kStep = kStripe / kBusyPhases;
  DrawThemeProgressBar(bounds, 1, state);
  const Rect bar = BarIn(bounds);
  cairo_t* painter = GetPort()->Painter();
  if (!painter || !state.enabled) return;
  constexpr double kQuarter = std::numbers::pi / 2;
  const bool isUpright = IsUpright(bounds);
  cairo_save(painter);
  cairo_translate(painter, bar.left, isUpright ? bar.bottom : bar.top);
  // Now x runs up from the bottom and y to the right, so the code below serves both directions.
  if (isUpright) cairo_rotate(painter, -kQuarter);
  double length = bar.right - bar.left, thickness = bar.bottom - bar.top;
  if (isUpright) std::swap(length, thickness);
  const double middle = thickness / 2, radius = middle - 1;
  cairo_new_path(painter);
  // Cairo joins the two half circles with straight lines. Their radius is 1 less than half the
  // thickness, which keeps the stripes off the outline.
  cairo_arc(painter, length - middle, middle, radius, -kQuarter, kQuarter);
  cairo_arc(painter, middle, middle, radius, kQuarter, 3 * kQuarter);
  cairo_clip(painter);
  // Starts one stripe early, at -16 for phase 0. Stripes lean right by the thickness, so with 14
  // that one still covers -2 to 6 at the upper edge.
  for (double x = phase % kBusyPhases * kStep - kStripe; x < length; x += kStripe) {
    cairo_move_to(painter, x, thickness);
    cairo_rel_line_to(painter, thickness, -thickness);
    cairo_rel_line_to(painter, kStripe / 2.0, 0);
    cairo_rel_line_to(painter, -thickness, thickness);
    cairo_close_path(painter);
  }
  cairo_set_source_rgba(painter, 1, 1, 1, 0.3);
  cairo_fill(painter);
  cairo_restore(painter);
  GetPort()->Touch(bar);
}
}  // namespace qz
