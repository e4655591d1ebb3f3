#include "network/network.h"

namespace qz {
__attribute__((weak)) void NetInit() {}
__attribute__((weak)) void NetTerm() {}
__attribute__((weak)) void SerialShutdown() {}
}  // namespace qz
