/* The application's file types. Compiled code registers them before the application opens its first window. */
#pragma once
#include "qzruntime/abi.h"

/* `creator` and `type` have four letters, "????" as the type stands for any. `extensions` are separated by ";". */
QZ_EXPORT void RuntimeRegisterFileType(stringStorage* name, stringStorage* creator, stringStorage* type,
                                       stringStorage* extensions);
QZ_EXPORT void RuntimeDeregisterFileType(stringStorage* name); /* the first of that name, regardless of case */
