// The language's timers. They fire from the main loop, each at most once a pass and at most once a tick,
// and never inside its own Action.
#pragma once
#include "platform/clock.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* TimerClass();

void RunFireTimers();         // those that are due, the newest first
Clock::Span NextTimerTime();  // when the next one fires; kForever (platform/wait.h) when none is on

void DebuggerSuspendTimerDispatcher();
void DebuggerResumeTimerDispatcher();
}  // namespace qz
