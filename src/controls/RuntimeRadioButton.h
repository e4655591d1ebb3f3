// The language's radio button.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
struct RadioEvents {
  Event<void()> Action{"Action()"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<uint8_t(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer) As Boolean"};
  Event<void()> GotFocus{"GotFocus()"};  // never: a radio button doesn't take the keys
  Event<void()> LostFocus{"LostFocus()"};
};
inline RadioEvents RadioHooks;

ObjectDefinition* RadioButtonClass();
}  // namespace qz
