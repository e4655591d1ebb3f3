/* Keyboard: which keys are down, and what they are called. The functions take the Keyboard object, which they don't
 * need.
 *
 * Modifiers go by their bits: 0x100 Command, which is the Control key here; 0x200 Shift; 0x800 Option, which is Alt;
 * 0x1000 Control, which is Super. -1 stands for the key of menu shortcuts, -2 for that of their alternates. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* getKeyboardObject(void); /* a new one */

QZ_EXPORT uint8_t modifierKeyGetter(RuntimeObject* keyboard, intptr_t modifier);      /* at the last event */
QZ_EXPORT uint8_t asyncModifierKeyGetter(RuntimeObject* keyboard, intptr_t modifier); /* now */

/* Key codes go by what a key types on a US keyboard, wherever the user's layout has that. In one of 0x10000 and more
 * the upper half is the code plus 1. A negative one raises OutOfBoundsException. */
QZ_EXPORT uint8_t keyboardAsyncKeyDown(RuntimeObject* keyboard, int32_t keyCode);
QZ_EXPORT stringStorage* keyboardKeyName(RuntimeObject* keyboard, int32_t keyCode); /* "Esc", "a" */
