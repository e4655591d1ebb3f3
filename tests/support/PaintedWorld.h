// A picture in memory whose pixels a test computes.
#pragma once
#include <functional>

#include "platform/drawing/Port.h"

namespace qz {
using ColorAt = std::function<uint32_t(int, int)>;  // h, v

inline GWorld Picture(int width, int height, const ColorAt& colorAt) {
  GWorld world = NewGWorld(32, {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)});
  for (int v = 0; v < height; ++v)
    for (int h = 0; h < width; ++h) *world->Direct().At(h, v) = colorAt(h, v);
  return world;
}
}  // namespace qz
