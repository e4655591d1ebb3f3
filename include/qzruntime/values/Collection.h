/* The functions behind Collection, an ordered list of values with optional names, and ObjectCursor, which asks its
 * NextObject event for one object after the other and keeps them. Positions count from 1. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t collectionCount(RuntimeObject* collection, intptr_t parameter);
QZ_EXPORT RuntimeObject* collectionIdxItem(RuntimeObject* collection, int32_t position); /* or OutOfBoundsException */
QZ_EXPORT RuntimeObject* collectionItem(RuntimeObject* collection,
                                        stringStorage* key); /* the first of that name; or null */
QZ_EXPORT void collectionAdd(RuntimeObject* collection, RuntimeObject* value, stringStorage* key);
QZ_EXPORT void collectionIdxRemove(RuntimeObject* collection, int32_t position);
QZ_EXPORT void collectionKeyRemove(RuntimeObject* collection, stringStorage* key);
QZ_EXPORT void collectionDestructor(RuntimeObject* collection);

QZ_EXPORT int32_t objectCursorCountGetter(RuntimeObject* cursor, intptr_t parameter); /* asks for all that are left */
QZ_EXPORT RuntimeObject* objectCursorNextObject(RuntimeObject* cursor);               /* null: there are no more */
QZ_EXPORT RuntimeObject* objectCursorGetItem(RuntimeObject* cursor, int32_t position);
QZ_EXPORT void objectCursorConstructor(RuntimeObject* cursor); /* it has handed out nothing yet */
QZ_EXPORT void objectCursorDestructor(RuntimeObject* cursor);

QZ_EXPORT RuntimeClass* RuntimeLookupCollectionClass(void);
QZ_EXPORT RuntimeClass* RuntimeLookupCollectionElementClass(void); /* of what a cursor hands out */
