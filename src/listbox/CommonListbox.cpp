#include <algorithm>
#include <utility>

#include "listbox/panes.h"
#include "ui/eventLayer.h"

namespace qz {
CommonListbox::CommonListbox(SubPane* parent, int32_t tabPanelIndex, const Rect& bounds)
    : ClickablePane(parent, tabPanelIndex, bounds), columns_(bounds.right - bounds.left) {
  for (int i = 0; i < Columns::kMost; ++i) columns_.SetHeading(i, {});
}

Rect CommonListbox::GetContentClipRect() const {
  Rect inside = Bounds();
  ++inside.top, ++inside.left, --inside.bottom, --inside.right;
  return inside;
}

void CommonListbox::SetColumnCount(int count) {
  columns_.SetCount(count);
  ReCalculateColumnWidths();
}

void CommonListbox::ReCalculateColumnWidths() {
  columns_.Calculate(ContentWidth());
  ChangeColumns();
  InvalidateContent();
}

void CommonListbox::ChangeColumns() {
  headings_.Mark();
  ColumnsChanged();
}

bool CommonListbox::SetColWidthExpression(int column, const string& expression) {
  if (!columns_.SetWidthExpression(column, expression, ContentWidth())) return false;
  ChangeColumns();
  InvalidateContent();
  return true;
}

void CommonListbox::SetColumnAlignment(int column, alignmentOptions alignment, int32_t offset) {
  if (column < 0 || column >= Columns::kMost) return;
  const bool isSame = columns_[column].alignment == alignment && columns_[column].alignmentOffset == offset;
  if (isSame) return;
  columns_[column].alignment = alignment;
  columns_[column].alignmentOffset = offset;
  ChangeColumns();
  InvalidateCell(-1, column);
}

void CommonListbox::SetUserResizable(bool resizable) {
  for (int i = 0; i < Columns::kMost; ++i) columns_[i].userResizable = resizable;
}

void CommonListbox::SetHasHeading(bool has) {
  hasHeading_ = has;
  ReCalculateColumnWidths();
  InvalidatePane();
}

void CommonListbox::SetHeadingNames(int column, const string& text) {
  if (column < -1 || column >= Columns::kMost) return;
  columns_.SetHeading(column, text);
  ChangeColumns();
}

void CommonListbox::SetColWidthActual(int column, int32_t width) {
  if (!columns_.SetWidth(column, width, ContentWidth())) return;
  ChangeColumns();
  InvalidateContent();
}

void CommonListbox::StoreScrollX(int32_t x) {
  scrollX_ = x;
  ChangeColumns();
}

// ---- Sorting ----

void CommonListbox::MarkHeading(int32_t column) {
  markedColumn_ = column;
  ChangeColumns();
}

void CommonListbox::StoreSortedColumn(int32_t column) {
  sortedColumn_ = column;
  if (column == -1) MarkHeading(-1);
}

void CommonListbox::PressHeading(int column) {
  sortDirection& direction = columns_[column].direction;
  if (column == markedColumn_) direction = sortDirection{-static_cast<int32_t>(direction)};
  MarkHeading(column);
  const Hold hold(this);
  RefreshPane();  // the arrow is seen while the application sorts
  if (!hold.IsClosing()) ListboxHeaderPress(column);
}

void CommonListbox::SetSortColumn(int32_t column) {
  MarkHeading(column);
  if (column >= 0 && column < ColumnCount()) ListboxHeaderPress(column);
}

void CommonListbox::SetSortColumnDirection(int column, sortDirection direction) {
  columns_[column].direction = direction;
  ChangeColumns();
}

// ---- The mouse ----

void CommonListbox::Close() {
  press_ = nullptr;
  ClickablePane::Close();
}

void CommonListbox::FollowPress(std::shared_ptr<ListPress> press) {
  press_ = std::move(press);
  CaptureMouse(this);
}

void CommonListbox::HandleMouseDrag(int x, int y) {
  const Hold hold(this);
  const auto press = press_;
  press ? press->Drag(x, y) : ClickablePane::HandleMouseDrag(x, y);
}
void CommonListbox::HandleMouseUp(int x, int y) {
  const Hold hold(this);
  const auto press = std::exchange(press_, nullptr);
  press ? press->Release(x, y) : ClickablePane::HandleMouseUp(x, y);
}

// Nobody else holds the mouse while it is asked.
bool CommonListbox::ChangeCursor(int x, int y) {
  const bool isHeadings = GetCaptureMouse() == this ? press_ && press_->ChangeCursor() : headings_.ChangeCursor(x, y);
  return isHeadings || ClickablePane::ChangeCursor(x, y);
}
}  // namespace qz
