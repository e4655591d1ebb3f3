/* Variants: a reference to an object, or Nil. Dates and objects are held as themselves, every other value in a box. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/values/VariantBoxes.h"
#include "qzruntime/values/VariantConversions.h"
#include "qzruntime/values/VariantOperators.h"

/* What a Variant holds. */
enum {
  kVariantNil = 0,
  kVariantInteger = 2, /* Int32 or UInt32 */
  kVariantLong = 3,    /* Int64 or UInt64 */
  kVariantSingle = 4,
  kVariantDouble = 5,
  kVariantCurrency = 6,
  kVariantDate = 7, /* of a subclass too */
  kVariantString = 8,
  kVariantObject = 9, /* of any other class */
  kVariantBoolean = 11,
  kVariantColor = 16
};
QZ_EXPORT int32_t VarType(RuntimeObject* variant);
QZ_EXPORT uint8_t IsNull(RuntimeObject* variant);

/* The same for texts that differ only in the case of A to Z. Objects of a class without Operator_Hash have each their
 * own. */
QZ_EXPORT uint32_t VariantHash(RuntimeObject* variant);

/* The argument, with a reference for the caller. */
QZ_EXPORT RuntimeObject* DateToVariant(RuntimeObject* date);
QZ_EXPORT RuntimeObject* ObjectToVariant(RuntimeObject* object);

/* The properties of the language's Variant. */
QZ_EXPORT int32_t variantTypeGetter(RuntimeObject* variant, intptr_t parameter);
QZ_EXPORT uint8_t variantIsNumericGetter(RuntimeObject* variant, intptr_t parameter);
QZ_EXPORT uint8_t variantIsNullGetter(RuntimeObject* variant, intptr_t parameter);
QZ_EXPORT uint32_t variantHashGetter(RuntimeObject* variant, intptr_t parameter);
