/* MouseCursor, a look of the mouse pointer, and the module _Cursors with those that the system has.
 *
 * Accessors take a parameter, which is 0. All functions that answer a cursor give the caller a reference. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void mouseCursorDestructor(RuntimeObject* cursor);

QZ_EXPORT RuntimeObject* getArrowCursor(void);
QZ_EXPORT RuntimeObject* getIBeamCursor(void);
QZ_EXPORT RuntimeObject* getWatchCursor(void);

/* ---- _Cursors. Each getter answers the same object every time ---- */

/* System's Cursors: the module's one instance, with a reference. */
QZ_EXPORT RuntimeObject* GetCursorsClass(RuntimeObject* system, intptr_t parameter);

QZ_EXPORT RuntimeObject* GetHandOpenCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetHandClosedCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetFingerPointerCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetEastWestCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetNorthSouthCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetNorthEastSouthWestCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetNorthWestSouthEastCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetAllDirectionsCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetSplitterEastWestCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetSplitterNorthSouthCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetStandardPointerCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetTheIBeamCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetWaitCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetMagLargeCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetMagSmallCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetInvisibleCursor(RuntimeObject* module, intptr_t parameter);

/* Not among its members. */
QZ_EXPORT RuntimeObject* GetCopyCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetShortcutCursor(RuntimeObject* module, intptr_t parameter);
QZ_EXPORT RuntimeObject* GetNotAllowedCursor(RuntimeObject* module, intptr_t parameter);

QZ_EXPORT void ShowMouseCursor(RuntimeObject* module); /* after as many calls as of the other */
QZ_EXPORT void HideMouseCursor(RuntimeObject* module);
