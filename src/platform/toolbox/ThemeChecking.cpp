/*
 * Draws check boxes and radio buttons, which differ in the corners of their box and in the mark.
 * For both, BoxIn finds a square at the left of the bounds, and DrawBoxAndLabel draws it with the
 * label beside it and answers the mark's colour. The mark has to come after that, as it lies on
 * the face of the box.
 */
#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
constexpr int kBox = 14, kGap = 6;  // the box is smaller where the bounds are

// The box, and its label. Answers what the mark in it is drawn with.
uint32_t DrawBoxAndLabel(const Rect& bounds, const Rect& box, double radius, std::string_view label, bool isOn,
                         const ThemeState& state, const TextStyle& style) {
  // This look stays for disabled controls, whether they are on or off.
  theme::BoxLook look{theme::kWindow, theme::kDimLine, radius};
  if (state.enabled && isOn)
    look = {state.pressed ? theme::kPressedAccent : theme::kAccent,
            state.onAccent ? theme::kAccentText : theme::kAccentLine, radius};
  else if (state.enabled)
    look = {state.pressed ? theme::kPressedButton : theme::kButton, theme::kLine, radius};
  theme::DrawBox(box, look);

  const uint32_t text = state.enabled ? theme::kText : theme::kDimText;
  TextStyle colored = style;
  colored.color = ToRGBColor(text);
  Rect beside = bounds;
  beside.left = ToCoordinate(box.right + kGap);
  if (!EmptyRect(beside)) theme::DrawLabel(beside, label, colored, TextFlush::kLeft);
  return state.enabled ? theme::kAccentText : theme::kDimText;
}

// At most 14 wide and high, and centred vertically: bounds 20 high put it 3 below their top, and
// bounds 12 high make it 12.
Rect BoxIn(const Rect& bounds) {
  const int side = std::min({kBox, bounds.right - bounds.left, bounds.bottom - bounds.top});
  return RectAt(bounds.left, (bounds.top + bounds.bottom - side) / 2, side, side);
}
}  // namespace

void DrawThemeCheckBox(const Rect& bounds, std::string_view label, bool isOn, const ThemeState& state,
                       const TextStyle& style) {
  const Rect box = BoxIn(bounds);
  // The mark's points are given for a box of 14; in one of 7 each distance is halved.
  const double scale = (box.right - box.left) / double{kBox};
  const uint32_t mark = DrawBoxAndLabel(bounds, box, 3 * scale, label, isOn, state, style);
  auto at = [&](double x, double y) { return std::pair(box.left + x * scale, box.top + y * scale); };
  if (isOn) theme::DrawLines({at(3.5, 7.2), at(6, 9.8), at(10.5, 4.2)}, ToRGBColor(mark));
}

void DrawThemeRadioButton(const Rect& bounds, std::string_view label, bool isOn, const ThemeState& state,
                          const TextStyle& style) {
  Rect box = BoxIn(bounds);
  // Two sevenths of the side, rounded to the nearest whole number: 14 gives 31 / 7 = 4 and a dot
  // of 6, 12 gives 27 / 7 = 3 and also a dot of 6.
  const int side = box.right - box.left, inset = (2 * side + 3) / 7;
  const uint32_t mark = DrawBoxAndLabel(bounds, box, kBox / 2.0, label, isOn, state, style);
  box = RectAt(box.left + inset, box.top + inset, side - 2 * inset, side - 2 * inset);
  if (isOn) theme::DrawBox(box, {mark, mark, kBox / 2.0});
}
}  // namespace qz
