// How the theme draws menus, into the current port. All widths and heights are in points.
#pragma once
#include "platform/toolbox/Menus.h"

namespace qz::theme {
constexpr int kStripHeight = 26;  // with the line below it
constexpr int kMenuEdge = 5;      // above the first item of a menu and below the last one
constexpr int kPopupMargin = 9;   // before the text of a pop-up button
constexpr int kMenuArrow = 16;    // where a menu goes on that is too long for the screen

int MenuTitleWidth(const MenuRecord& menu);
void DrawStripBackground(const Rect& bounds);
void DrawMenuTitle(const Rect& bounds, const MenuRecord& menu, bool isOpen);

inline int MenuItemHeight(const MenuItemRecord& item) { return item.isSeparator ? 9 : 22; }

// The columns that all items of a menu share.
struct MenuColumns {
  explicit MenuColumns(const MenuRecord& menu);
  int Width() const;
  int TextLeft() const;  // from the menu's edge
  int icon = 0, text = 0, key = 0;
};

void DrawMenuBackground(const Rect& bounds);
void DrawMenuItem(const Rect& bounds, const MenuItemRecord& item, const MenuColumns& columns, bool isSelected);
void DrawMenuArrow(const Rect& bounds, bool isUp, bool goesOn);

std::string MenuKeyName(const MenuKey& key);  // "Ctrl+Shift+S"; empty: there is none
}  // namespace qz::theme
