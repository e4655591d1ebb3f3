#include "qzruntime/plugins/controls.h"

namespace qz {
QZ_EXPORT __attribute__((weak)) void PluginRegisterControl(KOVAcontrol*) {}
}  // namespace qz
