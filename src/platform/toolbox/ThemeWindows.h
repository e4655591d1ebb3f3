// The frames of windows, as they are in memory, for whoever wants to see them without a window.
#pragma once
#include <string>

#include "platform/toolbox/Rect.h"

namespace qz {
struct ThemeWindow {
  enum Frame : uint8_t { kTitled, kFloating, kLine } frame = kTitled;  // kLine: no title, and no boxes
  std::string title{};
  bool closeBox = true, collapseBox = true, zoomBox = true;
};
Rect GetThemeWindowWidths(ThemeWindow::Frame frame);  // how far it reaches beyond the content on each side
void DrawThemeWindow(const Rect& content, const ThemeWindow& look);  // of an active one, with an empty content
}  // namespace qz
