// The language's progress bar.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
struct ProgressBarEvents {
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseDrag{"MouseDrag(X As Integer, Y As Integer)"};
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer)"};
};
inline ProgressBarEvents ProgressBarHooks;

ObjectDefinition* ProgressBarClass();
}  // namespace qz
