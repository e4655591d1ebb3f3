#include "platform/toolbox/Theme.h"

#include "platform/display/ThemeDrawing.h"

namespace qz {
namespace {
struct Numbered {
  int number;
  uint32_t color;
};
constexpr Numbered kBrushes[] = {
    {1, theme::kWindow},                               // a dialog
    {5, theme::kWindow},                               // a modeless dialog
    {7, theme::kWindow},                               // a floating window
    {9, theme::kHeading},                              // the column by which a list is sorted
    {44, theme::kField},                               // the light edge of a field
    {45, theme::kLine},                                // its dark edge
    {50, theme::kWindow},                              // a toolbar
    {51, theme::kWindow},                              // a drawer
    {-4, theme::kDimSelection}, {-5, theme::kAccent},  // what is selected, where the keys go
};
constexpr Numbered kTexts[] = {
    {16, theme::kDimText},  // on a button that can't be pressed
    {36, theme::kDimText},  // of a menu item that can't be chosen
};

template <size_t count>
RGBColor Find(const Numbered (&table)[count], int number, uint32_t otherwise) {
  uint32_t color = otherwise;
  for (const Numbered& each : table)
    if (each.number == number) color = each.color;
  return ToRGBColor(color);
}

struct ButtonColors {
  uint32_t face, line, text;
};
ButtonColors ColorsOf(const ThemeState& state) {
  if (!state.enabled) return {theme::kWindow, theme::kDimLine, theme::kDimText};
  if (state.isDefault && state.active)
    return {state.pressed ? theme::kPressedAccent : theme::kAccent, theme::kAccentLine, theme::kAccentText};
  return {state.pressed ? theme::kPressedButton : theme::kButton, theme::kLine, theme::kText};
}
}  // namespace

RGBColor GetThemeBrushColor(int brush) { return Find(kBrushes, brush, theme::kField); }
RGBColor GetThemeTextColor(int color) { return Find(kTexts, color, theme::kText); }

void DrawThemeButton(const Rect& bounds, std::string_view label, const ThemeState& state, const TextStyle& style,
                     int mark) {
  const ButtonColors colors = ColorsOf(state);
  theme::DrawBox(bounds, {.face = colors.face, .line = colors.line, .isFocused = state.focused && state.active});
  const bool isNarrow = bounds.right - bounds.left < 24;  // for a single sign, which needs the room
  const int16_t margin = isNarrow ? 1 : 4;
  Rect inside = bounds;
  inside.left += margin, inside.right -= margin;
  TextStyle colored = style;
  colored.color = ToRGBColor(colors.text);
  theme::DrawLabel(inside, label, colored, TextFlush::kCenter, mark);
}
}  // namespace qz
