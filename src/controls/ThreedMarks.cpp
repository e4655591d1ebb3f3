// Check boxes, radio buttons and progress bars in the older look. What isn't a straight line in them comes from the
// picture of GetThreedImage, by the places that applications know who bring their own:
//
//   left, top     size    what
//   0, 0          12x12   radio buttons: beside each other normal, pressed and disabled; below each other 0, 1 and 2
//   36, 0         12x12   check boxes, likewise
//   86, 22        4x14    the left end of a progress bar
//   90, 22        6x14    the edge of its filled part
//   96, 22        3x14    its right end
//   100, 0        16x10   the stripes of one whose end nobody knows
#include <algorithm>

#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"

namespace qz {
namespace {
constexpr int kCell = 12, kTitle = 19;
constexpr int kBarHeight = 14, kBarTop = 22, kLeftEnd = 86, kEdge = 90, kRightEnd = 96, kStripes = 100, kStripe = 16;

void Fill(Graphics& graphics, uint8_t shade, const Rect& rect) {
  graphics.RGBForeColor(ToRGBColor(shade * 0x10101u));
  graphics.FillRect(rect);
}

void Copy(Graphics& graphics, int x, int y, const Rect& part) {
  if (Drawable* parts = GetThreedImage(); parts && !EmptyRect(part))
    graphics.StretchFromOffscreen(ToRect(x, y, part.right - part.left, part.bottom - part.top), *parts, part, false);
}

// A bar's lines from above, where it is filled and where it isn't.
constexpr uint8_t kFilled[kBarHeight] = {0xAA, 0, 0x55, 0x77, 0xAA, 0xCC, 0xEE, 0xCC, 0xAA, 0x77, 0x55, 0x33, 0, 0xFF};
constexpr uint8_t kEmpty[kBarHeight] = {0xAA, 0, 0x88, 0xBB, 0xBB, 0xBB, 0xBB, 0xBB, 0xBB, 0xBB, 0xBB, 0xDD, 0, 0xFF};
void FillBar(Graphics& graphics, const uint8_t (&lines)[kBarHeight], int left, int right, int top) {
  for (int line = 0; line < kBarHeight && left < right; ++line)
    Fill(graphics, lines[line], ToRect(left, top + line, right - left, 1));
}
}  // namespace

Rect DrawThreedMark(Graphics& graphics, const Rect& bounds, ThreedMark mark, int value, const ThreedState& state) {
  const int column = (mark == ThreedMark::kCheck ? 3 : 0) + (!state.enabled ? 2 : state.pressed ? 1 : 0);
  Copy(graphics, bounds.left, bounds.top + (bounds.bottom - bounds.top - kCell) / 2,
       ToRect(column * kCell, value * kCell, kCell, kCell));
  return {bounds.top, ToCoordinate(bounds.left + kTitle), bounds.bottom, bounds.right};
}

void DrawThreedProgressBar(Graphics& graphics, const Rect& bounds, int done) {
  const int left = bounds.left - 1, right = bounds.right + 1, top = bounds.top - 1, edge = left + done;
  FillBar(graphics, kFilled, left + 4, edge - 2, top);
  FillBar(graphics, kEmpty, std::max(edge + 4, left + 4), right - 3, top);
  const int hidden = std::max(4 - done, 0);  // of the edge, behind the left end
  Copy(graphics, edge - 2 + hidden, top,
       ToRect(kEdge + hidden, kBarTop, std::min(6, right - edge + 2) - hidden, kBarHeight));
  Copy(graphics, left, top, ToRect(kLeftEnd, kBarTop, 4, kBarHeight));
  Copy(graphics, right - 3, top, ToRect(kRightEnd, kBarTop, 3, kBarHeight));
}

void DrawThreedBusyBar(Graphics& graphics, const Rect& bounds, int moved) {
  constexpr int kHeight = 12;
  const Rect frame = ToRect(bounds.left, bounds.top, bounds.right - bounds.left, kHeight);
  graphics.RGBForeColor({});
  graphics.FrameRect(frame);
  const int right = frame.right - 1;
  for (int x = frame.left + 1 - kStripe + moved; x < right; x += kStripe) {
    const int cut = std::max(frame.left + 1 - x, 0);
    Copy(graphics, x + cut, frame.top + 1, ToRect(kStripes + cut, 0, std::min(kStripe, right - x) - cut, kHeight - 2));
  }
}

void DrawThreedMarks(Graphics& parts, Graphics& mask) {
  auto oval = [](Graphics& graphics, uint8_t shade, const Rect& rect) {
    graphics.RGBForeColor(ToRGBColor(shade * 0x10101u));
    graphics.FillOval(rect);
  };
  for (int column = 0; column < 6; ++column)
    for (int value = 0; value < 3; ++value) {
      const auto fill = column < 3 ? +oval : Fill;
      const bool isPressed = column % 3 == 1, isEnabled = column % 3 != 2;
      const int x = column * kCell, y = value * kCell;
      const uint8_t line = isEnabled ? 0 : 0x88;
      fill(mask, 0, ToRect(x, y, kCell, kCell));
      fill(parts, line, ToRect(x, y, kCell, kCell));
      fill(parts, isPressed ? 0x99 : isEnabled ? 0xFF : 0xDD, ToRect(x + 1, y + 1, kCell - 2, kCell - 2));
      if (value == 1) fill(parts, line, ToRect(x + 3, y + 3, kCell - 6, kCell - 6));
      if (value == 2) Fill(parts, line, ToRect(x + 3, y + 5, kCell - 6, 2));
    }

  Fill(mask, 0, ToRect(kLeftEnd, kBarTop, kRightEnd + 3 - kLeftEnd, kBarHeight));
  FillBar(parts, kFilled, kLeftEnd, kEdge + 3, kBarTop);
  FillBar(parts, kEmpty, kEdge + 3, kRightEnd + 3, kBarTop);
  for (int x : {kLeftEnd + 1, kEdge + 3, kRightEnd + 1}) Fill(parts, 0, ToRect(x, kBarTop + 1, 1, kBarHeight - 2));
  Fill(parts, 0xAA, ToRect(kLeftEnd, kBarTop, 1, kBarHeight));
  Fill(parts, 0xFF, ToRect(kRightEnd + 2, kBarTop, 1, kBarHeight));

  Fill(mask, 0, ToRect(kStripes, 0, kStripe, 10));
  for (int y = 0; y < 10; ++y)
    for (int x = 0; x < kStripe; ++x) Fill(parts, (x + y) % kStripe < 8 ? 0x55 : 0xDD, ToRect(kStripes + x, y, 1, 1));
}
}  // namespace qz
