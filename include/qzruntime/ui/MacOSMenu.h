/* The menu bar in effect: the front window's, or else the application's. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* sInstalledMenuBar; /* as it is shown; Nil: there is none. To read */

QZ_EXPORT void enableMenuItems(void); /* asks everybody anew what can be chosen now */

/* The menus of all windows can be hidden. They show again at the end. */
QZ_EXPORT void rmbHideMenuBar(void);
QZ_EXPORT void rmbShowMenuBar(void);
QZ_EXPORT void rmbSuspendMenuBar(void); /* shows hidden ones until rmbResumeMenuBar */
QZ_EXPORT void rmbResumeMenuBar(void);

/* As Windows shows the shortcut of a menu item: "Ctrl+Shift+S" for "Shift+Cmd+S". The new text takes the place of the
 * one that the variable holds, which is released; an empty shortcut leaves it there. */
QZ_EXPORT void Win32InterpretMenuShortcut(stringStorage* shortcut, stringStorage** shown);

/* A plug-in's function that may still change a menu bar, before it is shown. */
QZ_EXPORT void SetRebuildMenuDelegate(void (*rebuild)(RuntimeObject* menuBar));

/* Numbers for menus of a plug-in's own, from 1 on. */
QZ_EXPORT int32_t allocateMenuID(void);
QZ_EXPORT void releaseMenuID(int32_t id);
