/* Variants as text, where the language has a function for it. Each answers a text with a reference for the caller. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* StringStrVariant(RuntimeObject* variant); /* Str */
/* CStr is for the user: "1,5" where he writes a comma. SQL wants the text of Str. */
QZ_EXPORT stringStorage* runCStr(RuntimeObject* variant);

/* Bin and Oct take every number for an Int64. Hex takes an Integer as 32 bits, a Long or text as 64, and nothing else:
 * that is the empty text. */
QZ_EXPORT stringStorage* RuntimeBinVariant(RuntimeObject* variant);
QZ_EXPORT stringStorage* RuntimeOctVariant(RuntimeObject* variant);
QZ_EXPORT stringStorage* RuntimeHexVariant(RuntimeObject* variant);
