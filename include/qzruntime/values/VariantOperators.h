/* Operators of Variants. Two operands are computed or compared in a type that suits both: 1 + 2.5 in Double, "10" and 9
 * as text.
 *
 * Operators answer a new Variant with a reference for the caller. Arithmetic with Nil raises NilObjectException, a pair
 * without a common type TypeMismatchException; then the result is Nil. */
#pragma once
#include "qzruntime/abi.h"

/* Below, at or above 0. Nil comes last and True before False; different objects are never equal. Where there is no
 * common type, VariantEqual answers 0 and raises nothing: a Dictionary may hold keys of any types. */
QZ_EXPORT int32_t VariantCompare(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT uint8_t VariantEqual(RuntimeObject* a, RuntimeObject* b);

/* Integers wrap; dividing them by 0 gives 0. With text, VariantAdd joins; the others read it as a number. */
QZ_EXPORT RuntimeObject* VariantAdd(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantSubtract(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantMultiply(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantDivide(RuntimeObject* a, RuntimeObject* b); /* a Double, or a Currency */
QZ_EXPORT RuntimeObject* VariantIntegerDivide(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantModulo(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantPower(RuntimeObject* a, RuntimeObject* b); /* of Integers an Integer: 2 ^ -1 is 0 */

/* Where the Variant stands on the right: VariantSubtractRight(a, b) is b - a. */
QZ_EXPORT RuntimeObject* VariantAddRight(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantSubtractRight(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantDivideRight(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantIntegerDivideRight(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantModuloRight(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantPowerRight(RuntimeObject* a, RuntimeObject* b);

/* Nil counts as 0 and as False here. The second operand of And and Or is converted only when it matters. */
QZ_EXPORT RuntimeObject* VariantNegate(RuntimeObject* a);
QZ_EXPORT RuntimeObject* VariantAnd(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantOr(RuntimeObject* a, RuntimeObject* b);
QZ_EXPORT RuntimeObject* VariantNot(RuntimeObject* a);

/* A number, or text that is one in the user's own writing. */
QZ_EXPORT uint8_t RuntimeIsNumeric(RuntimeObject* variant);
