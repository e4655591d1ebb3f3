/*
 * Keeps a picture of the rows in sight and notes which parts of each row are drawn in it, so that
 * a redraw paints just what is missing. ColumnEdges tells where the parts lie and which can be
 * seen. Follow comes first, because Forget and the bits in drawn go by the columns it took last.
 * Find then gives a row's place, DrawAt a Graphics to paint it with, and CopyTo brings the rows to
 * their target.
 */
#include "listbox/RowsPicture.h"

#include <algorithm>

namespace qz {
// ---- Columns ----

ColumnEdges::ColumnEdges(const Columns& columns, int32_t scrolled, int32_t width)
    : count(columns.Count()), width(width) {
  constexpr int64_t kOutermost = 1 << 29;  // leaves room to go on counting
  int64_t edge = -int64_t{scrolled};
  for (int i = 0; i <= count; ++i) {
    // The sum runs on in 64 bits and just the stored edges are cut, so that differences between
    // them fit into 32 bits. Widths of 50 and 80, scrolled by 20, give -20, 30 and 110.
    edges[i] = static_cast<int32_t>(std::clamp(edge, -kOutermost, kOutermost));
    if (i < count) edge += columns.Width(i);
  }
}

// A part out of sight comes back with left not below right.
ColumnEdges::Span ColumnEdges::Seen(int part) const {
  const Span span = Of(part);
  return {std::max(span.left, 0), std::min(span.right, width)};
}

ColumnEdges::Parts ColumnEdges::InSight() const {
  Parts parts;
  for (int i = 0; i < count; ++i) parts[i] = Seen(i).left < Seen(i).right;
  parts[kRest] = Seen(kRest).left < Seen(kRest).right;
  return parts;
}

// ---- The picture ----

std::shared_ptr<RowsPicture> RowsPicture::Make(int width, int height, int32_t rowHeight, GrafPtr port) {
  // Rounded up: a height of 90 with rows of 20 takes five places, 100 points. Beyond 16-bit
  // coordinates there is no picture, and the caller draws directly.
  const int rows = (height + rowHeight - 1) / rowHeight, all = rows * std::min(rowHeight, height);
  if (all > INT16_MAX) return nullptr;
  GWorld world = NewGWorldLike(port, {0, 0, ToCoordinate(all), ToCoordinate(width)});
  if (!world) return nullptr;
  return std::shared_ptr<RowsPicture>(new RowsPicture(std::move(world), height, rowHeight));
}

RowsPicture::RowsPicture(GWorld world, int height, int32_t rowHeight)
    : Pane(GetPortBounds(world.get())),
      world_(std::move(world)),
      height_(height),
      rowHeight_(rowHeight),
      rows_(static_cast<size_t>((height + rowHeight - 1) / rowHeight)) {}

RowsPicture::Row& RowsPicture::Find(int32_t number, uint8_t look) {
  Row& row = rows_[PlaceOf(number)];
  // The place still holds another row, or this one with another look, so nothing drawn there
  // counts.
  if (row.number != number || row.look != look) row = {number, look, {}};
  return row;
}

void RowsPicture::Forget(int32_t row, int32_t column) {
  const int32_t part = column < columns_.count ? column : ColumnEdges::kRest;
  auto forget = [part](Row& each) { part < 0 ? each.drawn.reset() : each.drawn.reset(part); };
  if (row < 0)
    std::ranges::for_each(rows_, forget);
  else if (Row& place = rows_[PlaceOf(row)]; place.number == row)
    forget(place);
}

void RowsPicture::ForgetFrom(int32_t row) {
  for (Row& each : rows_)
    if (each.number >= row) each.drawn.reset();
}

void RowsPicture::Follow(const ColumnEdges& now) {
  const ColumnEdges before = std::exchange(columns_, now);
  const int32_t moved = now.edges[0] - before.edges[0];
  const bool isNear = std::abs(moved) < now.width;
  ColumnEdges::Parts kept;
  for (int part = 0; part <= ColumnEdges::kRest && isNear; ++part) {
    const bool isRest = part == ColumnEdges::kRest;
    if (!isRest && part >= std::min(before.count, now.count)) continue;
    const auto [left, right] = now.Of(part);
    const auto [oldLeft, oldRight] = before.Of(part);
    const ColumnEdges::Span seen = now.Seen(part), wasSeen = before.Seen(part);
    const bool isSame = left == oldLeft + moved && (isRest ? before.count == now.count : right == oldRight + moved);
    // What is seen now must have been in sight before the move. At a width of 100, scrolled by 30,
    // a column from 0 to 80 is kept; one from 80 to 150 now shows points that were cut off, and is
    // drawn again.
    kept[part] = isSame && (seen.left >= seen.right ||
                            (seen.left - moved >= wasSeen.left && seen.right - moved <= wasSeen.right));
  }
  for (Row& row : rows_) row.drawn &= kept;
  if (!moved || !isNear) return;
  graphics_.ClipRgn(std::nullopt);
  if (graphics_.BeginDrawing()) (void)ScrollRect(Bounds(), ToCoordinate(moved), 0);
}

Graphics& RowsPicture::DrawAt(int32_t number, int left, int top) {
  const int place = static_cast<int>(PlaceOf(number)) * std::min(rowHeight_, height_);
  // The row's top on the window falls on its place in the picture: for top 51 and place 40 the
  // origin is 11.
  graphics_.SetOrigin(left, top - place);
  return graphics_;
}

void RowsPicture::CopyTo(GrafPtr port, const Rect& content, int32_t firstRow) {
  const int first = static_cast<int>(PlaceOf(firstRow)) * std::min(rowHeight_, height_);
  // With five places of 20 and the first row in the third, 60 points from 40 on are copied, then
  // the 40 from the top below them.
  const int below = std::min(Height() - first, height_);  // the rest begins at the picture's top
  auto copy = [&](int from, int to, int height) {
    if (height > 0)
      CopyBits(world_.get(), port, RectAt(0, from, Width(), height),
               RectAt(content.left, content.top + to, Width(), height), kSrcCopy);
  };
  copy(first, 0, below);
  copy(0, below, height_ - below);
}
}  // namespace qz
