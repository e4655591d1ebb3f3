/* Accessors for properties that a control and its pane both keep. The parameter comes from the class's table. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* paneStringGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void paneStringSetter(RuntimeObject* control, intptr_t parameter, stringStorage* value);
QZ_EXPORT uint8_t paneBoolGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void paneBoolSetter(RuntimeObject* control, intptr_t parameter, uint8_t value);
QZ_EXPORT int32_t paneIntGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void paneIntSetter(RuntimeObject* control, intptr_t parameter, int32_t value);
QZ_EXPORT int32_t paneShortGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void paneShortSetter(RuntimeObject* control, intptr_t parameter, int32_t value);
QZ_EXPORT RuntimeObject* paneObjGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void paneObjSetter(RuntimeObject* control, intptr_t parameter, RuntimeObject* value);
