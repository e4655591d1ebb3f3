/* Behind the members of RuntimeException. */
#pragma once
#include "qzruntime/abi.h"

/* The names of the functions that ran when it was raised last, the one that raised first. Always the same array until
 * the next raise, which makes a new one. */
QZ_EXPORT RuntimeArray* RuntimeExceptionStack(RuntimeObject* exception);
QZ_EXPORT void RuntimeExceptionFinalizer(RuntimeObject* exception);
