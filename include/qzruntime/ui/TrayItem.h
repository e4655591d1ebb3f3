/* TrayItem: an icon in the tray of another platform, so that programs for both can be compiled. Here it holds its
 * properties, and adding it to the tray changes nothing. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void AddTrayItem(RuntimeObject* application, RuntimeObject* item);
QZ_EXPORT void RemoveTrayItem(RuntimeObject* application, RuntimeObject* item);
QZ_EXPORT void KillAllTrayItems(void);
QZ_EXPORT RuntimeObject* FindTrayItemByID(int32_t id); /* Nil: none is there */

QZ_EXPORT void TrayItemSetPicture(RuntimeObject* item, intptr_t parameter, RuntimeObject* icon);
QZ_EXPORT void TrayItemSetHelpTag(RuntimeObject* item, intptr_t parameter, stringStorage* text);
/* Fires the item's Action, which gets the cause. */
enum { kTrayLeftMouseButton = 100, kTrayRightMouseButton = 101, kTrayDoubleClick = 102 };
QZ_EXPORT void FireTrayItemActionEvent(RuntimeObject* item, int32_t cause);
QZ_EXPORT void TrayItemInitializer(RuntimeObject* item);
QZ_EXPORT void TrayItemFinalizer(RuntimeObject* item);
