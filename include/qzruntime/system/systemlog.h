/* What System writes into logs on an application's behalf. Empty messages are left out, and a zero byte ends one. */
#pragma once
#include "qzruntime/abi.h"

/* Levels: 1000 emergency, 1001 alert, 1002 critical, 1003 error, 1004 warning, 1005 notice, 1006 information, 1007
 * debug, 1008 success. Where the system has no log, the line goes to a file on the user's desktop that is named after
 * the application; where there is no desktop either, to standard error. */
QZ_EXPORT void SystemLogger(RuntimeObject* system, int32_t level, stringStorage* message);
QZ_EXPORT void SystemDebugLogger(RuntimeObject* system, stringStorage* message); /* to standard error */
