// How the user selects rows and scrolls, with the mouse and the keys.
#include <algorithm>

#include "listbox/panes.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr Clock::Span kScrollPeriod = std::chrono::milliseconds(40);  // of a drag at an edge, for each row
}

// ---- Selecting. All that a press changes is told once, when the button is released ----

class NuListbox::Selecting final : public ListPress {
 public:
  // The list is quiet from here on. FollowClick has already announced the coming change, so the
  // single steps of a drag don't announce theirs.
  Selecting(NuListbox& list, Point mouse) : list_(list), quiet_(list), mouse_(mouse) {}

  // Shift takes precedence over the command key, and both need an existing selection to extend.
  // With rows 4 and 6 selected, Shift on 9 selects 4 to 9, on 2 it selects 2 to 6, and on 5 it
  // selects 4 and 5, which drops 6.
  void Press(int32_t row, int modifiers) {
    const SelectedRows& selected = list_.selected_;
    const bool extends = list_.allowsSeveral_ && selected.Count();
    if (extends && modifiers & kShiftKey) {
      const int32_t first = selected.First();
      row < first ? list_.SelectRows(row, selected.Last() + 1) : list_.SelectRows(first, row + 1);
    } else if (extends && modifiers & kCommandKey) {
      // A press on a selected row clears it, unless it is the last one of a list that must keep a
      // selection. The drag that follows does to other rows what the press did to this one.
      clears_ = selected.Has(row) && (!list_.RequiresSelection() || selected.Count() > 1);
      list_.setSelected(row, !clears_);
    } else {
      list_.SetSelection(row, false);
    }
  }

  // Beyond an edge the rows scroll on each time.
  void Drag(int x, int y) override {
    const Point mouse{ToCoordinate(y), ToCoordinate(x)};
    const Rect content = list_.GetContentRect();
    const bool isAbove = y < content.top, isBeyond = isAbove || y >= content.bottom;
    // Inside the content an unmoved mouse changes nothing. Beyond an edge it must go on, or the
    // scrolling would stop while the mouse rests.
    if (!isBeyond && mouse == mouse_) return;
    mouse_ = mouse;
    if (isBeyond) {
      // No value means that it is too soon for another row, and false that the list is at its end
      // already. Only the latter goes on to the last line below.
      const auto scrolled = list_.ScrollOn(isAbove ? -1 : 1);
      if (!scrolled) return;
      const int32_t inView = std::max(list_.GetNumberOfVisibleRows(), 1);
      if (*scrolled) return SelectUpTo(list_.topRow_ + (isAbove ? 0 : inView - 1));
    } else if (const auto hit = list_.RowFromPoint(std::clamp<int>(x, content.left, content.right - 1), y)) {
      return SelectUpTo(hit->row);
    }
    // Reached below the last row or at the end of scrolling. A list for single rows then drops its
    // selection or, if it needs one, takes its first or last row.
    if (!list_.allowsSeveral_) SelectUpTo(!list_.RequiresSelection() ? -1 : isAbove ? 0 : list_.rowCount_ - 1);
  }

  void Release(int, int) override {
    // The quiet has to end first, so that the list is no longer quiet when it tells the result.
    quiet_.reset();
    list_.TellSelectedByUser();
  }

 private:
  void SelectUpTo(int32_t row) {
    if (row >= list_.rowCount_) return;
    const SelectedRows& selected = list_.selected_;
    // The row reached is kept as an id, with 0 for none, because its number may change between two
    // moves of the mouse.
    const uint64_t reached = row < 0 ? 0 : list_.RowId(row), before = std::exchange(list_.clickedRow_, reached);
    list_.hasDragged_ |= reached != before;
    if (!list_.allowsSeveral_) {
      if (row < 0 ? selected.Count() : !selected.Has(row)) list_.SetSelection(row, false);
      return;
    }
    // Starts from the row reached before, so that a fast mouse leaves no gaps: from 3 to 6 also
    // takes 4 and 5. Going back to 4 gives the rows the same state again and undoes nothing. If
    // the former row is gone, only the new one is set.
    int32_t each = before ? list_.FindRow(before, row) : -1;
    if (each < 0) each = row;
    for (const int32_t step = each <= row ? 1 : -1; each != row + step; each += step) {
      // Clearing stops at the last selected row if the list must keep one.
      if (clears_ && list_.RequiresSelection() && selected.Count() == 1) break;
      list_.setSelected(each, !clears_);
    }
  }

  NuListbox& list_;
  std::optional<Quiet> quiet_;
  Point mouse_;          // where it was last
  bool clears_ = false;  // what it selects otherwise
};

// ---- Clicks ----

// On any place of a row the second click is one of the two.
void NuListbox::ResizePane(const Rect& bounds) {
  ScrollingListbox::ResizePane(bounds);
  doubleClick_.SetSlop(Width(), GetRowHeight());
}

// Tries the editor first, then the frame, the row's own handling, dragging and the double click,
// and selects only if none of them took the press. False tells AskForMenu to show no menu.
bool NuListbox::FollowClick(int x, int y, int modifiers) {
  Hold hold(this);
  if (PressEditor(x, y, modifiers)) return true;
  AdjustScrollers();
  // Clicked comes first in the condition, so that it also sees contextual clicks, though these
  // never count as double.
  const bool isDouble = doubleClick_.Clicked(x, y, modifiers) && !IsContextualClick();
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  if (!PtInRect(mouse, GetContentRect())) return PressFrame(x, y, modifiers), true;
  SetFocus();
  if (hold.IsClosing()) return true;
  const auto hit = RowFromPoint(x, y);
  // The id outlasts the calls below, which may move or remove rows; FindRow turns it back into a
  // number, with the old one as a hint.
  const uint64_t row = hit ? RowId(hit->row) : 0;
  const bool isSameRow = row && row == clickedRow_ && !hasDragged_;
  if (hit) {
    if (HandleRowClick(hit->row, x, y) || hold.IsClosing()) return false;
    const bool isSecond = isDouble && isSameRow;
    if (PressToDrag(FindRow(row, hit->row), mouse, modifiers, isSecond)) {
      clickedRow_ = isSecond ? 0 : row;  // the next one is the first of two
      hasDragged_ = false;
      return true;
    }
    // The click is forgotten before the delegate hears of it, so a third click can't pair with
    // this one.
    if (isSecond) return ForgetClick(), delegate_.ListboxDoubleClick(this), true;
  }
  // Announced before Selecting is made, since that keeps the list quiet.
  if (!quiet_) delegate_.ListboxSelChanging(this);
  if (hold.IsClosing()) return true;
  const auto press = std::make_shared<Selecting>(*this, mouse);
  // If the row went away during the announcement, the press counts as one beside the rows and
  // clears the selection where that is allowed.
  if (const int32_t now = hit ? FindRow(row, hit->row) : -1; now >= 0)
    press->Press(now, modifiers);
  else if (!RequiresSelection())
    SetSelection(-1, false);
  clickedRow_ = row;
  hasDragged_ = false;
  // A contextual click is released at once, so the new selection is told before the menu appears.
  // Otherwise the press stays alive for Drag and Release.
  IsContextualClick() ? press->Release(x, y) : FollowPress(press);
  return true;
}

void NuListbox::AskForMenu(int x, int y, int modifiers) {
  Hold hold(this);
  if (GetCaptureMouse() == this) CaptureMouse(nullptr);  // what the other button had begun
  if (hold.IsClosing()) return;
  const bool canSelect = IsEnabled() && IsShown();
  // A disabled or hidden list still gets its menu but selects nothing. The hold is asked again
  // because FollowClick also returns true when the list is closing.
  if ((!canSelect || FollowClick(x, y, modifiers)) && !hold.IsClosing()) ScrollingListbox::AskForMenu(x, y, modifiers);
}

void NuListbox::PressFrame(int x, int y, int modifiers) {
  if (IsContextualClick()) return;
  // Either bar may be missing. What hits neither goes to the headings.
  for (Scroller* bar : {VScroller(), HScroller()})
    if (bar && bar->IsHit(x, y)) return void(bar->HandleClick(x, y, modifiers));
  GetHeadings().HandleClick(x, y, modifiers);
}

// ---- Scrolling ----

std::optional<bool> NuListbox::ScrollOn(int32_t rows) {
  if (Clock::Now() - scrolledAt_ < kScrollPeriod) return std::nullopt;
  scrolledAt_ = Clock::Now();
  const int32_t before = topRow_;
  // Kept between 0 and the last page, so at an end topRow_ stays the same and the result is false.
  SetScrollRow(std::clamp(before + rows, 0, LastTopRow()));
  return topRow_ != before;
}

int32_t NuListbox::LastTopRow() {
  // The bars are adjusted first, since they decide how many rows fit. Without a vertical bar, 10
  // rows with 4 in view give 6, and fewer rows than fit give 0.
  AdjustScrollers();
  return VScroller() ? VScroller()->GetMaximum() : std::max(rowCount_ - GetNumberOfVisibleRows(), 0);
}

bool NuListbox::HandleMouseWheel(int, int, int dx, int dy) {
  if (dx) {
    const int64_t last = int64_t{GetColumns().TotalWidth()} - ContentWidth();
    // Columns narrower than the content make last negative, and clamp needs an upper limit that
    // isn't below the lower one.
    const int64_t x = std::clamp<int64_t>(ScrollX() + int64_t{dx} * kHorizontalStep, 0, std::max<int64_t>(last, 0));
    SetScrollPositionX(static_cast<int32_t>(x));
  }
  constexpr int64_t kRows = 3;  // of a notch
  // Near the top a notch may go too far: from row 2, three rows up would be -1 and becomes 0.
  if (dy) SetScrollRow(static_cast<int32_t>(std::clamp<int64_t>(topRow_ + dy * kRows, 0, LastTopRow())));
  return true;
}

// ---- Keys ----

bool NuListbox::HandleKeyPress(char character, int, int modifiers) {
  if (modifiers & kCommandKey) return false;
  // One row of the former page stays in view: with 10 visible rows a page moves by 9. The paging
  // keys scroll without touching the selection.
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
  const bool extends = allowsSeveral_ && modifiers & kShiftKey;
  // Without Shift, an arrow first reduces several selected rows to one: of 3, 4 and 7, Up leaves 3
  // and Down leaves 7. A single row 4 moves on to 3 or 5. With nothing selected either arrow takes
  // row 0.
  const int32_t row = !extends && selected_.Count() > 1 ? edge : edge < 0 ? 0 : next;
  // At the ends, or with Shift and nothing to extend, nothing changes, but the key still counts as
  // handled.
  if (row < 0 || row >= rowCount_ || (extends && edge < 0)) return true;
  const Hold hold(this);
  if (!quiet_) delegate_.ListboxSelChanging(this);
  if (hold.IsClosing()) return true;
  {
    // Ends with this block, before TellSelectedByUser, so that the key press is told once as a
    // whole.
    const Quiet quiet(*this);
    // setSelected doesn't scroll, whereas SetSelection reveals the row itself.
    if (extends) revealRow(row);
    extends ? setSelected(row, true) : SetSelection(row, true);
  }
  TellSelectedByUser();
  return true;
}
}  // namespace qz
