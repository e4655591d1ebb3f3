// How rows are dragged: to another place in their list, and out of it with what the application gives them along.
#include <algorithm>
#include <functional>
#include <utility>

#include "graphics/Graphics.h"
#include "listbox/events.h"
#include "platform/toolbox/Palette.h"
#include "strings/replacing.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/Drag.h"
#include "ui/DragItem.h"
#include "ui/eventLayer.h"

namespace qz {
// ---- The press that begins it ----

// It waits: once the mouse has moved it is a drag, released before that a click.
class RuntimeListbox::RowPress final : public ListPress {
 public:
  // The row is remembered by its ID along with its number, since handlers may insert, remove or
  // sort rows between the press and the release.
  RowPress(RuntimeListbox& list, int32_t row, Point mouse, bool isSecondClick, int32_t edited = -1)
      : list_(list), id_(list.RowId(row)), row_(row), edited_(edited), begun_(mouse), isSecondClick_(isSecondClick) {}

  // Rows that are selected already stay so, and are dragged together.
  void Begin() {
    // Pressing an unselected row selects it at once, but the user's change is told later: at the
    // release, after a drag that couldn't begin, or at the drag's end.
    if (!list_.Selected().Has(row_)) Select();
  }

  void Drag(int x, int y) override {
    // The exchange lets the rest run once for a press, however often the mouse moves afterwards.
    if (!HasMovedAway(begun_, x, y) || std::exchange(hasMoved_, true)) return;
    const Hold hold(&list_);
    TellChanging();
    // Otherwise a click soon after the drag could count as the second one of a double click.
    list_.ForgetClick();
    // When no drag begins, nothing will reach HandleDragEnd, so the change is told here.
    if (!hold.IsClosing() && !BeginDrag() && !hold.IsClosing()) list_.TellSelectedByUser();
  }

  void Release(int, int) override {
    // Set before anything else: a DragRow handler may let events through, and BeginDrag, still
    // waiting for it, must learn that the button is up.
    isReleased_ = true;
    if (hasMoved_) return;
    if (isSecondClick_) return list_.ListboxDoubleClick(&list_);
    if (edited_ >= 0) return FindRow() ? list_.EditClicked(row_, edited_) : void();
    const Hold hold(&list_);
    Select();
    if (!hold.IsClosing()) list_.TellSelectedByUser();
  }

 private:
  void TellChanging() {
    // Once the selection is about to change, the release is a plain click. So a second click on a
    // row that had to be selected first isn't a double click.
    isSecondClick_ = false;
    if (!std::exchange(hasToldChanging_, true)) list_.ListboxSelChanging(&list_);
  }

  void Select() {  // that row alone
    const Hold hold(&list_);
    TellChanging();
    // The handler just called may have closed the list or removed the row.
    if (hold.IsClosing() || !FindRow()) return;
    const Quiet quiet(list_);
    list_.SetSelection(row_, false);
  }

  // The last number serves as a hint for the search. It becomes -1 if the row is gone.
  bool FindRow() { return (row_ = list_.FindRow(id_, row_)) >= 0; }

  // False: there is nothing to drag, or no button is down any more.
  bool BeginDrag() {
    const Hold hold(&list_);
    if (!FindRow()) return false;
    const auto span = list_.GetVisibleSpanBounds(row_, 1);
    const Rect place = span ? span->bounds : Rect{};
    const Point origin = OriginOf(list_.owner_->control);
    const auto item = Object::Adopt(NewDragItem(&list_, origin, place.left - origin.h, place.top - origin.v,
                                                place.right - place.left, place.bottom - place.top));
    // The handler may fill the item, and may also change or close the list, so what was known
    // before is checked again below.
    const auto asked = list_.Fire(&CommonListboxEvents::DragRow, item.get(), row_);
    if (hold.IsClosing() || isReleased_ || !FindRow() || list_.IsBound()) return false;
    // An answer counts as filled if it is True and no exception was raised. Without that, the drag
    // can still reorder, with an empty Scrap that gives other targets nothing.
    const bool isFilled = asked.result && !asked.raised, reorders = list_.owner_->enableDragReorder;
    if (!isFilled && !reorders) return false;
    const string label = LabelFor(replaceAll(list_.GetText(row_, -1), "\t", " "));
    if (qz::Drag* drag = isFilled ? StartDrag(item.get(), label) : StartDrag(&list_, Scrap(), label))
      return list_.BeginRowDrag(*drag, reorders), true;
    return false;
  }

  RuntimeListbox& list_;
  const uint64_t id_;
  int32_t row_;           // where it was last
  const int32_t edited_;  // the column whose cell a click edits; -1: none
  const Point begun_;
  bool isSecondClick_;
  bool hasToldChanging_ = false, hasMoved_ = false, isReleased_ = false;
};

bool RuntimeListbox::CanDragRows() const { return (owner_->enableDrag || owner_->enableDragReorder) && !IsBound(); }
// Unlike PressToDrag, this leaves the selection alone at the press. A release without movement
// edits the cell in that column.
void RuntimeListbox::PressToDragOrEdit(int32_t row, int32_t column, Point mouse) {
  FollowPress(std::make_shared<RowPress>(*this, row, mouse, false, column));
}

// True means that the press has been dealt with, even if a handler closed the list meanwhile. With
// Shift or Command held it answers False, so the press can extend the selection instead.
bool RuntimeListbox::PressToDrag(int32_t row, Point mouse, int modifiers, bool isSecondClick) {
  if (!CanDragRows() || modifiers & (kShiftKey | kCommandKey) || IsContextualClick()) return false;
  const Hold hold(this);
  const auto press = std::make_shared<RowPress>(*this, row, mouse, isSecondClick);
  press->Begin();
  if (!hold.IsClosing()) FollowPress(press);
  return true;
}

// ---- While rows are dragged ----

struct RuntimeListbox::RowDrag {
  const WeakPointer<Drag> drag;
  const bool reorders;
  DropPlace place{};
};

// The rows themselves remember it, since their numbers change.
void RuntimeListbox::BeginRowDrag(Drag& drag, bool reorders) {
  if (rowDrag_) ForgetRowDrag();  // it has ended, and its handler still works on the drop
  // A new object for each drag lets DropRows tell by its pointer whether another drag has begun
  // while a handler ran.
  rowDrag_ = std::make_shared<RowDrag>(&drag, reorders);
  for (int32_t row = -1; (row = Selected().Next(row)) >= 0;) rows_[row]->isDragged = true;
}

void RuntimeListbox::HandleDragEnd(const Drag& drag) {
  if (!rowDrag_ || rowDrag_->drag != &drag) return;
  // The marks go first, so that handlers of the change find no drag left and may begin another.
  ForgetRowDrag();
  TellSelectedByUser();
}

void RuntimeListbox::ForgetRowDrag() {
  // This must come before the pointer is cleared, because ShowDropPlace writes through rowDrag_.
  ShowDropPlace({});
  rowDrag_ = nullptr;
  for (size_t row = 0; row < rows_.size(); ++row) rows_[row]->isDragged = false;
}

bool RuntimeListbox::IsReordering(const Drag& drag) const {
  return rowDrag_ && rowDrag_->reorders && rowDrag_->drag == &drag && !IsBound();
}

SubPane* RuntimeListbox::FindDropRecipient(int x, int y, const Drag& drag) {
  // While its own rows are being reordered the list takes the drop itself, wherever over it the
  // mouse is.
  return IsReordering(drag) ? this : NuListbox::FindDropRecipient(x, y, drag);
}
Rect RuntimeListbox::DropHighlight(const Drag& drag) {  // the marker shows more
  return IsReordering(drag) ? Rect{} : NuListbox::DropHighlight(drag);
}

// It is called again and again. Near an edge the rows scroll on.
void RuntimeListbox::HandleDragOver(int x, int y, const Drag& drag) {
  constexpr int kEdge = 5;
  const Rect content = GetContentRect();
  const bool isAbove = y < content.top + kEdge;
  // This also serves drags from elsewhere. It comes before the search for the place, which then
  // sees the rows as scrolled.
  if (isAbove || y >= content.bottom - kEdge) ScrollOn(isAbove ? -1 : 1);
  if (IsReordering(drag)) ShowDropPlace(FindDropPlace(x, y));
}
void RuntimeListbox::HandleDragLeave() {
  if (rowDrag_) ShowDropPlace({});
}

// ---- Where they would go ----

int32_t RuntimeListbox::ParentOf(int32_t row, int32_t level) const {
  // The parent is the nearest row above with a smaller indent than the level. With indents 0 0 1 2
  // 0, a row put before row 4 at level 1 gets row 1. At level 0 there is none: -1.
  if (level <= 0) return -1;
  do {
    --row;
  } while (row >= 0 && rows_[row]->indent >= level);
  return row;
}

RuntimeListbox::DropPlace RuntimeListbox::FindDropPlace(int x, int y) const {
  const Rect content = GetContentRect();
  // A mouse above or below the content counts as being at its first or last line, so a row is
  // still found there.
  const auto hit = RowFromPoint(content.left, std::max<int>(std::min<int>(y, content.bottom - 1), content.top));
  // The lower half of a row means the gap after it. Below the last row it is the gap at the end,
  // whose number is the count of rows.
  DropPlace place{.row = hit ? hit->row + (hit->y >= GetRowHeight() / 2) : GetRowCount(), .changes = changes_};
  if (!hierarchical_) return place;

  // Between the depth of the row behind it and that of the one before, or inside that: as far right as the mouse is.
  const RowEntry* before = place.row > 0 ? rows_[place.row - 1].entry.get() : nullptr;
  const int32_t least = place.row < GetRowCount() ? rows_[place.row]->indent : 0;
  const int32_t most = before ? before->indent + (before->state != RowEntry::kNoFolder) : 0;
  const int32_t first = LeftOfLevel(0), step = LeftOfLevel(1) - first;
  // Half a step is added to round to the nearest level. With levels from 31 on, 12 apart, x = 43
  // gives (43 - 31 + 6) / 12 = 1 and x = 55 gives 2. The least level wins over the most, so that
  // the row behind keeps its parent.
  place.level = std::max(std::min((x - first + step / 2) / step, most), least);

  const DropPlace& last = rowDrag_->place;
  // The same place among unchanged rows has the same parent and the same permission, which saves
  // climbing the tree at each call.
  if (place.row == last.row && place.level == last.level && place.changes == last.changes) return last;
  place.parent = ParentOf(place.row, place.level);
  // It climbs from the new parent to the outermost folder. A dragged row among them would end up
  // inside itself, so that place is refused.
  for (int32_t row = place.parent; row >= 0 && place.isAllowed; row = ParentOf(row, rows_[row]->indent))
    place.isAllowed = !rows_[row]->isDragged;
  return place;
}

// ---- The marker, over what is drawn of the rows ----

namespace {
constexpr int kMarker = 3;  // its half height
}

std::optional<Rect> RuntimeListbox::MarkerRect() const {
  if (!rowDrag_ || rowDrag_->place.row < 0) return std::nullopt;
  const Rect content = GetContentRect();
  const int32_t left = LeftOfLevel(rowDrag_->place.level) - kMarker;
  const int32_t y = GetCellArea(rowDrag_->place.row, 0).top;
  // At the first or last edge the marker is pushed inwards by its half height. In a content from
  // 11 to 111 its middle stays between 14 and 108.
  const int32_t middle = std::max(std::min(y, content.bottom - kMarker), content.top + kMarker);
  return Rect{ToCoordinate(middle - kMarker), ToCoordinate(left), ToCoordinate(middle + kMarker),
              ToCoordinate(content.right - 1)};
}

// It needs a rowDrag_. The old and the new marker are redrawn just when it moves or its
// permission, and so its color, changes.
void RuntimeListbox::ShowDropPlace(const DropPlace& place) {
  const auto before = MarkerRect();
  const bool wasAllowed = std::exchange(rowDrag_->place, place).isAllowed;
  const auto now = MarkerRect();
  if (before == now && wasAllowed == place.isAllowed) return;
  for (const auto& each : {before, now})
    if (each) InvalidateInContent(SectRect(*each, GetContentRect()));
}

void RuntimeListbox::DrawDropMarker(Graphics& graphics) {
  // It is painted on the window after the rows and stays out of their picture, so moving it makes
  // no row need painting anew.
  const auto place = MarkerRect();
  if (!place || !graphics.BeginDrawing()) return;
  const DrawingState before = graphics.State();
  const GraphicsClipSaver clip(graphics);
  graphics.ClipRect(GetContentRect());
  const int middle = place->top + kMarker;
  const Rect end = RectAt(place->left, place->top, 2 * kMarker, 2 * kMarker);
  graphics.RGBForeColor(ToRGBColor(theme::kField));
  graphics.FillOval(end);
  graphics.RGBForeColor(ToRGBColor(rowDrag_->place.isAllowed ? theme::kText : theme::kDimText));
  graphics.FrameOval(end);
  graphics.FillRect({ToCoordinate(middle - 1), end.right, ToCoordinate(middle + 1), place->right});
  graphics.SetState(before);
}

// ---- The drop ----

bool RuntimeListbox::HandleDrop(int x, int y, const Drag& drag) {
  const Hold hold(this);
  // The place is worked out afresh from where the drop happened. A refused one makes the whole
  // drop fail.
  if (IsReordering(drag) && !DropRows(FindDropPlace(x, y))) return false;
  return !hold.IsClosing() && NuListbox::HandleDrop(x, y, drag);
}

// The application hears of numbers as they are without the dragged rows.
bool RuntimeListbox::DropRows(const DropPlace& place) {
  if (!place.isAllowed) return false;
  int32_t row = place.row, parent = place.parent;
  // Each dragged row before the gap lowers its number by one, and those before the parent lower
  // that too. With rows 1 and 3 dragged to gap 2, the application hears 1.
  for (int32_t each = 0; each < place.row; ++each) {
    if (!rows_[each]->isDragged) continue;
    --row;
    parent -= each < place.parent;
  }
  const Hold hold(this);
  // This copy keeps the object alive, so a later drag can't get the same address and be taken for
  // this one.
  const auto drag = rowDrag_;
  // The row behind the gap is kept by ID, to find the gap again after the handlers. 0 stands for
  // the end of the list.
  const uint64_t next = place.row < GetRowCount() ? RowId(place.row) : 0;
  // True from the handler means that it has moved the rows itself. In a hierarchical list that is
  // left to it in either case.
  if (ListboxDragReorderRows(this, row, parent) || hold.IsClosing() || hierarchical_) return true;
  EndEdit(true);
  // Ending the edit may run handlers as well. If another drag has begun or this one has ended, the
  // marks on the rows are no longer those of this drop.
  if (hold.IsClosing() || IsBound() || drag != rowDrag_) return true;
  // The handlers may have changed the rows.
  const int32_t at = next ? FindRow(next, place.row) : -1;
  // If the row behind the gap was removed, its old number is used, cut to the rows that are left.
  MoveDraggedRows(at >= 0 ? at : next ? std::min(place.row, GetRowCount()) : GetRowCount());
  return true;
}

// Precondition: at lies between 0 and the count of rows. The list is empty from TakeRows until
// InsertAll, so nothing in between may ask it for rows.
void RuntimeListbox::MoveDraggedRows(int32_t at) {
  std::vector<Row> rows = TakeRows(0, GetRowCount());
  const auto isDragged = [](const Row& row) { return row.entry->isDragged; };
  const auto middle = rows.begin() + at;
  // Before the gap the dragged rows go last, behind it they go first, so they meet there in their
  // old order. With 1 and 3 of 0 1 2 3 4 dragged to gap 2, 0 1 | 3 2 4 results, with start 1 and
  // count 2.
  const auto first = std::stable_partition(rows.begin(), middle, std::not_fn(isDragged));
  const auto end = std::stable_partition(middle, rows.end(), isDragged);
  const auto start = static_cast<int32_t>(first - rows.begin()), count = static_cast<int32_t>(end - first);
  rows_.InsertAll(0, rows.size(), [next = rows.begin()]() mutable { return std::move(*next++); });
  InvalidateRowAndAllAfter(0);
  const Quiet quiet(*this);
  // The count is 0 if a handler has removed the dragged rows. The user's change is told by
  // HandleDragEnd, not here.
  if (count) SelectRows(start, start + count);
}
}  // namespace qz
