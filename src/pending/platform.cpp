#include "platform/toolbox/Dialogs.h"
#include "platform/toolbox/Events.h"

namespace qz {
__attribute__((weak)) int StandardAlert(AlertType, std::string_view, std::string_view, const AlertButtons&) {
  return 0;
}
__attribute__((weak)) bool Button() { return false; }
__attribute__((weak)) Point GetGlobalMouse() { return {0, 0}; }
}  // namespace qz
