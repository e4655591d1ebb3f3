// Where the parts of a list's cells lie. From the left: the triangle of a folder, in the first column of a hierarchical
// list, the check box, the picture, the text.
#include <algorithm>

#include "controls/DisclosureTriangle.h"
#include "graphics/runPicture.h"
#include "listbox/events.h"

namespace qz {
namespace {
constexpr int32_t kMargin = 4;     // left of all else
constexpr int32_t kTriangle = 12;  // its sides, and the step of a deeper row
constexpr int32_t kBehindTriangle = 20;
constexpr int32_t kSlot = 20;  // of a check box and of a picture, which may be larger
constexpr int32_t kPictureCentre = 8;

int32_t Within(int64_t place) {  // leaves room to go on counting
  constexpr int64_t kOutermost = 1 << 30;
  return static_cast<int32_t>(std::clamp(place, -kOutermost, kOutermost));
}
int32_t CentreIn(const CellArea& area, int32_t height) { return area.top + (area.bottom - area.top - height) / 2; }
}  // namespace

CellArea RuntimeListbox::GetCellArea(int32_t row, int32_t column) const {
  const Rect content = GetContentRect();
  const int64_t height = GetRowHeight(), top = content.top + (int64_t{row} - GetScrollRow()) * height;
  const int64_t left = int64_t{content.left} + GetColumns().Left(column) - ScrollX();
  const int32_t width = column < Columns::kMost ? GetColumns().Width(column) : 0;
  return {Within(top), Within(left), Within(top + height), Within(left + width)};
}

std::optional<Rect> RuntimeListbox::InSight(const CellArea& area) const {
  const Rect seen =
      SectRect({ToCoordinate(area.top), ToCoordinate(area.left), ToCoordinate(area.bottom), ToCoordinate(area.right)},
               GetContentRect());
  return EmptyRect(seen) ? std::nullopt : std::optional(seen);
}

std::optional<Rect> RuntimeListbox::CellRect(int32_t row, int32_t column) const {
  return row < 0 || column < 0 || column >= ColumnCount() ? std::nullopt : InSight(GetCellArea(row, column));
}

int32_t RuntimeListbox::GetIndent(int32_t row, int32_t column) const {
  return hierarchical_ && column == 0 ? kBehindTriangle + rows_[row]->indent * kTriangle : kMargin;
}

std::optional<Rect> RuntimeListbox::TriangleRect(int32_t row) const {
  if (!hierarchical_ || row < 0 || row >= GetRowCount() || rows_[row]->state == RowEntry::kNoFolder ||
      !CellRect(row, 0))
    return std::nullopt;
  const CellArea cell = GetCellArea(row, 0);
  return RectAt(int64_t{cell.left} + kMargin + rows_[row]->indent * kTriangle, CentreIn(cell, kTriangle), kTriangle,
                kTriangle);
}

std::optional<Rect> RuntimeListbox::CheckBoxRect(int32_t row, int32_t column) const {
  if (row >= GetRowCount() || !CellRect(row, column) || GetCellType(row, column) != CellEntry::kCheckBox)
    return std::nullopt;
  const CellArea cell = GetCellArea(row, column);
  const int32_t side = std::min(kSlot, cell.bottom - cell.top);
  return RectAt(int64_t{cell.left} + GetIndent(row, column), CentreIn(cell, side), side, side);
}

std::optional<Rect> RuntimeListbox::PictureRect(int32_t row, int32_t column) const {
  const CellEntry* entry = row < GetRowCount() && CellRect(row, column) ? rows_[row]->Find(column) : nullptr;
  if (!entry || !entry->picture) return std::nullopt;
  const PictureContents picture = ContentsOf(entry->picture.get());
  const CellArea cell = GetCellArea(row, column);
  const int32_t box = GetCellType(row, column) == CellEntry::kCheckBox ? kSlot : 0;
  return RectAt(int64_t{cell.left} + GetIndent(row, column) + box + kPictureCentre - picture.width / 2,
                cell.top + (cell.bottom - cell.top - picture.height + 1) / 2, picture.width, picture.height);
}

CellArea RuntimeListbox::GetTextArea(int32_t row, int32_t column) const {
  CellArea area = GetCellArea(row, column);
  const CellEntry* entry = rows_[row]->Find(column);
  area.left += GetIndent(row, column);
  if (GetCellType(row, column) == CellEntry::kCheckBox) area.left += kSlot;
  if (entry && entry->picture) area.left += kSlot;
  return area;
}

// ---- While the mouse is followed ----

void RuntimeListbox::ShowPressed(int32_t row, int32_t column) {
  const Pressed before = pressed_;
  pressed_ = row >= 0 && row < GetRowCount() ? Pressed{rows_[row]->id, column} : Pressed{};
  if (pressed_ == before) return;
  if (const int32_t last = before.row ? FindRow(before.row, row) : -1; last >= 0) InvalidateCell(last, before.column);
  if (pressed_.row) InvalidateCell(row, column);
}

DisclosureTriangle& RuntimeListbox::Triangle() {
  if (!triangle_) triangle_ = new DisclosureTriangle(true, this, TabPanelIndex(), {});
  return *triangle_;
}
}  // namespace qz
