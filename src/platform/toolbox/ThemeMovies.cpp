// The parts of the strip below a movie.
#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
// On a grid of 16 x 16.
void FillShape(cairo_t* painter, std::initializer_list<std::pair<double, double>> corners) {
  // With no current point, cairo_line_to just sets one, so the first corner needs no move. This
  // relies on an empty path: the caller clears it, and cairo_fill does so after each shape.
  for (auto [x, y] : corners) cairo_line_to(painter, x, y);
  cairo_close_path(painter);
  cairo_fill(painter);
}
void DrawSpeaker(cairo_t* painter, bool isSilent) {
  FillShape(painter, {{3, 6}, {5, 6}, {8, 3}, {8, 13}, {5, 10}, {3, 10}});
  if (isSilent) return;
  // Two waves to the right of the speaker, each reaching 0.9 radians, about 52 degrees, above and
  // below the middle. Stroking each one by itself empties the path, so no line joins them. The
  // line's width is the caller's.
  for (double radius : {2.5, 5.0}) {
    cairo_arc(painter, 8, 8, radius, -0.9, 0.9);
    cairo_stroke(painter);
  }
}
}  // namespace

void DrawThemeMovieButton(const Rect& bounds, MovieSign sign, const ThemeState& state) {
  theme::DrawBox(bounds, {state.pressed ? theme::kPressedButton : theme::kHeading, theme::kDimLine, 0});
  cairo_t* painter = GetPort()->Painter();
  if (!painter) return;
  cairo_save(painter);
  // Puts the point (8, 8) of the grid on the middle of the button: one of 24 x 16 moves it by 4
  // and 0. The signs aren't scaled, so they have the same size in larger buttons. It has to follow
  // cairo_save, so that cairo_restore takes the shift back.
  cairo_translate(painter, (bounds.left + bounds.right) / 2.0 - 8, (bounds.top + bounds.bottom) / 2.0 - 8);
  cairo_new_path(painter);
  theme::SetColor(painter, state.enabled ? theme::kText : theme::kDimText);
  cairo_set_line_width(painter, 1.2);
  switch (sign) {
    case MovieSign::kPlay:
      FillShape(painter, {{5, 3.5}, {12, 8}, {5, 12.5}});
      break;
    case MovieSign::kPause:
      FillShape(painter, {{4.5, 4}, {7, 4}, {7, 12}, {4.5, 12}});
      FillShape(painter, {{9, 4}, {11.5, 4}, {11.5, 12}, {9, 12}});
      break;
    case MovieSign::kBack:
      FillShape(painter, {{8, 4.5}, {8, 11.5}, {3.5, 8}});
      FillShape(painter, {{9.5, 4.5}, {11.5, 4.5}, {11.5, 11.5}, {9.5, 11.5}});
      break;
    case MovieSign::kOn:
      FillShape(painter, {{8, 4.5}, {12.5, 8}, {8, 11.5}});
      FillShape(painter, {{4.5, 4.5}, {6.5, 4.5}, {6.5, 11.5}, {4.5, 11.5}});
      break;
    case MovieSign::kSpeaker:
    case MovieSign::kSilent:
      DrawSpeaker(painter, sign == MovieSign::kSilent);
      break;
    case MovieSign::kStrip:
      FillShape(painter, {{3, 4}, {13, 4}, {13, 9}, {3, 9}});
      FillShape(painter, {{3, 10.5}, {13, 10.5}, {13, 12.5}, {3, 12.5}});
      break;
  }
  cairo_restore(painter);
  GetPort()->Touch(bounds);
}

void DrawThemeMovieTime(const Rect& bounds, const Rect& thumb) {
  theme::DrawBox(bounds, {theme::kHeading, theme::kDimLine, 0});
  constexpr int kInset = 4;
  // Bounds 16 high leave a groove of 4.
  const Rect groove{ToCoordinate(bounds.top + 6), ToCoordinate(bounds.left + kInset), ToCoordinate(bounds.bottom - 6),
                    ToCoordinate(bounds.right - kInset)};
  Rect done = groove;
  // The coloured part ends below the middle of the thumb, but within the groove. In bounds
  // narrower than 8 the groove's right would lie before its left; std::clamp needs ordered limits,
  // so the left then serves as both, and the part is empty.
  done.right =
      std::clamp(ToCoordinate((thumb.left + thumb.right) / 2), groove.left, std::max(groove.left, groove.right));
  theme::DrawBox(groove, {theme::kDimLine, theme::kLine, 4});
  if (!EmptyRect(done)) theme::DrawBox(done, {theme::kAccent, theme::kAccentLine, 4});
  const Rect knob{ToCoordinate(thumb.top + 2), thumb.left, ToCoordinate(thumb.bottom - 2), thumb.right};
  // Drawn last, so that the knob covers the end of the coloured part.
  if (InRect(thumb, bounds)) theme::DrawBox(knob, {theme::kButton, theme::kLine, 6});
}
}  // namespace qz
