/* What compiled code and plug-ins do with text: counting references, joining, reading structures. A null storage is the
 * empty text. Results come with a reference for the caller. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* RuntimeLockString(stringStorage* text); /* adds a reference; answers the text */
QZ_EXPORT void RuntimeUnlockString(stringStorage* text);
QZ_EXPORT void RuntimeLockUnlockStrings(stringStorage* added, stringStorage* released); /* an assignment */

/* The first text followed by the second, in an encoding that holds both. Where one is unlabelled, the bytes are joined
 * as they are, and the result is unlabelled too. */
QZ_EXPORT stringStorage* RuntimeAddString(stringStorage* first, stringStorage* second);

/* The bytes at an address, labelled kEncodingUnknown. For a text literal the compiler sets the encoding of its source,
 * text->encoding = kEncodingUTF8: without it the text has no Encoding, and can't be joined with UTF-16. */
QZ_EXPORT stringStorage* RuntimeGetStructureContents(const void* address, int32_t length);
