/*
 * Shows files and folders in a scrolling list with one row selected or none, and lets mouse, keys
 * and typed letters move through it. Show sorts new rows and resets the position, the selection
 * and what was typed. What the user does to the selection goes through SelectByUser, which calls
 * the selected callback, while Select and SelectName stay silent, so the owner can set a row
 * without being called back. ScrollTo keeps the first visible row in range.
 */
#include "ui/FileList.h"

#include <algorithm>

#include "graphics/Graphics.h"
#include "platform/nameorder.h"
#include "platform/toolbox/Theme.h"
#include "strings/lettercase.h"
#include "strings/unicode.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr int kThumbWidth = 6, kLeastThumb = 24;
constexpr Clock::Span kTypingPause = std::chrono::seconds(1);  // after which another name begins
}  // namespace

void FileList::Show(std::vector<FileRow> rows) {
  // Comparing names is dear: their keys are made once, and rows are put in order by their numbers.
  struct Key {
    bool isFile;
    std::string name;
    size_t row;
  };
  const NameOrder order;
  std::vector<Key> keys;
  keys.reserve(rows.size());
  for (size_t i = 0; i < rows.size(); ++i) keys.push_back({!rows[i].isFolder, order.KeyOf(rows[i].name), i});
  // Folders come before files, then the keys decide. The row number settles equal keys, since this
  // sort doesn't keep their order by itself.
  std::ranges::sort(keys, [](const Key& a, const Key& b) {
    if (a.isFile != b.isFile) return b.isFile;
    const int compared = a.name.compare(b.name);
    return compared ? compared < 0 : a.row < b.row;
  });
  rows_.clear();
  rows_.reserve(rows.size());
  // Each number occurs once among the keys, so no row is moved twice.
  for (const Key& key : keys) rows_.push_back(std::move(rows[key.row]));
  first_ = 0, selected_ = -1, typed_ = {}, lastClick_ = {};
  InvalidatePane();
}

void FileList::Select(int row) {
  if (row >= 0) {
    row = std::clamp(row, 0, Count() - 1);
    // Scrolls no further than needed: with 10 rows in sight from row 0, selecting row 12 clamps 0
    // to between 3 and 12, and 12 becomes the last one visible.
    ScrollTo(std::clamp(first_, row - RowsInSight() + 1, row));
  }
  selected_ = row;
  InvalidatePane();
}
void FileList::SelectName(const std::string& name) {
  const auto found = std::ranges::find(rows_, name, &FileRow::name);
  Select(found == rows_.end() ? -1 : static_cast<int>(found - rows_.begin()));
}
// The pointer is good only until Show replaces the rows.
const FileRow* FileList::Selected() const { return selected_ < 0 ? nullptr : &rows_[static_cast<size_t>(selected_)]; }

void FileList::SelectByUser(int row) {
  // An empty list has no row to take, but -1 still goes on, to clear the selection.
  if (row >= 0 && !Count()) return;
  Select(row);
  if (selected) selected();
}

void FileList::ScrollTo(int first) {
  // When all rows fit, the upper limit is 0 and the list stays at its top.
  first = std::clamp(first, 0, std::max(Count() - RowsInSight(), 0));
  if (std::exchange(first_, first) != first) InvalidatePane();
}

void FileList::GainedFocus() { InvalidatePane(); }

// ---- Drawing ----

Rect FileList::Track() const {
  const Rect& bounds = Bounds();
  return {ToCoordinate(bounds.top + 3), ToCoordinate(bounds.right - kThumbWidth - 4), ToCoordinate(bounds.bottom - 3),
          ToCoordinate(bounds.right - 4)};
}
Rect FileList::Thumb() const {
  const int hidden = Count() - RowsInSight();
  if (hidden <= 0) return {};
  const Rect track = Track();
  // A track of 200 with 10 of 50 rows in sight gives a thumb of 40. With first_ at 20 of 40 hidden
  // rows it begins 80 below the top of the track.
  const int length = track.bottom - track.top, thumb = std::max(length * RowsInSight() / Count(), kLeastThumb);
  return RectAt(track.left, track.top + static_cast<int64_t>(length - thumb) * first_ / hidden, kThumbWidth, thumb);
}

void FileList::Redraw(Graphics& graphics) {
  if (!graphics.BeginDrawing()) return;
  const ThemeState state{.focused = GetFocusPane() == this, .active = IsActive()};
  DrawThemeListBox(Bounds());
  const Rect& bounds = Bounds();
  for (int row = first_; row < std::min(first_ + RowsInSight(), Count()); ++row) {
    const FileRow& each = rows_[static_cast<size_t>(row)];
    ThemeState its = state;
    its.enabled = each.canBeChosen;
    DrawThemeFileRow(RectAt(bounds.left + 1, bounds.top + 1 + (row - first_) * kRowHeight, Width() - 2, kRowHeight),
                     {.name = each.name, .isFolder = each.isFolder, .isSelected = row == selected_}, its);
  }
  if (rows_.empty()) DrawThemeLabel(bounds, emptyText, {.enabled = false}, TextFlush::kCenter);
  if (const Rect thumb = Thumb(); !EmptyRect(thumb)) DrawThemeThumb(thumb, {.pressed = grabbed_ >= 0});
}

// ---- The mouse ----

bool FileList::HandleClick(int x, int y, int) {
  SetFocus();
  const Rect thumb = Thumb();
  if (!EmptyRect(thumb) && x >= thumb.left - 3) {
    // Beside the thumb the list moves by a page less one row, so that one row stays in sight for
    // orientation.
    if (y < thumb.top) return ScrollTo(first_ - RowsInSight() + 1), true;
    if (y >= thumb.bottom) return ScrollTo(first_ + RowsInSight() - 1), true;
    // The distance from the top of the thumb, so it doesn't jump under the mouse. Anything from 0
    // on means that it is being dragged.
    grabbed_ = y - thumb.top;
    CaptureMouse(this);
    InvalidatePane();
    return true;
  }
  const int row = RowAt(y);
  const uint32_t now = GetCurrentEventTimeInTicks();
  const bool isDouble = row == lastClick_.row && now - lastClick_.time < GetDblTime();
  // After a double click no row is remembered, so a third click doesn't open again.
  lastClick_ = {isDouble ? -1 : row, now};
  if (row >= Count()) return true;
  SelectByUser(row);
  if (isDouble && opened) opened();
  return true;
}

void FileList::HandleMouseDrag(int, int y) {
  if (grabbed_ < 0) return;
  const Rect track = Track(), thumb = Thumb();
  const int room = track.bottom - track.top - (thumb.bottom - thumb.top), hidden = Count() - RowsInSight();
  // The reverse of Thumb, rounded to the nearest row. Without room to move there is nothing to
  // divide by.
  if (room > 0) ScrollTo(static_cast<int>((int64_t{y - grabbed_ - track.top} * hidden + room / 2) / room));
}
void FileList::HandleMouseUp(int, int) {
  grabbed_ = -1;
  InvalidatePane();
}

bool FileList::HandleMouseWheel(int, int, int, int dy) {
  ScrollTo(first_ + 3 * dy);
  return true;
}

// ---- The keyboard ----

bool FileList::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  using namespace keychar;
  switch (character) {
    case kUp:
      // Without a selection, Up begins at the last row, and Down below at the first, as -1 + 1 is
      // 0.
      return SelectByUser(selected_ < 0 ? Count() - 1 : std::max(selected_ - 1, 0)), true;
    case kDown:
      return SelectByUser(selected_ + 1), true;
    case kPageUp:
      return SelectByUser(std::max(selected_ - RowsInSight() + 1, 0)), true;
    case kPageDown:
      return SelectByUser(std::max(selected_, 0) + RowsInSight() - 1), true;
    case kHome:
      return SelectByUser(0), true;
    case kEnd:
      return SelectByUser(Count() - 1), true;
  }
  const Clock::Span now = Clock::Now();
  // After a pause the next letter begins a new name instead of adding to the old one.
  const bool goesOn = !typed_.empty() && now - typedAt_ < kTypingPause;
  // After a miss a backspace still corrects the letters, however late; otherwise it is passed on.
  if (character == kBackspace && (goesOn || HasMissed()))
    typed_ = left(typed_, static_cast<int>(BackupUTF8(typed_.Bytes(), typed_.Length(), 1)));
  else if (character < ' ' || (character == ' ' && !goesOn))
    return SubPane::HandleUnicodeInput(character, key, modifiers);
  else if (character == '/' || character == '~' || character == kDelete || modifiers & kOptionKey)
    return false;  // with the first two a path begins
  else
    typed_ = (goesOn ? typed_ : string()) + Lowercase(UnicodeChar(character, kUTF8));
  typedAt_ = now;
  FindTyped();
  return true;
}

void FileList::FindTyped() {
  // The first match in the order shown wins, so folders go before files. With nothing typed the
  // loop is skipped and the selection cleared.
  for (int row = 0; row < Count() && !typed_.empty(); ++row) {
    const std::string& name = rows_[static_cast<size_t>(row)].name;
    // Its beginning, in whole letters: those of the other case may be longer or shorter.
    const string folded = Lowercase(string(std::string_view(name).substr(0, 2 * typed_.Length() + 4), kUTF8));
    if (folded.Bytes().starts_with(typed_.Bytes())) return SelectByUser(row);
  }
  SelectByUser(-1);  // who presses Return now doesn't mean the one before
}
}  // namespace qz
