/* MenuItem, whose items make it a menu, and MenuBar, whose items are the menus.
 *
 * The first menu on the screen is the application's own, and called like its executable file. A QuitMenuItem, a
 * PrefsMenuItem and AppleMenuItems are shown there, wherever the program has them: Quit in File, Preferences in Edit.
 *
 * An "&" in an item's text isn't shown, except in front of a space, and "&&" shows one. No letter is underlined: in an
 * open menu, a key goes to the next item that begins with it. CommandKey is the shortcut.
 *
 * Items with these names work by themselves in what has the keys: EditUndo, EditRedo, EditCut, EditCopy, EditPaste,
 * EditClear and EditSelectAll in texts, EditCopy and EditSelectAll also in lists. They need no handler, only a text and
 * a CommandKey.
 *
 * What can be chosen is found out anew each time, so that Enabled only lasts until then. First every item is disabled.
 * Then those with AutoEnable, which is on at first, are enabled where they have a menu handler or an Action. Last come
 * the EnableMenu events of the items and the EnableMenuItems events of the control with the keys, the window and the
 * application: there a program sets Enabled as it likes. After a change of its data it calls enableMenuItems()
 * (MacOSMenu.h).
 *
 * Accessors take a parameter, which is 0. Functions that answer text or an item give the caller a reference. Positions
 * count from 0. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void MenuItemInitializer(RuntimeObject* item);
QZ_EXPORT void MenuItemFinalizer(RuntimeObject* item);
QZ_EXPORT void RuntimeMenuItemDefaultConstructor(RuntimeObject* item);
QZ_EXPORT void MenuItemConstructor(RuntimeObject* item, stringStorage* text, RuntimeObject* tag);

QZ_EXPORT void MenuBarInitializer(RuntimeObject* menuBar); /* after MenuItemInitializer */

/* ---- Properties ---- */

QZ_EXPORT stringStorage* RuntimeMenuItemNameGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemNameSetter(RuntimeObject* item, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t RuntimeMenuItemIndexGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemIndexSetter(RuntimeObject* item, intptr_t parameter, int32_t index);
QZ_EXPORT RuntimeObject* RuntimeMenuItemTagGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemTagSetter(RuntimeObject* item, intptr_t parameter, RuntimeObject* tag);
/* The help texts are only stored. */
QZ_EXPORT stringStorage* RuntimeMenuItemBalloonHelpGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemBalloonHelpSetter(RuntimeObject* item, intptr_t parameter, stringStorage* text);
QZ_EXPORT stringStorage* RuntimeMenuItemDisabledHelpGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemDisabledHelpSetter(RuntimeObject* item, intptr_t parameter, stringStorage* text);

QZ_EXPORT stringStorage* RuntimeMenuItemTextGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemTextSetter(RuntimeObject* item, intptr_t parameter, stringStorage* text);
QZ_EXPORT uint8_t RuntimeMenuItemCheckedGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemCheckedSetter(RuntimeObject* item, intptr_t parameter, uint8_t checked);
QZ_EXPORT uint8_t RuntimeMenuItemEnabledGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemEnabledSetter(RuntimeObject* item, intptr_t parameter, uint8_t enabled);
QZ_EXPORT uint8_t RuntimeMenuItemVisibleGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemVisibleSetter(RuntimeObject* item, intptr_t parameter, uint8_t visible);
QZ_EXPORT stringStorage* RuntimeMenuItemCommandKeyGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemCommandKeySetter(RuntimeObject* item, intptr_t parameter, stringStorage* key);
QZ_EXPORT uint8_t RuntimeMenuItemBoldGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemBoldSetter(RuntimeObject* item, intptr_t parameter, uint8_t bold);
QZ_EXPORT uint8_t RuntimeMenuItemItalicsGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemItalicsSetter(RuntimeObject* item, intptr_t parameter, uint8_t italic);
QZ_EXPORT uint8_t RuntimeMenuItemUnderlineGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemUnderlineSetter(RuntimeObject* item, intptr_t parameter, uint8_t underline);
QZ_EXPORT uint8_t RuntimeMenuItemAutoEnableGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemAutoEnableSetter(RuntimeObject* item, intptr_t parameter, uint8_t automatic);
QZ_EXPORT RuntimeObject* RuntimeMenuItemEnabledIconGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemEnabledIconSetter(RuntimeObject* item, intptr_t parameter, RuntimeObject* picture);
/* Kept, but never drawn. */
QZ_EXPORT RuntimeObject* RuntimeMenuItemDisabledIconGetter(RuntimeObject* item, intptr_t parameter);
QZ_EXPORT void RuntimeMenuItemDisabledIconSetter(RuntimeObject* item, intptr_t parameter, RuntimeObject* picture);

/* ---- Methods ---- */

QZ_EXPORT void RuntimeEnableMenu(RuntimeObject* item);
QZ_EXPORT void RuntimeCloseMenuItem(RuntimeObject* item); /* takes it out of the menu bar in effect */
QZ_EXPORT RuntimeObject* RuntimeMenuItemItem(RuntimeObject* menu, int32_t index);
QZ_EXPORT int32_t RuntimeMenuItemCount(RuntimeObject* menu);
QZ_EXPORT RuntimeObject* RuntimeMenuItemChild(RuntimeObject* menu, stringStorage* name);
QZ_EXPORT void RuntimeMenuItemAppend(RuntimeObject* menu, RuntimeObject* item);
QZ_EXPORT void RuntimeMenuItemInsert(RuntimeObject* menu, int32_t index, RuntimeObject* item);
QZ_EXPORT void RuntimeMenuItemRemoveIndex(RuntimeObject* menu, int32_t index);
QZ_EXPORT void RuntimeMenuItemRemoveItem(RuntimeObject* menu, RuntimeObject* item);
QZ_EXPORT void RuntimeMenuItemRemoveByName(RuntimeObject* menu, stringStorage* name);
/* Anywhere below the menu; the first form finds no member of an array. */
QZ_EXPORT RuntimeObject* RuntimeMenuItemLookup(RuntimeObject* menu, stringStorage* name);
QZ_EXPORT RuntimeObject* RuntimeMenuItemLookupArray(RuntimeObject* menu, stringStorage* name, int32_t index);
QZ_EXPORT void RuntimeMenuItemSwap(RuntimeObject* menu, stringStorage* name, RuntimeObject* swapWith);
/* Lets the user choose one of its items, at the mouse or there on the screen. Nil: none was chosen, or a menu handler
 * has done its work already. */
QZ_EXPORT RuntimeObject* RuntimeMenuItemPopUpByCursor(RuntimeObject* menu);
QZ_EXPORT RuntimeObject* RuntimeMenuItemPopUp(RuntimeObject* menu, int32_t x, int32_t y);

/* As the next element of the array of that name, behind the others. */
QZ_EXPORT void MenuBarInstallClone(RuntimeObject* menuBar, RuntimeObject* installThis);

QZ_EXPORT uint8_t QuitMenuAction(RuntimeObject* item);
QZ_EXPORT uint8_t PrefsMenuAction(RuntimeObject* item);

QZ_EXPORT RuntimeObject* RuntimeMenuReference(stringStorage* name); /* the item of that name in the current menu bar */
QZ_EXPORT RuntimeObject* RuntimeMenuArrayReference(void);           /* these two are not supported */
QZ_EXPORT RuntimeObject* RuntimeCloneMenu(void);
