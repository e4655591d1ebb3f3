/* The functions behind the Control class, the root of all controls. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeControlInitializer(RuntimeObject* control);
QZ_EXPORT void RuntimeControlFinalizer(RuntimeObject* control);
QZ_EXPORT RuntimeObject* controlWindowGetter(RuntimeObject* control, intptr_t parameter); /* that it was added to */

/* The functions behind the RectControl class. */
QZ_EXPORT void controlMouseCursorSetter(RuntimeObject* control, intptr_t parameter, RuntimeObject* cursor);
