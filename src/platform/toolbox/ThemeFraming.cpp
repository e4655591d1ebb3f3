/*
 * Draws the frame of a group box and the ring around a focused control. Both set colour and line
 * width between cairo_save and cairo_restore and leave the outline to StrokeFrame, which goes once
 * around from one place on the upper edge to another. A group box uses two different places to
 * leave room for its title; the ring uses the same one twice and so looks closed.
 */
#include <numbers>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
// Along the middle of a line, clockwise from a place on its upper edge to another one.
void StrokeFrame(cairo_t* painter, double left, double top, double right, double bottom, double radius, double from,
                 double to) {
  constexpr double kQuarter = std::numbers::pi / 2;
  cairo_new_path(painter);
  cairo_move_to(painter, from, top);
  // Angles start at the right and grow clockwise, as v grows downwards; -kQuarter is the top. Each
  // arc is joined to the previous point by a line, which makes the straight sides.
  cairo_arc(painter, right - radius, top + radius, radius, -kQuarter, 0);
  cairo_arc(painter, right - radius, bottom - radius, radius, 0, kQuarter);
  cairo_arc(painter, left + radius, bottom - radius, radius, kQuarter, 2 * kQuarter);
  cairo_arc(painter, left + radius, top + radius, radius, 2 * kQuarter, 3 * kQuarter);
  // The path isn't closed, so the part from `to` to `from` stays open.
  cairo_line_to(painter, to, top);
  cairo_stroke(painter);
}
}  // namespace

void DrawThemeGroupBox(const Rect& bounds, std::string_view title, const ThemeState& state, const TextStyle& style) {
  constexpr int kIndent = 9, kGap = 4, kLabelHeight = 18;
  constexpr double kRadius = theme::kButtonRadius;
  const int width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
  cairo_t* painter = GetPort()->Painter();
  // Too small for two corners side by side or for the height of a title: nothing is drawn.
  if (!painter || width <= 2 * kRadius + 1 || height <= kLabelHeight) return;

  // The title lies on the upper edge, which is open there.
  TextStyle colored = style;
  colored.color = ToRGBColor(state.enabled ? theme::kText : theme::kDimText);
  const int wanted = title.empty() ? 0 : theme::LabelWidth(title, colored);
  const int labelWidth = std::min(wanted, width - 2 * kIndent),
            labelHeight = std::max(kLabelHeight, static_cast<int>(style.size >> 16) + 4);
  const Rect label = RectAt(bounds.left + kIndent, bounds.top, labelWidth, labelHeight);
  const double top = bounds.top + (wanted ? labelHeight / 2 : 0) + 0.5, left = bounds.left + 0.5;
  const double start = bounds.left + kRadius + 0.5;
  cairo_save(painter);
  theme::SetColor(painter, state.enabled ? theme::kLine : theme::kDimLine);
  cairo_set_line_width(painter, 1);
  // A title 50 wide in bounds from 0 lies at 9 to 59, so the line starts at 63 and ends at 5. It
  // starts no further right than where the upper right corner begins.
  StrokeFrame(painter, left, top, bounds.right - 0.5, bounds.bottom - 0.5, kRadius,
              wanted ? std::min<double>(label.right + kGap, bounds.right - kRadius - 0.5) : start,
              wanted ? label.left - kGap : start);
  cairo_restore(painter);
  GetPort()->Touch(bounds);
  if (wanted) theme::DrawLabel(label, title, colored, TextFlush::kLeft);
}

void DrawThemeFocusRing(const Rect& bounds) {
  cairo_t* painter = GetPort()->Painter();
  if (!painter || EmptyRect(bounds)) return;
  cairo_save(painter);
  theme::SetColor(painter, theme::kAccent);
  cairo_set_line_width(painter, 2);
  const double middle = bounds.left + (bounds.right - bounds.left) / 2.0;
  StrokeFrame(painter, bounds.left - 1, bounds.top - 1, bounds.right + 1, bounds.bottom + 1, 3, middle, middle);
  cairo_restore(painter);
  const Rect touched{ToCoordinate(bounds.top - kFocusRing), ToCoordinate(bounds.left - kFocusRing),
                     ToCoordinate(bounds.bottom + kFocusRing), ToCoordinate(bounds.right + kFocusRing)};
  GetPort()->Touch(touched);
}
}  // namespace qz
