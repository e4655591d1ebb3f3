// For panes that draw their own content: etched lines, and how much room texts and numbers need.
#pragma once
#include "graphics/Graphics.h"

namespace qz {
// Two lines beside each other, of which the first is dark. Null: a middle grey, and white.
void DrawHorzSeparator(Graphics& graphics, int x, int y, int length, const RGBColor* dark = nullptr,
                       const RGBColor* light = nullptr);
void DrawVertSeparator(Graphics& graphics, int x, int y, int length, const RGBColor* dark = nullptr,
                       const RGBColor* light = nullptr);

void FindMaxStringWidth(int32_t& maxWidth, const string& text, const FontStructure& font);  // raises it to the text's
int32_t NumDigits(
    double value);  // in front of the decimal point; 0 below 1. An infinity has those of the largest number
}  // namespace qz
