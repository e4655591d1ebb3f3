/*
 * Shows one menu in a popup frame of its own, finds the item under the mouse, and keeps the
 * selection and the scrolling. The constructor measures the items into tops_, finds a place on the
 * screen, draws and then shows the frame. Points from callers and ItemPlace are on the screen,
 * rows_ is within the frame, and tops_ counts from the first item; scrolled_ links the last two.
 * Selecting redraws two items, scrolling the whole menu, both through InPort.
 */
#include "platform/toolbox/OpenMenu.h"

#include <algorithm>

#include "platform/toolbox/Windows.h"

namespace qz {
namespace {
using Side = OpenMenu::Side;

// The screen that holds the owner's upper left corner, or else the first, so there must be at
// least one.
Rect RoomAround(const Rect& owner) {
  const std::vector<ScreenArea> screens = GetScreens();
  auto found = std::ranges::find_if(screens, [&](const ScreenArea& each) {
    return PtInRect({owner.top, owner.left}, each.all);
  });
  return (found == screens.end() ? screens.front() : *found).available;
}

Rect PlaceFor(const Rect& owner, Side side, int width, int height, const Rect& room) {
  if (side != Side::kBeside) width = std::max(width, owner.right - owner.left);
  // Cut to the room first, or the limits of the clamps at the end could cross.
  width = std::min(width, room.right - room.left);
  height = std::min(height, room.bottom - room.top);
  int left = owner.left, top = owner.top;
  if (side == Side::kBelow) {
    // An owner partly outside the room is cut to it, so neither below nor above becomes negative.
    // Below wins if the menu fits there or there is no more room above; otherwise it goes above.
    const int ownerTop = std::clamp(owner.top, room.top, room.bottom);
    const int ownerBottom = std::clamp(owner.bottom, room.top, room.bottom);
    const int below = room.bottom - ownerBottom, above = ownerTop - room.top;
    const bool goesBelow = height <= below || below >= above;
    height = std::min(height, goesBelow ? below : above);
    top = goesBelow ? ownerBottom : ownerTop - height;
  } else if (side == Side::kBeside) {
    left = owner.right + width <= room.right ? owner.right : owner.left - width;
    // Raised by the edge, so that the first item is level with the owner.
    top -= theme::kMenuEdge;
  }
  left = std::clamp<int>(left, room.left, room.right - width);
  top = std::clamp<int>(top, room.top, room.bottom - height);
  return RectAt(left, top, width, height);
}
}  // namespace

// columns_ reads the member, since the parameter has been moved from. menu_ must therefore be
// declared before it.
OpenMenu::OpenMenu(MenuRef menu, const Rect& owner, Side side, size_t item) : menu_(std::move(menu)), columns_(*menu_) {
  tops_.reserve(menu_->items.size() + 1);
  tops_.push_back(0);
  // One entry more than there are items: item i reaches from tops_[i] to tops_[i + 1], the last
  // one included.
  for (const MenuItemRecord& each : menu_->items) tops_.push_back(Length() + theme::MenuItemHeight(each));
  Rect start = owner;
  int itemTop = 0;
  if (side == Side::kOver) {
    // The item is centred on the owner: for 200 to 220 and a height of 22 it begins at 199. The
    // menu's top follows from that and may lie far above the screen.
    itemTop = (owner.top + owner.bottom - (tops_[item + 1] - tops_[item])) / 2;
    start.top = ToCoordinate(itemTop - tops_[item] - theme::kMenuEdge);
    start.left = ToCoordinate(owner.left + theme::kPopupMargin - columns_.TextLeft());
  }
  place_ = PlaceFor(start, side, columns_.Width(), Length() + 2 * theme::kMenuEdge, RoomAround(owner));

  const int width = place_.right - place_.left, height = place_.bottom - place_.top;
  const bool isWhole = Length() + 2 * theme::kMenuEdge <= height;
  const int edge = isWhole ? theme::kMenuEdge : theme::kMenuArrow;
  rows_ = RectAt(1, edge, width - 2, height - 2 * edge);
  // Makes up for what PlaceFor moved. With item 500 at 11000, the place at 0 and rows from 16, 16
  // + 11000 - 199 = 10817 is scrolled away, and the item is at 199 again.
  if (side == Side::kOver)
    scrolled_ = std::clamp(place_.top + rows_.top + tops_[item] - itemTop, 0, std::max(Length() - RowsHeight(), 0));
  frame_ = TheDisplay().MakeFrame({.kind = FrameKind::kPopup, .bounds = {place_.left, place_.top, width, height}});
  port_.SetSurface(frame_->Pixels(), 0, 0, width, height);
  // Holds this object's address, so it must stay where it is while the port can call this.
  port_.show = [this](const Region& part) { frame_->Present(ToCairo(part)); };
  Draw();
  frame_->Show(true);
}

std::optional<size_t> OpenMenu::ItemAt(Point at) const {
  const Point inside{static_cast<int16_t>(at.v - place_.top), static_cast<int16_t>(at.h - place_.left)};
  const int along = inside.v - rows_.top + scrolled_;
  if (!PtInRect(inside, rows_) || along >= Length()) return std::nullopt;
  // The last top that isn't below the point: with tops 0, 22, 44, both 22 and 43 give item 1.
  // Disabled items and separators are answered, too.
  return std::ranges::upper_bound(tops_, along) - tops_.begin() - 1;
}

Rect OpenMenu::ItemPlace(size_t item) const {
  return RectAt(place_.left, place_.top + rows_.top + tops_[item] - scrolled_, place_.right - place_.left,
                tops_[item + 1] - tops_[item]);
}

bool OpenMenu::CanChoose(size_t item) const {
  const MenuItemRecord& record = menu_->items[item];
  return menu_->enabled && record.enabled && !record.isSeparator;
}

// ---- Selecting ----

void OpenMenu::Select(std::optional<size_t> item) {
  // Set before drawing, as DrawItem looks at selected_ to choose the colours of both items.
  const std::optional<size_t> before = std::exchange(selected_, item);
  if (before == item) return;
  InPort([&] {
    if (before) DrawItem(*before);
    if (item) DrawItem(*item);
  });
}

std::optional<size_t> OpenMenu::Next(std::optional<size_t> from, int step,
                                     const std::function<bool(size_t)>& fits) const {
  const size_t count = menu_->items.size();
  // Without a start, this is one step before the first item to try. Going back adds count - 1,
  // since size_t has no negative numbers. The start itself is tried last, and an empty menu skips
  // the loop.
  size_t at = from.value_or(step > 0 ? count - 1 : 0);
  for (size_t tried = 0; tried < count; ++tried) {
    at = (at + (step > 0 ? 1 : count - 1)) % count;
    if (CanChoose(at) && fits(at)) return at;
  }
  return std::nullopt;
}

// ---- Scrolling ----

void OpenMenu::Reveal(size_t item) {
  // Scrolls no further than needed. With 100 points of rows, an item from 220 to 242 is reached
  // from 0 by scrolling to 142; one above the rows goes to their top.
  ScrollTo(std::min(std::max(scrolled_, tops_[item + 1] - RowsHeight()), tops_[item]));
}

int OpenMenu::ArrowAt(Point at) const {
  if (!Contains(at)) return 0;
  const int y = at.v - place_.top;
  if (y < rows_.top) return scrolled_ > 0 ? -1 : 0;
  return y >= rows_.bottom && scrolled_ < Length() - RowsHeight() ? 1 : 0;
}

void OpenMenu::Scroll(int rows) {
  constexpr int kRowHeight = 22;
  ScrollTo(scrolled_ + rows * kRowHeight);
}

void OpenMenu::ScrollTo(int top) {
  top = std::clamp(top, 0, std::max(Length() - RowsHeight(), 0));
  if (std::exchange(scrolled_, top) != top) Draw();
}

// ---- Drawing ----

void OpenMenu::InPort(const std::function<void()>& draw) {
  const GrafPtr before = GetPort();
  SetPort(&port_);
  // Rows that are partly scrolled away must not paint over the arrows or the edge. The flush then
  // brings the drawing to the screen.
  SetClip(Region(rows_));
  draw();
  SetPort(before);
  QDFlushPortBuffer(&port_);
}

void OpenMenu::Draw() {
  InPort([&] {
    const Rect all = port_.Bounds();
    // Background and arrows lie outside the rows, so the clip is widened for them and narrowed
    // again before the items.
    SetClip(Region(all));
    theme::DrawMenuBackground(all);
    if (Length() > RowsHeight()) {
      theme::DrawMenuArrow({1, rows_.left, rows_.top, rows_.right}, true, scrolled_ > 0);
      theme::DrawMenuArrow({rows_.bottom, rows_.left, ToCoordinate(all.bottom - 1), rows_.right}, false,
                           scrolled_ < Length() - RowsHeight());
    }
    SetClip(Region(rows_));
    // The item that the upper edge cuts through: with items of 22 and 30 scrolled away, item 1.
    auto first = std::ranges::upper_bound(tops_, scrolled_) - tops_.begin() - 1;
    for (size_t i = first; i < menu_->items.size() && tops_[i] < scrolled_ + RowsHeight(); ++i) DrawItem(i);
  });
}

void OpenMenu::DrawItem(size_t item) {
  const int top = tops_[item] - scrolled_, height = tops_[item + 1] - tops_[item];
  if (top + height <= 0 || top >= RowsHeight()) return;
  // A copy, so that a disabled menu can grey its items without changing their records.
  MenuItemRecord shown = menu_->items[item];
  shown.enabled = CanChoose(item);
  theme::DrawMenuItem(RectAt(rows_.left, rows_.top + top, rows_.right - rows_.left, height), shown, columns_,
                      selected_ == item);
}
}  // namespace qz
