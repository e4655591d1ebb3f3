/*
 * Draws scroll bars and sliders from the bounds and parts that the caller has worked out. Both are
 * vertical when they are higher than wide, and both draw the thumb through Narrow, slimmer than
 * the part that is passed in when that has room to spare.
 */
#include "platform/display/ThemeDrawing.h"
#include "platform/toolbox/Controls.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
bool IsVertical(const Rect& bounds) { return bounds.bottom - bounds.top > bounds.right - bounds.left; }

// What is left of it when it gets that thick, in the middle.
Rect Narrow(const Rect& part, int thickness, bool isVertical) {
  const int width = part.right - part.left, height = part.bottom - part.top;
  // Halving first takes the same from both sides: 15 wide for a thickness of 8 loses 3 on each and
  // keeps 9. A part thinner than 8 stays as it is.
  const int left = isVertical ? std::max(width - thickness, 0) / 2 : 0;
  const int top = isVertical ? 0 : std::max(height - thickness, 0) / 2;
  return RectAt(part.left + left, part.top + top, width - 2 * left, height - 2 * top);
}

void DrawArrow(const Rect& bounds, bool isVertical, bool isFirst, uint32_t color) {
  const double x = (bounds.left + bounds.right) / 2.0, y = (bounds.top + bounds.bottom) / 2.0;
  // The sign of the tip turns the arrow: negative points up or left, positive down or right. A
  // part 8 wide gets a side of 2, one of 14 or more gets 3.5.
  const double side = std::min(3.5, (bounds.right - bounds.left) / 4.0), tip = isFirst ? -side / 2 : side / 2;
  if (EmptyRect(bounds)) return;
  if (isVertical)
    theme::DrawLines({{x - side, y - tip}, {x, y + tip}, {x + side, y - tip}}, ToRGBColor(color));
  else
    theme::DrawLines({{x - tip, y - side}, {x + tip, y}, {x - tip, y + side}}, ToRGBColor(color));
}
}  // namespace

void DrawThemeScrollBar(const Rect& bounds, const ScrollBarParts& parts, int pressedPart, const ThemeState& state) {
  constexpr int kThickness = 8;
  // With an empty thumb the arrows are dim as if disabled, and no thumb is drawn.
  const bool isVertical = IsVertical(bounds), isUsable = state.enabled && !EmptyRect(parts.thumb);
  theme::DrawBox(bounds, {theme::kHeading, theme::kDimLine, 0});
  auto colorOf = [&](int part) -> uint32_t {
    if (!isUsable) return theme::kDimLine;
    return part == pressedPart ? theme::kText : theme::kHeadingText;
  };
  DrawArrow(parts.up, isVertical, true, colorOf(kUpPart));
  DrawArrow(parts.down, isVertical, false, colorOf(kDownPart));
  if (!isUsable) return;
  const uint32_t color = pressedPart == kThumbPart ? theme::kHeadingText : theme::kDimText;
  theme::DrawBox(Narrow(parts.thumb, kThickness, isVertical), {color, color, kThickness});
}

void DrawThemeSlider(const Rect& bounds, const Rect& thumb, const ThemeState& state) {
  constexpr int kGroove = 4, kKnob = 16;
  const bool isVertical = IsVertical(bounds);
  const Rect groove = Narrow(bounds, kGroove, isVertical);
  // The accented part runs from the left end, or from the bottom of a vertical slider, to the
  // middle of the thumb, which is drawn last and covers its end.
  Rect done = groove;
  if (isVertical)
    done.top = ToCoordinate((thumb.top + thumb.bottom) / 2);
  else
    done.right = ToCoordinate((thumb.left + thumb.right) / 2);
  theme::DrawBox(groove, {theme::kDimLine, state.enabled ? theme::kLine : theme::kDimLine, kGroove});
  if (state.enabled) theme::DrawBox(done, {theme::kAccent, theme::kAccentLine, kGroove});
  const uint32_t face = !state.enabled ? theme::kWindow : state.pressed ? theme::kPressedButton : theme::kButton;
  theme::DrawBox(Narrow(thumb, kKnob, isVertical), {face, state.enabled ? theme::kLine : theme::kDimLine, kKnob / 2.0});
}
}  // namespace qz
