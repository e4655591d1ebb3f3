// The Menu Manager. Menus are plain data: fill them, change them, and hand them over.
//
//   auto file = std::make_shared<MenuRecord>(MenuRecord{.title = "File"});
//   file->items.push_back({.text = "Open…", .key = {.character = 'o'}, .command = 1});
//   SetMenuBar({file});
//
// What the user does with the menus arrives as events at GetApplicationEventTarget(): kMenusOpening, kMenuItemChosen.
// Texts are in UTF-8.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/Events.h"

namespace qz {
struct MenuRecord;
using MenuRef = std::shared_ptr<MenuRecord>;

// The user is about to use the bar: now is the time to enable its items and to call SetMenuBar with them.
constexpr EventTypeSpec kMenusOpening{"menu"_type, 1};  // fram: with the strip
constexpr int32_t kMenusClosed = -128;                  // an answer: that window can't have them now

// An item of the bar was chosen, by mouse, by arrow keys or as the close box of the window for menus.
constexpr EventTypeSpec kMenuItemChosen{"cmds"_type, 1};  // hcmd: MenuChoice

constexpr uint32_t kQuitCommand = "quit"_type;  // of the item that the close box of the window for menus stands for

struct MenuKey {  // a shortcut: a character, or the key at a place of the keyboard
  enum Modifiers : uint8_t { kShift = 1, kOption = 2, kControl = 4, kNoCommand = 8 };
  char32_t character = 0;  // capital or small makes no difference. 0: see below
  uint8_t code = 0;        // the `kcod` of its events (Events.h). 0: there is no shortcut
  uint8_t modifiers = 0;   // Command belongs to them unless kNoCommand is set
  bool operator==(const MenuKey&) const = default;
};

struct MenuItemRecord {
  std::string text{};
  bool isSeparator = false;  // then nothing else counts
  bool enabled = true;
  bool checked = false;
  uint8_t face = 0;   // TextFaceBits of QuickDrawText.h
  CGImageRef icon{};  // null: none
  MenuKey key{};
  uint32_t command = 0;  // the caller's number for it
  MenuRef submenu{};     // null: none
};

struct MenuRecord {
  std::string title{};
  bool enabled = true;  // otherwise none of its items can be chosen
  std::vector<MenuItemRecord> items{};
  int16_t id = 0;  // the caller's number for it
};

struct MenuChoice {
  MenuRef menu;      // that holds the item: perhaps a submenu
  size_t index = 0;  // of the item, from 0
  uint32_t command = 0;
};

// ---- The bar ----

// The bar in effect, as the strips of document windows show it; from the left to the right. The first one is the
// application's own menu; its title also names the window for menus. Cheap when the strips look the same as before.
// None: the strips go, unless they are kept for the time being, empty.
void SetMenuBar(std::vector<MenuRef> menus, bool keepsStrips = false);
const std::vector<MenuRef>& GetMenuBar();

// The enabled item of the bar that has this shortcut; of several the first one. Its menu isn't shown, and no event is
// sent.
std::optional<MenuChoice> MenuEvent(const EventRecord& key);
bool IsMenuKey(const EventRecord& key);  // an item has this shortcut, perhaps one that can't be chosen now

void HideMenuBar();
void ShowMenuBar();
int MenuStripHeight();  // 0: no strip is to be seen

// ---- Pop-up menus ----

// Shows the menu with its top left corner there, moved so that it stays on the screen, until the user has chosen an
// enabled item or closed it. No event is sent: the answer tells it all. Nothing: nothing was chosen.
std::optional<MenuChoice> PopUpMenuSelect(const MenuRef& menu, Point where);
// Likewise for a pop-up button there: that item, which is selected at first, lies over it, and below it where none is
// given.
std::optional<MenuChoice> PopUpMenuSelect(const MenuRef& menu, const Rect& button, std::optional<size_t> item);

// ---- While a menu is open ----

// In an event loop inside the work that goes on then (SetWorkMeanwhile). True: the event was for the open menu.
bool FollowOpenMenu(const SystemEvent& event);
// Something else wants the user's attention: nothing is chosen.
void CloseOpenMenu();

// ---- For the event loop ----

// Follows the user through the menus when the event begins that: a click in a strip, or F10. True: it did, so that the
// event is for nobody else.
bool HandleMenuEvent(const SystemEvent& event);

// Before the wait for an event, when none is there: shows the window for menus where the application had a window, has
// none any more, but has a bar; and hides it otherwise. hasWindow: the user can see one, or will when he comes back.
void UpdateMenuWindow(bool hasWindow, bool hadWindow);
}  // namespace qz
