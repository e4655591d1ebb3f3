/* What System writes into logs on an application's behalf. Empty messages are left out, and a zero byte ends one. */
#pragma once
#include "qzruntime/abi.h"

enum {
  kLogLevelEmergency = 1000,
  kLogLevelAlert = 1001,
  kLogLevelCritical = 1002,
  kLogLevelError = 1003,
  kLogLevelWarning = 1004,
  kLogLevelNotice = 1005,
  kLogLevelInformation = 1006,
  kLogLevelDebug = 1007,
  kLogLevelSuccess = 1008
};
/* Where the system has no log, the line goes to a file on the user's desktop that is named after
 * the application; where there is no desktop either, to standard error. */
QZ_EXPORT void SystemLogger(RuntimeObject* system, int32_t level, stringStorage* message);
QZ_EXPORT void SystemDebugLogger(RuntimeObject* system, stringStorage* message); /* to standard error */
