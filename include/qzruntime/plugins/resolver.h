/* How plug-ins find the library's functions by name. Those that lie in the folder "Lib" receive a resolver of their
 * own: see plugin.h. */
#pragma once
#include "qzruntime/abi.h"

/* The function of exactly that name; without one, an older function whose name differs in its case alone. Null: there
 * is none. The caller casts it to its own signature. Both names do the same. */
QZ_EXPORT RuntimeFunction ResolverPPC(const char* name);
QZ_EXPORT RuntimeFunction MachOGlueResolver(const char* name);

/* Is asked first. It answers 1 when it has put a function in place. Null: nobody is asked. */
typedef uint8_t (*PluginDelegateResolver)(const char* name, RuntimeFunction* function);
QZ_EXPORT void PluginSetDelegateResolver(PluginDelegateResolver delegate);

QZ_EXPORT void Win32InstallPlugins(void* ignored); /* do nothing */
QZ_EXPORT void LoadWin32Plugins(void);
