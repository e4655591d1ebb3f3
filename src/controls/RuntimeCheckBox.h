// The language's check box.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
struct CheckBoxEvents {
  Event<void()> Action{"Action()"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<uint8_t(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer) As Boolean"};
  Event<void()> GotFocus{"GotFocus()"};  // never: a check box doesn't take the keys
  Event<void()> LostFocus{"LostFocus()"};
};
inline CheckBoxEvents CheckBoxHooks;

ObjectDefinition* CheckBoxClass();
}  // namespace qz
