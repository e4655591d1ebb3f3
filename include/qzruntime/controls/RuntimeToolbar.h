/* The functions behind the classes Toolbar, ToolItem and ToolButton. A Toolbar is a control; its window shows the
 * ToolButtons of its list above the content. Other ToolItems are in the list only.
 *
 * The user can move the buttons by dragging them with the Command key held: the list follows. */
#pragma once
#include "qzruntime/abi.h"

/* Style */
enum { kToolStylePushButton = 0, kToolStyleSeparator = 1, kToolStyleToggleButton = 2 };

QZ_EXPORT void ToolbarInitializer(RuntimeObject* toolbar);
QZ_EXPORT void ToolbarFinalizer(RuntimeObject* toolbar);
QZ_EXPORT void ToolbarCreatePane(RuntimeObject* toolbar); /* also locks it to the left, the top and the right */

/* Positions count from 0. ToolbarInsertItem raises OutOfBoundsException for one that is below 0 or above the count;
 * elsewhere there is nothing at such a place: ToolbarGetItem answers nil, ToolbarRemoveItem does nothing. */
QZ_EXPORT void ToolbarAppendItem(RuntimeObject* toolbar, RuntimeObject* item);
QZ_EXPORT int32_t ToolbarItemCount(RuntimeObject* toolbar);
QZ_EXPORT void ToolbarInsertItem(RuntimeObject* toolbar, int32_t index, RuntimeObject* item);
QZ_EXPORT RuntimeObject* ToolbarGetItem(RuntimeObject* toolbar, int32_t index);
QZ_EXPORT void ToolbarRemoveItem(RuntimeObject* toolbar, int32_t index);

/* All toolbars that have the item show each change at once. */
QZ_EXPORT void ToolItemInitializer(RuntimeObject* item);
QZ_EXPORT void ToolItemFinalizer(RuntimeObject* item);
QZ_EXPORT void ToolItemEnabledSetter(RuntimeObject* item, intptr_t parameter, uint8_t enabled);
QZ_EXPORT void ToolItemHelpTagSetter(RuntimeObject* item, intptr_t parameter, stringStorage* text);

QZ_EXPORT void ToolButtonInitializer(RuntimeObject* button);
QZ_EXPORT void ToolButtonFinalizer(RuntimeObject* button);
/* "&" marks the letter behind it and isn't shown; "&&" shows one "&". */
QZ_EXPORT void ToolButtonCaptionSetter(RuntimeObject* button, intptr_t parameter, stringStorage* caption);
QZ_EXPORT void ToolButtonIconSetter(RuntimeObject* button, intptr_t parameter, RuntimeObject* picture);
QZ_EXPORT void ToolButtonStyleSetter(RuntimeObject* button, intptr_t parameter, int32_t style);
/* Of a toggle button, which the user's click has turned already when the toolbar's Action event tells of it. */
QZ_EXPORT uint8_t ToolButtonPushedGetter(RuntimeObject* button, intptr_t parameter);
QZ_EXPORT void ToolButtonPushedSetter(RuntimeObject* button, intptr_t parameter, uint8_t pushed);
