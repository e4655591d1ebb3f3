// The classes of menus.
#pragma once
#include "qzruntime/ui/menubar.h"
#include "runtime/ObjectModel/Event.h"

namespace qz {
struct MenuItemEvents {
  Event<uint8_t()> Action{"Action() As Boolean"};
  Event<void()> EnableMenu{"EnableMenu()"};
};
inline MenuItemEvents MenuItemHooks;

ObjectDefinition* MenuItemClass();
ObjectDefinition* MenuBarClass();
// These go to the application's own menu, wherever they lie in the bar.
ObjectDefinition* QuitMenuItemClass();
ObjectDefinition* PrefsMenuItemClass();
ObjectDefinition* AppleMenuItemClass();
ObjectDefinition* MenuBarInstallerInterface();  // of a member of a window that wants to add to the window's menu bar

// The first item below of that class or one derived from it; null: there is none.
Object MenuItemLookupByClass(RuntimeObject* menu, ObjectDefinition* itsClass);
}  // namespace qz
