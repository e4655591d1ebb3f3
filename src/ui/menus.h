// Menus, as far as the running application asks for them.
#pragma once
#include <cstdint>

#include "platform/toolbox/Events.h"
#include "qzruntime/abi.h"
#include "runtime/stringmap.h"

namespace qz {
// What an application does when the user chooses a menu item, by the names of the items. The application object can
// have such handlers (runtime/application.h), and so can each window and each control.
using MenuHandler = uint8_t (*)(RuntimeObject* owner, int32_t index);  // index: of an item in an array; 1: handled
using MenuHandlers = StringMap<MenuHandler>;

void TryInstallCMM();  // prepares contextual menus
// Asks the window or control for its menu, and lets the user choose; false: it has none.
bool DisplayObjectContextualMenu(RuntimeObject* object, int x, int y);

extern bool gUpdateMenus;  // their items may have to be enabled anew: in the next pass of the main loop
void EnableMenus();        // for the front window
RuntimeObject* RuntimeMenuItemLookup(RuntimeObject* menuBar, stringStorage* name);  // for the caller; or null
void SetMenuBarDirty();                                                             // it is rebuilt at the next chance
void RebuildMacMenuBar();                                                           // when it is dirty
void HandleMenu(uint32_t choice);                                                   // runs the item that was chosen
bool HandleMenuKey(const EventRecord& key);  // runs the item with that shortcut; false: there is none
bool ClickQuitItem();                        // the menus' own Quit; false: they have none
void ClickPreferencesItem();
}  // namespace qz
