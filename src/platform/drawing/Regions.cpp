/*
 * Builds regions and their set operations on cairo's. A Region holds a counted reference to a
 * cairo region, or null when it was made empty, and copies share it. An operation therefore
 * changes a copy of its own, by way of Changed, and deals with empty operands before that.
 */
#include "platform/toolbox/Regions.h"

#include "platform/drawing/Port.h"

namespace qz {
namespace {
cairo_rectangle_int_t ToCairoBox(const Rect& rect) {
  // The sides have 16 bits, but int holds their difference: from -32768 to 32767 it is 65535. A
  // reversed rectangle gets the size 0.
  return {rect.left, rect.top, std::max(0, rect.right - rect.left), std::max(0, rect.bottom - rect.top)};
}

// The result of changing a copy of the region.
template <typename Change>
Region Changed(const Region& region, Change change) {
  cairo_region_t* copy = cairo_region_copy(ToCairo(region));
  change(copy);
  return FromCairo(copy);
}
}  // namespace

Region::Region(const Rect& rect) {
  if (EmptyRect(rect)) return;
  cairo_rectangle_int_t box = ToCairoBox(rect);
  spans_ = reinterpret_cast<Spans*>(cairo_region_create_rectangle(&box));
}
// cairo accepts null here and in the destructor, so empty regions need no case of their own.
Region::Region(const Region& other) : spans_(other.spans_) { cairo_region_reference(ToCairo(other)); }
Region::~Region() { cairo_region_destroy(ToCairo(*this)); }

Region SectRgn(const Region& a, const Region& b) {
  if (EmptyRgn(a) || EmptyRgn(b)) return {};
  return Changed(a, [&](cairo_region_t* copy) { cairo_region_intersect(copy, ToCairo(b)); });
}

Region UnionRgn(const Region& a, const Region& b) {
  if (EmptyRgn(a)) return b;
  if (EmptyRgn(b)) return a;
  return Changed(a, [&](cairo_region_t* copy) { cairo_region_union(copy, ToCairo(b)); });
}

Region DiffRgn(const Region& from, const Region& taken) {
  if (EmptyRgn(from) || EmptyRgn(taken)) return from;
  return Changed(from, [&](cairo_region_t* copy) { cairo_region_subtract(copy, ToCairo(taken)); });
}

Region OffsetRgn(const Region& region, int dh, int dv) {
  if (EmptyRgn(region) || (dh == 0 && dv == 0)) return region;
  return Changed(region, [&](cairo_region_t* copy) { cairo_region_translate(copy, dh, dv); });
}

// Null isn't the only empty form: a region taken from itself leaves a cairo region without
// rectangles.
bool EmptyRgn(const Region& region) { return !region.spans() || cairo_region_is_empty(ToCairo(region)); }

bool PtInRgn(Point point, const Region& region) {
  return region.spans() && cairo_region_contains_point(ToCairo(region), point.h, point.v);
}

bool RectInRgn(const Rect& rect, const Region& region) {
  if (EmptyRgn(region) || EmptyRect(rect)) return false;
  cairo_rectangle_int_t box = ToCairoBox(rect);
  // A partial overlap is enough.
  return cairo_region_contains_rectangle(ToCairo(region), &box) != CAIRO_REGION_OVERLAP_OUT;
}

Rect GetRegionBounds(const Region& region) {
  if (EmptyRgn(region)) return {};
  cairo_rectangle_int_t box;
  cairo_region_get_extents(ToCairo(region), &box);
  // OffsetRgn moves by int distances, so edges can lie beyond 16 bits. They are added up as int
  // and converted last.
  return {ToCoordinate(box.y), ToCoordinate(box.x), ToCoordinate(box.y + box.height), ToCoordinate(box.x + box.width)};
}
}  // namespace qz
