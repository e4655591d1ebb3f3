// Where the parts of a list's cells lie. From the left: the triangle of a folder, in the first column of a hierarchical
// list, the check box, the picture, the text.
#include <algorithm>

#include "controls/DisclosureTriangle.h"
#include "graphics/runPicture.h"
#include "listbox/RowsPicture.h"
#include "listbox/panes.h"

namespace qz {
namespace {
constexpr int32_t kMargin = 4;     // left of all else
constexpr int32_t kTriangle = 12;  // its sides, and the step of a deeper row
constexpr int32_t kBehindTriangle = 20;
constexpr int32_t kSlot = 20;  // of a check box and of a picture, which may be larger
constexpr int32_t kPictureCentre = 8;

int32_t Keep(int64_t place) {  // leaves room to go on counting
  constexpr int64_t kOutermost = 1 << 30;
  return static_cast<int32_t>(std::clamp(place, -kOutermost, kOutermost));
}
}  // namespace

CellArea RuntimeListbox::GetCellArea(int32_t row, int32_t column) const {
  const Rect content = GetContentRect();
  const int64_t height = GetRowHeight(), top = content.top + (int64_t{row} - GetScrollRow()) * height;
  const ColumnEdges::Span span = ColumnEdges(GetColumns(), ScrollX(), ContentWidth()).Of(column);
  return {Keep(top), content.left + span.left, Keep(top + height), content.left + span.right};
}

std::optional<Rect> RuntimeListbox::CellRect(int32_t row, int32_t column) const {
  if (row < 0 || column < 0 || column >= ColumnCount()) return std::nullopt;
  const CellArea area = GetCellArea(row, column);
  const Rect seen =
      SectRect({ToCoordinate(area.top), ToCoordinate(area.left), ToCoordinate(area.bottom), ToCoordinate(area.right)},
               GetContentRect());
  return EmptyRect(seen) ? std::nullopt : std::optional(seen);
}

int32_t RuntimeListbox::LeftOfLevel(int32_t level) const {
  return GetContentRect().left - ScrollX() + (hierarchical_ ? kBehindTriangle + level * kTriangle : kMargin);
}

CellParts RuntimeListbox::GetParts(int32_t row, int32_t column, const CellArea& cell) const {
  const RowEntry* entry = FindEntry(row);
  const CellEntry* held = entry ? entry->Find(column) : nullptr;
  const int32_t height = cell.bottom - cell.top;
  auto square = [&](int32_t left, int32_t side) { return RectAt(left, cell.top + (height - side) / 2, side, side); };
  CellParts parts{.text = cell};
  int32_t& left = parts.text.left;
  left += kMargin;
  if (hierarchical_ && column == 0) {
    const int32_t indent = entry ? entry->indent * kTriangle : 0;
    if (entry && entry->state != RowEntry::kNoFolder) parts.triangle = square(left + indent, kTriangle);
    left += kBehindTriangle - kMargin + indent;
  }
  if (GetCellType(row, column) == CellEntry::kCheckBox) {
    parts.checkBox = square(left, std::min(kSlot, height));
    left += kSlot;
  }
  if (held && held->picture) {
    const PictureContents picture = ContentsOf(held->picture.get());
    parts.picture = RectAt(left + kPictureCentre - picture.width / 2, cell.top + (height - picture.height + 1) / 2,
                           picture.width, picture.height);
    left += kSlot;
  }
  return parts;
}

CellParts RuntimeListbox::PartsInSight(int32_t row, int32_t column) const {
  return row < GetRowCount() && CellRect(row, column) ? GetParts(row, column, GetCellArea(row, column)) : CellParts();
}

// ---- While the mouse is followed ----

void RuntimeListbox::ShowPressed(int32_t row, int32_t column) {
  const Pressed before = pressed_;
  pressed_ = row >= 0 && row < GetRowCount() ? Pressed{RowId(row), column} : Pressed{};
  if (pressed_ == before) return;
  if (const int32_t last = before.row ? FindRow(before.row, row) : -1; last >= 0) InvalidateCell(last, before.column);
  if (pressed_.row) InvalidateCell(row, column);
}

DisclosureTriangle& RuntimeListbox::Triangle() {
  if (triangle_) return *triangle_;
  triangle_ = new DisclosureTriangle(true, this, TabPanelIndex(), {});
  triangle_->EnablePane(IsEnabled());
  return *triangle_;
}
}  // namespace qz
