// How the theme draws toolbars, into the current port.
#pragma once
#include "platform/toolbox/Toolbars.h"

namespace qz::theme {
constexpr int kToolbarHeight = 52;  // with the line below it

int ToolWidth(const HIToolbarItem& item);
void DrawToolbarBackground(const Rect& bounds);
void DrawTool(const Rect& bounds, const HIToolbarItem& item, bool isPressed);
}  // namespace qz::theme
