/* The functions behind the PushButton class. All properties can be set before the button's window opens.
 *
 * An "&" in the caption isn't shown, except in front of a space, and "&&" shows one. It does nothing else: the letter
 * behind it is neither underlined nor a shortcut. In message dialogs it is both (ui/MessageDialog.h). */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void PushButtonCreatePane(RuntimeObject* button);
QZ_EXPORT void PushButtonDestructor(RuntimeObject* button);

QZ_EXPORT stringStorage* pushButtonTitleGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonTitleSetter(RuntimeObject* button, intptr_t parameter, stringStorage* caption);
QZ_EXPORT uint8_t pushButtonDefaultGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonDefaultSetter(RuntimeObject* button, intptr_t parameter, uint8_t isDefault); /* for Return */
QZ_EXPORT uint8_t pushButtonCancelGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonCancelSetter(RuntimeObject* button, intptr_t parameter, uint8_t isCancel); /* for Escape */

/* The caption's font. An empty name is the system's, a size of 0 the font's usual one. */
QZ_EXPORT stringStorage* pushButtonTextFontGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonTextFontSetter(RuntimeObject* button, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t pushButtonTextSizeGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonTextSizeSetter(RuntimeObject* button, intptr_t parameter, int32_t size);
QZ_EXPORT uint8_t pushButtonBoldGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonBoldSetter(RuntimeObject* button, intptr_t parameter, uint8_t bold);
QZ_EXPORT uint8_t pushButtonItalicGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonItalicSetter(RuntimeObject* button, intptr_t parameter, uint8_t italic);
QZ_EXPORT uint8_t pushButtonUnderlineGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void pushButtonUnderlineSetter(RuntimeObject* button, intptr_t parameter, uint8_t underline);

/* Objects whose PerformAction is called before the button's own Action, the newest first. */
QZ_EXPORT void pbAddActionNotificationReceiver(RuntimeObject* button, RuntimeObject* receiver);
QZ_EXPORT void pbRemoveActionNotificationReceiver(RuntimeObject* button, RuntimeObject* receiver);

/* Shows an enabled button pressed for a tenth of a second, and is a click. Nothing happens before its window opens. */
QZ_EXPORT void pushButtonPush(RuntimeObject* button);
