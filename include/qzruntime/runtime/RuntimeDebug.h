/* The Runtime object, through which the language inspects the live objects. They are numbered from 0, the newest first;
 * the Runtime object itself is left out. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* RuntimeDebugInstance(void); /* with a reference for the caller */

QZ_EXPORT int32_t RuntimeDebugObjectCount(RuntimeObject* runtime, intptr_t parameter);
QZ_EXPORT int32_t RuntimeDebugMemoryUsed(RuntimeObject* runtime, intptr_t parameter); /* bytes in the library's heap */

/* 0 and the empty text where there is no object of that number. */
QZ_EXPORT int32_t RuntimeDebugObjectID(RuntimeObject* runtime, int32_t index); /* differs for each live object */
QZ_EXPORT stringStorage* RuntimeDebugObjectClass(RuntimeObject* runtime, int32_t index);
QZ_EXPORT int32_t RuntimeDebugObjectRefs(RuntimeObject* runtime, int32_t index);

QZ_EXPORT void RuntimeDebugDestructor(RuntimeObject* runtime);

QZ_EXPORT void CarbonDebug(const char* text); /* these two do nothing */
QZ_EXPORT void lineTrace(void);
