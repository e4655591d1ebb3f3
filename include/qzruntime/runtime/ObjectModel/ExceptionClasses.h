/* Behind the members of RuntimeException. */
#pragma once
#include "qzruntime/abi.h"

/* The names of the functions that ran when it was raised last, the one that raised first. Always the same array until
 * the next raise, which makes a new one. It ends in front of a function without unwind tables (.eh_frame), which
 * compilers write unless they are told not to. */
QZ_EXPORT RuntimeArray* RuntimeExceptionStack(RuntimeObject* exception);
QZ_EXPORT void RuntimeExceptionInitializer(RuntimeObject* exception); /* as if it had never been raised */
QZ_EXPORT void RuntimeExceptionFinalizer(RuntimeObject* exception);
