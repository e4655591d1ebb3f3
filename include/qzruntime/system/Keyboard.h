/* Keyboard: which keys are down, and what they are called. The functions take the Keyboard object, which they don't
 * need. Modifiers and keys have their names in keys.h. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/keys.h"

QZ_EXPORT RuntimeObject* getKeyboardObject(void); /* a new one */

/* What menu shortcuts have, and their alternates, instead of one of keys.h. */
enum { kMenuShortcutKey = -1, kAlternateMenuShortcutKey = -2 };
QZ_EXPORT uint8_t modifierKeyGetter(RuntimeObject* keyboard, intptr_t modifier);      /* at the last event */
QZ_EXPORT uint8_t asyncModifierKeyGetter(RuntimeObject* keyboard, intptr_t modifier); /* now; never kAlphaLock */

/* Key codes go by what a key types on a US keyboard, wherever the user's layout has that. Other keys go by their
 * place. In one of 0x10000 and more the upper half is the code plus 1. A negative one raises OutOfBoundsException. */
QZ_EXPORT uint8_t keyboardAsyncKeyDown(RuntimeObject* keyboard, int32_t keyCode);
QZ_EXPORT stringStorage* keyboardKeyName(RuntimeObject* keyboard, int32_t keyCode); /* "Esc", "a" */
