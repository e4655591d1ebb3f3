// Bevel buttons, and what else lists and combo boxes are made of.
#include <cmath>
#include <numbers>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
// The plain colour shared by the triangle, a bevel button's label and the combo box's arrow.
RGBColor SignColor(const ThemeState& state) { return ToRGBColor(state.enabled ? theme::kText : theme::kDimText); }
}  // namespace

// Three points around the middle of the bounds make an open corner, which is turned by a quarter
// circle times `open`. As v grows downwards the turn is clockwise: at 0 the tip lies at (x + 2,
// y); at 1 the cosine is 0 and the sine 1, so it lies at (x, y + 2).
void DrawThemeTriangle(const Rect& bounds, double open, const ThemeState& state) {
  const double x = (bounds.left + bounds.right) / 2.0, y = (bounds.top + bounds.bottom) / 2.0;
  const double turn = open * std::numbers::pi / 2, cosine = std::cos(turn), sine = std::sin(turn);
  auto at = [&](double h, double v) { return std::pair(x + h * cosine - v * sine, y + h * sine + v * cosine); };
  // On the accent's colour neither pressed nor disabled makes a difference.
  const RGBColor color = state.onAccent  ? ToRGBColor(theme::kAccentText)
                         : state.pressed ? ToRGBColor(theme::kPressedAccent)
                                         : SignColor(state);
  theme::DrawLines({at(-2, -4), at(2, 0), at(-2, 4)}, color);
}

void DrawThemeBevelButton(const Rect& bounds, std::string_view label, const BevelLook& look, const ThemeState& state,
                          const TextStyle& style) {
  constexpr int kMargin = 4, kBetween = 5;
  const bool isDown = state.pressed || look.isOn;
  theme::DrawBox(bounds, {.face = !state.enabled ? theme::kWindow
                                  : isDown       ? theme::kPressedButton
                                                 : theme::kButton,
                          .line = state.enabled ? theme::kLine : theme::kDimLine,
                          .radius = look.isRound ? theme::kButtonRadius : 1.5});
  // The gap is needed only between an icon and a label; either one alone is centred without it.
  const int iconWidth = look.icon ? CGImageGetWidth(look.icon) : 0,
            between = iconWidth && !label.empty() ? kBetween : 0;
  const int room = bounds.right - bounds.left - 2 * kMargin - iconWidth - between;
  const int width = std::min(label.empty() ? 0 : theme::LabelWidth(label, style), std::max(room, 0));
  // In a button 100 wide, an icon of 16 and a label of 40 leave a room of 71, so x is 4 + 15 = 19
  // from the left edge. A given `left` counts from that edge too, without the margin.
  int x = bounds.left + look.left.value_or(kMargin + (room - width) / 2);
  if (look.icon) {
    const int height = CGImageGetHeight(look.icon);
    DrawImage(look.icon, RectAt(0, 0, iconWidth, height),
              RectAt(x, (bounds.top + bounds.bottom - height) / 2, iconWidth, height), state.enabled ? 1 : 0.5);
    x += iconWidth + between;
  }
  TextStyle colored = style;
  colored.color = SignColor(state);
  const Rect inside{bounds.top, ToCoordinate(x), bounds.bottom, ToCoordinate(bounds.right - kMargin)};
  // x already includes the centring, so the label starts at the left of what remains. In a narrow
  // button nothing may remain.
  if (inside.left < inside.right) theme::DrawLabel(inside, label, colored, TextFlush::kLeft);
}

void DrawThemeHeading(const Rect& bounds, SortArrow arrow, const ThemeState& state) {
  theme::Paint(bounds, state.pressed ? theme::kPressedButton : theme::kHeading);
  theme::Paint({ToCoordinate(bounds.bottom - 1), bounds.left, bounds.bottom, bounds.right}, theme::kDimLine);
  theme::Paint(
      {ToCoordinate(bounds.top + 4), ToCoordinate(bounds.right - 1), ToCoordinate(bounds.bottom - 4), bounds.right},
      theme::kDimLine);
  if (arrow == SortArrow::kNone) return;
  // The line at the bottom doesn't count for the middle.
  const double x = bounds.right - 10, y = (bounds.top + bounds.bottom - 1) / 2.0;
  // v grows downwards, so a tip above the middle is negative.
  const double tip = arrow == SortArrow::kUp ? -1.75 : 1.75;
  theme::DrawLines({{x - 3.5, y - tip}, {x, y + tip}, {x + 3.5, y - tip}},
                   ToRGBColor(state.enabled && state.active ? theme::kHeadingText : theme::kDimText));
}

void DrawThemeComboArrow(const Rect& bounds, const ThemeState& state) {
  DrawThemeButton(bounds, {}, {.pressed = state.pressed, .enabled = state.enabled});
  // The middle of the part that the field leaves visible: for a button from 0 to 25 this is 15.
  const double x = (bounds.left + kBehindField + bounds.right) / 2.0, y = (bounds.top + bounds.bottom) / 2.0;
  theme::DrawLines({{x - 3.5, y - 1.75}, {x, y + 1.75}, {x + 3.5, y - 1.75}}, SignColor(state));
}
}  // namespace qz
