// The pen of a drawing tablet, as the last event that told of it left it.
#pragma once
#include <cstdint>

#include "platform/toolbox/Events.h"

namespace qz {
void FollowTabletPen(const SystemEvent& event);

double TabletPenPressure();   // 0 to 100
int32_t TabletPenType();      // 0 none, or another pointer; 1 the tip; 2 the eraser
uint32_t TabletPenButtons();  // 1 << 0 the tip itself
}  // namespace qz
