#include "graphics/printing.h"
#include "graphics/theme.h"

namespace qz {
__attribute__((weak)) void ShutdownPrinter() {}
__attribute__((weak)) uint32_t ThemeColor(ThemePart) { return 0; }
}  // namespace qz
