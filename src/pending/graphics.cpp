#include "graphics/printing.h"

namespace qz {
__attribute__((weak)) void ShutdownPrinter() {}
}  // namespace qz
