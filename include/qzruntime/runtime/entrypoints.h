/* What stands behind global functions of the language that need no class of their own. Objects are answered with a
 * reference for the caller. */
#pragma once
#include "qzruntime/abi.h"

/* A number in source text: 1 an integer, 2 a floating-point number, 0 neither. */
QZ_EXPORT int32_t RuntimeTypeOfNumeric(stringStorage* literal);

QZ_EXPORT void RuntimeBeep(void);

/* Opens it with the user's application for it. Only texts that begin with a scheme ("https:") are opened. */
QZ_EXPORT void GlobalShowURL(stringStorage* url);
QZ_EXPORT void LaunchURL(stringStorage* url);

/* A window's control by name; null: it has none. RuntimeControlFetch adds no reference. */
QZ_EXPORT RuntimeObject* RuntimeControlFetch(RuntimeObject* window, stringStorage* name);
QZ_EXPORT RuntimeObject* RuntimeControlReference(RuntimeObject* window, stringStorage* name);
QZ_EXPORT RuntimeObject* RuntimeControlArrayItemReference(RuntimeObject* window, stringStorage* name, int32_t index);

/* The application's windows that aren't closing, from 0. */
QZ_EXPORT int32_t getWindowCount(void);
QZ_EXPORT RuntimeObject* getWindow(int32_t index);
QZ_EXPORT uint8_t IsCMMClick(void); /* the mouse click that is being handled asks for a contextual menu */
QZ_EXPORT void clearFocus(void);

/* The colours of the theme: 0x00RRGGBB. */
QZ_EXPORT uint32_t getFrameColor(void);
QZ_EXPORT uint32_t getFillColor(void);
QZ_EXPORT uint32_t getTextColor(void);
QZ_EXPORT uint32_t getLightTingeColor(void);
QZ_EXPORT uint32_t getDarkTingeColor(void);
QZ_EXPORT uint32_t getLightBevelColor(void);
QZ_EXPORT uint32_t getDarkBevelColor(void);
QZ_EXPORT uint32_t GetDisabledTextColor(void);
QZ_EXPORT uint32_t getHilightColor(void);

QZ_EXPORT void lineTrace(void); /* does nothing */
