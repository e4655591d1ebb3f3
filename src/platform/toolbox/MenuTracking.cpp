/*
 * Runs the loop in which the user moves through open menus, by mouse or by keys, until an item is
 * chosen or the menus close. A Tracking holds the open menus as a stack, each level the submenu of
 * the one before it, and events change the selection, which in turn opens and closes deeper
 * levels. Events that aren't for menus are put aside and returned after the loop. Trackings can
 * nest, as work that goes on meanwhile may open a menu of its own; the innermost one is reachable
 * from outside through a global pointer. At least one menu must be open before Run begins.
 */
#include "platform/toolbox/MenuTracking.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cstdlib>

#include "platform/toolbox/OpenMenu.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "platform/wait.h"

namespace qz {
namespace {
using namespace std::chrono_literals;
using Side = OpenMenu::Side;

class Tracking {
 public:
  Tracking() = default;
  explicit Tracking(const MenuStrip& strip)
      : strip_(strip), titles_(TitlesOfWidth(strip.bounds.right - strip.bounds.left)) {
    const Box frame = strip.frame->Bounds();
    // The strip is placed in its frame, but the mouse is reported on the screen, so the two are
    // brought together here once.
    stripPlace_ = OffsetRect(strip.bounds, frame.x, frame.y);
  }

  void Open(MenuRef menu, const Rect& owner, Side side, size_t item = 0) {
    menus_.push_back(std::make_unique<OpenMenu>(std::move(menu), owner, side, item));
  }
  void OpenTitle(size_t title);
  void SelectFirst() { Move(+1); }
  // For a pop-up button: an item that can't be chosen is still scrolled into view, but not
  // selected.
  void SelectAt(size_t item) {
    menus_.back()->Reveal(item);
    if (menus_.back()->CanChoose(item)) menus_.back()->Select(item);
  }
  std::optional<MenuChoice> Run();

  bool FollowInside(const SystemEvent& event);  // from another event loop. False: it isn't for menus
  void Close();

 private:
  bool Handle(const SystemEvent& event);       // false: it isn't for menus
  std::chrono::milliseconds Patience() const;  // with a mouse that rests there; 0: nothing will happen

  // The mouse.
  void Follow(Point at, bool isResting = false);
  void Press(Point at);
  void Release(Point at);
  void Turn(Point at, int lines);
  void Rest();
  bool HeadsFor(const Rect& submenu, Point at) const;
  std::optional<size_t> TitleAt(Point at) const;
  std::optional<size_t> LevelAt(Point at) const;

  // The keys.
  void HandleKey(char character, const std::u16string& typed);
  void Move(
      int step, const std::function<bool(size_t)>& fits = [](size_t) { return true; });
  void GoInside();   // the submenu of what is selected, or the next title
  void GoOutside();  // back from there
  void GoToTitle(int step);
  size_t Current() const;

  void Select(size_t level, std::optional<size_t> item);  // closes the submenus of another one
  void OpenSubmenu(size_t level);
  void Choose(size_t level);
  const MenuItemRecord* SelectedItem(size_t level) const;

  MenuStrip strip_{};  // empty for a pop-up menu, as are its titles
  MenuTitles titles_;
  Rect stripPlace_{};  // on the screen
  std::optional<size_t> title_;

  std::vector<std::unique_ptr<OpenMenu>> menus_;  // each the submenu of the one before it
  const Point start_ = GetGlobalMouse();
  Point mouse_ = start_;
  bool isAnotherClick_ = false;  // than the one that has opened the menu
  bool isPassing_ = false;       // over items on the way to a submenu, which stays open
  bool isDone_ = false;
  std::optional<MenuChoice> choice_;
};

Tracking* open;  // the innermost one; null: no menu is open

std::chrono::milliseconds Tracking::Patience() const {
  // Over a scroll arrow the short time sets the pace at which the menu scrolls on. On the way to a
  // submenu the longer one is how long the mouse may pause before the item under it counts after
  // all.
  return menus_.back()->ArrowAt(mouse_) ? 40ms : isPassing_ ? 250ms : 0ms;
}

std::optional<MenuChoice> Tracking::Run() {
  // Its own loop, further out on the stack, sees that it is done as soon as the work returns
  // there.
  CloseOpenMenu();  // the work behind that one has come here
  Tracking* const outer = std::exchange(open, this);
  std::vector<EventRef> others;
  Clock::Span rest = kForever;  // when the mouse has rested for long enough
  while (!isDone_) {
    const Clock::Span due = WorkMeanwhile();
    // The work may have closed these menus, and Patience needs at least one.
    if (isDone_) break;
    const bool isAttended = TheDisplay().IsAttended();
    const auto patience = Patience();
    // The minimum keeps the time that was set first. Without it each turn of the loop would put
    // the deadline off, and a resting mouse would never be noticed.
    rest = patience == 0ms ? kForever : std::min(rest, Clock::Now() + patience);
    const Clock::Span until = std::min(due, rest);
    // While nobody attends to the display, only events that are already there are taken; when they
    // run out, the loop ends without a choice.
    if (EventRef event = ReceiveNextEvent(isAttended ? until : Clock::Now())) {
      rest = kForever;
      if (!Handle(*event)) others.push_back(std::move(event));
    } else if (!isAttended) {
      break;
    } else if (Clock::Now() >= rest) {
      rest = kForever;
      Rest();
    } else if (Clock::Now() < until) {
      SleepUntil(Clock::Now() + 5ms);  // something else is ready, and perhaps stays so until the menus are closed
    }
  }
  Close();
  open = outer;
  // Returned only now, since the loop would otherwise receive the same events again and again.
  ReturnEvents(std::move(others));
  return std::move(choice_);
}

bool Tracking::FollowInside(const SystemEvent& event) {
  if (isDone_ || !Handle(event)) return false;
  // Closes at once rather than leaving it to Run, whose loop goes on only when the work inside it
  // has returned.
  if (isDone_) Close();
  return true;
}

void Tracking::Close() {
  isDone_ = true;
  // Closing twice does no harm: the strip is drawn without its open title only the first time.
  if (menus_.empty()) return;
  menus_.clear();
  DrawMenuStrip(strip_);
}

bool Tracking::Handle(const SystemEvent& event) {
  const Point at = event.Get<Point>("mloc"_type).value_or(mouse_);
  if (event.type.eventClass == "mous"_type) {
    if (event.Is(kMousePressed)) Press(at);
    if (event.Is(kMouseReleased)) Release(at);
    const bool isMove = event.Is(kMouseMoved, kMouseDragged);
    if (isMove && at != mouse_) Follow(at);  // a menu that opens under the mouse can cause one that is none
    if (event.Is(kMouseWheel) && event.Get<uint16_t>("mwax"_type) == 1)
      Turn(at, event.Get<int32_t>("mwdl"_type).value_or(0));
    return true;
  }
  if (event.Is(kKeyPressed, kKeyRepeated)) {
    HandleKey(event.Get<char>("kchr"_type).value_or(0), event.Get<std::u16string>("kuni"_type).value_or(u""));
    return true;
  }
  // The user has gone to another application, or something asks for this one.
  if (event.Is(kApplicationDeactivated, kAppleEvent)) isDone_ = true;
  return false;
}

// ---- The mouse ----

std::optional<size_t> Tracking::TitleAt(Point at) const {
  return PtInRect(at, stripPlace_) ? titles_.At(at.h - stripPlace_.left) : std::nullopt;
}

std::optional<size_t> Tracking::LevelAt(Point at) const {
  // From the innermost level outwards, because a submenu can lie over the menu that it belongs to.
  for (size_t i = menus_.size(); i-- > 0;)
    if (menus_[i]->Contains(at)) return i;
  return std::nullopt;
}

void Tracking::OpenTitle(size_t title) {
  // The old menus go before the new one opens, so that the new one becomes level 0.
  menus_.clear();
  title_ = title;
  DrawMenuStrip(strip_, title);
  const int left = titles_.edges[title], right = titles_.edges[title + 1];
  Open(titles_.menus[title],
       RectAt(stripPlace_.left + left, stripPlace_.top, right - left, stripPlace_.bottom - stripPlace_.top),
       Side::kBelow);
}

// Whether the way from the last place of the mouse leads to the submenu.
bool Tracking::HeadsFor(const Rect& submenu, Point at) const {
  // The edge that the mouse would reach first. For a move from (100, 50) to (110, 54), horizontal
  // first, and a submenu that begins at 200 and reaches from 40 down to 160, the step is 10 and
  // the rest 90. The line meets the edge at 54 + 4 * 90 / 10 = 90, which is inside, so the mouse
  // heads for the submenu.
  const int edge = submenu.left >= mouse_.h ? submenu.left : submenu.right;
  const int step = at.h - mouse_.h, rest = edge - at.h;
  // Without a horizontal step there is no line to extend, and the division below would fail.
  // Different signs mean that the mouse moves away.
  if (!step || (step > 0) != (rest > 0)) return false;
  const int reached = at.v + (at.v - mouse_.v) * rest / step;
  return reached >= submenu.top && reached < submenu.bottom;
}

void Tracking::Follow(Point at, bool isResting) {
  const std::optional<size_t> level = LevelAt(at);
  // Must come before mouse_ is updated, as HeadsFor compares the new place with the last one. A
  // resting mouse heads nowhere, and a level without an open submenu has nothing to head for.
  isPassing_ = level && !isResting && *level + 1 < menus_.size() && HeadsFor(menus_[*level + 1]->Place(), at);
  mouse_ = at;
  if (isPassing_) return;
  if (level) {
    const OpenMenu& menu = *menus_[*level];
    const std::optional<size_t> item = menu.ItemAt(at);
    // Over a separator or a disabled item nothing is selected, which also closes the submenu of
    // the former item.
    Select(*level, item && menu.CanChoose(*item) ? item : std::nullopt);
    OpenSubmenu(*level);
  } else if (const std::optional<size_t> title = TitleAt(at)) {
    if (title != title_) OpenTitle(*title);
  } else {
    // Outside of everything only the innermost menu loses its selection; the way that led to it
    // stays visible.
    menus_.back()->Select(std::nullopt);
  }
}

void Tracking::Press(Point at) {
  isAnotherClick_ = true;
  const std::optional<size_t> title = TitleAt(at);
  // A press on a menu or on another title goes on with the menus. One on the title that is already
  // open, or outside, closes them.
  if (LevelAt(at) || (title && title != title_)) return Follow(at, true);
  Close();
  // Until then no other program has the mouse, and our caller may work for long.
  for (HeldMouse mouse; mouse.IsDown();) continue;
}

// Serves both ways of using menus: press, drag and release on an item, or click, look and click
// again. The first release close to where it all began belongs to the opening click and changes
// nothing.
void Tracking::Release(Point at) {
  constexpr int kNear = 4;
  const bool isNear = abs(at.h - start_.h) <= kNear && abs(at.v - start_.v) <= kNear;
  if (isNear && !isAnotherClick_) return;  // the menu stays open for the next one
  Follow(at, true);
  if (const std::optional<size_t> level = LevelAt(at))
    Choose(*level);
  else
    isDone_ = !TitleAt(at);
}

void Tracking::Turn(Point at, int lines) {
  if (const std::optional<size_t> level = LevelAt(at)) menus_[*level]->Scroll(-lines);
  // After scrolling, another item may lie under the mouse although the mouse hasn't moved.
  Follow(at, true);
}

void Tracking::Rest() {
  if (const int arrow = menus_.back()->ArrowAt(mouse_)) menus_.back()->Scroll(arrow);
  // Following the same place again as a resting one ends the passing, so that the item there is
  // selected and the submenu of the former one gives way.
  Follow(mouse_, true);
}

// ---- The keys ----

// The innermost menu with a selected item: the mouse opens submenus where nothing is selected yet.
size_t Tracking::Current() const {
  for (size_t i = menus_.size(); i-- > 0;)
    if (menus_[i]->Selected()) return i;
  // Nothing is selected anywhere, so the keys begin in the menu that was opened last.
  return menus_.size() - 1;
}

void Tracking::HandleKey(char character, const std::u16string& typed) {
  using namespace keychar;
  const size_t level = Current();
  switch (character) {
    case kDown:
      return Move(+1);
    case kUp:
      return Move(-1);
    case kHome:
    case kEnd:
      Select(level, std::nullopt);
      return Move(character == kHome ? +1 : -1);
    case kRight:
      return GoInside();
    case kLeft:
      return GoOutside();
    case kEscape:
      // In a submenu Escape goes back one level; in the first menu it closes everything.
      if (level) return GoOutside();
      isDone_ = true;
      return;
    case kReturn:
    case kEnter:
    case ' ':
      if (const MenuItemRecord* item = SelectedItem(level)) item->submenu ? GoInside() : Choose(level);
      return;
  }
  if (typed.empty()) return;
  auto folded = [](char16_t unit) { return u_foldCase(unit, U_FOLD_CASE_DEFAULT); };
  // Goes to the next item that begins with the typed character, so typing it again moves on to
  // another one. Only the first UTF-16 unit is compared, without regard to case. The level found
  // above is also the one that Move works in, as nothing changes the selection in between.
  Move(+1, [&](size_t item) {
    const std::u16string text = ToUTF16(menus_[level]->Menu()->items[item].text);
    return !text.empty() && folded(text[0]) == folded(typed[0]);
  });
}

void Tracking::Move(int step, const std::function<bool(size_t)>& fits) {
  const size_t level = Current();
  // The step starts at the selected item, or with none at an end of the menu. If no item fits, the
  // selection stays as it is.
  const std::optional<size_t> item = menus_[level]->Next(menus_[level]->Selected(), step, fits);
  if (!item) return;
  Select(level, item);
  menus_[level]->Reveal(*item);
}

void Tracking::GoInside() {
  const size_t level = Current();
  const MenuItemRecord* item = SelectedItem(level);
  if (!item || !item->submenu) return GoToTitle(+1);
  OpenSubmenu(level);
  // OpenSubmenu does nothing if the mouse has already opened this submenu, so either way there is
  // a next level here, whose first item is selected.
  if (const auto first = menus_[level + 1]->Next({}, +1, [](size_t) { return true; })) Select(level + 1, first);
}

void Tracking::GoOutside() {
  if (const size_t level = Current())
    menus_.resize(level);
  else
    GoToTitle(-1);
}

void Tracking::GoToTitle(int step) {
  // A pop-up menu has no titles to go to.
  if (!title_) return;
  const size_t count = titles_.menus.size();
  // Adding the count keeps the sum from falling below zero: from title 0 of 5, a step of -1 gives
  // (0 + 5 - 1) % 5 = 4. The step wraps around as an unsigned number, and the sum comes out right
  // again.
  OpenTitle((*title_ + count + static_cast<size_t>(step)) % count);
  SelectFirst();
}

// ---- Both ----

const MenuItemRecord* Tracking::SelectedItem(size_t level) const {
  const std::optional<size_t> item = menus_[level]->Selected();
  return item ? &menus_[level]->Menu()->items[*item] : nullptr;
}

void Tracking::Select(size_t level, std::optional<size_t> item) {
  // A submenu belongs to the selected item and can't stay when that changes.
  if (menus_[level]->Selected() != item) menus_.resize(level + 1);
  menus_[level]->Select(item);
  // The same item as before keeps its submenu open, but nothing stays selected in it. Current
  // therefore finds this level, and the keys act where the mouse is.
  if (level + 1 < menus_.size()) Select(level + 1, std::nullopt);
}

void Tracking::OpenSubmenu(size_t level) {
  const MenuItemRecord* item = SelectedItem(level);
  // The last condition leaves a submenu alone that is already open.
  if (!item || !item->submenu || level + 1 < menus_.size()) return;
  Open(item->submenu, menus_[level]->ItemPlace(*menus_[level]->Selected()), Side::kBeside);
}

void Tracking::Choose(size_t level) {
  const MenuItemRecord* item = SelectedItem(level);
  // An item with a submenu can't be chosen itself, and without a selection the menus stay open.
  if (!item || item->submenu) return;
  // The choice shares ownership of the menu, so it stays valid after the menus have closed.
  choice_ = {menus_[level]->Menu(), *menus_[level]->Selected(), item->command};
  isDone_ = true;
}

// An empty rectangle stands for an owner without size, so that a menu can open at a mere point.
Rect At(Point where) { return {where.v, where.h, where.v, where.h}; }
}  // namespace

bool FollowOpenMenu(const SystemEvent& event) { return open && open->FollowInside(event); }

void CloseOpenMenu() {
  if (open) open->Close();
}

std::optional<MenuChoice> TrackMenuBar(const MenuStrip& strip, size_t title, bool byKey) {
  Tracking tracking(strip);
  tracking.OpenTitle(title);
  if (byKey) tracking.SelectFirst();
  return tracking.Run();
}

std::optional<MenuChoice> PopUpMenuSelect(const MenuRef& menu, Point where) {
  Tracking tracking;
  tracking.Open(menu, At(where), Side::kBelow);
  return tracking.Run();
}

std::optional<MenuChoice> PopUpMenuSelect(const MenuRef& menu, const Rect& button, std::optional<size_t> item) {
  Tracking tracking;
  // A button with a current item has the menu over it, with that item in place; otherwise the menu
  // hangs below.
  tracking.Open(menu, button, item ? Side::kOver : Side::kBelow, item.value_or(0));
  if (item) tracking.SelectAt(*item);
  return tracking.Run();
}
}  // namespace qz
