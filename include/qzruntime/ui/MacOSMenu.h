/* The menu bar in effect: the front window's, or else the application's. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* sInstalledMenuBar; /* as it is shown; Nil: there is none. To read */

QZ_EXPORT void enableMenuItems(void); /* asks everybody anew what can be chosen now */

/* A plug-in's function that may still change a menu bar, before it is shown. */
QZ_EXPORT void SetRebuildMenuDelegate(void (*rebuild)(RuntimeObject* menuBar));

/* Numbers for menus of a plug-in's own, from 1 on. */
QZ_EXPORT int32_t allocateMenuID(void);
QZ_EXPORT void releaseMenuID(int32_t id);
