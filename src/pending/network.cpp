#include "network/network.h"

namespace qz {
__attribute__((weak)) void NetInit() {}
__attribute__((weak)) void NetTerm() {}
__attribute__((weak)) void NetIdle(bool) {}
__attribute__((weak)) bool SocketsHavePendingData() { return false; }
__attribute__((weak)) void CloseSocketObject(RuntimeObject*) {}
}  // namespace qz
