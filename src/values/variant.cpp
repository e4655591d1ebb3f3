/*
 * Defines the Variant class with its members and answers a Variant's type and hash. A Variant is a
 * plain object reference: null is Nil, numbers and texts sit in box classes, and dates and other
 * objects stand for themselves. VarType and VariantHash test frequent boxes first and then ask
 * TraitsOf, which knows how the object's class behaves. The operators and conversions entered in
 * the class are plain functions with the Variant as their first argument.
 */
#include "values/variant.h"

#include "runtime/CallApplication.h"
#include "values/DateImp/DateCommon.h"
#include "values/VariantBoxes.h"
#include "values/VariantConversions.h"

namespace qz {
ObjectDefinition* VariantClass() {
  // Built at the first call and kept from then on, as a function's static. Multiply, And and Or
  // enter the same function for their Right forms, whereas Add, Subtract, Divide, IntegerDivide,
  // Modulo and Power need one that puts the operands back in order.
  static ObjectDefinition* const definition = Define(
      {.name = "Variant",
       .objectSize = sizeof(RuntimeObject),
       .properties = {Property<variantTypeGetter>("Type As Integer"),
                      Property<variantIsNumericGetter>("IsNumeric As Boolean"),
                      Property<variantIsNullGetter>("IsNull As Boolean"),
                      Property<variantHashGetter>("Hash As Integer")},
       .methods = {Method<VariantEqual>("Equals(variant As Variant) As Boolean"),
                   Method<VariantToInt32>("Int32Value() As Integer"),
                   Method<VariantToUInt32>("UInt32Value() As UInt32"),
                   Method<VariantToInt64>("Int64Value() As Int64"),
                   Method<VariantToUInt64>("UInt64Value() As UInt64"),
                   Method<VariantToInt32>("IntegerValue() As Integer"),
                   Method<VariantToColor>("ColorValue() As Color"),
                   Method<VariantToSingle>("SingleValue() As Single"),
                   Method<VariantToDouble>("DoubleValue() As Double"),
                   Method<VariantToObject>("ObjectValue() As Object"),
                   Method<VariantToString>("StringValue() As String"),
                   Method<VariantToBoolean>("BooleanValue() As Boolean"),
                   Method<VariantToDate>("DateValue() As Date"),
                   Method<VariantCompare>("Operator_Compare(variant As Variant) As Integer"),
                   Method<VariantAdd>("Operator_Add(variant As Variant) As Variant"),
                   Method<VariantSubtract>("Operator_Subtract(variant As Variant) As Variant"),
                   Method<VariantMultiply>("Operator_Multiply(variant As Variant) As Variant"),
                   Method<VariantDivide>("Operator_Divide(variant As Variant) As Variant"),
                   Method<VariantIntegerDivide>("Operator_IntegerDivide(variant As Variant) As Variant"),
                   Method<VariantModulo>("Operator_Modulo(variant As Variant) As Variant"),
                   Method<VariantNegate>("Operator_Negate() As Variant"),
                   Method<VariantPower>("Operator_Power(variant As Variant) As Variant"),
                   Method<VariantAddRight>("Operator_AddRight(variant As Variant) As Variant"),
                   Method<VariantSubtractRight>("Operator_SubtractRight(variant As Variant) As Variant"),
                   Method<VariantMultiply>("Operator_MultiplyRight(variant As Variant) As Variant"),
                   Method<VariantDivideRight>("Operator_DivideRight(variant As Variant) As Variant"),
                   Method<VariantIntegerDivideRight>("Operator_IntegerDivideRight(variant As Variant) As Variant"),
                   Method<VariantModuloRight>("Operator_ModuloRight(variant As Variant) As Variant"),
                   Method<VariantPowerRight>("Operator_PowerRight(variant As Variant) As Variant"),
                   Method<VariantAnd>("Operator_And(variant As Variant) As Variant"),
                   Method<VariantAnd>("Operator_AndRight(variant As Variant) As Variant"),
                   Method<VariantOr>("Operator_Or(variant As Variant) As Variant"),
                   Method<VariantOr>("Operator_OrRight(variant As Variant) As Variant"),
                   Method<VariantNot>("Operator_Not() As Variant")}});
  return definition;
}

QZ_EXPORT int32_t VarType(RuntimeObject* variant) {
  if (!variant) return kVariantNil;
  if (Holds<int32_t>(variant)) return kVariantInteger;  // the most frequent, at once
  if (Holds<double>(variant)) return kVariantDouble;
  if (Holds<stringStorage*>(variant)) return kVariantString;
  // Reaches the less frequent boxes, dates and objects alike, so a new box class needs its code in
  // its traits rather than here.
  return TraitsOf(variant).type;
}
QZ_EXPORT uint8_t IsNull(RuntimeObject* variant) { return !variant; }

QZ_EXPORT uint32_t VariantHash(RuntimeObject* variant) {
  // Nil has no class to ask, so it is settled before the class or its traits are used.
  if (!variant) return 0;
  if (Holds<int32_t>(variant)) return Int32ObjectHash(variant);  // the most frequent, at once
  if (Holds<stringStorage*>(variant)) return StringObjectHash(variant);
  const VariantTraits& traits = TraitsOf(variant);
  // A hash method comes first, ahead of the date and address hashes below. A box's hash is called
  // directly, while one written by the application goes through CallApplication.
  if (auto hash = reinterpret_cast<uint32_t (*)(RuntimeObject*)>(traits.hash))
    return traits.isBox() ? hash(variant) : CallApplication(hash, variant).result;
  // Two date objects with the same total seconds hash alike, although they are different objects.
  if (traits.type == kVariantDate) return HashWords(std::bit_cast<uint64_t>(dateTotalSecondsGetter(variant, 0)));
  // By identity, in keeping with CompareInCommonType, which compares such objects by address. The
  // hash holds as long as the object lives.
  return HashWords(uint64_t{reinterpret_cast<uintptr_t>(variant)});
}

// Dates and objects are their own Variants: nothing is copied, and the caller gets the same object
// with one more reference to release.
QZ_EXPORT RuntimeObject* DateToVariant(RuntimeObject* date) { return RuntimeLockObject(date); }
QZ_EXPORT RuntimeObject* ObjectToVariant(RuntimeObject* object) { return RuntimeLockObject(object); }

// The unused second argument is the parameter that property getters receive.
QZ_EXPORT int32_t variantTypeGetter(RuntimeObject* variant, intptr_t) { return VarType(variant); }
QZ_EXPORT uint8_t variantIsNumericGetter(RuntimeObject* variant, intptr_t) { return RuntimeIsNumeric(variant); }
QZ_EXPORT uint8_t variantIsNullGetter(RuntimeObject* variant, intptr_t) { return IsNull(variant); }
QZ_EXPORT uint32_t variantHashGetter(RuntimeObject* variant, intptr_t) { return VariantHash(variant); }
}  // namespace qz
