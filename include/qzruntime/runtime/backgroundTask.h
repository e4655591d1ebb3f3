/* The time, and what a busy application shows and notices. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t RuntimeTicks(void);       /* sixtieths of a second since the system started */
QZ_EXPORT double RuntimeMicroseconds(void); /* the same in microseconds */

/* The user has pressed Escape, or Command and a full stop, while the event handler was working or took events by
 * RuntimeDoEvents: 1 from then on, until it ends, the next call of that brings another key or a click, or the program
 * has heard of it here and shows a dialog, as "Really cancel?". What he cancels in a dialog or in another handler
 * doesn't count. */
QZ_EXPORT uint8_t getUserCancelled(void);

/* A handler that works on without asking for events, the mouse or keys shows the watch after a quarter of a second,
 * unless the application has a MouseCursor, or more disables than enables were called. */
QZ_EXPORT void DisableAutoWaitCursor(void);
QZ_EXPORT void EnableAutoWaitCursor(void);
