/*
 * Keeps the selected rows, the row count and the scroll position of a list in step, and finds the
 * row and column at a point. The calls that select rows pass through ChangeSelection, while
 * inserting, removing or reordering rows edits selected_ directly. Vertical scrolling goes to the
 * scroll bar if there is one and otherwise straight to ScrollContentVertically, which stores
 * topRow_. Changes invalidate what they touch, and BeginRedraw later corrects the scroll position
 * and makes the list ready for new invalidation.
 */
#include <algorithm>
#include <utility>

#include "listbox/panes.h"

namespace qz {
// ---- The selection ----

template <class Change>
void NuListbox::ChangeSelection(Change change) {
  // The delegate may close the list while it is told, so the hold is asked before members are
  // touched again.
  Hold hold(this);
  if (!quiet_) delegate_.ListboxSelChanging(this);
  if (hold.IsClosing()) return;
  change();  // whoever heard of it may have removed rows
  TellSelected();
}

void NuListbox::SetSelection(int32_t row, bool reveal) {
  ChangeSelection([&] {
    // The range is tested in here, after the delegate was told, because the row may have gone by
    // then. A row that isn't there gives a count of 0, which leaves nothing selected.
    const bool isThere = row >= 0 && row < rowCount_;
    selected_.SetTo(row, isThere);
    InvalidateContent();
    if (isThere && reveal) revealRow(row);
  });
}

void NuListbox::setSelected(int32_t row, bool select) {
  // A row that already has the wanted state returns before anyone is told, so callers may repeat a
  // row freely.
  if (row < 0 || row >= rowCount_ || selected_.Has(row) == select) return;
  ChangeSelection([&] {
    // Only the upper end needs a second test: the row can't have become negative, but the list may
    // have become shorter.
    if (row >= rowCount_) return;
    select ? selected_.Add(row) : selected_.Remove(row);
    InvalidateCell(row, -1);
  });
}

void NuListbox::TellSelectedByUser() {
  const Hold hold(this);
  // The pane is refreshed before the listeners run, and that too may close the list.
  RefreshPane();
  if (hold.IsClosing()) return;
  NoteSelectedByUser();
  TellSelected();
}

void NuListbox::SpreadSelection(int32_t a, int32_t b) {
  auto isThere = [this](int32_t row) { return row >= 0 && row < rowCount_; };
  // With one end out of range only the other end is selected. With both out of range setSelected
  // gets b and does nothing.
  if (!isThere(a) || !isThere(b)) return setSelected(isThere(a) ? a : b, true);
  Hold hold(this);
  // The ends may come in either order: 5 and 2 select rows 2 to 5. Each row is a change of its
  // own, so the list may close between two of them.
  for (int32_t row = std::min(a, b); row <= std::max(a, b) && !hold.IsClosing(); ++row) setSelected(row, true);
}

void NuListbox::SelectAll() {
  // A full selection isn't told again, but an empty list still passes, so that its listeners hear
  // of the request.
  if (allowsSeveral_ && (!rowCount_ || selected_.Count() < rowCount_)) SelectRows(0, rowCount_);
}

void NuListbox::SelectRows(int32_t first, int32_t end) {
  ChangeSelection([&] {
    // The end is exclusive, and both ends are cut to the rows there are now. With 10 rows, 8 to 12
    // selects two rows, 8 and 9, and 15 to 20 becomes an empty range at 10.
    first = std::min(first, rowCount_);
    selected_.SetTo(first, std::min(end, rowCount_) - first);
    InvalidateContent();
  });
}

// ---- Rows ----

void NuListbox::InsertRows(int32_t at, int32_t count) {
  rowCount_ += count;
  // The selection shifts along with the rows, and no listener is told of that.
  selected_.InsertRows(at, count);
  MarkScrollers();
  InvalidateRowAndAllAfter(at);
}

void NuListbox::RemoveRows(int32_t at, int32_t count) {
  const bool wereSelected = selected_.RemoveRows(at, count);
  rowCount_ -= count;
  MarkScrollers();
  InvalidateRowAndAllAfter(at);
  // Told last, when the count and the selection agree again, and only if a selected row was among
  // those removed.
  if (wereSelected) TellSelected();
}

void NuListbox::ReplaceRows(int32_t count) {
  // Noted before the selection is cleared, since listeners are told only if there was something to
  // lose.
  const bool wereSelected = selected_.Count() > 0;
  selected_.Clear();
  rowCount_ = count;
  MarkScrollers();
  InvalidateRowAndAllAfter(0);
  if (wereSelected) TellSelection();
}
void NuListbox::MoveSelection(const std::vector<int32_t>& order) {
  SelectedRows moved;
  // order[row] is the former place of the row that now stands at row, so order needs at least
  // rowCount_ entries. With {2, 0, 1} a selection of row 2 becomes one of row 0.
  for (int32_t row = 0; row < rowCount_; ++row)
    if (selected_.Has(order[row])) moved.Add(row);
  selected_ = std::move(moved);
  InvalidateRowAndAllAfter(0);
}
void NuListbox::TellSelection() {
  ChangeSelection([] {});
}

int32_t NuListbox::GetLastVirtualRowInView() const { return topRow_ + VisibleRows(false) - 1; }

std::optional<NuListbox::Span> NuListbox::GetVisibleSpanBounds(int32_t first, int32_t count) const {
  const Rect content = GetContentRect();
  // Rounded up, so that a row cut off at the bottom counts as well: 100 pixels with rows of 30
  // give 4. The sums are in 64 bits, as rows times height may exceed 32.
  const int64_t height = GetRowHeight(), inView = (Bounds().bottom - content.top + height - 1) / height;
  const int64_t end = std::min({int64_t{first} + count, int64_t{rowCount_}, topRow_ + inView});
  // A span that starts above the top row has no bounds here, even if its end is in view.
  if (!IsShown() || first < topRow_ || first >= end) return std::nullopt;
  auto place = [&](int64_t row) { return ToCoordinate(content.top + (row - topRow_) * height); };
  const Rect bounds{place(first), content.left, place(end), content.right}, visible = SectRect(bounds, content);
  if (EmptyRect(visible)) return std::nullopt;
  return Span{bounds, visible};
}

std::optional<NuListbox::PlaceInRow> NuListbox::RowFromPoint(int32_t x, int32_t y) const {
  const Rect& bounds = Bounds();
  const int32_t top = GetContentRect().top, height = GetRowHeight();
  if (x < bounds.left || x >= bounds.right || y < top || y >= bounds.bottom) return std::nullopt;
  // With the top at 10, rows of 20 and topRow_ 3, a y of 55 lies 45 down: row 5, 5 pixels into it.
  const int64_t row = int64_t{topRow_} + (y - top) / height;
  if (row >= rowCount_) return std::nullopt;
  return PlaceInRow{static_cast<int32_t>(row), x - bounds.left, (y - top) % height};
}

std::optional<NuListbox::Place> NuListbox::GetRowColFromXY(int32_t x, int32_t y) const {
  const Rect content = GetContentRect();
  if (x < 0 || x >= Width() || y < 0 || y >= content.bottom - Bounds().top) return std::nullopt;
  const auto found = RowFromPoint(x + Bounds().left, y + Bounds().top);
  if (!found) return std::nullopt;
  // x counts from the left edge of the pane, so the running right edge starts there too, moved by
  // the scroll position. With widths 50 and 70, unscrolled and without a margin, x 60 passes 50
  // and stops before 120, in column 1. Right of the last column the result is ColumnCount().
  int64_t right = int64_t{content.left} - Bounds().left - ScrollX();
  int32_t column = 0;
  while (column < ColumnCount() && x >= (right += GetColumns().Width(column))) ++column;
  return Place{found->row, column};
}

void NuListbox::InvalidateContent() {
  // The whole content is invalidated once until the next BeginRedraw; smaller areas are then
  // skipped, being part of it.
  if (!std::exchange(isInvalid_, true)) InvalidatePaneRect(GetContentRect());
}
void NuListbox::InvalidateInContent(const Rect& rect) {
  if (!isInvalid_) InvalidatePaneRect(rect);
}

// The last page fills the list. With each step a scroll bar may go, which leaves room for more. Without a scroll bar a
// program may have scrolled further, so that the list keeps pace with another one: that stays until rows go or the list
// grows. But who scrolls to the last row wants to see the last page.
void NuListbox::BeginRedraw() {
  AdjustScrollers();
  const bool isAsPlaced = !VScroller() && rowCount_ >= placedRows_ && VisibleRows(false) <= placedInView_;
  if (!isAsPlaced)
    for (int32_t last; (last = std::max(rowCount_ - GetNumberOfVisibleRows(), 0)) < topRow_; AdjustScrollers())
      SetScrollRow(last);
  // Cleared last, because scrolling in the loop sets it again. If it stayed set, later changes
  // would no longer invalidate anything.
  isInvalid_ = false;
}

// ---- Scrolling ----

void NuListbox::SetScrollRow(int32_t row) {
  if (!VScroller()) {
    // INT32_MAX is more than the row count, so BeginRedraw won't keep this position and goes back
    // to the last page.
    placedRows_ = row < rowCount_ - 1 ? rowCount_ : INT32_MAX;
    placedInView_ = VisibleRows(false);
    return ScrollContentVertically(row);
  }
  AdjustScrollers();
  VScroller()->SetValue(row);
}

void NuListbox::revealRow(int32_t row) {
  AdjustScrollers();
  if (row < topRow_) return SetScrollRow(row);
  // Scrolls no further than needed: for row 12 with 5 rows in view the top becomes 8. At least one
  // row is assumed, so that a very low list still shows the row itself.
  const int32_t first = row + 1 - std::max(GetNumberOfVisibleRows(), 1);
  if (first > topRow_) SetScrollRow(first);
}

void NuListbox::SetScrollPositionX(int32_t x) {
  if (!HScroller()) return ScrollContentHorizontally(x);
  AdjustScrollers();
  HScroller()->SetValue(x);
}

void NuListbox::MakeSureColumnVisible(int32_t column) {
  const int64_t start = GetColumns().Left(column), width = GetColumns().Width(column);
  const int64_t left = start - ScrollX(), right = left + width - 1, end = int64_t{ContentWidth()} + 1;
  // A column too wide to fit stays put while part of it is in view. One that begins left of the
  // edge is brought to its start.
  if (right - left > end ? right < 0 || left > end : left < 0 || right < 0)
    SetScrollPositionX(static_cast<int32_t>(start));
  else if (right - left <= end && right > end)
    SetScrollPositionX(static_cast<int32_t>(ScrollX() + right - end));
}

void NuListbox::MakeSureCellVisible(int32_t row, int32_t column) {
  if (row == -1 || column == -1) return;
  revealRow(row);
  MakeSureColumnVisible(column);
}

void NuListbox::ScrollerValueChanged(Scroller* scroller, int32_t, int32_t now) {
  scroller == HScroller() ? ScrollContentHorizontally(now) : ScrollContentVertically(now);
}

void NuListbox::ScrollContentVertically(int32_t row) {
  const int32_t before = std::exchange(topRow_, row);
  MarkScrollers();
  InvalidateContent();
  const int64_t distance = (int64_t{before} - row) * GetRowHeight();
  // Positive when the content moves down: from row 10 to row 4 with rows of 20 gives 120. The
  // delegate comes last, when topRow_ is already new and nothing of the list is needed any more.
  delegate_.ListboxScrolled(this, static_cast<int32_t>(std::clamp<int64_t>(distance, INT32_MIN, INT32_MAX)));
}
void NuListbox::ScrollContentHorizontally(int32_t x) {
  StoreScrollX(x);
  InvalidateContent();
  AdjustScrollers();  // the headings move along
}
}  // namespace qz
