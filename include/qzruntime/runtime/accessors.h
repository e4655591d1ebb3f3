/* Accessors for properties that are plain fields: `offset` is the field's place in the object. Text, objects and arrays
 * are answered with a reference for the caller; the setters take references of their own. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT uint32_t byteGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void byteSetter(RuntimeObject* object, intptr_t offset, uint32_t value);
QZ_EXPORT int32_t shortGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void shortSetter(RuntimeObject* object, intptr_t offset, int32_t value);
QZ_EXPORT int32_t intGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void intSetter(RuntimeObject* object, intptr_t offset, int32_t value);
QZ_EXPORT int64_t int64Getter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void int64Setter(RuntimeObject* object, intptr_t offset, int64_t value);
QZ_EXPORT double singleGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void singleSetter(RuntimeObject* object, intptr_t offset, double value);
QZ_EXPORT double doubleGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void doubleSetter(RuntimeObject* object, intptr_t offset, double value);
QZ_EXPORT uint8_t boolGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void boolSetter(RuntimeObject* object, intptr_t offset, uint8_t value);
QZ_EXPORT stringStorage* stringGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void stringSetter(RuntimeObject* object, intptr_t offset, stringStorage* value);
QZ_EXPORT RuntimeObject* objGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void objSetter(RuntimeObject* object, intptr_t offset, RuntimeObject* value);
QZ_EXPORT RuntimeArray* arrayGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void arraySetter(RuntimeObject* object, intptr_t offset, RuntimeArray* value);

/* The same for text, as plug-ins call them: nothing happens where object and offset add up to null. */
QZ_EXPORT stringStorage* StringToSSGetter(RuntimeObject* object, intptr_t offset);
QZ_EXPORT void SSToStringSetter(RuntimeObject* object, intptr_t offset, stringStorage* value);
