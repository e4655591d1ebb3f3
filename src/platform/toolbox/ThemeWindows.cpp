/*
 * Draws a window's frame around a given content and tells how far such a frame reaches on each
 * side. Both go through FrameOf, which turns the look into the theme's title bar, so the measured
 * widths and the drawing come from the same description.
 */
#include "platform/toolbox/ThemeWindows.h"

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"

namespace qz {
static theme::TitleBar FrameOf(const ThemeWindow& look) {
  return {.content = {},
          .title = look.title,
          .isSmall = look.frame == ThemeWindow::kFloating,
          .isLine = look.frame == ThemeWindow::kLine,
          .closeBox = look.closeBox,
          .collapseBox = look.collapseBox,
          .zoomBox = look.zoomBox};
}

Rect GetThemeWindowWidths(ThemeWindow::Frame frame) {
  const Edges edges = FrameOf({frame}).Widths();
  return {ToCoordinate(edges.top), ToCoordinate(edges.left), ToCoordinate(edges.bottom), ToCoordinate(edges.right)};
}

void DrawThemeWindow(const Rect& content, const ThemeWindow& look) {
  theme::TitleBar frame = FrameOf(look);
  // The title bar's content takes a width and a height where Rect has right and bottom.
  frame.content = {content.left, content.top, content.right - content.left, content.bottom - content.top};
  frame.Draw();
  cairo_t* painter = GetPort()->Painter();
  if (!painter) return;
  theme::SetColor(painter, theme::kWindow);
  cairo_new_path(painter);
  AddRect(painter, content);
  cairo_fill(painter);
}
}  // namespace qz
