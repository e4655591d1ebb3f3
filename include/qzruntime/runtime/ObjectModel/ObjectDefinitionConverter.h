/* Classes by name. */
#pragma once
#include "qzruntime/abi.h"

/* The built-in class, plug-in class or plug-in control of that name, regardless of case; null for an unknown one. An
 * application derives its own classes from these. Where it has registered a class of its own under such a name before
 * anybody asked for that, this is the answer; the objects that the library makes are of its own class all the same. */
QZ_EXPORT RuntimeClass* RuntimeLookupClass(stringStorage* name);
