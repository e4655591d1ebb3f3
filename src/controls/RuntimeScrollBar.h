// The language's scroll bar and slider.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
struct ScrollerEvents {
  Event<void()> ValueChanged{"ValueChanged()"};
  Event<void()> GotFocus{"GotFocus()"};  // never: neither takes the keys
  Event<void()> LostFocus{"LostFocus()"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseDrag{"MouseDrag(X As Integer, Y As Integer)"};
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer)"};
};
inline ScrollerEvents ScrollBarHooks, SliderHooks;

ObjectDefinition* ScrollBarClass();
ObjectDefinition* SliderClass();
}  // namespace qz
