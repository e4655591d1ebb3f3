#include <algorithm>

#include "listbox/panes.h"

namespace qz {
CommonListbox::CommonListbox(SubPane* parent, int32_t tabPanelIndex, const Rect& bounds)
    : SubPane(parent, tabPanelIndex, bounds), columns_(bounds.right - bounds.left) {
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
  ColumnsChanged();
  InvalidateContent();
}

bool CommonListbox::SetColWidthExpression(int column, const string& expression) {
  if (!columns_.SetWidthExpression(column, expression, ContentWidth())) return false;
  ColumnsChanged();
  InvalidateContent();
  return true;
}

void CommonListbox::SetColumnAlignment(int column, alignmentOptions alignment, int32_t offset) {
  if (column < 0 || column >= Columns::kMost) return;
  columns_[column].alignment = alignment;
  columns_[column].alignmentOffset = offset;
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
  InvalidatePaneRect(GetHeaderRect());
}

void CommonListbox::SetSortColumn(int32_t column) {
  if (column >= 0 && column < ColumnCount()) ListboxHeaderPress(column);
}

void CommonListbox::SetSortColumnDirection(int column, sortDirection direction) {
  columns_[column].direction = direction;
  InvalidatePaneRect(GetHeaderRect());
}
}  // namespace qz
