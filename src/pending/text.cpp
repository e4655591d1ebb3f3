#include "text/editControl.h"

namespace qz {
__attribute__((weak)) void editControlShellShutdown() {}
}  // namespace qz
