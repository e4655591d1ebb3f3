/* Texts as they stand between quotes in source code: a line feed is \n, other bytes outside ASCII are \x and two
 * digits. Arguments are borrowed, results come with a reference for the caller. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* EncodeBackslashEscapeString(stringStorage* text); /* ASCII */
QZ_EXPORT stringStorage* DecodeBackslashEscapeString(stringStorage* text); /* UTF-8 */
