/* The time, and what a busy application shows and notices. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t RuntimeTicks(void);       /* sixtieths of a second since the system started */
QZ_EXPORT double RuntimeMicroseconds(void); /* the same in microseconds */

QZ_EXPORT uint8_t getUserCancelled(void); /* the user pressed Escape, or Command and a full stop */

/* While more disables than enables were called, a busy application doesn't show the busy cursor. */
QZ_EXPORT void DisableAutoWaitCursor(void);
QZ_EXPORT void EnableAutoWaitCursor(void);
