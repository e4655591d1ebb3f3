/* ContextualMenu, a control that can't be seen: it shows a list of texts at the mouse. Its property UseMacCMM is
 * only stored. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeContextualMenuDestructor(RuntimeObject* menu);
QZ_EXPORT void contextualMenuResetContent(RuntimeObject* menu);
QZ_EXPORT void contextualMenuAddRow(RuntimeObject* menu, stringStorage* text);
QZ_EXPORT void contextualMenuAddSeparator(RuntimeObject* menu);
QZ_EXPORT void contextualMenuOpen(RuntimeObject* menu);
