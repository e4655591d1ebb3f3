/* System: the machine and the process that an application runs in. The functions take the System object, which they
 * don't need. Accessors take a parameter, which is 0. In a console application, which opens no display, what asks the
 * screen or the keyboard answers 0.
 *
 * Other members are functions of their own subjects: serial ports, cursors, libraries, MTKeyChain.h,
 * NetworkInterface.h, systemlog.h. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* getSystemObject(void); /* a new one */

QZ_EXPORT int32_t getMouseX(RuntimeObject* system, intptr_t parameter); /* on the screen */
QZ_EXPORT int32_t getMouseY(RuntimeObject* system, intptr_t parameter);
/* Anywhere on it. What the handler of a press draws in a loop that asks for this is seen meanwhile. */
QZ_EXPORT uint8_t getMouseDown(RuntimeObject* system, intptr_t parameter);

/* The script of the keyboard layout, by the number of its encoding on the old Mac: kCharsetMacRoman,
 * kCharsetMacCyrillic and so on (strings/charsets.h). Setting it chooses the user's first layout of that script. */
QZ_EXPORT int32_t systemGetKeyScript(RuntimeObject* system, intptr_t parameter);
QZ_EXPORT void systemSetKeyScript(RuntimeObject* system, intptr_t parameter, int32_t script);

QZ_EXPORT uint32_t systemPixel(RuntimeObject* system, int32_t x, int32_t y); /* of the screen, 0x00RRGGBB */

QZ_EXPORT double SystemGetPenPressure(RuntimeObject* system, intptr_t parameter); /* 0 to 100 */
enum { kPenTypeNone = 0, kPenTypeTip = 1, kPenTypeEraser = 2 };
QZ_EXPORT int32_t SystemGetPenType(RuntimeObject* system, intptr_t parameter);
QZ_EXPORT uint8_t SystemGetPenButton(RuntimeObject* system, int32_t index); /* 0 to 31 */

/* 0 and `*result` 0 for a question that nobody knows. */
QZ_EXPORT uint8_t systemGestalt(RuntimeObject* system, stringStorage* code, int32_t* result);

/* The arguments with spaces between them: always the same text, as of the first call. */
QZ_EXPORT stringStorage* SystemGetCommandLine(RuntimeObject* system);

QZ_EXPORT stringStorage* SystemGetEnvVariable(RuntimeObject* system, stringStorage* name);
QZ_EXPORT void SystemSetEnvVariable(RuntimeObject* system, stringStorage* name, stringStorage* value);

/* From "de.lproj/Localizable.strings" beside the application, in the first language of the user's that it has. */
QZ_EXPORT stringStorage* SystemGetLocalizedString(RuntimeObject* system, stringStorage* name,
                                                  stringStorage* defaultValue);

QZ_EXPORT RuntimeObject* systemGetQTInstallStatus(RuntimeObject* system, intptr_t parameter);
QZ_EXPORT uint8_t QTInstalledGetter(RuntimeObject* status, intptr_t parameter);
