/* MessageDialog, a question with up to three buttons, and MsgBox, which asks it in one line.
 *
 * A question that nobody answers counts as cancelled: when its window is closed, when the application ends meanwhile,
 * and in a console application, where the text goes to standard error. */
#pragma once
#include "qzruntime/abi.h"

/* Icon. Another value raises OutOfBoundsException. */
enum { GraphicNone = -1, GraphicNote = 0, GraphicCaution = 1, GraphicStop = 2, GraphicQuestion = 3 };

QZ_EXPORT void MessageDialogInitializer(RuntimeObject* dialog);
QZ_EXPORT void MessageDialogFinalizer(RuntimeObject* dialog);
QZ_EXPORT int32_t MDIconGetter(RuntimeObject* dialog, intptr_t parameter);
QZ_EXPORT void MDIconSetter(RuntimeObject* dialog, intptr_t parameter, int32_t icon);
QZ_EXPORT RuntimeObject* MDButtonGetter(RuntimeObject* dialog, intptr_t button); /* numbered as below */

/* Answer the button that was pressed. Within a window the dialog is its sheet; a Nil parent makes no difference. */
QZ_EXPORT RuntimeObject* MessageDialogShowModal(RuntimeObject* dialog);
QZ_EXPORT RuntimeObject* MessageDialogShowModalWithin(RuntimeObject* dialog, RuntimeObject* parent);

/* MessageDialogButton, whose dialog may be gone: then it reads as False and empty. One button at most is the default,
 * which Return presses, and one is pressed by Escape; False takes that from whichever has it. The action button is
 * always visible. In the caption "&" marks the letter that presses the button. */
enum { kMDBVisible = 0, kMDBDefault = 1, kMDBCancel = 2 }; /* the parameter */
QZ_EXPORT uint8_t MDBBooleanGetter(RuntimeObject* button, intptr_t property);
QZ_EXPORT void MDBBooleanSetter(RuntimeObject* button, intptr_t property, uint8_t value);
QZ_EXPORT stringStorage* MDBCaptionGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void MDBCaptionSetter(RuntimeObject* button, intptr_t parameter, stringStorage* caption);

/* ---- MsgBox. Two carriage returns in the text, not at its start, begin an explanation. Each button is also pressed
 * by its first letter ---- */

QZ_EXPORT void RuntimeMsgBox(stringStorage* message);
QZ_EXPORT void MessageBox(stringStorage* message); /* the same */

/* `buttons` is a sum: 0 OK, 1 OK and Cancel, 2 Abort, Retry and Ignore, 3 Yes, No and Cancel, 4 Yes and No, 5 Retry and
 * Cancel; the icon: 0x10 stop, 0x20 question, 0x30 caution, 0x40 note; the default: 0x100 the second button, 0x200 the
 * third. Answers 1 OK, 2 Cancel, 3 Abort, 4 Retry, 5 Ignore, 6 Yes or 7 No. */
QZ_EXPORT int32_t VB_RuntimeMsgBox(stringStorage* message, int32_t buttons, stringStorage* title);

/* True: no message is shown, and each counts as cancelled. For whoever ends the application from outside. */
QZ_EXPORT uint8_t gDebugKilling;
