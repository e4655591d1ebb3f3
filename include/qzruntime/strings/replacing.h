/* Replacing parts of a text.
 *
 * The result has the source's encoding and comes with a reference for the caller; where nothing is replaced, it is the
 * source itself. Matches are found from the beginning, and what was put in is not searched again. Arguments are
 * borrowed; a null storage is the empty text. */
#pragma once
#include "qzruntime/abi.h"

/* The first, or each, without regard to case. Only when the source's encoding lacks a character of the replacement, the
 * result is in one that holds both. */
QZ_EXPORT stringStorage* StringReplace(stringStorage* source, stringStorage* find, stringStorage* replacement);
QZ_EXPORT stringStorage* StringReplaceAll(stringStorage* source, stringStorage* find, stringStorage* replacement);

/* The same bytes, whatever the encodings. */
QZ_EXPORT stringStorage* StringReplaceB(stringStorage* source, stringStorage* find, stringStorage* replacement);
QZ_EXPORT stringStorage* StringReplaceAllB(stringStorage* source, stringStorage* find, stringStorage* replacement);
