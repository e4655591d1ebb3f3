#include "platform/toolbox/Dialogs.h"

namespace qz {
__attribute__((weak)) int StandardAlert(AlertType, std::string_view, std::string_view, const AlertButtons&) {
  return 0;
}
}  // namespace qz
