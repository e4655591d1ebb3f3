/*
 * Connects the menu bar with the events of the application. A click in a strip or F10 first tells
 * the application that menus are about to open, then runs the tracking, and reports the choice as
 * an event. Shortcuts are found by a search through the whole bar, submenus included, which only
 * returns the item and leaves acting on it to the caller. The window for menus shows the bar while
 * a window that was there has gone.
 */
#include "platform/toolbox/Menus.h"

#include <unicode/uchar.h>

#include "platform/toolbox/InputEvents.h"
#include "platform/toolbox/MenuTracking.h"
#include "platform/toolbox/Windows.h"

namespace qz {
namespace {
// ---- Finding an item of the bar ----

enum class Among : uint8_t { kEnabled, kAll };

// The first one that fits; in submenus too.
std::optional<MenuChoice> Find(const MenuRef& menu, const std::function<bool(const MenuItemRecord&)>& fits,
                               Among among) {
  const auto counts = [&](const auto& each) { return each.enabled || among == Among::kAll; };
  // A disabled menu hides everything in it, submenus too, unless all items count.
  if (!counts(*menu)) return std::nullopt;
  for (size_t i = 0; i < menu->items.size(); ++i) {
    const MenuItemRecord& item = menu->items[i];
    if (!counts(item) || item.isSeparator) continue;
    if (item.submenu) {
      // An item with a submenu is never the answer itself, only what lies inside it.
      if (auto found = Find(item.submenu, fits, among)) return found;
    } else if (fits(item)) {
      return MenuChoice{menu, i, item.command};
    }
  }
  return std::nullopt;
}
std::optional<MenuChoice> FindInBar(const std::function<bool(const MenuItemRecord&)>& fits,
                                    Among among = Among::kEnabled) {
  for (const MenuRef& menu : GetMenuBar())
    if (auto found = Find(menu, fits, among)) return found;
  return std::nullopt;
}

char32_t Folded(char32_t character) {
  return static_cast<char32_t>(u_foldCase(static_cast<UChar32>(character), U_FOLD_CASE_DEFAULT));
}

// Matches by character first, from the event's Latin byte or from its text, and by the place of
// the key where that fails. Modifiers other than these four make no difference.
bool IsKeyOf(const MenuKey& key, const EventRecord& event) {
  constexpr uint16_t kAll = kCommandKey | kShiftKey | kOptionKey | kControlKey;
  const int held = event.modifiers & kAll;
  const int wanted =
      (key.modifiers & MenuKey::kNoCommand ? 0 : kCommandKey) | (key.modifiers & MenuKey::kShift ? kShiftKey : 0) |
      (key.modifiers & MenuKey::kOption ? kOptionKey : 0) | (key.modifiers & MenuKey::kControl ? kControlKey : 0);
  const uint32_t code = event.message >> 8 & 0xFF;
  // A shortcut without a character names a key by its code and needs exactly its modifiers. The
  // code 0 stands for no shortcut and never matches.
  if (!key.character) return key.code && key.code == code && code != kNoSuchKey && held == wanted;

  const char32_t wished = Folded(key.character), latin = event.message & 0xFF;
  const bool isTyped =
      (latin < 0x80 && Folded(latin) == wished) || (event.text.size() == 1 && Folded(event.text[0]) == wished);
  if (!isTyped) return held == wanted && wished < 0x80 && code == KeyCodeOf(wished);  // as Shift and 1, which types !
  const bool mayNeedShift = !u_isalpha(static_cast<UChar32>(wished));                 // as + does on many keyboards
  // Where + is typed with Shift, Command and + arrives with Shift held as well and still matches.
  // For a letter the additional Shift counts, so that Command-S and Command-Shift-S stay two
  // shortcuts.
  return held == wanted || (mayNeedShift && held == (wanted | kShiftKey));
}

// ---- What the application is told ----

bool TellOfUse(Frame* frame) {  // false: there are no menus now
  EventRef event = CreateEvent(kMenusOpening);
  event->Set("fram"_type, frame);
  return GetApplicationEventTarget().SendEvent(*event) != kMenusClosed;
}

void TellOfChoice(const std::optional<MenuChoice>& choice) {
  if (!choice) return;
  EventRef event = CreateEvent(kMenuItemChosen);
  event->Set("hcmd"_type, *choice);
  GetApplicationEventTarget().SendEvent(*event);
}

// ---- The window for menus ----

std::unique_ptr<Frame> menuWindow;  // null: it isn't shown

bool HasTitles() { return MenuStripHeight() && !GetMenuBar().empty(); }

MenuStrip StripOfMenuWindow() {
  const Box frame = menuWindow->Bounds();
  return {menuWindow.get(), RectAt(0, 0, frame.width, MenuStripHeight())};
}

void ShowMenuWindow() {
  constexpr int kLeastWidth = 240, kFromCorner = 60, kBehindTitles = 20;
  const Rect screen = GetScreens()[0].available;
  // Laid out at the greatest width, so that the titles show what they need rather than what a
  // window leaves them. Titles that end at 200 would need 220, and the window gets 240.
  const int width = std::max(TitlesOfWidth(INT16_MAX).edges.back() + kBehindTitles, kLeastWidth);
  menuWindow =
      TheDisplay().MakeFrame({.bounds = {screen.left + kFromCorner, screen.top + kFromCorner, width, MenuStripHeight()},
                              .title = GetMenuBar()[0]->title,
                              .zoomBox = false,
                              .sizable = false});
  DrawMenuStrip(StripOfMenuWindow());
  menuWindow->Show(true);
}

MenuStrip StripOf(Frame* frame) {
  if (!frame) return {};
  // The window for menus isn't one of the application's windows, so it is asked for first.
  if (frame == menuWindow.get()) return StripOfMenuWindow();
  WindowRef window = WindowWith(frame);
  return window ? GetWindowStrip(window) : MenuStrip{};
}

// ---- Events that begin the use of menus ----

bool OpensMenus(const SystemEvent& event) {
  constexpr uint32_t kF10 = 109;
  if (!event.Is(kKeyPressed) || event.Get<uint32_t>("kcod"_type) != kF10) return false;
  const auto record = ConvertEventRefToEventRecord(event);
  // Only F10 without modifiers opens the menus, and only if no enabled item has it as its own
  // shortcut.
  return record && !(record->modifiers & (kCommandKey | kShiftKey | kOptionKey | kControlKey)) && !MenuEvent(*record);
}
}  // namespace

std::optional<MenuChoice> MenuEvent(const EventRecord& key) {
  return FindInBar([&](const MenuItemRecord& item) { return IsKeyOf(item.key, key); });
}

bool IsMenuKey(const EventRecord& key) {
  return FindInBar([&](const MenuItemRecord& item) { return IsKeyOf(item.key, key); }, Among::kAll).has_value();
}

bool HandleMenuEvent(const SystemEvent& event) {
  // Held weakly, because what the application does in answer to an event can destroy the frame
  // while this function still runs.
  const WeakPointer<Frame> frame = event.Get<Frame*>("fram"_type).value_or(nullptr);
  if (!frame) return false;
  if (frame == menuWindow.get() && event.Is(kWindowCloseBox)) {
    // The close box stands for the first enabled item with the quit command. If there is none,
    // nothing is sent, but the event is used up all the same.
    if (TellOfUse(frame))
      TellOfChoice(FindInBar([](const MenuItemRecord& item) { return item.command == kQuitCommand; }));
    return true;
  }
  const bool isClick = event.Is(kMousePressed), isKey = OpensMenus(event);
  if (!isClick && !isKey) return false;
  const Rect strip = StripOf(frame).bounds;
  if (EmptyRect(strip)) return false;
  const Point mouse = event.Get<Point>("mloc"_type).value_or(Point{});
  const Box place = frame->Bounds();
  const int x = mouse.h - place.x, y = mouse.v - place.y;
  // A click below the strip belongs to the content of the window. F10 has no place to check.
  if (isClick && !PtInRect({ToCoordinate(y), ToCoordinate(x)}, strip)) return false;
  // Other buttons do nothing in the strip, but the window mustn't take such a click for one in its
  // content.
  if (isClick && event.Get<uint16_t>("mbtn"_type) != 1) return true;

  if (!TellOfUse(frame)) return true;  // it may change the bar, and close the window
  // Asked for anew, since the strip found before may be out of date. A frame that has gone gives
  // an empty one.
  const MenuStrip now = StripOf(frame);
  if (EmptyRect(now.bounds)) return true;
  // A strip that is kept without menus still takes clicks, but leaves F10 to others.
  if (GetMenuBar().empty()) return isClick;
  const std::optional<size_t> title = isKey ? 0 : TitlesOfWidth(now.bounds.right).At(x);
  if (title) TellOfChoice(TrackMenuBar(now, *title, isKey));
  return true;
}

void UpdateMenuWindow(bool hasWindow, bool hadWindow) {
  // Without hadWindow the window for menus would already show up while the application starts and
  // has not opened anything yet.
  const bool isWanted = hadWindow && !hasWindow && HasTitles();
  if (isWanted && !menuWindow) ShowMenuWindow();
  if (!isWanted) menuWindow.reset();
}

void FollowMenuWindow() {
  // The title comes from the first menu, so there must be one. An existing window is left as it is
  // here when the titles go; UpdateMenuWindow removes it.
  if (!menuWindow || !HasTitles()) return;
  menuWindow->SetTitle(GetMenuBar()[0]->title);
  DrawMenuStrip(StripOfMenuWindow());
}
}  // namespace qz
