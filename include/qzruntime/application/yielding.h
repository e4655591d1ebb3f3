/* How compiled code lets others have a turn while it is busy. */
#pragma once
#include "qzruntime/abi.h"

/* In every turn of a loop: lets background tasks and other threads run, at most once in a sixtieth of a second. */
QZ_EXPORT void RuntimeBackgroundTask(void);

/* One pass of the main loop that doesn't wait. Then the running thread sleeps that long, unless that is negative. */
QZ_EXPORT void RuntimeDoEvents(RuntimeObject* ignored, int32_t milliseconds);
