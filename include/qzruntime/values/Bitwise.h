/* The Bitwise module. `more` is a UInt64 array, or null. Shifts stay in the lowest `bits` bits, those above keep their
 * places; more than 64 bits raise UnsupportedFormatException. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT uint64_t RuntimeBitwiseAnd(uint64_t a, uint64_t b, RuntimeArray* more);
QZ_EXPORT uint64_t RuntimeBitwiseOr(uint64_t a, uint64_t b, RuntimeArray* more);
QZ_EXPORT uint64_t RuntimeBitwiseXor(uint64_t a, uint64_t b, RuntimeArray* more);
QZ_EXPORT uint64_t RuntimeBitwiseShiftLeft(uint64_t value, int32_t shift, int32_t bits);
QZ_EXPORT uint64_t RuntimeBitwiseShiftRight(uint64_t value, int32_t shift, int32_t bits);
QZ_EXPORT uint64_t RuntimeOnesCompliment(uint64_t value);
