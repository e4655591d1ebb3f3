// A rectangle of whole points. It includes its top and left edges, but not its bottom and right ones.
#pragma once
#include <cstdint>

struct Rect {
  int16_t top, left, bottom, right;
};

namespace qz {
// Whether a lies inside b, edges included.
inline bool InRect(const Rect& a, const Rect& b) {
  return a.left >= b.left && a.right <= b.right && a.top >= b.top && a.bottom <= b.bottom;
}

// Whether a is both narrower and shorter than b.
inline bool SmallerRect(const Rect& a, const Rect& b) {
  return a.right - a.left < b.right - b.left && a.bottom - a.top < b.bottom - b.top;
}
}  // namespace qz
