// The items of menus, as the language's MenuItem objects hold them. An item with others below it is a menu; one whose
// items are menus can be a menu bar.
//
// An item may lie in several menus, and by a program's mistake even in itself. Whatever walks through menus goes by
// ForEachItem, which leaves that out.
#pragma once
#include <deque>
#include <vector>

#include "controls/RuntimeControl.h"
#include "platform/toolbox/Menus.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
struct Menu {
  explicit Menu(RuntimeObject* item) : item(item) {}
  ~Menu();
  Menu(const Menu&) = delete;
  Menu& operator=(const Menu&) = delete;

  RuntimeObject* const item;     // that holds this
  std::vector<Object> children;  // each has a Menu
  MenuItemRecord shown;          // what the user sees; but the icon and the submenu come when a menu is built
  string text, name, commandKey, help, disabledHelp;
  int32_t index = kNoIndex;  // in an array of menu items; handlers get it
  bool visible = true;
  bool autoEnable = true;  // when somebody has a handler for it
  Object tag, icon, disabledIcon;
};
Menu& MenuOf(RuntimeObject* item);

void SetText(Menu& menu, const string& text);  // "-" is a separator
void SetCommandKey(Menu& menu, const string& key);
void Enable(RuntimeObject* item, bool enable);

void InsertChild(Menu& menu, size_t index, RuntimeObject* item);
void RemoveChild(Menu& menu, size_t index);
void RemoveChild(Menu& menu, RuntimeObject* item);  // every time that it is there
Object ChildNamed(const Menu& menu, const string& name);

// ---- Walking ----

// A menu, and those through which the walk came to it.
struct MenuPath {
  Object menu;
  const MenuPath* outer = nullptr;
  bool Has(const RuntimeObject* item) const { return menu.get() == item || (outer && outer->Has(item)); }
};

// Calls visit(item) for the items of the last menu, until it answers false; then the answer is false too. It may change
// the menu.
template <class Visit>
bool ForEachItem(const MenuPath& path, Visit visit) {
  const std::vector<Object> items = MenuOf(path.menu.get()).children;
  for (const Object& item : items)
    if (!path.Has(item.get()) && !visit(item.get())) return false;
  return true;
}
// All items below, each before its own ones.
template <class Visit>
bool WalkDeep(const MenuPath& path, Visit&& visit) {
  return ForEachItem(path, [&](RuntimeObject* item) { return visit(item) && WalkDeep({Object(item), &path}, visit); });
}
// All items below, those of a menu before those of its submenus: visit(item, menu).
template <class Visit>
bool WalkBroad(RuntimeObject* menu, Visit&& visit) {
  std::deque<MenuPath> menus{{Object(menu)}};
  for (size_t i = 0; i < menus.size(); ++i) {
    const MenuPath& path = menus[i];
    const bool goesOn = ForEachItem(path, [&](RuntimeObject* item) {
      if (!MenuOf(item).children.empty()) menus.push_back({Object(item), &path});
      return visit(item);
    });
    if (!goesOn) return false;
  }
  return true;
}

// ---- For the Menu Manager ----

// The menu with that item's items. Each keeps its command for life.
MenuRef BuildMenu(RuntimeObject* item);
// The application's own menu first: with its AppleMenuItems, Preferences and Quit wherever they lie in the bar.
std::vector<MenuRef> BuildMenuBar(RuntimeObject* menuBar);

// Items that mean the same to the system, as Copy, share a command: the one whose menu was built last. Null: there is
// none.
Object ItemOfCommand(uint32_t command);
}  // namespace qz
