/* MDIWindow, the frame around all windows of an application. Desktops have none: it only keeps what it is told.
 *
 * Where accessors take a parameter, it is 0 if nothing else is said. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/layout.h"

QZ_EXPORT void MDIWindowConstructor(RuntimeObject* window);
QZ_EXPORT void MDIWindowDestructor(RuntimeObject* window);

/* `side` is kBoundsLeft and so on. */
QZ_EXPORT int32_t MDIWindowPosGetter(RuntimeObject* window, intptr_t side);
QZ_EXPORT void MDIWindowPosSetter(RuntimeObject* window, intptr_t side, int32_t value);

QZ_EXPORT stringStorage* MDIWindowTitleGetter(RuntimeObject* window, intptr_t parameter); /* always empty */
QZ_EXPORT void MDIWindowTitleSetter(RuntimeObject* window, intptr_t parameter, stringStorage* title);
QZ_EXPORT uint8_t MDIWindowVisibleGetter(RuntimeObject* window, intptr_t parameter);
QZ_EXPORT void MDIWindowVisibleSetter(RuntimeObject* window, intptr_t parameter, uint8_t visible);
QZ_EXPORT int32_t MDIWindowHandleGetter(RuntimeObject* window, intptr_t parameter); /* always 0 */

QZ_EXPORT void MDIWindowMaximize(RuntimeObject* window);
QZ_EXPORT void MDIWindowMinimize(RuntimeObject* window);
QZ_EXPORT void MDIWindowRestore(RuntimeObject* window);
