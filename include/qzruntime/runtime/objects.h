/* The types that need no class, as the descriptions of class members name them. */
#pragma once
#include "qzruntime/abi.h"

enum { kTypeIsPrimitive = 0, kTypeIsArray = 1, kTypeIsClass = 3 };
typedef struct PropertyType {
  int32_t kind; /* of a PrimitiveType always kTypeIsPrimitive */
} PropertyType;

/* A value travels through these in one word: a number as it is, a Single as its bits, text as its storage. They are
 * null where a type has no text form or isn't counted. */
typedef struct PrimitiveType {
  PropertyType type;
  const char* name;
  stringStorage* (*toText)(intptr_t value); /* with a reference for the caller */
  intptr_t (*fromText)(stringStorage* text);
  void (*release)(intptr_t value);
  void (*retain)(intptr_t value);
} PrimitiveType;

QZ_EXPORT PrimitiveType stringType;
QZ_EXPORT PrimitiveType integerType;
QZ_EXPORT PrimitiveType uint32Type;
QZ_EXPORT PrimitiveType int64Type;
QZ_EXPORT PrimitiveType uint64Type;
QZ_EXPORT PrimitiveType int16Type;
QZ_EXPORT PrimitiveType uint16Type;
QZ_EXPORT PrimitiveType int8Type;
QZ_EXPORT PrimitiveType uint8Type;
QZ_EXPORT PrimitiveType booleanType;
QZ_EXPORT PrimitiveType singleType;
QZ_EXPORT PrimitiveType doubleType;
QZ_EXPORT PrimitiveType currencyType;
QZ_EXPORT PrimitiveType formType;
QZ_EXPORT PrimitiveType colourType;
QZ_EXPORT PrimitiveType externalPtrType;
QZ_EXPORT PrimitiveType externalWindowPtrType;
QZ_EXPORT PrimitiveType externalOSTypeType;
QZ_EXPORT PrimitiveType externalCStringType;
QZ_EXPORT PrimitiveType externalPStringType;
QZ_EXPORT PrimitiveType externalShortType;
QZ_EXPORT PrimitiveType classType;

/* The library's own handler of the event at that place of the object's event table, or null. */
QZ_EXPORT RuntimeFunction RuntimeFindHookCode(RuntimeObject* object, int32_t index);
