/* What compiled code calls around its controls. */
#pragma once
#include "qzruntime/abi.h"

/* While the application sets it, a bevel button doesn't let the main loop go on before the mouse button is up. */
QZ_EXPORT uint8_t gFloaterEvent;

/* Sets many properties. Each entry of the data: the index in the class's property table (2 bytes), then the value by
 * the type in the property's key: b 1 byte, c 3 (red, green, blue), i 4, f4 4, f8 8, s 4 for the length and then UTF-8.
 * All numbers are big-endian. It stops at the first entry that can't be set. */
QZ_EXPORT void RuntimeMassPropertySetter(RuntimeObject* object, stringStorage* data);

/* For a handler that was written on a window for one of its controls: Me becomes what Self was, and Self the window,
 * the container of that class, or the given object. The handler releases the new Self in the end, which is answered
 * too. */
QZ_EXPORT RuntimeObject* RuntimeExchangeSelfAndMe(RuntimeObject** self, RuntimeObject** me);
QZ_EXPORT RuntimeObject* RuntimeExchangeSelfAndMeClass(RuntimeObject** self, RuntimeObject** me,
                                                       RuntimeClass* container);
QZ_EXPORT RuntimeObject* RuntimeExchangeSelfAndMeObj(RuntimeObject** self, RuntimeObject** me, RuntimeObject* object);

/* For this one object. An event that it doesn't have is left out. */
QZ_EXPORT void RuntimeInstallInstanceEventHandler(RuntimeObject* target, stringStorage* eventName, void* handler);
