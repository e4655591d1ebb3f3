/* DockItem: the icon by which the desktop shows the application, or one of its windows, as something to draw on. */
#pragma once
#include "qzruntime/abi.h"

/* The application's. It is always the same object; Nil for Nil. That of a window is in RuntimeWindow.h. */
QZ_EXPORT RuntimeObject* AppDockItemGetter(RuntimeObject* application, intptr_t parameter);

/* 128 x 128 points, which begin with the icon that is there. Always the same object; Nil of a DockItem that belongs to
 * nothing. */
QZ_EXPORT RuntimeObject* DockItemIconGraphicsGetter(RuntimeObject* dockItem, intptr_t parameter);
QZ_EXPORT void DockItemIconUpdate(RuntimeObject* dockItem); /* shows what has been drawn */
QZ_EXPORT void DockItemResetIcon(RuntimeObject* dockItem);  /* to that of the program */

QZ_EXPORT void DockItemInitializer(RuntimeObject* dockItem);
QZ_EXPORT void DockItemFinalizer(RuntimeObject* dockItem);
