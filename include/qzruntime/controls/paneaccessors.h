/* Accessors for fields of a control whose pane draws what they hold: a change is drawn in the next update. The
 * parameter is the offset of the field in the instance. */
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
