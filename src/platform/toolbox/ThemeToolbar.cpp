/*
 * Measures and draws toolbar items and the background behind them. ToolWidth tells how much room
 * an item needs, and DrawTool fills bounds with a separator line, or with an icon above its label,
 * or with one of the two alone. Labels are measured and drawn in the same size, kToolLabel, so a
 * change there affects both.
 */
#include "platform/toolbox/ThemeToolbar.h"

#include <algorithm>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Fonts.h"

namespace qz::theme {
namespace {
constexpr int kIcon = 24, kSeparator = 11;
constexpr int kInset = 3;      // of a pressed item's box
constexpr int kMargin = 8;     // beside the label
constexpr int kLabelRow = 17;  // of what has an icon above it
constexpr TextStyle kToolLabel{.size = IntToFixed(kSystemFontSize - 1)};

// Large ones are made smaller.
void DrawIcon(const CGImageRef& icon, const Rect& room, double alpha) {
  // With kIcon among them, small icons keep their size: 48 x 32 becomes 24 x 16, but 16 x 16
  // stays. A very flat one of 100 x 2 still gets a height of 1.
  const int width = CGImageGetWidth(icon), height = CGImageGetHeight(icon), longer = std::max({width, height, kIcon});
  const int shownWidth = std::max(width * kIcon / longer, 1), shownHeight = std::max(height * kIcon / longer, 1);
  DrawImage(icon, RectAt(0, 0, width, height),
            RectAt((room.left + room.right - shownWidth) / 2, (room.top + room.bottom - shownHeight) / 2, shownWidth,
                   shownHeight),
            alpha);
}
}  // namespace

int ToolWidth(const HIToolbarItem& item) {
  if (item.isSeparator) return kSeparator;
  const int label = item.label.empty() ? 0 : LabelWidth(item.label, kToolLabel);
  // Icon and label are stacked, so the wider one counts: an icon above a label of 20 needs 24 + 16
  // = 40.
  return std::max(label, item.image ? kIcon : 0) + 2 * kMargin;
}

void DrawToolbarBackground(const Rect& bounds) {
  Paint(bounds, kWindow);
  Paint({ToCoordinate(bounds.bottom - 1), bounds.left, bounds.bottom, bounds.right}, kLine);
}

void DrawTool(const Rect& bounds, const HIToolbarItem& item, bool isPressed) {
  if (item.isSeparator) {
    const int x = (bounds.left + bounds.right) / 2;
    return Paint({ToCoordinate(bounds.top + 8), ToCoordinate(x), ToCoordinate(bounds.bottom - 8), ToCoordinate(x + 1)},
                 kDimLine);
  }
  Rect inside{ToCoordinate(bounds.top + kInset), ToCoordinate(bounds.left + 1), ToCoordinate(bounds.bottom - kInset),
              ToCoordinate(bounds.right - 1)};
  // An item that is both pressed and on looks pressed.
  if (isPressed || item.isOn)
    DrawBox(inside, {.face = isPressed ? kPressedButton : kTitleBar, .line = item.enabled ? kLine : kDimLine});
  Rect label = inside;
  if (const CGImageRef image = item.image ? item.image() : nullptr) {
    label.top = ToCoordinate(inside.bottom - kLabelRow);
    // Without a label the icon gets the whole height, and the label's rectangle becomes empty,
    // which skips its drawing below.
    if (item.label.empty()) label.top = inside.bottom;
    DrawIcon(image, {inside.top, inside.left, label.top, inside.right}, item.enabled ? 1 : 0.5);
  }
  TextStyle style = kToolLabel;
  style.color = ToRGBColor(item.enabled ? kText : kDimText);
  if (!EmptyRect(label)) DrawLabel(label, item.label, style, TextFlush::kCenter);
}
}  // namespace qz::theme
