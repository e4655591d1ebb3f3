/* What compiled code calls while it is busy. */
#pragma once
#include "qzruntime/abi.h"

/* In every turn of a loop: lets background tasks and other threads run, at most once in a sixtieth of a second. */
QZ_EXPORT void RuntimeBackgroundTask(void);

/* One pass of the main loop that doesn't wait. Then the running thread sleeps that long, unless that is negative. */
QZ_EXPORT void RuntimeDoEvents(RuntimeObject* ignored, int32_t milliseconds);

QZ_EXPORT int32_t RuntimeTicks(void);       /* sixtieths of a second since the system started */
QZ_EXPORT double RuntimeMicroseconds(void); /* the same in microseconds */

QZ_EXPORT uint8_t getUserCancelled(void); /* the user pressed Escape, or Command and a full stop */

/* While more disables than enables were called, a busy application doesn't show the busy cursor. */
QZ_EXPORT void DisableAutoWaitCursor(void);
QZ_EXPORT void EnableAutoWaitCursor(void);
