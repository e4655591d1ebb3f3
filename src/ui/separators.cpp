/*
 * Draws an etched line as a dark stroke with a light one beside it, and measures texts and
 * numbers. The measuring uses a Graphics on an empty pane, so it needs no window.
 */
#include "ui/separators.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace qz {
namespace {
void DrawEtched(Graphics& graphics, int x, int y, int right, int down, const RGBColor* dark, const RGBColor* light) {
  graphics.RGBForeColor(dark ? *dark : ToRGBColor(0x969696));
  graphics.MoveTo(x, y);
  graphics.LineTo(x + right, y + down);
  // Moves one pixel across the line's direction: down for a horizontal line, right for a vertical
  // one.
  x += down != 0, y += right != 0;
  graphics.RGBForeColor(light ? *light : ToRGBColor(0xFFFFFF));
  graphics.MoveTo(x, y);
  graphics.LineTo(x + right, y + down);
}
}  // namespace

void DrawHorzSeparator(Graphics& graphics, int x, int y, int length, const RGBColor* dark, const RGBColor* light) {
  DrawEtched(graphics, x, y, length, 0, dark, light);
}
void DrawVertSeparator(Graphics& graphics, int x, int y, int length, const RGBColor* dark, const RGBColor* light) {
  DrawEtched(graphics, x, y, 0, length, dark, light);
}

void FindMaxStringWidth(int32_t& maxWidth, const string& text, const FontStructure& font) {
  Graphics graphics(std::make_unique<Pane>(Rect{}));
  graphics.TextFont(font);
  maxWidth = std::max(maxWidth, graphics.StringWidth(text));
}

int32_t NumDigits(double value) {
  int32_t digits = 0;
  // -123.4 goes through 123.4, 12.34 and 1.234, so 3. Without the limit an infinity would never
  // fall below 1.
  for (value = std::min(std::abs(value), DBL_MAX); value >= 1; value /= 10) ++digits;
  return digits;
}
}  // namespace qz
