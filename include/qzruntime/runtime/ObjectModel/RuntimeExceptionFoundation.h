/* Raising and catching exceptions.
 *
 * A raise always returns. The library function that raised answers null, 0 or false, and the compiled function finds
 * the exception in the record that it opened:
 *
 *   RuntimeHandler h; RuntimeOpenHandler(&h);
 *   n = RuntimeUBound(a); if (h.caught) goto leave;         after each call
 *   ...
 * leave:
 *   RuntimeCloseHandler(&h);                                on every way out, before anything else
 *   if (h.caught) {                                         a Try handles it here; any other function passes it on:
 *     RuntimeReraiseException(h.caught);                    first, so that no destructor below can replace it
 *     (release what this function holds)
 *     RuntimeUnlockObject(h.caught);
 *     return 0;
 *   }
 *
 * The innermost open record of the running thread receives the exception with a reference. While it waits there,
 * another one is dropped; but one from an event handler that began later goes to the unhandled-exception hook, as does
 * every one that finds no record open. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeOpenHandler(RuntimeHandler* record);
QZ_EXPORT void RuntimeCloseHandler(RuntimeHandler* record);

QZ_EXPORT void RuntimeRaiseException(RuntimeObject* exception); /* the caller keeps its reference */
QZ_EXPORT void RuntimeReraiseException(RuntimeObject* exception);
QZ_EXPORT void RuntimeUnhandledException(RuntimeObject* exception);

QZ_EXPORT void RaiseNilObjectException(void);
QZ_EXPORT void RaiseOutOfBoundsException(void);
QZ_EXPORT void RuntimeNilObject(void); /* a use of Nil */

/* FunctionNotFoundException: "Could not load <function> from <library>". */
QZ_EXPORT void RuntimeRaiseFunctionNotFoundException(stringStorage* function, stringStorage* library);
