/* From Variants to plain values, with a reference for the caller where there is one. Nil gives 0, False, the empty text
 * or Nil. Where the class has no Operator_Convert to the type: TypeMismatchException, and the same. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t VariantToInt32(RuntimeObject* variant);
QZ_EXPORT uint32_t VariantToUInt32(RuntimeObject* variant);
QZ_EXPORT int64_t VariantToInt64(RuntimeObject* variant);
QZ_EXPORT uint64_t VariantToUInt64(RuntimeObject* variant);
QZ_EXPORT double VariantToSingle(RuntimeObject* variant);
QZ_EXPORT double VariantToDouble(RuntimeObject* variant);
QZ_EXPORT int64_t VariantToCurrency(RuntimeObject* variant);
QZ_EXPORT stringStorage* VariantToString(RuntimeObject* variant); /* "2.5e+1" of the Double 25, as Str of the Variant */
QZ_EXPORT uint8_t VariantToBoolean(RuntimeObject* variant);
QZ_EXPORT uint32_t VariantToColor(RuntimeObject* variant);
QZ_EXPORT RuntimeObject* VariantToObject(RuntimeObject* variant); /* a box is answered as it is */

/* A date text is read as in SQLDateTime, a number as seconds since 1904. */
QZ_EXPORT RuntimeObject* VariantToDate(RuntimeObject* variant);
