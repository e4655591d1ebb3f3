/* Numbers or pointers by name, whatever the case of its ASCII letters.
 *
 * Names are borrowed, values belong to the caller. A map's iterators are disposed of with it at the latest. */
#pragma once
#include "qzruntime/abi.h"

typedef struct RuntimeStringMap RuntimeStringMap;
typedef struct RuntimeStringMapIterator RuntimeStringMapIterator;

QZ_EXPORT RuntimeStringMap* newStringMap(void);
QZ_EXPORT void disposeStringMap(RuntimeStringMap* map); /* nothing for null */

/* A name that is there gets the new value. */
QZ_EXPORT void addStringMapEntry(RuntimeStringMap* map, stringStorage* key, uintptr_t value);
QZ_EXPORT uintptr_t getStringMapEntry(RuntimeStringMap* map, stringStorage* key); /* 0 when it isn't there */
QZ_EXPORT void deleteStringMapEntry(RuntimeStringMap* map, stringStorage* key);

/* Calls back for each entry, in no useful order, until the answer is 0, and answers whether it never was. The callback
 * may change the map; an entry that it deletes isn't visited any more. */
typedef uint8_t (*RuntimeStringMapCallback)(stringStorage* key, uintptr_t value, uintptr_t refCon);
QZ_EXPORT uint8_t iterateStringMap(RuntimeStringMap* map, RuntimeStringMapCallback callback, uintptr_t refCon);

/* Visits the entries in the order in which their names were added, beginning with the first call of smIteratorNext. The
 * map may change meanwhile: when the current entry goes, the next call leads to the one behind it. */
QZ_EXPORT RuntimeStringMapIterator* getStringMapIterator(RuntimeStringMap* map);
QZ_EXPORT uint8_t smIteratorNext(RuntimeStringMapIterator* iterator); /* 0 behind the last entry */
QZ_EXPORT uintptr_t smIteratorValue(RuntimeStringMapIterator* iterator);
QZ_EXPORT stringStorage* smIteratorKey(RuntimeStringMapIterator* iterator); /* with a reference for the caller */
QZ_EXPORT void smIteratorDelete(RuntimeStringMapIterator* iterator);        /* the current entry */
QZ_EXPORT void smDisposeIterator(RuntimeStringMapIterator* iterator);       /* nothing for null */
