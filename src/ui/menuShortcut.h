// The shortcuts of menu items, as programs write them: "S", "F5", "Shift+Cmd+S", "Ctrl-Left Arrow". A single character
// belongs to the Command key by itself, also with Shift: "Shift+S".
#pragma once
#include "platform/toolbox/Menus.h"
#include "strings/KOVAstring.h"

namespace qz {
MenuKey ParseShortcut(const string& text);

// Of the application's own Preferences and Quit: always with the Command key, and the key is the last character.
MenuKey ParseSimpleShortcut(const string& text);
}  // namespace qz
