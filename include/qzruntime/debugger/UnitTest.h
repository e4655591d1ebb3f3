/* Lines for whoever debugs the library itself. They go to standard error. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void DebugLog(const unsigned char* text); /* length-prefixed */
QZ_EXPORT void DebugLogAddress(uint32_t address);   /* as eight hexadecimal digits */
