#include "ui/ClassLib/window.h"
#include "ui/menus.h"

namespace qz {
__attribute__((weak)) bool IsWindowClosed(RuntimeObject*) { return false; }
__attribute__((weak)) void FireCloseEvents() {}
__attribute__((weak)) void DestroyFloaters() {}
__attribute__((weak)) void TryInstallCMM() {}
}  // namespace qz
