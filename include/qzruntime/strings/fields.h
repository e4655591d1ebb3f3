/* Texts as lists: fields with separators between them.
 *
 * Fields count from 1. A separator at the end is followed by an empty field, and an empty text has none. Arguments are
 * borrowed, a null storage is the empty text, and results come with a reference for the caller. The functions with a B
 * look for the same bytes, the others for the same characters without regard to case. */
#pragma once
#include "qzruntime/abi.h"

/* An empty separator separates nothing: there is one field, but it can't be asked for. A field that isn't there is the
 * empty text. Asking for one after the other takes no longer than going through the text once. */
QZ_EXPORT int32_t StringCountFields(stringStorage* source, stringStorage* separator);
QZ_EXPORT int32_t StringCountFieldsB(stringStorage* source, stringStorage* separator);
QZ_EXPORT stringStorage* StringNthField(stringStorage* source, stringStorage* separator, int32_t n);
QZ_EXPORT stringStorage* StringNthFieldB(stringStorage* source, stringStorage* separator, int32_t n);

/* An array of all fields; with an empty separator, of all characters or bytes. Null without memory. */
QZ_EXPORT RuntimeArray* StringSplit(stringStorage* source, stringStorage* separator);
QZ_EXPORT RuntimeArray* StringSplitB(stringStorage* source, stringStorage* separator);

/* The texts of an array with the separator between them, in an encoding that holds all of them. Unlabelled texts go in
 * as they are; then the others are in one encoding all the same, and the result is unlabelled. So does an unlabelled
 * separator; but one of ASCII alone fits wherever ASCII keeps its bytes. A null array has no texts. */
QZ_EXPORT stringStorage* StringJoin(RuntimeArray* fields, stringStorage* separator);
