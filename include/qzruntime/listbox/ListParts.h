/* What a Listbox has to bind to. getBoundPart answers an object for each of these names, regardless of case:
 *
 *   gotFocusAction, lostFocusAction   tell when the list gets the keys, and when it loses them
 *   getSelectionProvider              whether a row is selected
 *   columnValueProvider_2             the text of the first selected row in column 2
 *
 * The last two tell of each change of the selection. They are there from when the window has opened. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* listGetBoundPart(RuntimeObject* list, stringStorage* name); /* Nil for other names */

QZ_EXPORT void listboxActionDestructor(RuntimeObject* part);
QZ_EXPORT void lbaAddActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);
QZ_EXPORT void lbaRemoveActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);

QZ_EXPORT void listSelectionDestructor(RuntimeObject* part);
QZ_EXPORT void listSelectionAddDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);
QZ_EXPORT void listSelectionRemoveDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);
QZ_EXPORT uint8_t listSelectionGetBoolean(RuntimeObject* part);
QZ_EXPORT void listSelectionSetBoolean(RuntimeObject* part, uint8_t value); /* does nothing */
QZ_EXPORT void listSelectionChanging(RuntimeObject* part);
QZ_EXPORT void listSelectionChanged(RuntimeObject* part);

QZ_EXPORT void lcvpDestructor(RuntimeObject* part);
QZ_EXPORT void lcvpAddDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);
QZ_EXPORT void lcvpRemoveDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);
QZ_EXPORT stringStorage* lcvpGetString(RuntimeObject* part); /* empty without a selected row */
QZ_EXPORT void lcvpSetString(RuntimeObject* part, stringStorage* text);
QZ_EXPORT uint8_t lcvpDataAvailable(RuntimeObject* part);
QZ_EXPORT void lcvpSelectionChanging(RuntimeObject* part);
QZ_EXPORT void lcvpSelectionChanged(RuntimeObject* part);
