/*
 * Draws a pop-up button: a theme button without a label, then its own label flush left and a small
 * arrow that points down at the right.
 */
#include "platform/display/ThemeDrawing.h"
#include "platform/toolbox/Theme.h"
#include "platform/toolbox/ThemeMenus.h"

namespace qz {
void DrawThemePopupButton(const Rect& bounds, std::string_view label, const ThemeState& state, const TextStyle& style) {
  constexpr int kArrow = 24;  // the room for it
  DrawThemeButton(bounds, {}, state);
  TextStyle colored = style;
  colored.color = ToRGBColor(state.enabled ? theme::kText : theme::kDimText);
  Rect inside = bounds;
  inside.left = ToCoordinate(bounds.left + theme::kPopupMargin);
  inside.right = ToCoordinate(bounds.right - kArrow);
  if (inside.left < inside.right) theme::DrawLabel(inside, label, colored, TextFlush::kLeft);
  if (bounds.right - bounds.left < kArrow) return;
  // Half of the arrow's room is 12: with bounds.right at 110 the arrow is centered on 98 and spans
  // 94 to 102.
  const double x = bounds.right - kArrow / 2.0, y = (bounds.top + bounds.bottom) / 2.0;
  theme::DrawLines({{x - 4, y - 2}, {x, y + 2}, {x + 4, y - 2}}, colored.color);
}
}  // namespace qz
