/* Cutting texts, measuring them, and character codes.
 *
 * StringDBCS... count characters, the others bytes. What a character is, the text's encoding tells; in UTF-16 it is one
 * unit. Positions count from 1. Arguments are borrowed, results come with a reference for the caller and keep the
 * encoding; a whole text is shared, not copied. A null storage is the empty text. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* StringDBCSLeft(stringStorage* text, int32_t count);
QZ_EXPORT stringStorage* StringDBCSRight(stringStorage* text, int32_t count);
QZ_EXPORT stringStorage* StringDBCSMid2(stringStorage* text, int32_t start);
QZ_EXPORT stringStorage* StringDBCSMid3(stringStorage* text, int32_t start, int32_t length);
QZ_EXPORT stringStorage* StringLeft(stringStorage* text, int32_t count); /* a negative count is the whole text */
QZ_EXPORT stringStorage* StringRight(stringStorage* text, int32_t count);
QZ_EXPORT stringStorage* StringMid2(stringStorage* text, int32_t start);
QZ_EXPORT stringStorage* StringMid3(stringStorage* text, int32_t start, int32_t length);
QZ_EXPORT int32_t StringDBCSLen(stringStorage* text);
QZ_EXPORT int32_t StringLen(stringStorage* text);

/* The code of the first character or byte; 0 for the empty text. */
QZ_EXPORT int32_t StringDBCSAsc(stringStorage* text);
QZ_EXPORT int32_t StringAsc(stringStorage* text);

/* One byte: ASCII up to 127, without a known encoding above. StringDBCSChr makes two raw bytes of a code from 256. */
QZ_EXPORT stringStorage* StringDBCSChr(int32_t code);
QZ_EXPORT stringStorage* StringChr(int32_t code);
