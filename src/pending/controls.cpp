#include "controls/controls.h"

namespace qz {
__attribute__((weak)) void AppearanceSetup() {}
__attribute__((weak)) void AppearanceShutdown() {}
}  // namespace qz
