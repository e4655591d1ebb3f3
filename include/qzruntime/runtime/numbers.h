/* Numbers: what compiled code doesn't compute itself.
 *
 * Real32 arguments travel as double. Currency is an int64_t, the amount times 10,000: 15000 is 1.5. Results of integer
 * and Currency arithmetic that outgrow 64 bits wrap, and no argument stops the program. */
#pragma once
#include "qzruntime/abi.h"

/* From integers. */
QZ_EXPORT double RuntimeCvtSInt32ToReal64(int32_t value);
QZ_EXPORT double RuntimeCvtUInt32ToReal64(uint32_t value);
QZ_EXPORT double RuntimeCvtSInt64ToReal64(int64_t value);
QZ_EXPORT double RuntimeCvtUInt64ToReal64(uint64_t value);
QZ_EXPORT int64_t RuntimeCvtSInt32ToCurrency(int32_t value);
QZ_EXPORT int64_t RuntimeCvtUInt32ToCurrency(uint32_t value);
QZ_EXPORT int64_t RuntimeCvtSInt64ToCurrency(int64_t value);
QZ_EXPORT int64_t RuntimeCvtUInt64ToCurrency(uint64_t value);

/* From floating point to integers: truncated toward zero, and the nearest bound for what is out of range. NaN gives the
 * lowest signed value, or its bits when the result is unsigned. Negative values give 0 as UInt64, but the bits of the
 * signed result as UInt32: -1 gives 4,294,967,295. */
QZ_EXPORT int32_t RuntimeCvtReal32ToSInt32(double value);
QZ_EXPORT int32_t RuntimeCvtReal64ToSInt32(double value);
QZ_EXPORT uint32_t RuntimeCvtReal32ToUInt32(double value);
QZ_EXPORT uint32_t RuntimeCvtReal64ToUInt32(double value);
QZ_EXPORT int64_t RuntimeCvtReal32ToSInt64(double value);
QZ_EXPORT int64_t RuntimeCvtReal64ToSInt64(double value);
QZ_EXPORT uint64_t RuntimeCvtReal32ToUInt64(double value);
QZ_EXPORT uint64_t RuntimeCvtReal64ToUInt64(double value);

/* From floating point to Currency: further decimals are cut off, 1.23456 gives 1.2345. But 19.99, which binary numbers
 * only come close to, gives 19.99: a few units in the last place of a Real32 or Real64 don't count. */
QZ_EXPORT int64_t RuntimeCvtReal32ToCurrency(double value);
QZ_EXPORT int64_t RuntimeCvtReal64ToCurrency(double value);

/* From Currency: integers are truncated toward zero, then cut to their size. */
QZ_EXPORT int32_t RuntimeCvtCurrencyToSInt32(int64_t value);
QZ_EXPORT uint32_t RuntimeCvtCurrencyToUInt32(int64_t value);
QZ_EXPORT int64_t RuntimeCvtCurrencyToSInt64(int64_t value);
QZ_EXPORT uint64_t RuntimeCvtCurrencyToUInt64(int64_t value);
QZ_EXPORT double RuntimeCvtCurrencyToReal64(int64_t value);

/* 64-bit integers. Quotients are truncated toward zero, remainders have the sign of a. Dividing by 0 gives 0, as
 * quotient and as remainder. */
QZ_EXPORT int64_t RuntimeMulSInt64(int64_t a, int64_t b);
QZ_EXPORT uint64_t RuntimeMulUInt64(uint64_t a, uint64_t b);
QZ_EXPORT int64_t RuntimeDivSInt64(int64_t a, int64_t b);
QZ_EXPORT uint64_t RuntimeDivUInt64(uint64_t a, uint64_t b);
QZ_EXPORT int64_t RuntimeModSInt64(int64_t a, int64_t b);
QZ_EXPORT uint64_t RuntimeModUInt64(uint64_t a, uint64_t b);
QZ_EXPORT uint64_t BitwiseAnd(uint64_t a, uint64_t b);
QZ_EXPORT uint64_t BitwiseOr(uint64_t a, uint64_t b);
QZ_EXPORT uint64_t BitwiseXor(uint64_t a, uint64_t b);

/* Currency. Products are truncated to four decimals, quotients to whole numbers: 5.0 / 2.0 gives 2.0. Dividing by 0
 * gives 0. */
QZ_EXPORT int64_t RuntimeMulCurrency(int64_t a, int64_t b);
QZ_EXPORT int64_t RuntimeDivCurrency(int64_t a, int64_t b);

/* Math. Angles are in radians; where there is no result, it is NaN. */
QZ_EXPORT double RuntimeACos(double x);
QZ_EXPORT double RuntimeASin(double x);
QZ_EXPORT double RuntimeATan(double x);
QZ_EXPORT double RuntimeATan2(double y, double x);
QZ_EXPORT double RuntimeCos(double x);
QZ_EXPORT double RuntimeSin(double x);
QZ_EXPORT double RuntimeTan(double x);
QZ_EXPORT double RuntimeExp(double x);
QZ_EXPORT double RuntimeLog(double x); /* natural */
QZ_EXPORT double RuntimePow(double x, double y);
QZ_EXPORT double RuntimeSqrt(double x);
QZ_EXPORT double RuntimeCeil(double x);
QZ_EXPORT double RuntimeFloor(double x);
QZ_EXPORT double RuntimeRound(double x); /* halves away from zero */
QZ_EXPORT double RuntimeAbs(double x);
QZ_EXPORT int32_t RuntimeSign(double x); /* -1, 0 or 1; 0 for NaN */

/* The largest and the smallest of a, b and the elements of a Double array, which may be null. */
QZ_EXPORT double RuntimeMax(double a, double b, RuntimeArray* more);
QZ_EXPORT double RuntimeMin(double a, double b, RuntimeArray* more);

/* Random numbers between 0 and 1, both excluded. The same seed gives the same numbers; 0, as at the start, takes the
 * clock for a seed. srnd answers the seed so far, from which the numbers would have gone on. */
QZ_EXPORT double rnd(void);
QZ_EXPORT double srnd(double seed);

/* Truncated, and the nearest bound for what is out of range; NaN gives the smallest. */
QZ_EXPORT int32_t FPToInt(double value);
QZ_EXPORT int32_t SingleToInt(double value);
QZ_EXPORT double IntToFP(int32_t value);
