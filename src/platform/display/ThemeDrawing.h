// How the built-in theme looks: light, flat, the same on every display. Everything is drawn in points.
#pragma once
#include <cairo.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/display/Display.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace theme {
enum Color : uint32_t {  // 0xRRGGBB
  kDesktop = 0x5B7793,
  kWindow = 0xFFFFFF,
  kDialog = 0xECECEC,
  kLine = 0xB4B4B4,
  kText = 0x1A1A1A,
  kDimText = 0x9A9A9A,
  kSortedColumn = 0xF3F3F3,
  kDimSelection = 0xD0D0D0,
  kAccent = 0x3874D8,
  kAccentText = 0xFFFFFF,
  kSelection = 0xB3D7FF  // behind text
};
void SetColor(cairo_t* context, uint32_t color);

enum class TitleBox : uint8_t { kNone, kClose, kCollapse, kZoom };

struct TitleBar {
  Box content;  // what it lies around
  std::string title{};
  bool active = true;
  bool isSmall = false;  // of a floating window
  bool closeBox = true, collapseBox = true, zoomBox = true;

  Edges Widths() const;  // with the lines at the sides
  TitleBox BoxAt(int x, int y) const;
  void Draw(cairo_t* context) const;

 private:
  Box BoundsOf(TitleBox which) const;  // empty: it has none
};

void DrawPushButton(cairo_t* context, const Box& bounds, std::string_view label, ThemeButtonState state);
}  // namespace theme
}  // namespace qz
