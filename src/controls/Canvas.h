// The language's Canvas: the control that the application draws itself.
#pragma once
#include "controls/ClickablePane.h"

namespace qz {
struct CanvasEvents {
  Event<void(RuntimeObject*)> Paint{"Paint(g As Graphics)"};
  Event<void()> GotFocus{"GotFocus()"};
  Event<void()> LostFocus{"LostFocus()"};
  Event<uint8_t(stringStorage*)> KeyDown{"KeyDown(Key As String) As Boolean"};
  ClickEvents mouse;
  Event<void()> EnableMenuItems{"EnableMenuItems()"};
};
inline CanvasEvents CanvasHooks;

ObjectDefinition* CanvasClass();

void InvalidateChangedCanvases();  // whose Backdrop has been drawn on since it was shown. Once in each pass
}  // namespace qz
