/* Numbers to text, and back. A Single travels as double. */
#pragma once
#include "qzruntime/abi.h"

/* Str: with a point in every locale, "1.5", and at most seven digits of a Single or Double: "1.234568e+6". */
QZ_EXPORT stringStorage* StringStrDouble(double value);
QZ_EXPORT stringStorage* StringStrSingle(double value);
QZ_EXPORT stringStorage* StringStrInt8(int32_t value);
QZ_EXPORT stringStorage* StringStrUInt8(int32_t value);
QZ_EXPORT stringStorage* StringStrInt16(int32_t value);
QZ_EXPORT stringStorage* StringStrUInt16(int32_t value);
QZ_EXPORT stringStorage* StringStrInt32(int32_t value);
QZ_EXPORT stringStorage* StringStrUInt32(uint32_t value);
QZ_EXPORT stringStorage* StringStrInt64(int64_t value);
QZ_EXPORT stringStorage* StringStrUInt64(uint64_t value);

/* Format: StringFormat(1234.5, "#,##0.00") is "1,234.50", with the user's separators. "#" and "0" are places for
 * digits, "," groups them, "%" counts hundredths, "E" asks for an exponent, "+" and "-" show the sign: without them -5
 * is "5". Up to three sections, closed by ";", serve positive and negative numbers and zero. Other characters need a
 * "\" before them. Halves are rounded away from zero, as by Round: 1.005 is "1.01" with two places. */
QZ_EXPORT stringStorage* StringFormat(double number, stringStorage* format);

/* Val reads the number at the beginning of a text, also "&hFF", "&o17" and "&b101", and 0 where there is none. CDbl
 * reads what the user types: with his separators, any space or ' where those are rare ones, and the digits of every
 * script. A single "." or "," that can't separate groups has decimals behind it: in Germany "1.234" is a thousand, but
 * "12.50" and "0.125" are not, and neither is "12,50" in the USA. CLong has all 64 bits; it takes no spaces and no "+".
 */
QZ_EXPORT double StringVal(stringStorage* text);
QZ_EXPORT double runCDbl(stringStorage* text);
QZ_EXPORT int64_t runCLong(stringStorage* text);

/* Bin, Oct and Hex: without leading zeros. The digits of a negative number are those of its bits; a Single or Double is
 * made an Integer first. */
QZ_EXPORT stringStorage* RuntimeBin(int32_t value);
QZ_EXPORT stringStorage* RuntimeBinInt8(int32_t value);
QZ_EXPORT stringStorage* RuntimeBinInt16(int32_t value);
QZ_EXPORT stringStorage* RuntimeBinInt64(int64_t value);
QZ_EXPORT stringStorage* RuntimeBinUInt8(uint32_t value);
QZ_EXPORT stringStorage* RuntimeBinUInt16(uint32_t value);
QZ_EXPORT stringStorage* RuntimeBinUInt32(uint32_t value);
QZ_EXPORT stringStorage* RuntimeBinUInt64(uint64_t value);
QZ_EXPORT stringStorage* RuntimeBinSingle(double value);
QZ_EXPORT stringStorage* RuntimeBinDouble(double value);

QZ_EXPORT stringStorage* RuntimeOct(int32_t value);
QZ_EXPORT stringStorage* RuntimeOctInt8(int32_t value);
QZ_EXPORT stringStorage* RuntimeOctInt16(int32_t value);
QZ_EXPORT stringStorage* RuntimeOctInt64(int64_t value);
QZ_EXPORT stringStorage* RuntimeOctUInt8(uint32_t value);
QZ_EXPORT stringStorage* RuntimeOctUInt16(uint32_t value);
QZ_EXPORT stringStorage* RuntimeOctUInt32(uint32_t value);
QZ_EXPORT stringStorage* RuntimeOctUInt64(uint64_t value);
QZ_EXPORT stringStorage* RuntimeOctSingle(double value);
QZ_EXPORT stringStorage* RuntimeOctDouble(double value);

QZ_EXPORT stringStorage* RuntimeHex(int32_t value);
QZ_EXPORT stringStorage* RuntimeHexInt8(int32_t value);
QZ_EXPORT stringStorage* RuntimeHexInt16(int32_t value);
QZ_EXPORT stringStorage* RuntimeHexInt64(int64_t value);
QZ_EXPORT stringStorage* RuntimeHexUInt8(uint32_t value);
QZ_EXPORT stringStorage* RuntimeHexUInt16(uint32_t value);
QZ_EXPORT stringStorage* RuntimeHexUInt32(uint32_t value);
QZ_EXPORT stringStorage* RuntimeHexUInt64(uint64_t value);
QZ_EXPORT stringStorage* RuntimeHexSingle(double value);
QZ_EXPORT stringStorage* RuntimeHexDouble(double value);

/* What a number in source text is. */
enum { kNumericNone = 0, kNumericInteger = 1, kNumericFloating = 2 };
QZ_EXPORT int32_t RuntimeTypeOfNumeric(stringStorage* literal);
