// The strip that shows the menu bar in effect: in document windows, and in the window for menus.
#pragma once
#include <optional>

#include "platform/WeakPointer.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Menus.h"

namespace qz {
struct MenuStrip {
  WeakPointer<Frame> frame;
  Rect bounds;  // in the frame; empty: there is none
};

void FollowMenuWindow();  // as FollowMenuBar of Windows.h, for the window for menus

// What a strip of that width shows. Menus for which there is no room are submenus of the last one.
struct MenuTitles {
  std::vector<MenuRef> menus{};
  std::vector<int> edges{0};  // the left edge of each, and the right one of the last
  std::optional<size_t> At(int x) const;
};
MenuTitles TitlesOfWidth(int width);

void DrawMenuStrip(const MenuStrip& strip, std::optional<size_t> open = {});  // open: the title whose menu is
}  // namespace qz
