#include "plugins/plugins.h"

namespace qz {
__attribute__((weak)) void LoadPlugins() {}
__attribute__((weak)) ObjectDefinition* FindPluginClass(const string&) { return nullptr; }
}  // namespace qz
