/* MessageDialog, a question with up to three buttons, and MsgBox, which asks it in one line.
 *
 * A question that nobody answers counts as cancelled: when its window is closed, when the application ends meanwhile,
 * and in a console application, where the text goes to standard error.
 *
 * Who is typing when a dialog comes up hasn't read it. So all its keys, Escape too, do nothing until half a second has
 * passed without one. The mouse works at once. */
#pragma once
#include "qzruntime/abi.h"

/* Icon. Another value raises OutOfBoundsException. */
enum { GraphicNone = -1, GraphicNote = 0, GraphicCaution = 1, GraphicStop = 2, GraphicQuestion = 3 };

QZ_EXPORT void MessageDialogInitializer(RuntimeObject* dialog);
QZ_EXPORT void MessageDialogFinalizer(RuntimeObject* dialog);
QZ_EXPORT int32_t MDIconGetter(RuntimeObject* dialog, intptr_t parameter);
QZ_EXPORT void MDIconSetter(RuntimeObject* dialog, intptr_t parameter, int32_t icon);

/* The dialog's buttons, which are objects. At first only the action button is seen, which Return presses. Escape
 * presses the cancel button where that is visible, and otherwise only answers a dialog that has no choice. "Save
 * changes?" has all three: Save is the action, Don't Save the alternate. */
enum { kMDCancelButton = 0, kMDActionButton = 1, kMDAlternateActionButton = 2 };
QZ_EXPORT RuntimeObject* MDButtonGetter(RuntimeObject* dialog, intptr_t button);

/* Answer the button that was pressed, the same object that MDButtonGetter answers, with a reference for the caller. A
 * question that counts as cancelled answers the cancel button, whether or not it is visible. Within a window the dialog
 * is its sheet; a Nil parent makes no difference. */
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

/* `buttons` is a sum of what buttons there are, an icon, and which button Return presses: without one of the last two
 * the first. */
enum {
  kMsgBoxOK = 0,
  kMsgBoxOKCancel = 1,
  kMsgBoxAbortRetryIgnore = 2,
  kMsgBoxYesNoCancel = 3,
  kMsgBoxYesNo = 4,
  kMsgBoxRetryCancel = 5,

  kMsgBoxStop = 0x10,
  kMsgBoxQuestion = 0x20,
  kMsgBoxCaution = 0x30,
  kMsgBoxNote = 0x40,

  kMsgBoxSecondIsDefault = 0x100,
  kMsgBoxThirdIsDefault = 0x200
};
/* The answer. Where nobody gives one it is kMsgBoxPressedCancel, also without such a button; but of Abort, Retry and
 * Ignore it is Abort. */
enum {
  kMsgBoxPressedOK = 1,
  kMsgBoxPressedCancel = 2,
  kMsgBoxPressedAbort = 3,
  kMsgBoxPressedRetry = 4,
  kMsgBoxPressedIgnore = 5,
  kMsgBoxPressedYes = 6,
  kMsgBoxPressedNo = 7
};
QZ_EXPORT int32_t VB_RuntimeMsgBox(stringStorage* message, int32_t buttons, stringStorage* title);

/* True: no message is shown, and each counts as cancelled. For whoever ends the application from outside. */
QZ_EXPORT uint8_t gDebugKilling;
