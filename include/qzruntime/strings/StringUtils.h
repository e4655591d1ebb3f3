/* Finding one text in another.
 *
 * Positions count from 1, and 0 means "not there". A start below 1 is the beginning. An empty text is found at the
 * start, whatever that is, but nothing in an empty source. Arguments are borrowed; a null storage is the empty text. */
#pragma once
#include "qzruntime/abi.h"

/* Without regard to case, in characters; in a double-byte text such as Japanese Shift JIS in bytes. Texts in different
 * encodings are brought into one that holds both, and the position is the one there. Unlabelled text is read as UTF-8
 * where it is that, else in the system's encoding, and positions in it are bytes. */
QZ_EXPORT int32_t StringInStr(int32_t start, stringStorage* source, stringStorage* find);
QZ_EXPORT int32_t StringExtendsInStr(stringStorage* source, int32_t start, stringStorage* find);

/* The same, but where the current font's script is double-byte, positions in such texts are characters too. */
QZ_EXPORT int32_t StringDBCSInStr(int32_t start, stringStorage* source, stringStorage* find);

/* The same bytes, whatever the encodings. */
QZ_EXPORT int32_t StringInStrB(int32_t start, stringStorage* source, stringStorage* find);
QZ_EXPORT int32_t StringExtendsInStrB(stringStorage* source, int32_t start, stringStorage* find);
