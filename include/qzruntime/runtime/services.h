/* Small services that the compiler calls for an application: its project items, windows and menus by name, members of
 * plug-ins. */
#pragma once
#include "qzruntime/abi.h"

/* From projectObjects (RuntimeMain.h), with a reference for the caller. 0 is Nil. */
QZ_EXPORT RuntimeObject* RuntimeProjectObject(int32_t index);
QZ_EXPORT RuntimeObject* RuntimePictureReference(int32_t index);

/* Truncated, and the nearest bound for what is out of range; NaN gives the smallest. */
QZ_EXPORT int32_t FPToInt(double value);
QZ_EXPORT int32_t SingleToInt(double value);
QZ_EXPORT double IntToFP(int32_t value);

QZ_EXPORT void RuntimeShowWindow(RuntimeObject* window);
QZ_EXPORT void RuntimeHideWindow(RuntimeObject* window);
QZ_EXPORT void RuntimeShowAsWindow(RuntimeObject* window); /* makes it, when it isn't there yet */
QZ_EXPORT void RuntimeShowModal(RuntimeObject* window);    /* until it is closed or hidden */
QZ_EXPORT void RuntimeCloseWindow(RuntimeObject* window);

QZ_EXPORT RuntimeObject* RuntimeMenuReference(stringStorage* name); /* the item of that name in the current menu bar */
QZ_EXPORT RuntimeObject* RuntimeMenuArrayReference(void);           /* these two are not supported */
QZ_EXPORT RuntimeObject* RuntimeCloneMenu(void);
QZ_EXPORT uint8_t RuntimeThreed(void); /* the library draws controls in relief itself: 0 */

/* The function behind a plug-in's member: "MWidget!Turn" is a method, W its assigning form, G and S a property's getter
 * and setter; without a class, "MTurn" is a global method. Null: there is none. */
QZ_EXPORT RuntimeFunction getPluginRoutineToc(const char* member);

/* Programs of other computers, which this system doesn't reach: Nil. */
QZ_EXPORT RuntimeObject* getAppleEventTarget(stringStorage* prompt, stringStorage* listLabel);
QZ_EXPORT RuntimeObject* newAppleEventTarget(stringStorage* name, stringStorage* computer, stringStorage* zone,
                                             stringStorage* portType);

QZ_EXPORT void CarbonDebug(const char* text); /* does nothing */
