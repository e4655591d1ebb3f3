/* The clipboard. An object of the class holds nothing of it: each read and write goes to the clipboard at once. The
 * first write of an object replaces what was there, and the next ones put further types of the same content beside it.
 *
 *   RuntimeObject* clipboard = ...                    New Clipboard
 *   clipboardTextSetter(clipboard, 0, text);
 *   clipboardPictureSetter(clipboard, 0, picture);    the same content, for who prefers a picture
 *   RuntimeUnlockObject(clipboard);
 *
 * `type` has four letters. What is missing, or empty, is False, "" or Nil.
 *
 * Without an X server, as in a service, the program has a clipboard of its own. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void ClipboardInitializer(RuntimeObject* clipboard);
QZ_EXPORT void ClipboardFinalizer(RuntimeObject* clipboard);
QZ_EXPORT void clipboardClose(RuntimeObject* clipboard); /* changes nothing: the object can still be used */

QZ_EXPORT uint8_t clipboardTextAvailable(RuntimeObject* clipboard);
QZ_EXPORT stringStorage* clipboardTextGetter(RuntimeObject* clipboard, intptr_t parameter);
QZ_EXPORT void clipboardTextSetter(RuntimeObject* clipboard, intptr_t parameter, stringStorage* text);
QZ_EXPORT void clipboardSetText(RuntimeObject* clipboard, stringStorage* text);

/* Other programs have it as a PNG image. Nil, or a picture that can't be drawn, is no write. Each read makes a new
 * Picture. What consists of shapes stays sharp at any size, until the program draws into it. */
QZ_EXPORT uint8_t clipboardPictureAvailable(RuntimeObject* clipboard);
QZ_EXPORT RuntimeObject* clipboardPictureGetter(RuntimeObject* clipboard, intptr_t parameter);
QZ_EXPORT void clipboardPictureSetter(RuntimeObject* clipboard, intptr_t parameter, RuntimeObject* picture);

/* Bytes of any type, which only applications like this one understand. */
QZ_EXPORT uint8_t clipboardMacDataAvailable(RuntimeObject* clipboard, stringStorage* type);
QZ_EXPORT stringStorage* clipboardMacData(RuntimeObject* clipboard, stringStorage* type);
QZ_EXPORT void clipboardAddMacData(RuntimeObject* clipboard, stringStorage* data, stringStorage* type);
