// How the user selects rows and scrolls, with the mouse and the keys.
#include <algorithm>

#include "listbox/panes.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr Clock::Span kScrollPeriod = std::chrono::milliseconds(40);  // of a drag beyond the edge, for each row
}

// ---- Clicks ----

// On any place of a row the second click is one of the two.
void NuListbox::ResizePane(const Rect& bounds) {
  ScrollingListbox::ResizePane(bounds);
  doubleClick_.SetSlop(Width(), GetRowHeight());
}

bool NuListbox::FollowClick(int x, int y, int modifiers) {
  Hold hold(this);
  if (PressEditor(x, y, modifiers)) return true;
  AdjustScrollers();
  const bool isDouble = doubleClick_.Clicked(x, y, modifiers) && !IsContextualClick();
  mouse_ = {ToCoordinate(y), ToCoordinate(x)};
  if (!PtInRect(mouse_, GetContentRect())) return PressFrame(x, y, modifiers), true;
  SetFocus();
  if (hold.IsClosing()) return true;
  const auto hit = RowFromPoint(x, y);
  const uint64_t row = hit ? RowId(hit->row) : 0;
  const bool isSameRow = row && row == clickedRow_ && !hasDragged_;
  if (hit) {
    if (HandleRowClick(hit->row, x, y) || hold.IsClosing()) return false;
    if (isDouble && isSameRow) return delegate_.ListboxDoubleClick(this), true;
  }
  if (!BeginSelecting()) return true;
  if (const int32_t now = hit ? FindRow(row, hit->row) : -1; now >= 0)
    PressRow(now, modifiers);
  else if (!RequiresSelection())
    SetSelection(-1, false);
  clickedRow_ = row;
  hasDragged_ = false;
  IsContextualClick() ? EndSelecting() : CaptureMouse(this);
  return true;
}

void NuListbox::AskForMenu(int x, int y, int modifiers) {
  Hold hold(this);
  if (GetCaptureMouse() == this) CaptureMouse(nullptr);  // what the other button had begun
  if (hold.IsClosing()) return;
  const bool canSelect = IsEnabled() && IsShown();
  if ((!canSelect || FollowClick(x, y, modifiers)) && !hold.IsClosing()) ScrollingListbox::AskForMenu(x, y, modifiers);
}

void NuListbox::PressFrame(int x, int y, int modifiers) {
  if (IsContextualClick()) return;
  for (Scroller* bar : {VScroller(), HScroller()})
    if (bar && bar->IsHit(x, y)) return void(bar->HandleClick(x, y, modifiers));
  GetHeadings().HandleClick(x, y, modifiers);
}

void NuListbox::PressRow(int32_t row, int modifiers) {
  const bool extends = allowsSeveral_ && selected_.Count();
  dragClears_ = false;
  if (extends && modifiers & kShiftKey) {
    const int32_t first = selected_.First();
    row < first ? SelectRows(row, selected_.Last() + 1) : SelectRows(first, row + 1);
  } else if (extends && modifiers & kCommandKey) {
    dragClears_ = selected_.Has(row) && (!RequiresSelection() || selected_.Count() > 1);
    setSelected(row, !dragClears_);
  } else {
    SetSelection(row, false);
  }
}

// ---- Drags. All that a press and its drag change is told once, when the button is released ----

bool NuListbox::BeginSelecting() {
  Hold hold(this);
  selecting_.reset();
  if (!quiet_) delegate_.ListboxSelChanging(this);
  if (!hold.IsClosing()) selecting_.emplace(*this);
  return !hold.IsClosing();
}
void NuListbox::EndSelecting() {
  selecting_.reset();
  if (!quiet_) delegate_.ListboxSelChange(this);
}

void NuListbox::HandleMouseDrag(int x, int y) {
  if (selecting_) return SelectByDrag(x, y);
  if (!GetHeadings().IsDragging()) return ScrollingListbox::HandleMouseDrag(x, y);
  GetHeadings().HandleMouseDrag(x);
  AdjustScrollers();
}
void NuListbox::HandleMouseUp(int x, int y) {
  if (selecting_) return EndSelecting();
  if (!GetHeadings().IsDragging()) return ScrollingListbox::HandleMouseUp(x, y);
  GetHeadings().HandleMouseUp();
}

// It is called again and again while the button is down. Beyond an edge the rows scroll on with each time.
void NuListbox::SelectByDrag(int x, int y) {
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  const Rect content = GetContentRect();
  const bool isAbove = y < content.top, isBeyond = isAbove || y >= content.bottom;
  if (isBeyond ? Clock::Now() - scrolledAt_ < kScrollPeriod : mouse == mouse_) return;
  mouse_ = mouse;
  if (isBeyond) {
    scrolledAt_ = Clock::Now();
    const int32_t before = topRow_;
    SetScrollRow(std::clamp(before + (isAbove ? -1 : 1), 0, LastTopRow()));
    if (topRow_ != before) return SelectUpTo(isAbove ? topRow_ : topRow_ + std::max(GetNumberOfVisibleRows() - 1, 0));
  } else if (const auto hit = RowFromPoint(std::clamp<int>(x, content.left, content.right - 1), y)) {
    return SelectUpTo(hit->row);
  }
  if (!allowsSeveral_) SelectUpTo(!RequiresSelection() ? -1 : isAbove ? 0 : rowCount_ - 1);
}

void NuListbox::SelectUpTo(int32_t row) {
  if (row >= rowCount_) return;
  const uint64_t reached = row < 0 ? 0 : RowId(row);
  hasDragged_ |= reached != clickedRow_;
  if (!allowsSeveral_) {
    if (row < 0 ? selected_.Count() : !selected_.Has(row)) SetSelection(row, false);
  } else {
    int32_t each = clickedRow_ ? FindRow(clickedRow_, row) : -1;
    if (each < 0) each = row;
    for (const int32_t step = each <= row ? 1 : -1; each != row + step; each += step) {
      if (dragClears_ && RequiresSelection() && selected_.Count() == 1) break;
      setSelected(each, !dragClears_);
    }
  }
  clickedRow_ = reached;
}

// ---- Scrolling ----

int32_t NuListbox::LastTopRow() {
  AdjustScrollers();
  return VScroller() ? VScroller()->GetMaximum() : std::max(rowCount_ - GetNumberOfVisibleRows(), 0);
}

bool NuListbox::HandleMouseWheel(int, int, int dx, int dy) {
  if (dx) {
    const int64_t last = int64_t{GetColumns().TotalWidth()} - ContentWidth();
    const int64_t x = std::clamp<int64_t>(ScrollX() + int64_t{dx} * kHorizontalStep, 0, std::max<int64_t>(last, 0));
    SetScrollPositionX(static_cast<int32_t>(x));
  }
  if (dy) SetScrollRow(static_cast<int32_t>(std::clamp<int64_t>(int64_t{topRow_} + dy, 0, LastTopRow())));
  return true;
}

// ---- Keys ----

bool NuListbox::HandleKeyPress(char character, int, int modifiers) {
  if (modifiers & kCommandKey) return false;
  const int32_t page = std::max(GetNumberOfVisibleRows() - 1, 1);
  switch (character) {
    case keychar::kHome:
      return SetScrollRow(0), true;
    case keychar::kEnd:
      return SetScrollRow(LastTopRow()), true;
    case keychar::kPageUp:
      return SetScrollRow(std::max(topRow_ - page, 0)), true;
    case keychar::kPageDown:
      return SetScrollRow(std::min(topRow_ + page, LastTopRow())), true;
    case keychar::kUp:
    case keychar::kDown:
      break;
    default:
      return false;
  }
  const bool isUp = character == keychar::kUp;
  const int32_t edge = isUp ? selected_.First() : selected_.Last(), next = isUp ? edge - 1 : edge + 1;
  const bool isNextThere = edge >= 0 && next >= 0 && next < rowCount_;
  if (allowsSeveral_ && modifiers & kShiftKey) {
    if (!isNextThere) return true;
    revealRow(next);
    setSelected(next, true);
  } else if (selected_.Count() > 1) {
    SetSelection(edge, true);
  } else if (isNextThere || (edge < 0 && rowCount_)) {
    SetSelection(edge < 0 ? 0 : next, true);
  }
  return true;
}
}  // namespace qz
