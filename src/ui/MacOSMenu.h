// The menus of the running application: which bar is in effect, what can be chosen in it now, and who handles a choice.
//
// A choice goes to the focused control, the pane that has the keyboard and those around it, the front window, the
// application, and last to the item itself.
#pragma once
#include <cstdint>

#include "platform/toolbox/Events.h"
#include "qzruntime/abi.h"
#include "runtime/stringmap.h"

namespace qz {
// What an application does when the user chooses a menu item, by the names of the items. The application object can
// have such handlers (ui/application.h), and so can each window and each control.
using MenuHandler = uint8_t (*)(RuntimeObject* owner, int32_t index);  // index: of an item in an array; 1: handled
using MenuHandlers = StringMap<MenuHandler>;

constexpr uint32_t kPreferencesCommand = "pref"_type;  // beside kQuitCommand

void InstallMenuHandlers();  // for what the Menu Manager reports

extern bool gUpdateMenus;  // their items may have to be enabled anew: in the next pass of the main loop
void EnableMenus();        // asks everybody; behind a modal window only the window itself
void SetMenuBarDirty();    // it is built anew at the next chance
void RebuildMacMenuBar();  // when it is dirty, or another one is in effect

bool RuntimeMenuItemClick(RuntimeObject* item);               // runs it; true: handled
bool OfferToViews(RuntimeObject* item, RuntimeObject* view);  // to it, and those that share its keyboard
bool HandleMenuKey(const EventRecord& key);                   // runs the item with that shortcut; false: there is none
bool ClickQuitItem();                                         // the menus' own Quit; false: they have none
void ClickPreferencesItem();

// ---- Contextual menus ----

// Asks the control and what it lies in, or the window, for the items of a menu, and lets the user choose. x, y: in the
// window's content. True: he has chosen one, and it was handled.
bool DisplayObjectContextualMenu(RuntimeObject* object, int x, int y);
}  // namespace qz
