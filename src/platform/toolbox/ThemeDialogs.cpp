// What the dialogs for files and colours are made of.
#include <numbers>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
TextStyle LabelStyle(uint32_t color) {
  TextStyle style = kThemeLabel;
  style.color = ToRGBColor(color);
  return style;
}

// Calls draw with a painter whose path and colours it may change. Nothing happens where nothing can be seen.
template <class Draw>
void WithPainter(const Rect& bounds, Draw draw) {
  // The painter's path isn't covered by cairo_save, so what is left of an earlier one is dropped
  // here; otherwise it would be drawn along with the new shape. Touch gets the bounds as the
  // caller gave them, so they must cover what draw paints.
  cairo_t* painter = GetPort()->Painter();
  if (!painter) return;
  cairo_save(painter);
  cairo_new_path(painter);
  draw(painter);
  cairo_restore(painter);
  GetPort()->Touch(bounds);
}

// 14 x 12 points.
void DrawFolder(double x, double y, uint32_t color) {
  // One point more each way than the folder's size, since y may lie on a half point and is cut to
  // a whole one.
  WithPainter(RectAt(static_cast<int>(x), static_cast<int>(y), 15, 13), [&](cairo_t* painter) {
    theme::SetColor(painter, color);
    cairo_set_line_join(painter, CAIRO_LINE_JOIN_ROUND);
    cairo_set_line_width(painter, 1.5);
    cairo_move_to(painter, x + 1, y + 2);
    // The slope from (5, 2) to (6.5, 3.5) makes the tab. The line around the shape has the same
    // colour as its face; with its round joins it rounds the corners and adds 0.75 on each side.
    for (auto [h, v] : {std::pair{5.0, 2.0}, {6.5, 3.5}, {13.0, 3.5}, {13.0, 11.0}, {1.0, 11.0}})
      cairo_line_to(painter, x + h, y + v);
    cairo_close_path(painter);
    cairo_fill_preserve(painter);
    cairo_stroke(painter);
  });
}
void DrawSheet(double x, double y, uint32_t line, uint32_t face) {
  WithPainter(RectAt(static_cast<int>(x), static_cast<int>(y), 15, 14), [&](cairo_t* painter) {
    cairo_set_line_width(painter, 1);
    cairo_set_line_join(painter, CAIRO_LINE_JOIN_ROUND);
    cairo_move_to(painter, x + 2.5, y + 0.5);
    for (auto [h, v] : {std::pair{8.5, 0.5}, {11.5, 3.5}, {11.5, 12.5}, {2.5, 12.5}})
      cairo_line_to(painter, x + h, y + v);
    cairo_close_path(painter);
    theme::SetColor(painter, face);
    // The path is kept for the line, which is drawn over the edge of the face.
    cairo_fill_preserve(painter);
    theme::SetColor(painter, line);
    cairo_stroke(painter);
  });
}
}  // namespace

void DrawThemeWell(const Rect& bounds, const ThemeState& state) {
  theme::DrawBox(bounds, {.face = state.enabled ? theme::kField : theme::kWindow,
                          .line = theme::kLine,
                          .isFocused = state.focused && state.active});
}

// Unlike in a well, the face stays the application's when disabled; just the line gets dimmer.
void DrawThemeField(const Rect& bounds, const RGBColor& face, bool hasSharpCorners, const ThemeState& state) {
  theme::DrawBox(bounds, {.face = ToColor(face),
                          .line = state.enabled ? theme::kLine : theme::kDimLine,
                          .radius = hasSharpCorners ? 0 : theme::kButtonRadius,
                          .isFocused = state.focused && state.active});
}

void DrawThemeListBox(const Rect& bounds) {
  theme::DrawBox(bounds, {.face = theme::kField, .line = theme::kLine, .radius = 0});
}

void DrawThemeLabel(const Rect& bounds, std::string_view label, const ThemeState& state, TextFlush flush) {
  theme::DrawLabel(bounds, label, LabelStyle(state.enabled ? theme::kText : theme::kDimText), flush);
}

void DrawThemeFileRow(const Rect& bounds, const ThemeFileRow& row, const ThemeState& state) {
  constexpr int kIconLeft = 8, kTextLeft = 30, kRight = 14;
  // The selection has the accent's colour only while the list has the keys in an active window;
  // elsewhere it is dim, and icon and name keep their usual colours.
  const bool isBright = row.isSelected && state.focused && state.active;
  if (row.isSelected) theme::Paint(bounds, isBright ? theme::kAccent : theme::kDimSelection);
  // Half of the icon's 12 points above the middle. The folder's corners reach from 2 to 11 with
  // their middle at 6.5, so it is drawn half a point higher to be centred.
  const int top = (bounds.top + bounds.bottom) / 2 - 6;
  if (row.isFolder)
    DrawFolder(bounds.left + kIconLeft, top - 0.5, isBright ? theme::kAccentText : theme::kAccent);
  else
    DrawSheet(bounds.left + kIconLeft, top, isBright ? theme::kAccentText : theme::kDimText,
              isBright ? theme::kAccent : theme::kField);
  Rect inside = bounds;
  inside.left = ToCoordinate(inside.left + kTextLeft);
  inside.right = ToCoordinate(inside.right - kRight);
  // A bright row comes before a disabled one, as dim text is not meant for the accent's colour.
  theme::DrawLabel(inside, row.name,
                   LabelStyle(isBright         ? theme::kAccentText
                              : !state.enabled ? theme::kDimText
                                               : theme::kText),
                   TextFlush::kLeft);
}

void DrawThemeThumb(const Rect& bounds, const ThemeState& state) {
  WithPainter(bounds, [&](cairo_t* painter) {
    const double radius = (bounds.right - bounds.left) / 2.0, x = bounds.left + radius;
    // cairo_arc goes on to the next larger angle, so pi to 0 leads over the top and 0 to pi around
    // the bottom. It also joins the arcs with the right side, and closing the path adds the left
    // one. A thumb 8 wide gets ends with a radius of 4.
    cairo_arc(painter, x, bounds.top + radius, radius, std::numbers::pi, 0);
    cairo_arc(painter, x, bounds.bottom - radius, radius, 0, std::numbers::pi);
    cairo_close_path(painter);
    // Black that lets the rows below show through, darker while pressed.
    cairo_set_source_rgba(painter, 0, 0, 0, state.pressed ? 0.45 : 0.28);
    cairo_fill(painter);
  });
}

// ---- Colours ----

namespace {
// Adds the pure colour of a hue, which must not be negative. Each part of it rises in the first
// sixth of its circle, is full for two, falls in the fourth and is 0 for the last two; red and
// blue are shifted by two and four sixths against green. Hue 0 gives red 1, green 0, blue 0; hue
// 1/12 gives red 1, green 0.5, blue 0.
void AddHue(cairo_pattern_t* gradient, double offset, double hue) {
  auto part = [&](double shift) {
    const double turn = (hue + shift) * 6, place = turn - 6 * static_cast<int>(turn / 6);
    return place < 1 ? place : place < 3 ? 1 : place < 4 ? 4 - place : 0;
  };
  cairo_pattern_add_color_stop_rgb(gradient, offset, part(2 / 6.0), part(0), part(4 / 6.0));
}
// Takes over the gradient: the painter holds its own reference, so the caller's is given up here
// and must not be used again.
void FillWith(cairo_t* painter, const Rect& bounds, cairo_pattern_t* gradient) {
  AddRect(painter, bounds);
  cairo_set_source(painter, gradient);
  cairo_fill(painter);
  cairo_pattern_destroy(gradient);
}
}  // namespace

void DrawThemeColorPlane(const Rect& bounds, double hue) {
  WithPainter(bounds, [&](cairo_t* painter) {
    cairo_pattern_t* strength = cairo_pattern_create_linear(bounds.left, 0, bounds.right, 0);
    cairo_pattern_add_color_stop_rgb(strength, 0, 1, 1, 1);
    AddHue(strength, 1, hue);
    FillWith(painter, bounds, strength);
    // Black goes over the first layer, from clear at the top to full at the bottom. For hue 0 the
    // middle of the upper edge is (1, 0.5, 0.5), and halfway down this becomes (0.5, 0.25, 0.25).
    cairo_pattern_t* light = cairo_pattern_create_linear(0, bounds.top, 0, bounds.bottom);
    cairo_pattern_add_color_stop_rgba(light, 0, 0, 0, 0, 0);
    cairo_pattern_add_color_stop_rgba(light, 1, 0, 0, 0, 1);
    FillWith(painter, bounds, light);
  });
}

void DrawThemeHueStrip(const Rect& bounds) {
  WithPainter(bounds, [&](cairo_t* painter) {
    cairo_pattern_t* hues = cairo_pattern_create_linear(0, bounds.top, 0, bounds.bottom);
    // Between two neighbouring sixths just one part changes, and evenly, so seven stops are enough
    // for the hues between them. The last one is red again, like the first.
    for (int i = 0; i <= 6; ++i) AddHue(hues, i / 6.0, i / 6.0);
    FillWith(painter, bounds, hues);
  });
}

void DrawThemeColorMark(const Rect& bounds, uint32_t color) {
  WithPainter(bounds, [&](cairo_t* painter) {
    const double radius = (bounds.right - bounds.left) / 2.0;
    // With 1.5 less than the radius, the line of 3 ends at the bounds. In bounds 14 wide it covers
    // 4 to 7 from the middle; the thinner one over it covers 4.75 to 6.25 and leaves an edge on
    // both sides.
    cairo_arc(painter, bounds.left + radius, bounds.top + radius, radius - 1.5, 0, 2 * std::numbers::pi);
    theme::SetColor(painter, color);
    cairo_fill_preserve(painter);
    theme::SetColor(painter, theme::kText);
    cairo_set_line_width(painter, 3);
    cairo_stroke_preserve(painter);
    theme::SetColor(painter, theme::kField);
    cairo_set_line_width(painter, 1.5);
    cairo_stroke(painter);
  });
}
}  // namespace qz
