#include <algorithm>
#include <utility>

#include "listbox/panes.h"

namespace qz {
// ---- The selection ----

template <class Change>
void NuListbox::ChangeSelection(Change change) {
  Hold hold(this);
  if (!quiet_) delegate_.ListboxSelChanging(this);
  if (hold.IsClosing()) return;
  change();  // whoever heard of it may have removed rows
  if (!quiet_) delegate_.ListboxSelChange(this);
}

void NuListbox::SetSelection(int32_t row, bool reveal) {
  ChangeSelection([&] {
    const bool isThere = row >= 0 && row < rowCount_;
    selected_.SetTo(row, isThere);
    InvalidateCell(-1, -1);
    if (isThere && reveal) revealRow(row);
  });
}

void NuListbox::setSelected(int32_t row, bool select) {
  if (row < 0 || row >= rowCount_ || selected_.Has(row) == select) return;
  ChangeSelection([&] {
    if (row >= rowCount_) return;
    select ? selected_.Add(row) : selected_.Remove(row);
    InvalidateCell(row, -1);
  });
}

void NuListbox::SpreadSelection(int32_t a, int32_t b) {
  auto isThere = [this](int32_t row) { return row >= 0 && row < rowCount_; };
  if (!isThere(a) || !isThere(b)) return setSelected(isThere(a) ? a : b, true);
  Hold hold(this);
  for (int32_t row = std::min(a, b); row <= std::max(a, b) && !hold.IsClosing(); ++row) setSelected(row, true);
}

void NuListbox::SelectAll() {
  if (!allowsSeveral_ || (rowCount_ && selected_.Count() == rowCount_)) return;
  ChangeSelection([&] {
    selected_.SetTo(0, rowCount_);
    InvalidateCell(-1, -1);
  });
}

// ---- Rows ----

void NuListbox::InsertRows(int32_t at, int32_t count) {
  rowCount_ += count;
  selected_.InsertRows(at, count);
  MarkScrollers();
  InvalidateCell(-1, -1);
}

void NuListbox::RemoveRows(int32_t at, int32_t count) {
  const bool wereSelected = selected_.RemoveRows(at, count);
  rowCount_ -= count;
  MarkScrollers();
  InvalidateCell(-1, -1);
  if (wereSelected && !quiet_) delegate_.ListboxSelChange(this);
}

std::optional<NuListbox::Place> NuListbox::GetRowColFromXY(int32_t x, int32_t y) const {
  const Rect content = GetContentRect();
  const int top = content.top - Bounds().top, left = content.left - Bounds().left;
  if (x < 0 || x >= Width() || y < top || y >= content.bottom - Bounds().top) return std::nullopt;
  const int64_t row = int64_t{topRow_} + (y - top) / GetRowHeight();
  if (row >= rowCount_) return std::nullopt;
  int64_t right = int64_t{left} - ScrollX();
  int32_t column = 0;
  while (column < ColumnCount() && x >= (right += GetColumns().Width(column))) ++column;
  return Place{static_cast<int32_t>(row), column};
}

void NuListbox::InvalidateCell(int32_t, int32_t) {
  if (!std::exchange(isInvalid_, true)) InvalidatePaneRect(GetContentRect());
}

void NuListbox::Redraw(Graphics&) {
  AdjustScrollers();
  isInvalid_ = false;
}

// ---- Scrolling ----

void NuListbox::SetScrollRow(int32_t row) {
  if (!VScroller()) return ScrollContentVertically(row);
  AdjustScrollers();
  VScroller()->SetValue(row);
}

void NuListbox::revealRow(int32_t row) {
  AdjustScrollers();
  if (row < topRow_) return SetScrollRow(row);
  const int32_t first = row + 1 - std::max(GetNumberOfVisibleRows(), 1);
  if (first > topRow_) SetScrollRow(first);
}

void NuListbox::SetScrollPositionX(int32_t x) {
  if (!HScroller()) return ScrollContentHorizontally(x);
  AdjustScrollers();
  HScroller()->SetValue(x);
}

void NuListbox::ScrollerValueChanged(Scroller* scroller, int32_t, int32_t now) {
  scroller == HScroller() ? ScrollContentHorizontally(now) : ScrollContentVertically(now);
}

void NuListbox::ScrollContentVertically(int32_t row) {
  const int32_t before = std::exchange(topRow_, row);
  MarkScrollers();
  InvalidateCell(-1, -1);
  const int64_t distance = (int64_t{before} - row) * GetRowHeight();
  delegate_.ListboxScrolled(this, static_cast<int32_t>(std::clamp<int64_t>(distance, INT32_MIN, INT32_MAX)));
}
void NuListbox::ScrollContentHorizontally(int32_t x) {
  StoreScrollX(x);
  InvalidateCell(-1, -1);
  if (HasHeading()) InvalidatePane();
}
}  // namespace qz
