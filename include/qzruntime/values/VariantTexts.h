/* Variants as text, where the language has a function for it. Each answers a text with a reference for the caller. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* StringStrVariant(RuntimeObject* variant); /* Str */
QZ_EXPORT stringStorage* runCStr(
    RuntimeObject* variant); /* CStr: "1,5" where the user writes a comma; SQL takes Str's */

/* Bin and Oct take every number for an Int64. Hex takes an Integer as 32 bits, a Long or text as 64, and nothing else:
 * that is the empty text. */
QZ_EXPORT stringStorage* RuntimeBinVariant(RuntimeObject* variant);
QZ_EXPORT stringStorage* RuntimeOctVariant(RuntimeObject* variant);
QZ_EXPORT stringStorage* RuntimeHexVariant(RuntimeObject* variant);
