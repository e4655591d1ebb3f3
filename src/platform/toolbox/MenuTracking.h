// Follows the user through open menus.
#pragma once
#include "platform/toolbox/MenuStrip.h"

namespace qz {
// Begins with the menu of that title, which was pressed, or reached with a key: then its first item is selected.
std::optional<MenuChoice> TrackMenuBar(const MenuStrip& strip, size_t title, bool byKey);
}  // namespace qz
