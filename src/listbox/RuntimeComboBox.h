// The language's combo box: a pop-up menu (controls/RuntimePopupMenu.h) into which its user can also type. The
// functions of that work through the pane here, too.
#pragma once
#include "controls/RuntimePopupMenu.h"

namespace qz {
struct ComboBoxEvents {
  Event<void()> TextChanged{"TextChanged()"};
  Event<uint8_t(stringStorage*)> KeyDown{"KeyDown(key As String) As Boolean"};
};
inline ComboBoxEvents ComboBoxHooks;

struct ComboBoxControl {
  PopupMenuControl menu;
  uint8_t autoComplete, useFocusRing;
};

ObjectDefinition* ComboBoxClass();
}  // namespace qz
