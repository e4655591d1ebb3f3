#include "plugins/plugins.h"

namespace qz {
__attribute__((weak)) void LoadPlugins() {}
}  // namespace qz
