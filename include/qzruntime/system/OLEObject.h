/* OLEObject and OLEParameter: classes of another platform, so that programs for both can be compiled.
 *
 * An OLEObject can be made, but it is connected to nothing: using it raises OLEException, "OLE not supported on this
 * platform.", 1. Its operators compute with Nil. An OLEParameter is plain data. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void OLEObjectConstructor(RuntimeObject* object); /* this and the next three do nothing */
QZ_EXPORT void OLEObjectProgramIDConstructor(RuntimeObject* object, stringStorage* programID);
QZ_EXPORT void OLEObjectNewInstanceConstructor(RuntimeObject* object, stringStorage* programID, uint8_t newInstance);
QZ_EXPORT void OLEObjectDestructor(RuntimeObject* object);

QZ_EXPORT RuntimeObject* OLEObjectInvoke(RuntimeObject* object, stringStorage* name);
QZ_EXPORT void OLEObjectInvokeNoReturnValue(RuntimeObject* object, stringStorage* name);
QZ_EXPORT RuntimeObject* OLEObjectInvokeWithParams(RuntimeObject* object, stringStorage* name,
                                                   RuntimeArray* parameters);
QZ_EXPORT void OLEObjectInvokeWithParamsNoReturnValue(RuntimeObject* object, stringStorage* name,
                                                      RuntimeArray* parameters);
QZ_EXPORT RuntimeObject* OLEObjectPropertyGetter(RuntimeObject* object, stringStorage* name);
QZ_EXPORT void OLEObjectPropertySetter(RuntimeObject* object, stringStorage* name, RuntimeObject* value);
QZ_EXPORT void OLEObjectPropertySetterWithValue(RuntimeObject* object, stringStorage* name, uint8_t byValue,
                                                RuntimeObject* value);
QZ_EXPORT void OLEObjectPropertySetterWithParameters(RuntimeObject* object, stringStorage* name,
                                                     RuntimeArray* parameters, RuntimeObject* value);
QZ_EXPORT RuntimeArray* OLEObjectPropertyArrayGetter(RuntimeObject* object, stringStorage* name);
QZ_EXPORT RuntimeArray* OLEObjectPropertyArrayWithParametersGetter(RuntimeObject* object, stringStorage* name,
                                                                   RuntimeArray* parameters);
QZ_EXPORT void OLEObjectNoReturnOperatorLookup(RuntimeObject* object, stringStorage* name, RuntimeArray* parameters);
QZ_EXPORT RuntimeObject* OLEObjectOperatorLookup(RuntimeObject* object, stringStorage* name, RuntimeArray* parameters);
QZ_EXPORT void OLEObjectOperatorLookupSetterWithParameters(RuntimeObject* object, stringStorage* name,
                                                           RuntimeArray* parameters, RuntimeObject* value);

/* On what the object holds, which is Nil; ...Right where it stands on the right. */
QZ_EXPORT RuntimeObject* OLEObjectOperatorConvert(RuntimeObject* object); /* the object itself */
QZ_EXPORT int32_t OLEObjectOperatorCompare(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorAdd(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorAddRight(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorSubtract(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorSubtractRight(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorMultiply(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorMultiplyRight(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorDivide(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorDivideRight(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorIntegerDivide(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorIntegerDivideRight(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorModulo(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorModuloRight(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorNegate(RuntimeObject* object);
QZ_EXPORT RuntimeObject* OLEObjectOperatorAnd(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorOr(RuntimeObject* object, RuntimeObject* value);
QZ_EXPORT RuntimeObject* OLEObjectOperatorNot(RuntimeObject* object);
QZ_EXPORT stringStorage* OLEObjectTypeName(RuntimeObject* object);

QZ_EXPORT void OLEParameterDestructor(RuntimeObject* parameter);
QZ_EXPORT RuntimeObject* OLEParameterValueGetter(RuntimeObject* parameter); /* also once an array has been set */
QZ_EXPORT void OLEParameterValueSetter(RuntimeObject* parameter, RuntimeObject* value);
QZ_EXPORT void OLEParameterValueArraySetter(RuntimeObject* parameter, RuntimeArray* values);
