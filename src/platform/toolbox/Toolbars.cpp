/*
 * Lays out toolbars in the frames of their windows, draws them and handles the mouse on them.
 * HandleToolbarEvent finds the toolbar under the mouse and passes a click on to Press, Move or
 * ChooseFromMenu, which redraw while they track the mouse. LayOut is worked out anew for each
 * drawing and each hit test, so there are no stored places to keep up to date. Callbacks and
 * tracking can change the toolbar or take its window away, so the code looks again before it goes
 * on.
 */
#include "platform/toolbox/Toolbars.h"

#include <algorithm>
#include <utility>

#include "platform/drawing/Port.h"
#include "platform/toolbox/MenuStrip.h"
#include "platform/toolbox/Menus.h"
#include "platform/toolbox/ThemeToolbar.h"

namespace qz {
namespace {
constexpr int kMargin = 6;  // before the first item

// One shared item, compared by pointer: ItemAt returns it and Draw takes it as the pressed one,
// though no toolbar lists it.
const HIToolbarItemRef& More() {  // stands for those that have no room
  static const auto& more = *new HIToolbarItemRef(std::make_shared<HIToolbarItem>(HIToolbarItem{.label = "»"}));
  return more;
}

// The items as a window of some width shows them, in its frame. Those behind the last place are in a menu.
struct Layout {
  // The place at an index belongs to the toolbar's item at that index; the list ends early where
  // items have no room.
  std::vector<Rect> places{};
  Rect more{};  // empty: all have room
};
// Room for the menu's button is kept just when the items don't all fit. With a strip from 0 to
// 200, items of 60 and a button of 30, three items end at 186, within 194, and all are shown. Of
// four, the third would need 126 + 60 + 30 = 216, so two are shown and the button takes 164 to
// 194.
Layout LayOut(const HIToolbar& toolbar, const Rect& strip) {
  Layout layout;
  const int end = strip.right - kMargin, moreWidth = theme::ToolWidth(*More());
  int x = strip.left + kMargin, all = x;
  for (const HIToolbarItemRef& item : toolbar.items) all += theme::ToolWidth(*item);
  // Leaves out the line at the bottom of the background.
  const int height = strip.bottom - strip.top - 1;
  for (const HIToolbarItemRef& item : toolbar.items) {
    const int width = theme::ToolWidth(*item);
    if (all > end && x + width + moreWidth > end) {
      layout.more = RectAt(end - moreWidth, strip.top, moreWidth, height);
      break;
    }
    layout.places.push_back(RectAt(x, strip.top, width, height));
    x += width;
  }
  return layout;
}

void Draw(const HIToolbar& toolbar, const HIToolbarItemRef& pressed) {
  const MenuStrip strip = toolbar.window ? GetToolbarStrip(toolbar.window) : MenuStrip{};
  if (!strip.frame || EmptyRect(strip.bounds)) return;
  const GrafPtr before = GetPort();
  {
    const Box frame = strip.frame->Bounds();
    GrafPort port;
    // The port draws straight into the frame's pixels, so the strip's bounds are used as they are,
    // in the frame's coordinates.
    port.SetSurface(strip.frame->Pixels(), 0, 0, frame.width, strip.bounds.bottom);
    SetPort(&port);
    theme::DrawToolbarBackground(strip.bounds);
    const Layout layout = LayOut(toolbar, strip.bounds);
    for (size_t i = 0; i < layout.places.size(); ++i)
      theme::DrawTool(layout.places[i], *toolbar.items[i], toolbar.items[i] == pressed);
    if (!EmptyRect(layout.more)) theme::DrawTool(layout.more, *More(), pressed == More());
    // Before the local port goes out of scope, or the current port would point to one that is
    // gone.
    SetPort(before);
  }
  strip.frame->Present(ToCairo(Region(strip.bounds)));
}

// From the screen to the frame, in which LayOut places the items. The toolbar needs a window with
// a frame here.
Point ToToolbar(const HIToolbar& toolbar, Point mouse) {
  const Box frame = GetToolbarStrip(toolbar.window).frame->Bounds();
  return {ToCoordinate(mouse.v - frame.y), ToCoordinate(mouse.h - frame.x)};
}

HIToolbarItemRef ItemAt(const HIToolbar& toolbar, Point mouse) {  // More() for the menu; null: none
  const Layout layout = LayOut(toolbar, GetToolbarStrip(toolbar.window).bounds);
  for (size_t i = 0; i < layout.places.size(); ++i)
    if (PtInRect(mouse, layout.places[i])) return toolbar.items[i]->isSeparator ? nullptr : toolbar.items[i];
  return PtInRect(mouse, layout.more) ? More() : nullptr;
}

bool Has(const HIToolbar& toolbar, const HIToolbarItemRef& item) {
  return std::ranges::find(toolbar.items, item) != toolbar.items.end();
}
void Perform(const HIToolbarRef& toolbar, const HIToolbarItemRef& item) {
  // Looked up again, since the item may have been removed, or the window closed, while the mouse
  // or the menu was tracked.
  if (!toolbar->window || !Has(*toolbar, item) || !item->enabled) return;
  if (const auto perform = toolbar->perform) perform(item);  // which may change the toolbar's
}

void ChooseFromMenu(const HIToolbarRef& toolbar) {
  const MenuStrip strip = GetToolbarStrip(toolbar->window);
  const Layout layout = LayOut(*toolbar, strip.bounds);
  // The items from the first hidden one on, as a copy: the chosen index still finds the same item
  // if the toolbar changes while the menu is open.
  const std::vector<HIToolbarItemRef> items(toolbar->items.begin() + static_cast<ptrdiff_t>(layout.places.size()),
                                            toolbar->items.end());
  auto menu = std::make_shared<MenuRecord>();
  for (const HIToolbarItemRef& item : items)
    menu->items.push_back({.text = item->label,
                           .isSeparator = item->isSeparator,
                           .enabled = item->enabled,
                           .checked = item->isOn,
                           .icon = item->image ? item->image() : nullptr});
  const Box frame = strip.frame->Bounds();
  Draw(*toolbar, More());
  const auto choice =
      PopUpMenuSelect(menu, {ToCoordinate(frame.y + layout.more.bottom), ToCoordinate(frame.x + layout.more.left)});
  Draw(*toolbar, nullptr);
  if (choice) Perform(toolbar, items[choice->index]);
}

// Until the button is up. Meanwhile others work: the toolbar may lose the item, or its window.
void Press(const HIToolbarRef& toolbar, const HIToolbarItemRef& item) {
  // With a disabled item the loop doesn't run at all, and nothing is performed.
  bool isOver = item->enabled, isDown = isOver;
  for (HeldMouse mouse; isDown;) {
    Draw(*toolbar, isOver ? item : nullptr);
    isDown = mouse.IsDown();
    // Has to come before ToToolbar and ItemAt, which need the window.
    if (!toolbar->window || !Has(*toolbar, item)) return;
    // Also worked out after the button is up, so the last place of the mouse decides whether the
    // item is performed.
    isOver = ItemAt(*toolbar, ToToolbar(*toolbar, mouse.Place())) == item;
  }
  Draw(*toolbar, nullptr);
  if (isOver) Perform(toolbar, item);
}

// Likewise: it lies wherever the mouse is.
void Move(const HIToolbarRef& toolbar, const HIToolbarItemRef& item) {
  bool hasMoved = false;
  for (HeldMouse mouse; mouse.IsDown() && toolbar->window && Has(*toolbar, item);) {
    std::vector<HIToolbarItemRef>& items = toolbar->items;
    const std::vector<Rect> places = LayOut(*toolbar, GetToolbarStrip(toolbar->window).bounds).places;
    const int x = ToToolbar(*toolbar, mouse.Place()).h;
    const auto from = std::ranges::find(items, item) - items.begin();
    auto isBefore = [&](const Rect& place) { return (place.left + place.right) / 2 < x; };
    // Of the others, those whose middle the mouse has passed lie before it.
    ptrdiff_t to = 0;
    // With middles at 36, 96 and 156, dragging the first item to x = 100 passes one other, so it
    // goes to index 1. Items in the menu have no place and aren't counted.
    for (ptrdiff_t i = 0; i < std::ssize(places); ++i)
      if (i != from && isBefore(places[static_cast<size_t>(i)])) ++to;
    if (to != from) {
      // The new index counts the others without the item, so it has to be taken out first. The
      // item must not be a reference into this list; HandleToolbarEvent passes its own copy.
      items.erase(items.begin() + from);
      items.insert(items.begin() + to, item);
      hasMoved = true;
    }
    Draw(*toolbar, item);
  }
  Draw(*toolbar, nullptr);
  // Told once, after the drag, and not for a click that moved nothing.
  if (const auto changed = toolbar->layoutChanged; changed && hasMoved && toolbar->window) changed();
}

void Hover(const HIToolbarRef& toolbar, Point mouse) {
  // Weak, so that remembering the toolbar under the mouse doesn't keep it alive.
  static auto& last = *new std::weak_ptr<HIToolbar>;
  if (const HIToolbarRef before = last.lock(); before && before != toolbar) {
    // Forgotten before the callback runs, so a toolbar is told just once that the mouse has left.
    last.reset();
    if (const auto hover = before->hover) hover(nullptr);
  }
  if (!toolbar) return;
  last = toolbar;
  if (const auto hover = toolbar->hover) hover(ItemAt(*toolbar, mouse));
}
}  // namespace

void HIToolbarInsertItemAtIndex(const HIToolbarRef& toolbar, const HIToolbarItemRef& item, size_t index) {
  // An index past the end appends the item.
  toolbar->items.insert(toolbar->items.begin() + static_cast<ptrdiff_t>(std::min(index, toolbar->items.size())), item);
  DrawToolbar(toolbar);
}
void HIToolbarRemoveItemAtIndex(const HIToolbarRef& toolbar, size_t index) {
  if (index < toolbar->items.size()) toolbar->items.erase(toolbar->items.begin() + static_cast<ptrdiff_t>(index));
  DrawToolbar(toolbar);
}
void DrawToolbar(const HIToolbarRef& toolbar) { Draw(*toolbar, nullptr); }

// Returns whether the event is used up. Moves update the hovering but are passed on; a click on
// the strip is used up even if it hits no item or the toolbar can't be used.
bool HandleToolbarEvent(const SystemEvent& event) {
  const bool isClick = event.Is(kMousePressed), isMove = event.Is(kMouseMoved);
  if (!isClick && !isMove) return false;
  const WindowRef window = WindowWith(event.Get<Frame*>("fram"_type).value_or(nullptr));
  HIToolbarRef toolbar = window ? GetWindowToolbar(window) : nullptr;
  Point mouse = event.Get<Point>("mloc"_type).value_or(Point{});
  if (toolbar) {
    const MenuStrip strip = GetToolbarStrip(window);
    const Box frame = strip.frame->Bounds();
    mouse = {ToCoordinate(mouse.v - frame.y), ToCoordinate(mouse.h - frame.x)};
    if (!PtInRect(mouse, strip.bounds)) toolbar = nullptr;
  }
  // A toolbar without an isUsable callback counts as usable.
  const bool isUsable = toolbar && (!toolbar->isUsable || toolbar->isUsable());
  // A click, or a move elsewhere, passes null, which ends the hovering.
  Hover(isMove && isUsable ? toolbar : nullptr, mouse);
  if (isMove || !toolbar) return false;
  const bool isForIt =
      isUsable && event.Get<uint16_t>("mbtn"_type) == 1 && !event.Get<bool>("acti"_type).value_or(false);
  const HIToolbarItemRef item = isForIt ? ItemAt(*toolbar, mouse) : nullptr;
  if (!item) return true;
  // Tested first, since the button for the menu isn't among the items and can't be moved or
  // performed.
  if (item == More())
    ChooseFromMenu(toolbar);
  else if (event.Get<uint32_t>("kmod"_type).value_or(0) & kCommandKey)
    Move(toolbar, item);
  else
    Press(toolbar, item);
  return true;
}
}  // namespace qz
