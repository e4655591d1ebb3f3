/* The functions behind the Dictionary class: values by key, both Variants.
 *
 * Texts are one key when they have the same characters without regard to case, in whatever encodings: when `=` calls
 * them equal as Unicode texts. Unlabelled ones are read as UTF-8 where they are well-formed, else in the system's
 * encoding. Numbers, dates, colours and Booleans are one key when both VariantHash and VariantEqual agree: an Integer 3
 * and a Double 3.0 are two. A text is no number, and any other object is only itself.
 *
 * Entries have places from 0, in the order in which their keys came; when one is removed, the last one takes its
 * place. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* dictionaryValueGetter(RuntimeObject* dictionary,
                                               RuntimeObject* key); /* or KeyNotFoundException */
QZ_EXPORT void dictionaryValueSetter(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* value);
QZ_EXPORT RuntimeObject* DictionaryLookup(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* defaultValue);
QZ_EXPORT uint8_t dictionaryHasKey(RuntimeObject* dictionary, RuntimeObject* key);
QZ_EXPORT void dictionaryRemove(RuntimeObject* dictionary, RuntimeObject* key); /* or KeyNotFoundException */
QZ_EXPORT void dictionaryRemoveAll(RuntimeObject* dictionary);
QZ_EXPORT int32_t dictionaryCount(RuntimeObject* dictionary, intptr_t parameter);

/* By place, or OutOfBoundsException. */
QZ_EXPORT RuntimeObject* dictionaryKey(RuntimeObject* dictionary, int32_t index);
QZ_EXPORT RuntimeObject* dictionaryValueByIndex(RuntimeObject* dictionary, int32_t index);

/* New arrays of Variants, in the order of the places. */
QZ_EXPORT RuntimeArray* dictionaryKeys(RuntimeObject* dictionary);
QZ_EXPORT RuntimeArray* dictionaryValues(RuntimeObject* dictionary);

/* How large the application expects it to become; below 1 the dictionary decides, as at first. */
QZ_EXPORT int32_t dictionaryGetBins(RuntimeObject* dictionary, intptr_t parameter);
QZ_EXPORT void dictionarySetBins(RuntimeObject* dictionary, intptr_t parameter, int32_t bins);

QZ_EXPORT void dictionaryConstructor(RuntimeObject* dictionary);
QZ_EXPORT void dictionaryDestructor(RuntimeObject* dictionary);
QZ_EXPORT RuntimeClass* RuntimeLookupDictionaryClass(void);
