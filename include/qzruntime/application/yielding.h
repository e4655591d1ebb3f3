/* How compiled code lets others have a turn while it is busy. */
#pragma once
#include "qzruntime/abi.h"

/* In every turn of a loop: lets background tasks and other threads run, at most once in a sixtieth of a second. */
QZ_EXPORT void RuntimeBackgroundTask(void);

/* Handles the input that waits, for a sixtieth of a second at most; then windows are drawn, and tasks, threads and
 * timers have a turn. Then the running thread sleeps that long, unless that is negative. */
QZ_EXPORT void RuntimeDoEvents(RuntimeObject* ignored, int32_t milliseconds);
