// The language's tab panel: a page panel whose pages the user chooses by their tabs.
#pragma once
#include "controls/RuntimePagePanel.h"

namespace qz {
struct TabPanelEvents {                  // besides those of page panels
  Event<void()> GotFocus{"GotFocus()"};  // never: a panel doesn't take the keys
  Event<void()> LostFocus{"LostFocus()"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseDrag{"MouseDrag(X As Integer, Y As Integer)"};
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer)"};
};
inline TabPanelEvents TabPanelHooks;

ObjectDefinition* TabPanelClass();

// What the members of PagePanel do on a tab panel.
void SelectTab(RuntimeObject* panel, int32_t tab);  // the nearest one where there is no such tab
int32_t CountTabs(RuntimeObject* panel);
}  // namespace qz
