// The signs of alerts, drawn on a grid of 32 x 32 whose y grows downwards.
#include <numbers>
#include <span>

#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
constexpr double kGrid = 32, kMiddle = kGrid / 2;

struct Spot {
  double x, y;
};

// Sets both colors, since the signs mix fills and strokes of the same color.
void SetColor(CGContextRef context, uint32_t color) {
  const double red = (color >> 16) / 255.0, green = (color >> 8 & 0xFF) / 255.0, blue = (color & 0xFF) / 255.0;
  CGContextSetRGBFillColor(context, red, green, blue, 1);
  CGContextSetRGBStrokeColor(context, red, green, blue, 1);
}

void FillCircle(CGContextRef context, const Spot& center, double radius) {
  CGContextAddArc(context, center.x, center.y, radius, 0, 2 * std::numbers::pi);
  CGContextFillPath(context);
}

// Starts in the middle of the side between the last corner and the first, so that the first corner
// is rounded from a straight piece too. Each step runs up to a corner and bends towards the next,
// the last one towards the first again. Needs at least one corner, as front() does.
void FillRounded(CGContextRef context, std::span<const Spot> corners, double radius) {
  const Spot &first = corners.front(), &last = corners.back();
  CGContextMoveToPoint(context, (first.x + last.x) / 2, (first.y + last.y) / 2);
  for (size_t i = 0; i < corners.size(); ++i) {
    const Spot &corner = corners[i], &next = corners[(i + 1) % corners.size()];
    CGContextAddArcToPoint(context, corner.x, corner.y, next.x, next.y, radius);
  }
  CGContextClosePath(context);
  CGContextFillPath(context);
}

void DrawStroke(CGContextRef context, const Spot& from, const Spot& to) {
  CGContextMoveToPoint(context, from.x, from.y);
  CGContextAddLineToPoint(context, to.x, to.y);
  CGContextStrokePath(context);
}

void DrawStop(CGContextRef context) {
  // Cutting 8.2 off both ends of a side of 28 leaves 11.6, which is also the length of the slanted
  // sides (8.2 times the square root of 2), so the octagon's sides are equal.
  constexpr double kNear = 2, kFar = kGrid - kNear, kCut = 8.2;
  constexpr Spot kOctagon[] = {{kNear + kCut, kNear}, {kFar - kCut, kNear}, {kFar, kNear + kCut},
                               {kFar, kFar - kCut},   {kFar - kCut, kFar},  {kNear + kCut, kFar},
                               {kNear, kFar - kCut},  {kNear, kNear + kCut}};
  SetColor(context, theme::kStop);
  FillRounded(context, kOctagon, 4);
  SetColor(context, theme::kAccentText);
  DrawStroke(context, {11, 11}, {21, 21});
  DrawStroke(context, {21, 11}, {11, 21});
}

void DrawNote(CGContextRef context) {
  SetColor(context, theme::kAccent);
  FillCircle(context, {kMiddle, kMiddle}, 14);
  SetColor(context, theme::kAccentText);
  FillCircle(context, {kMiddle, 9.3}, 2.2);
  DrawStroke(context, {kMiddle, 15}, {kMiddle, 23});
}

void DrawCaution(CGContextRef context) {
  // The lower corners lie half a unit outside the grid, but rounding pulls them in: the shape
  // reaches to about x = 30.4.
  constexpr Spot kTriangle[] = {{kMiddle, 0}, {kGrid + 0.5, 29}, {-0.5, 29}};
  SetColor(context, theme::kCaution);
  FillRounded(context, kTriangle, 3);
  SetColor(context, theme::kText);
  DrawStroke(context, {kMiddle, 12}, {kMiddle, 19});
  FillCircle(context, {kMiddle, 24.2}, 2);
}

void DrawQuestion(CGContextRef context) {
  SetColor(context, theme::kAccent);
  FillCircle(context, {kMiddle, kMiddle}, 14);
  SetColor(context, theme::kAccentText);
  // The hook runs from the left over the top to the lower right, then bends into the middle line
  // and ends near y = 19, above the dot.
  CGContextAddArc(context, kMiddle, 11.5, 4.4, std::numbers::pi, 2.25 * std::numbers::pi);
  CGContextAddArcToPoint(context, kMiddle, 17.4, kMiddle, kGrid, 4);
  CGContextStrokePath(context);
  FillCircle(context, {kMiddle, 24.4}, 2.1);
}
}  // namespace

void DrawThemeSign(ThemeSign sign, int h, int v, int width, int height) {
  CGContext context = CreateCGContextForPort(GetPort());
  // A size of 0 or less would collapse or flip the grid in the scale below.
  if (!context || width <= 0 || height <= 0) return;
  const Rect bounds = GetPortBounds(GetPort());
  // Core Graphics counts y upwards from the bottom. In a port 100 high, v = 10 becomes 90, and the
  // negative scale then lets the grid's y grow downwards.
  CGContextTranslateCTM(context.get(), h, double(bounds.bottom - bounds.top) - v);
  CGContextScaleCTM(context.get(), width / kGrid, -height / kGrid);
  // Set after the scale, so it counts in grid units: a sign of 64 x 64 gets strokes 7.2 thick.
  CGContextSetLineWidth(context.get(), 3.6);
  CGContextSetLineCap(context.get(), CGLineCap::kRound);
  // The sign's value is the index, so this order has to stay that of ThemeSign.
  constexpr void (*kDraw[])(CGContextRef) = {DrawStop, DrawNote, DrawCaution, DrawQuestion};
  kDraw[static_cast<size_t>(sign)](context.get());
}
}  // namespace qz
