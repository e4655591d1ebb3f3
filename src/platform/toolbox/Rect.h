// Points and rectangles of whole coordinates; v and y grow downwards.
#pragma once
#include <algorithm>
#include <cstdint>

struct Point {
  int16_t v, h;
  bool operator==(const Point&) const = default;
};

// It includes its top and left edges, but not its bottom and right ones.
struct Rect {
  int16_t top, left, bottom, right;
  bool operator==(const Rect&) const = default;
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

inline bool EmptyRect(const Rect& rect) { return rect.left >= rect.right || rect.top >= rect.bottom; }

inline bool PtInRect(Point point, const Rect& rect) {
  return point.h >= rect.left && point.h < rect.right && point.v >= rect.top && point.v < rect.bottom;
}

// The coordinate itself or, where 16 bits can't hold it, the outermost that they can.
constexpr int16_t ToCoordinate(int64_t place) {
  return static_cast<int16_t>(std::clamp<int64_t>(place, INT16_MIN, INT16_MAX));
}

// Keeps its size where the place is beyond 16 bits: then it lies at the outermost one.
inline Rect RectAt(int64_t left, int64_t top, int64_t width, int64_t height) {
  auto length = [](int64_t wished) { return std::clamp<int64_t>(wished, 0, INT16_MAX); };
  auto place = [](int64_t wished, int64_t size) { return std::clamp<int64_t>(wished, INT16_MIN, INT16_MAX - size); };
  width = length(width), height = length(height);
  left = place(left, width), top = place(top, height);
  return {ToCoordinate(top), ToCoordinate(left), ToCoordinate(top + height), ToCoordinate(left + width)};
}

// A coordinate that leaves the 16 bits comes in again at the other end, here and wherever one is computed.
inline Rect OffsetRect(const Rect& rect, int dh, int dv) {
  auto moved = [](int edge, int by) { return static_cast<int16_t>(edge + by); };
  return {moved(rect.top, dv), moved(rect.left, dh), moved(rect.bottom, dv), moved(rect.right, dh)};
}

// What both have in common; all zero when that is nothing.
inline Rect SectRect(const Rect& a, const Rect& b) {
  Rect both{std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom), std::min(a.right, b.right)};
  return EmptyRect(both) ? Rect{} : both;
}
}  // namespace qz
