#include "listbox/Headings.h"

#include <algorithm>
#include <utility>

#include "graphics/fonts.h"
#include "listbox/panes.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
Headings::~Headings() { RemoveReference(font_.name); }

void Headings::SetFont(const FontStructure& font) {
  if (CopyFont(font_, font)) Mark();
}

void Headings::Mark() {
  if (!std::exchange(isDue_, true)) list_.InvalidatePaneRect(list_.GetHeaderRect());
}

void Headings::Adjust() {
  if (!std::exchange(isDue_, false)) return;
  const Rect row = list_.GetHeaderRect();
  const int columns = list_.HasHeading() ? list_.ColumnCount() : -1;
  while (static_cast<int>(buttons_.size()) > columns + 1) {
    BevelButton* last = buttons_.back();
    buttons_.pop_back();
    last->Close();
  }
  int32_t left = ToCoordinate(int64_t{list_.GetContentRect().left} - list_.ScrollX());
  for (int i = 0; i <= columns; ++i) {
    const bool isColumn = i < columns;
    const int32_t right = isColumn ? RightEdge(i) : row.right;
    const int32_t underFrame = right == row.right;  // there goes the line at its end, since no other one follows
    const Rect place{row.top, ToCoordinate(left), row.bottom, ToCoordinate(std::max(left, right) + underFrame)};
    left = right;
    if (i == static_cast<int>(buttons_.size())) {
      buttons_.push_back(
          new BevelButton(this, font_, &list_, list_.TabPanelIndex(), place, {}, kBevelButtonListHeader));
      buttons_.back()->FollowParent();
    }
    BevelButton& button = *buttons_[i];
    button.MovePane(place);
    button.setFont(font_);
    const Columns::Column& column = list_.GetColumns()[isColumn ? i : 0];
    button.setTitle(isColumn ? column.heading : string());
    button.SetTextAlignment(BevelButton::Alignment{static_cast<int32_t>(column.alignment)}, column.alignmentOffset);
    const bool isMarked = isColumn && i == list_.MarkedColumn();
    if (button.getValue() != isMarked) button.setValue(isMarked);
    button.sortDirection = static_cast<int32_t>(column.direction);
  }
}

int32_t Headings::RightEdge(int column) const {
  const Columns& columns = list_.GetColumns();
  const int64_t right =
      int64_t{list_.GetContentRect().left} - list_.ScrollX() + columns.Left(column) + columns.Width(column);
  return ToCoordinate(right);
}

// ---- The mouse ----

bool Headings::IsInRow(int x, int y) const {
  return PtInRect({ToCoordinate(y), ToCoordinate(x)}, list_.GetHeaderRect());
}

int Headings::ResizedAt(int x) const {
  constexpr int kReach = 3;  // to both sides of an edge
  for (int i = 0; i < list_.ColumnCount(); ++i)
    if (const int32_t edge = RightEdge(i); x >= edge - kReach && x < edge + kReach)
      return list_.GetColumns().ResizedBy(i);
  return -1;
}

// A press alone resizes nothing. A list that is scrolled to its right end moves along as the column gets narrower, so
// that what counts is where the column began.
class Headings::Resizing final : public ListPress {
 public:
  Resizing(CommonListbox& list, int column, int32_t rightEdge, int x)
      : list_(list), column_(column), left_(int64_t{rightEdge} - list.GetColumns().Width(column)), pressedAt_(x) {}

  void Drag(int x, int) override {
    hasMoved_ |= x != pressedAt_;
    if (!hasMoved_ || column_ >= list_.ColumnCount()) return;
    const Columns& columns = list_.GetColumns();
    auto width = static_cast<int32_t>(std::min<int64_t>(x - left_, INT32_MAX));
    columns.Limit(column_, width, x - list_.GetContentRect().left, list_.ContentWidth());
    if (width != columns.Width(column_)) list_.SetColWidthActual(column_, width);
  }
  void Release(int, int) override {}
  bool ChangeCursor() const override {
    EstablishCursor(GetCursor(SystemCursor::kSplitLeftRight));
    return true;
  }

 private:
  CommonListbox& list_;
  const int column_;
  const int64_t left_;  // of the column when it was pressed
  const int pressedAt_;
  bool hasMoved_ = false;
};

bool Headings::HandleClick(int x, int y, int modifiers) {
  if (!IsInRow(x, y)) return false;
  if (const int resized = ResizedAt(x); resized >= 0) {
    list_.FollowPress(std::make_shared<Resizing>(list_, resized, RightEdge(resized), x));
    return true;
  }
  const int columns = std::min(list_.ColumnCount(), static_cast<int>(buttons_.size()));
  for (int i = 0; i < columns; ++i)
    if (buttons_[i]->IsHit(x, y)) return buttons_[i]->HandleClick(x, y, modifiers);
  return false;
}

bool Headings::ChangeCursor(int x, int y) {
  if (!IsInRow(x, y)) return false;
  const bool isOnEdge = list_.IsEnabled() && ResizedAt(x) >= 0;
  EstablishCursor(GetCursor(isOnEdge ? SystemCursor::kSplitLeftRight : SystemCursor::kArrow));
  return true;
}

void Headings::BevelButtonClicked(BevelButton* button) {
  const auto found = std::ranges::find(buttons_, button);
  if (const auto column = found - buttons_.begin(); column < list_.ColumnCount())
    list_.PressHeading(static_cast<int>(column));
}
}  // namespace qz
