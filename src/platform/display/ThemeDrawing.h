// What the parts of the built-in theme are made of, and the title bars of windows in memory. Everything is drawn in
// points, into the current port. toolbox/Theme.h has the controls.
#pragma once
#include <cairo.h>

#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

#include "platform/display/Display.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/TextLayout.h"

namespace qz::theme {
void SetColor(cairo_t* painter, uint32_t color);
void Fill(cairo_surface_t* surface, uint32_t color);
void SetOutlineColor(cairo_t* painter);  // of windows: it darkens what lies behind

void Paint(const Rect& rect, uint32_t color);  // without an outline

constexpr double kButtonRadius = 4.5;  // and a field's: along the middle of its line

// The body of most controls: a face with a line around it, both within the bounds.
struct BoxLook {
  uint32_t face, line;
  double radius = kButtonRadius;
  bool isFocused = false;  // instead of the line: two points of accent, set off from the face
  auto operator<=>(const BoxLook&) const = default;
};
void DrawBox(const Rect& bounds, const BoxLook& look);

// An open polygon, drawn as a line with round ends: check marks and arrows.
void DrawLines(std::initializer_list<std::pair<double, double>> points, const RGBColor& color);

// One line in the middle of the bounds' height, with a space for each line end. What is too long ends with an ellipsis.
// The text is in UTF-8. The mark: DrawThemeButton.
void DrawLabel(const Rect& bounds, std::string_view text, const TextStyle& style, TextFlush flush, int mark = -1);
int LabelWidth(std::string_view text, const TextStyle& style);  // in whole points: in that room it isn't shortened

Surface MakeProgramIcon(int scale);  // of 16 points, for programs without one of their own

enum class TitleBox : uint8_t { kNone, kClose, kCollapse, kZoom };

struct TitleBar {  // and the rest of a window's frame
  Box content;     // what it lies around
  std::string title{};
  bool active = true;
  bool isSmall = false;  // of a floating window
  bool isLine = false;   // a line all around, and no title
  bool closeBox = true, collapseBox = true, zoomBox = true;

  Edges Widths() const;  // with the outline
  TitleBox BoxAt(int x, int y) const;
  void Draw() const;

 private:
  Box BoundsOf(TitleBox which) const;  // empty: it has none
};
}  // namespace qz::theme
