#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
constexpr int kBox = 14, kLabel = kBox + 6;

// The box, and its label. Answers what the mark in it is drawn with.
uint32_t DrawBoxAndLabel(const Rect& bounds, const Rect& box, double radius, std::string_view label, bool isOn,
                         const ThemeState& state, const TextStyle& style) {
  theme::BoxLook look{theme::kWindow, theme::kDimLine, radius};
  if (state.enabled && isOn)
    look = {state.pressed ? theme::kPressedAccent : theme::kAccent, theme::kAccentLine, radius};
  else if (state.enabled)
    look = {state.pressed ? theme::kPressedButton : theme::kButton, theme::kLine, radius};
  theme::DrawBox(box, look);

  const uint32_t text = state.enabled ? theme::kText : theme::kDimText;
  TextStyle colored = style;
  colored.color = ToRGBColor(text);
  Rect beside = bounds;
  beside.left = ToCoordinate(bounds.left + kLabel);
  if (!EmptyRect(beside)) theme::DrawLabel(beside, label, colored, TextFlush::kLeft);
  return state.enabled ? theme::kAccentText : theme::kDimText;
}

Rect BoxIn(const Rect& bounds) { return RectAt(bounds.left, (bounds.top + bounds.bottom - kBox) / 2, kBox, kBox); }
}  // namespace

void DrawThemeCheckBox(const Rect& bounds, std::string_view label, bool isOn, const ThemeState& state,
                       const TextStyle& style) {
  const Rect box = BoxIn(bounds);
  const uint32_t mark = DrawBoxAndLabel(bounds, box, 3, label, isOn, state, style);
  const double x = box.left, y = box.top;
  if (isOn) theme::DrawLines({{x + 3.5, y + 7.2}, {x + 6, y + 9.8}, {x + 10.5, y + 4.2}}, ToRGBColor(mark));
}

void DrawThemeRadioButton(const Rect& bounds, std::string_view label, bool isOn, const ThemeState& state,
                          const TextStyle& style) {
  constexpr int kInset = 4;
  Rect box = BoxIn(bounds);
  const uint32_t mark = DrawBoxAndLabel(bounds, box, kBox / 2.0, label, isOn, state, style);
  box = RectAt(box.left + kInset, box.top + kInset, kBox - 2 * kInset, kBox - 2 * kInset);
  if (isOn) theme::DrawBox(box, {mark, mark, kBox / 2.0});
}
}  // namespace qz
