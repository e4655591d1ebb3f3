// Disclosure triangles in the older look, from closed to open.
#include <cmath>

#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"

namespace qz {
namespace {
// Where the picture of GetThreedImage has each, by the places that applications know who bring their own; and where it
// belongs in the triangle's bounds.
struct {
  int x, y, width, height, left, top;
} constexpr kSteps[] = {{100, 10, 7, 12, 5, 1},
                        {100, 22, 6, 11, 5, 1},
                        {107, 11, 9, 9, 2, 3},
                        {106, 22, 11, 6, 1, 5},
                        {106, 29, 12, 7, 1, 5}};

// Of places from 0 to 1. Half way, the tip is the lower right corner.
bool IsInside(int step, double across, double down) {
  if (step < 2) return across <= 1 - std::abs(2 * down - 1);
  if (step > 2) return down <= 1 - std::abs(2 * across - 1);
  return across + down >= 1;
}
}  // namespace

void DrawThreedTriangle(Graphics& graphics, const Rect& bounds, int step) {
  const auto& [x, y, width, height, left, top] = kSteps[step];
  if (Drawable* parts = GetThreedImage())
    graphics.StretchFromOffscreen(ToRect(bounds.left + left, bounds.top + top, width, height), *parts,
                                  ToRect(x, y, width, height), false);
}

void DrawThreedTriangles(Graphics& parts, Graphics& mask) {
  parts.RGBForeColor(ToRGBColor(0x555555));
  mask.RGBForeColor({});
  for (int step = 0; step < 5; ++step) {
    const auto& part = kSteps[step];
    for (int y = 0; y < part.height; ++y)
      for (int x = 0; x < part.width; ++x)
        if (IsInside(step, (x + 0.5) / part.width, (y + 0.5) / part.height))
          for (Graphics* graphics : {&parts, &mask}) graphics->FillRect(ToRect(part.x + x, part.y + y, 1, 1));
  }
}
}  // namespace qz
