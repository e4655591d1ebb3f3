/* The functions behind the ContainerControl class: a group of controls that is designed like a window and placed in
 * windows, in controls and in other groups. Places are counted from the corner of what it is embedded in.
 *
 * Whatever is in no open window, or lies in the container itself, raises an InvalidParentException. A container that is
 * embedded stays where it is.
 *
 * Its events get places in the container, except for ConstructContextualMenu, which gets them in the window: its
 * handler takes the difference off itself. */
#pragma once
#include "qzruntime/abi.h"

/* A width or height of -1 is the designed one. */
QZ_EXPORT void EmbedWithin(RuntimeObject* container, RuntimeObject* window, int32_t left, int32_t top, int32_t width,
                           int32_t height);
/* On a page panel: on its current page, unless the container has a TabPanelIndex. */
QZ_EXPORT void EmbedWithinControl(RuntimeObject* container, RuntimeObject* control, int32_t left, int32_t top,
                                  int32_t width, int32_t height);
QZ_EXPORT void EmbedWithinPanel(RuntimeObject* container, RuntimeObject* panel, int32_t page, int32_t left, int32_t top,
                                int32_t width, int32_t height); /* pages from 0 */

/* ---- Properties. What the container has as a control is kept by its EmbeddedWindowControl ---- */

/* The parameter is the place of a field of that control. */
QZ_EXPORT uint8_t eWindowBoolPassThroughGetter(RuntimeObject* container, intptr_t parameter);
QZ_EXPORT void eWindowBoolPassThroughSetter(RuntimeObject* container, intptr_t parameter, uint8_t value);
QZ_EXPORT int32_t eWindowIntPassThroughGetter(RuntimeObject* container, intptr_t parameter);
QZ_EXPORT stringStorage* eWindowStringPassThroughGetter(RuntimeObject* container, intptr_t parameter);

QZ_EXPORT void eWindowInitialParentSetter(RuntimeObject* container, intptr_t parameter, stringStorage* name);
QZ_EXPORT void eWindowTabPanelIndexSetter(RuntimeObject* container, intptr_t parameter, int32_t index);
QZ_EXPORT RuntimeObject* eWindowParentGetter(RuntimeObject* container, intptr_t parameter);
QZ_EXPORT void eWindowParentSetter(RuntimeObject* container, intptr_t parameter, RuntimeObject* parent);
QZ_EXPORT RuntimeObject* eWindowContainingWindowGettter(RuntimeObject* container, intptr_t parameter); /* its host */
QZ_EXPORT RuntimeObject* eWindowControlGetter(RuntimeObject* container, intptr_t parameter);
QZ_EXPORT uint8_t eWindowEnabledGetter(RuntimeObject* container, intptr_t parameter);
QZ_EXPORT void eWindowEnabledSetter(RuntimeObject* container, intptr_t parameter, uint8_t enabled);
QZ_EXPORT void eWindowAutoDeactivateSetter(RuntimeObject* container, intptr_t parameter, uint8_t follows);
QZ_EXPORT void eWindowHelpTagSetter(RuntimeObject* container, intptr_t parameter, stringStorage* text);
QZ_EXPORT void eWindowDisabledBalloonHelpSetter(RuntimeObject* container, intptr_t parameter, stringStorage* text);

/* ---- The EmbeddedWindowControl, which hands its events to the container ---- */

QZ_EXPORT void EmbeddedWindowControlInitializer(RuntimeObject* control);
QZ_EXPORT void EmbeddedWindowControlFinalizer(RuntimeObject* control);
QZ_EXPORT void ewcOpen(RuntimeObject* control); /* nothing: the container opens after its controls */
QZ_EXPORT void ewcClose(RuntimeObject* control);
QZ_EXPORT void ewcMouseMove(RuntimeObject* control, int32_t x, int32_t y);
QZ_EXPORT void ewcMouseEnter(RuntimeObject* control);
QZ_EXPORT void ewcMouseExit(RuntimeObject* control);
QZ_EXPORT void ewcDropObject(RuntimeObject* control, RuntimeObject* item, int32_t action);
QZ_EXPORT uint8_t ewcDragEnter(RuntimeObject* control, RuntimeObject* item, int32_t action);
QZ_EXPORT void ewcDragExit(RuntimeObject* control, RuntimeObject* item, int32_t action);
QZ_EXPORT uint8_t ewcDragOver(RuntimeObject* control, int32_t x, int32_t y, RuntimeObject* item, int32_t action);
QZ_EXPORT uint8_t ewcMouseWheel(RuntimeObject* control, int32_t x, int32_t y, int32_t deltaX, int32_t deltaY);
QZ_EXPORT void ewcPaint(RuntimeObject* control, RuntimeObject* graphics);
QZ_EXPORT uint8_t ewcMouseDown(RuntimeObject* control, int32_t x, int32_t y);
QZ_EXPORT void ewcMouseDrag(RuntimeObject* control, int32_t x, int32_t y);
QZ_EXPORT void ewcMouseUp(RuntimeObject* control, int32_t x, int32_t y);
QZ_EXPORT uint8_t ewcKeyDown(RuntimeObject* control, stringStorage* key);
QZ_EXPORT void ewcGotFocus(RuntimeObject* control);
QZ_EXPORT void ewcLostFocus(RuntimeObject* control);
QZ_EXPORT void ewcEnableMenuItems(RuntimeObject* control);
