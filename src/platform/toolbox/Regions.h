// Any set of whole points: what a port may draw, what of a window has to be drawn anew, what is selected.
//
//   Region edge = DiffRgn(Region(item), Region(inner));
//
// A region never changes, so that a copy costs next to nothing; each operation makes a new one.
#pragma once
#include <utility>

#include "platform/toolbox/Rect.h"

namespace qz {
class Region {
 public:
  Region() = default;  // empty
  explicit Region(const Rect& rect);
  Region(const Region& other);
  Region(Region&& other) noexcept : spans_(std::exchange(other.spans_, nullptr)) {}
  Region& operator=(Region other) noexcept {
    std::swap(spans_, other.spans_);
    return *this;
  }
  ~Region();

  // For platform/drawing/Port.h, which knows what they are.
  struct Spans;
  explicit Region(Spans* taken) : spans_(taken) {}
  Spans* spans() const { return spans_; }

 private:
  Spans* spans_ = nullptr;  // null: empty
};

Region SectRgn(const Region& a, const Region& b);
Region UnionRgn(const Region& a, const Region& b);
Region DiffRgn(const Region& from, const Region& taken);
Region OffsetRgn(const Region& region, int dh, int dv);

bool EmptyRgn(const Region& region);
bool PtInRgn(Point point, const Region& region);
bool RectInRgn(const Rect& rect, const Region& region);  // whether any point of the rectangle is
Rect GetRegionBounds(const Region& region);              // all zero for an empty one
}  // namespace qz
