/* What the heap tells compiled code and plug-ins. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t gTotalAllocLen; /* bytes handed out in blocks of 1 to 252 bytes, counted as requested */

/* When memory runs short, caches are purged; the reserve is the last resort and is given up once. */
QZ_EXPORT void* gLastStandBlock;
QZ_EXPORT uint8_t gLostLastStand;
QZ_EXPORT uint8_t gInKnownMemoryAllocator;         /* while 1, the reserve is kept */
QZ_EXPORT int32_t (*gGrowStickRD)(int32_t needed); /* 1 when it freed memory */

/* Copies may overlap. A length below 0 is none. */
QZ_EXPORT void umemcpy(void* destination, const void* source, int32_t length);
QZ_EXPORT void umemmove(void* destination, const void* source, int32_t length);
QZ_EXPORT void umemset(void* destination, uint8_t byte, int32_t length);
QZ_EXPORT void umemzero(void* destination, int32_t length);

/* Writes the live objects' classes to a new text file: a diagnostic. */
QZ_EXPORT void debugDumpObjects(stringStorage* fileName);
