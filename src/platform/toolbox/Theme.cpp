#include "platform/toolbox/Theme.h"

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"

namespace qz {
namespace {
struct Numbered {
  int number;
  uint32_t color;
};
constexpr Numbered kBrushes[] = {
    {1, theme::kDialog},                               // a dialog
    {5, theme::kDialog},                               // a modeless dialog
    {7, theme::kDialog},                               // a floating window
    {9, theme::kSortedColumn},  {44, theme::kWindow},  // the light edge of a field
    {45, theme::kLine},                                // its dark edge
    {50, theme::kDialog},                              // a toolbar
    {51, theme::kDialog},                              // a drawer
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
}  // namespace

RGBColor GetThemeBrushColor(int brush) { return Find(kBrushes, brush, theme::kWindow); }
RGBColor GetThemeTextColor(int color) { return Find(kTexts, color, 0); }

void DrawThemeButton(const Rect& bounds, std::string_view label, ThemeButtonState state) {
  GrafPort& port = *GetPort();
  cairo_t* painter = port.Painter();
  if (!painter) return;
  cairo_save(painter);
  theme::DrawPushButton(painter, {bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top},
                        label, state);
  cairo_restore(painter);
  port.Touch(bounds);
}
}  // namespace qz
