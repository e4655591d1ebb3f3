#include "plugins/plugins.h"

namespace qz {
__attribute__((weak)) void LoadPlugins() {}
__attribute__((weak)) RuntimeFunction FindPluginMethod(std::string_view, bool) { return nullptr; }
__attribute__((weak)) ObjectDefinition* FindPluginClass(const string&) { return nullptr; }
__attribute__((weak)) RuntimeObject* pluginConnectDatabase(const string&, const void*, int32_t) { return nullptr; }
}  // namespace qz
