/* Classes by name. */
#pragma once
#include "qzruntime/abi.h"

/* The built-in class, plug-in class or plug-in control of that name, regardless of case; null for an unknown one. An
 * application derives its own classes from these. */
QZ_EXPORT RuntimeClass* RuntimeLookupClass(stringStorage* name);
