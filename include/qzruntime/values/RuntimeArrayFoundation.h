/* Arrays of every element type and number of dimensions. The records, the element types and the signatures of the
 * operations are in abi.h; an operation is called through the array's own table:
 *
 *   RuntimeArray* a = CreateArray(1, kElementInt32, 9);                  ten elements, all 0
 *   ((RuntimeArraySetInt32)a->table->Set)(a, 42, 3);
 *   RuntimeUnlockArray(a);
 *
 * An upper bound of -1 is an empty dimension; lower ones count as -1. An index outside the bounds raises
 * OutOfBoundsException, an array above 2^31 - 1 bytes OutOfMemoryException; then nothing has changed. */
#pragma once
#include "qzruntime/abi.h"

/* With one upper bound (int32_t) for each dimension. The caller owns the array. */
QZ_EXPORT RuntimeArray* CreateArray(int32_t dimensions, int32_t elementType, ...);
QZ_EXPORT RuntimeArray* RuntimeCreateStructureArray(int32_t dimensions, int32_t elementSize, ...);

/* The Object array, seen as one that takes only objects of a class. Null without an array; without a class, or for what
 * is such a view already, the array itself. With a reference for the caller in each case. */
QZ_EXPORT RuntimeArray* RuntimeCreateArrayCastWrapper(RuntimeArray* array, RuntimeClass* castClass);

QZ_EXPORT RuntimeArray* RuntimeLockArray(RuntimeArray* array); /* adds a reference; answers the array */
QZ_EXPORT void RuntimeUnlockArray(RuntimeArray* array);
QZ_EXPORT void RuntimeLockUnlockArrays(RuntimeArray* added, RuntimeArray* released); /* an assignment */

QZ_EXPORT int32_t RuntimeUBound(RuntimeArray* array);                          /* of the first dimension */
QZ_EXPORT int32_t RuntimeUBound2Param(RuntimeArray* array, int32_t dimension); /* from 1; -1: how many there are */

QZ_EXPORT void SetArrayDestructionMonitor(void (*monitor)(RuntimeArray* array)); /* told just after freeing */

/* Elements of arrays with one dimension, for code that doesn't call the table itself. Text and objects are answered
 * with a reference for the caller; structures are copied. */
QZ_EXPORT int32_t RuntimeDirectReadIntArray(RuntimeArray* array, int32_t index);
QZ_EXPORT stringStorage* RuntimeDirectReadStringArray(RuntimeArray* array, int32_t index);
QZ_EXPORT RuntimeObject* RuntimeDirectReadObjectArray(RuntimeArray* array, int32_t index);
QZ_EXPORT void RuntimeDirectReadStructureArray(RuntimeArray* array, int32_t index, void* structure);
QZ_EXPORT void RuntimeDirectWriteObjectArray(RuntimeArray* array, int32_t index, RuntimeObject* value);
QZ_EXPORT void RuntimeDirectWriteStructureArray(RuntimeArray* array, int32_t index, void* structure);
QZ_EXPORT void RuntimeIntArrayAppend(RuntimeArray* array, int32_t value);
