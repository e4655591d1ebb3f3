// The look of the system's own parts: one built-in theme, light and flat. Its fonts are in Fonts.h.
#pragma once
#include <string_view>

#include "platform/toolbox/QuickDraw.h"

namespace qz {
// Backgrounds and lines, by the numbers that the system has for them; 15, a document's background, for unknown ones.
RGBColor GetThemeBrushColor(int brush);
RGBColor GetThemeTextColor(int color);  // likewise; black for unknown ones

enum class ThemeButtonState : uint8_t { kNormal, kPressed, kDisabled, kDefault };  // kDefault: Return presses it

// A push button in the current port. Its label is in UTF-8.
void DrawThemeButton(const Rect& bounds, std::string_view label, ThemeButtonState state);
}  // namespace qz
