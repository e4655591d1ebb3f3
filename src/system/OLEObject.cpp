#include "system/OLEObject.h"

#include "qzruntime/system/OLEObject.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ExceptionClasses.h"

namespace qz {
namespace {
struct OLEObjectEvents {
  Event<RuntimeObject*(stringStorage*, RuntimeArray*)> EventTriggered{
      "EventTriggered(eventName As String, parameters() As Variant) As Variant"};
};
OLEObjectEvents OLEObjectHooks;

struct OLEParameter {
  RuntimeObject object;
  uint8_t passByref;
  int32_t position, type;
  RuntimeObject* value;
  RuntimeArray* values;
};

Raised RaiseNotSupported() {
  return RaiseExceptionClassWMessage(OLEExceptionClass(), "OLE not supported on this platform.", 1);
}

RuntimeObject* const kHeld = nullptr;  // by every object
}  // namespace

ObjectDefinition* OLEObjectClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "OLEObject",
       .objectSize = sizeof(RuntimeObject),
       .initializer = Code<OLEObjectConstructor>(),
       .finalizer = Code<OLEObjectDestructor>(),
       .methods =
           {Method<OLEObjectProgramIDConstructor>("OLEObject(programID As String)"),
            Method<OLEObjectNewInstanceConstructor>("OLEObject(programID As String, newInstance As Boolean)"),
            Method<OLEObjectInvoke>("Invoke(name As String) As Variant"),
            Method<OLEObjectInvokeNoReturnValue>("Invoke(name As String)"),
            Method<OLEObjectInvokeWithParams>("Invoke(nameOfFunction As String, parameters() As Variant) As Variant"),
            Method<OLEObjectInvokeWithParamsNoReturnValue>("Invoke(nameOfFunction As String, parameters() As Variant)"),
            Method<OLEObjectPropertyGetter, OLEObjectPropertySetter>("Value(name As String) As Variant"),
            Method<nullptr, OLEObjectPropertySetterWithValue>("Value(name As String, byvalue As Boolean) As Variant"),
            Method<nullptr, OLEObjectPropertySetterWithParameters>(
                "Value(name As String, parameters() As Variant) As Variant"),
            Method<OLEObjectPropertyArrayGetter>("ValueArray(name As String) As Variant()"),
            Method<OLEObjectPropertyArrayWithParametersGetter>(
                "ValueArray(name As String, parameters() As Variant) As Variant()"),
            Method<OLEObjectNoReturnOperatorLookup>(
                "Operator_Lookup(memberName As String, ParamArray params As Variant)"),
            Method<OLEObjectOperatorLookup, OLEObjectOperatorLookupSetterWithParameters>(
                "Operator_Lookup(memberName As String, ParamArray params As Variant) As Variant"),
            Method<OLEObjectOperatorConvert>("Operator_Convert() As Variant"),
            Method<OLEObjectOperatorCompare>("Operator_Compare(variant As Variant) As Integer"),
            Method<OLEObjectOperatorAdd>("Operator_Add(variant As Variant) As Variant"),
            Method<OLEObjectOperatorAddRight>("Operator_AddRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorSubtract>("Operator_Subtract(variant As Variant) As Variant"),
            Method<OLEObjectOperatorSubtractRight>("Operator_SubtractRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorMultiply>("Operator_Multiply(variant As Variant) As Variant"),
            Method<OLEObjectOperatorMultiplyRight>("Operator_MultiplyRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorDivide>("Operator_Divide(variant As Variant) As Variant"),
            Method<OLEObjectOperatorDivideRight>("Operator_DivideRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorIntegerDivide>("Operator_IntegerDivide(variant As Variant) As Variant"),
            Method<OLEObjectOperatorIntegerDivideRight>("Operator_IntegerDivideRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorModulo>("Operator_Modulo(variant As Variant) As Variant"),
            Method<OLEObjectOperatorModuloRight>("Operator_ModuloRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorNegate>("Operator_Negate() As Variant"),
            Method<OLEObjectOperatorAnd>("Operator_And(variant As Variant) As Variant"),
            Method<OLEObjectOperatorAnd>("Operator_AndRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorOr>("Operator_Or(variant As Variant) As Variant"),
            Method<OLEObjectOperatorOr>("Operator_OrRight(variant As Variant) As Variant"),
            Method<OLEObjectOperatorNot>("Operator_Not() As Variant"),
            Method<OLEObjectTypeName>("TypeName() As String")},
       .events = Events(OLEObjectHooks)});
  return definition;
}

ObjectDefinition* OLEParameterClass() {
  static ObjectDefinition* const definition =
      Define({.name = "OLEParameter",
              .objectSize = sizeof(OLEParameter),
              .finalizer = Code<OLEParameterDestructor>(),
              .properties = {Field("PassByref As Boolean", QZ_FIELD(OLEParameter, passByref)),
                             Field("Position As Integer", QZ_FIELD(OLEParameter, position)),
                             Field("Type As Integer", QZ_FIELD(OLEParameter, type))},
              .methods = {Method<OLEParameterValueGetter, OLEParameterValueSetter>("Value() As Variant"),
                          Method<nullptr, OLEParameterValueArraySetter>("ValueArray() As Variant()")}});
  return definition;
}

QZ_EXPORT void OLEObjectConstructor(RuntimeObject*) {}
QZ_EXPORT void OLEObjectProgramIDConstructor(RuntimeObject*, stringStorage*) {}
QZ_EXPORT void OLEObjectNewInstanceConstructor(RuntimeObject*, stringStorage*, uint8_t) {}
QZ_EXPORT void OLEObjectDestructor(RuntimeObject*) {}

QZ_EXPORT RuntimeObject* OLEObjectInvoke(RuntimeObject*, stringStorage*) { return RaiseNotSupported(); }
QZ_EXPORT void OLEObjectInvokeNoReturnValue(RuntimeObject*, stringStorage*) { return void(RaiseNotSupported()); }
QZ_EXPORT RuntimeObject* OLEObjectInvokeWithParams(RuntimeObject*, stringStorage*, RuntimeArray*) {
  return RaiseNotSupported();
}
QZ_EXPORT void OLEObjectInvokeWithParamsNoReturnValue(RuntimeObject*, stringStorage*, RuntimeArray*) {
  return void(RaiseNotSupported());
}
QZ_EXPORT RuntimeObject* OLEObjectPropertyGetter(RuntimeObject*, stringStorage*) { return RaiseNotSupported(); }
QZ_EXPORT void OLEObjectPropertySetter(RuntimeObject*, stringStorage*, RuntimeObject*) {
  return void(RaiseNotSupported());
}
QZ_EXPORT void OLEObjectPropertySetterWithValue(RuntimeObject*, stringStorage*, uint8_t, RuntimeObject*) {
  return void(RaiseNotSupported());
}
QZ_EXPORT void OLEObjectPropertySetterWithParameters(RuntimeObject*, stringStorage*, RuntimeArray*, RuntimeObject*) {
  return void(RaiseNotSupported());
}
QZ_EXPORT RuntimeArray* OLEObjectPropertyArrayGetter(RuntimeObject*, stringStorage*) { return RaiseNotSupported(); }
QZ_EXPORT RuntimeArray* OLEObjectPropertyArrayWithParametersGetter(RuntimeObject*, stringStorage*, RuntimeArray*) {
  return RaiseNotSupported();
}
QZ_EXPORT void OLEObjectNoReturnOperatorLookup(RuntimeObject*, stringStorage*, RuntimeArray*) {
  return void(RaiseNotSupported());
}
QZ_EXPORT RuntimeObject* OLEObjectOperatorLookup(RuntimeObject*, stringStorage*, RuntimeArray*) {
  return RaiseNotSupported();
}
QZ_EXPORT void OLEObjectOperatorLookupSetterWithParameters(RuntimeObject*, stringStorage*, RuntimeArray*,
                                                           RuntimeObject*) {
  return void(RaiseNotSupported());
}

QZ_EXPORT RuntimeObject* OLEObjectOperatorConvert(RuntimeObject* object) { return ObjectToVariant(object); }
QZ_EXPORT int32_t OLEObjectOperatorCompare(RuntimeObject* object, RuntimeObject* value) {
  return VariantCompare(object, value);
}
#define QZ_OPERATOR(name)                                                                         \
  QZ_EXPORT RuntimeObject* OLEObjectOperator##name(RuntimeObject*, RuntimeObject* value) {        \
    return Variant##name(kHeld, value);                                                           \
  }                                                                                               \
  QZ_EXPORT RuntimeObject* OLEObjectOperator##name##Right(RuntimeObject*, RuntimeObject* value) { \
    return Variant##name(value, kHeld);                                                           \
  }
QZ_OPERATOR(Add)
QZ_OPERATOR(Subtract)
QZ_OPERATOR(Multiply)
QZ_OPERATOR(Divide)
QZ_OPERATOR(IntegerDivide)
QZ_OPERATOR(Modulo)
#undef QZ_OPERATOR
QZ_EXPORT RuntimeObject* OLEObjectOperatorNegate(RuntimeObject*) { return VariantNegate(kHeld); }
QZ_EXPORT RuntimeObject* OLEObjectOperatorAnd(RuntimeObject*, RuntimeObject* value) { return VariantAnd(kHeld, value); }
QZ_EXPORT RuntimeObject* OLEObjectOperatorOr(RuntimeObject*, RuntimeObject* value) { return VariantOr(kHeld, value); }
QZ_EXPORT RuntimeObject* OLEObjectOperatorNot(RuntimeObject*) { return VariantNot(kHeld); }
QZ_EXPORT stringStorage* OLEObjectTypeName(RuntimeObject*) { return nullptr; }

QZ_EXPORT void OLEParameterDestructor(RuntimeObject* parameter) {
  objSetter(parameter, offsetof(OLEParameter, value), nullptr);
  arraySetter(parameter, offsetof(OLEParameter, values), nullptr);
}
QZ_EXPORT RuntimeObject* OLEParameterValueGetter(RuntimeObject* parameter) {
  return objGetter(parameter, offsetof(OLEParameter, value));
}
QZ_EXPORT void OLEParameterValueSetter(RuntimeObject* parameter, RuntimeObject* value) {
  objSetter(parameter, offsetof(OLEParameter, value), value);
}
QZ_EXPORT void OLEParameterValueArraySetter(RuntimeObject* parameter, RuntimeArray* values) {
  arraySetter(parameter, offsetof(OLEParameter, values), values);
}
}  // namespace qz
