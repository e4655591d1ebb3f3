/*
 * Finds runtime functions by name: the delegate set through PluginSetDelegateResolver is asked
 * first, and FindEntryPoint answers if there is none or it declines. A null name gives null.
 */
#include "qzruntime/plugins/resolver.h"

#include "runtime/relocentry.h"

namespace qz {
namespace {
PluginDelegateResolver delegateResolver;
}

QZ_EXPORT RuntimeFunction ResolverPPC(const char* name) {
  if (!name) return nullptr;
  RuntimeFunction function = nullptr;
  if (delegateResolver && delegateResolver(name, &function)) return function;
  return FindEntryPoint(name);
}
QZ_EXPORT RuntimeFunction MachOGlueResolver(const char* name) { return ResolverPPC(name); }

QZ_EXPORT void PluginSetDelegateResolver(PluginDelegateResolver delegate) { delegateResolver = delegate; }

QZ_EXPORT void Win32InstallPlugins(void*) {}
QZ_EXPORT void LoadWin32Plugins() {}
}  // namespace qz
