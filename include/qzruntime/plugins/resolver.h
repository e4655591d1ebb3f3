/* How plug-ins find the library's functions by name. */
#pragma once
#include "qzruntime/abi.h"

/* Regardless of case; null: there is no function of that name. The caller casts it to its own signature. */
QZ_EXPORT RuntimeFunction ResolverPPC(const char* name);

/* Is asked first. It answers 1 when it has put a function in place. Null: nobody is asked. */
typedef uint8_t (*PluginDelegateResolver)(const char* name, RuntimeFunction* function);
QZ_EXPORT void PluginSetDelegateResolver(PluginDelegateResolver delegate);
