// Waits for the next system event, and hands it on: once in every pass of the main loop.
#pragma once
#include "platform/clock.h"

namespace qz {
bool EventPump(bool mayWait);  // false: there was none

// Until when the application may sleep without keeping a socket, thread, timer or task waiting. With nothing to do it
// sleeps until something happens.
Clock::Span ComputeWakeTime();
}  // namespace qz
