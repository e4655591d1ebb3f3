/* The boxes in which Variants hold what is no object.
 *
 * Single travels as double, Currency is the amount times 10,000, a Color is 0x00RRGGBB. */
#pragma once
#include "qzruntime/abi.h"

/* Each answers a box with a reference for the caller. */
QZ_EXPORT RuntimeObject* Int32ToVariant(int32_t value);
/* The parameter type decides what arrives: 4294967295 stays itself here, but passed as an int32_t
   to Int32ToVariant it would be -1. */
QZ_EXPORT RuntimeObject* UInt32ToVariant(uint32_t value);
QZ_EXPORT RuntimeObject* Int64ToVariant(int64_t value);
QZ_EXPORT RuntimeObject* UInt64ToVariant(uint64_t value);
/* Takes the same C type as DoubleToVariant, so the compiler can't notice when the two are mixed
   up; the function that is called decides the type of the box. */
QZ_EXPORT RuntimeObject* SingleToVariant(double value);
QZ_EXPORT RuntimeObject* DoubleToVariant(double value);
/* The caller scales the amount first: 2.50 is passed as 25000. A plain 2 would stand for 0.0002,
   and since Int64ToVariant takes the same C type, the compiler gives no warning. */
QZ_EXPORT RuntimeObject* CurrencyToVariant(int64_t value);
QZ_EXPORT RuntimeObject* StringToVariant(stringStorage* text);
/* An int that is passed here keeps its lowest 8 bits, so 256 would arrive as 0. Compare a wider
   value with 0 first and pass the result. */
QZ_EXPORT RuntimeObject* BooleanToVariant(uint8_t value);
/* Red 255 alone is 0x00FF0000, or 16711680. UInt32ToVariant would take the same number, but make
   it an unsigned integer and no colour. */
QZ_EXPORT RuntimeObject* ColorToVariant(uint32_t value);

/* The methods of the boxes: Operator_Convert to each other type, and Operator_Hash. VariantToInt32 and its neighbours
 * call them for any Variant. */
QZ_EXPORT int32_t Int32ObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t Int32ObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t Int32ObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t Int32ObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double Int32ObjectToSingle(RuntimeObject* box);
QZ_EXPORT double Int32ObjectToDouble(RuntimeObject* box);
/* The result is in ten-thousandths: an Integer 3 gives 30000. Even 2147483647 times 10,000 stays
   far within 64 bits. */
QZ_EXPORT int64_t Int32ObjectToCurrency(RuntimeObject* box);
QZ_EXPORT stringStorage* Int32ObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t Int32ObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t Int32ObjectToColor(RuntimeObject* box);
/* A Dictionary needs both the hash and VariantEqual to agree. An Integer 3 and a Double 3.0 can be
   compared as Doubles, so it is their hashes that keep them two keys; a change here can join or
   split keys. */
QZ_EXPORT uint32_t Int32ObjectHash(RuntimeObject* box);

/* Values above 2147483647 have no counterpart in the result. Int64, UInt64 and Double hold the
   whole range up to 4294967295. */
QZ_EXPORT int32_t UInt32ObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t UInt32ObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t UInt32ObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t UInt32ObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double UInt32ObjectToSingle(RuntimeObject* box);
QZ_EXPORT double UInt32ObjectToDouble(RuntimeObject* box);
QZ_EXPORT int64_t UInt32ObjectToCurrency(RuntimeObject* box);
QZ_EXPORT stringStorage* UInt32ObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t UInt32ObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t UInt32ObjectToColor(RuntimeObject* box);
QZ_EXPORT uint32_t UInt32ObjectHash(RuntimeObject* box);

QZ_EXPORT int32_t Int64ObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t Int64ObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t Int64ObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t Int64ObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double Int64ObjectToSingle(RuntimeObject* box);
/* A double has 53 bits for the digits, so whole numbers above 9007199254740992 may not come back
   exactly: 9007199254740993 has no double of its own. */
QZ_EXPORT double Int64ObjectToDouble(RuntimeObject* box);
/* The factor 10,000 narrows the range: the largest whole amount that fits is 922337203685477,
   though an Int64 itself goes up to 9223372036854775807. */
QZ_EXPORT int64_t Int64ObjectToCurrency(RuntimeObject* box);
QZ_EXPORT stringStorage* Int64ObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t Int64ObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t Int64ObjectToColor(RuntimeObject* box);
QZ_EXPORT uint32_t Int64ObjectHash(RuntimeObject* box);

QZ_EXPORT int32_t UInt64ObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t UInt64ObjectToUInt32(RuntimeObject* box);
/* From 9223372036854775808 up, a value has no counterpart in the signed result. */
QZ_EXPORT int64_t UInt64ObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t UInt64ObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double UInt64ObjectToSingle(RuntimeObject* box);
QZ_EXPORT double UInt64ObjectToDouble(RuntimeObject* box);
QZ_EXPORT int64_t UInt64ObjectToCurrency(RuntimeObject* box);
QZ_EXPORT stringStorage* UInt64ObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t UInt64ObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t UInt64ObjectToColor(RuntimeObject* box);
QZ_EXPORT uint32_t UInt64ObjectHash(RuntimeObject* box);

QZ_EXPORT int32_t SingleObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t SingleObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t SingleObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t SingleObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double SingleObjectToSingle(RuntimeObject* box);
/* Widening a 32-bit number to double is exact but brings no digits back: the Single nearest to 0.1
   is about 0.10000000149 as a double, and so differs from the Double 0.1. */
QZ_EXPORT double SingleObjectToDouble(RuntimeObject* box);
QZ_EXPORT int64_t SingleObjectToCurrency(RuntimeObject* box);
QZ_EXPORT stringStorage* SingleObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t SingleObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t SingleObjectToColor(RuntimeObject* box);
QZ_EXPORT uint32_t SingleObjectHash(RuntimeObject* box);

QZ_EXPORT int32_t DoubleObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t DoubleObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t DoubleObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t DoubleObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double DoubleObjectToSingle(RuntimeObject* box);
QZ_EXPORT double DoubleObjectToDouble(RuntimeObject* box);
QZ_EXPORT int64_t DoubleObjectToCurrency(RuntimeObject* box);
/* VariantToString shows the form to expect: 25 is "2.5e+1", which is 2.5 times 10 to the power of
   1. */
QZ_EXPORT stringStorage* DoubleObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t DoubleObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t DoubleObjectToColor(RuntimeObject* box);
QZ_EXPORT uint32_t DoubleObjectHash(RuntimeObject* box);

QZ_EXPORT int32_t CurrencyObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t CurrencyObjectToUInt32(RuntimeObject* box);
/* In whole units, unlike CurrencyObjectToCurrency with the same C type: a stored 30000 is the
   amount 3 here and 30000 there. */
QZ_EXPORT int64_t CurrencyObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t CurrencyObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double CurrencyObjectToSingle(RuntimeObject* box);
QZ_EXPORT double CurrencyObjectToDouble(RuntimeObject* box);
QZ_EXPORT int64_t CurrencyObjectToCurrency(RuntimeObject* box);
/* Currency has no conversion to Color among its methods, so VariantToColor of such a box raises
   TypeMismatchException and answers 0. */
QZ_EXPORT stringStorage* CurrencyObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t CurrencyObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t CurrencyObjectHash(RuntimeObject* box);

/* Whether a text is a number at all can be asked beforehand with RuntimeIsNumeric, which goes by
   the user's own writing. */
QZ_EXPORT int32_t StringObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t StringObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t StringObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t StringObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double StringObjectToSingle(RuntimeObject* box);
QZ_EXPORT double StringObjectToDouble(RuntimeObject* box);
QZ_EXPORT int64_t StringObjectToCurrency(RuntimeObject* box);
QZ_EXPORT stringStorage* StringObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t StringObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t StringObjectToColor(RuntimeObject* box);
/* A Dictionary takes "Key" and "KEY" as one key, so a hash that serves its lookups must be the
   same for both. */
QZ_EXPORT uint32_t StringObjectHash(RuntimeObject* box);
/* The one finalizer among the boxes: this one holds a text, which is counted by references, while
   the others hold plain values with nothing to give back. */
QZ_EXPORT void StringObjectFinalizer(RuntimeObject* box);

QZ_EXPORT int32_t BooleanObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t BooleanObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t BooleanObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t BooleanObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double BooleanObjectToSingle(RuntimeObject* box);
QZ_EXPORT double BooleanObjectToDouble(RuntimeObject* box);
/* Boolean has no conversion to Currency, so VariantToCurrency raises TypeMismatchException and
   answers 0. */
QZ_EXPORT stringStorage* BooleanObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t BooleanObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t BooleanObjectToColor(RuntimeObject* box);
QZ_EXPORT uint32_t BooleanObjectHash(RuntimeObject* box);

/* A colour is at most 0x00FFFFFF, or 16777215, so as a number it fits a signed 32-bit integer and
   even a Single exactly. */
QZ_EXPORT int32_t ColorObjectToInt32(RuntimeObject* box);
QZ_EXPORT uint32_t ColorObjectToUInt32(RuntimeObject* box);
QZ_EXPORT int64_t ColorObjectToInt64(RuntimeObject* box);
QZ_EXPORT uint64_t ColorObjectToUInt64(RuntimeObject* box);
QZ_EXPORT double ColorObjectToSingle(RuntimeObject* box);
QZ_EXPORT double ColorObjectToDouble(RuntimeObject* box);
/* As with Boolean, there is no conversion to Currency beside this one, and VariantToCurrency
   answers a Color in the same way. */
QZ_EXPORT stringStorage* ColorObjectToString(RuntimeObject* box);
QZ_EXPORT uint8_t ColorObjectToBoolean(RuntimeObject* box);
QZ_EXPORT uint32_t ColorObjectToColor(RuntimeObject* box);
QZ_EXPORT uint32_t ColorObjectHash(RuntimeObject* box);
