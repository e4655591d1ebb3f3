#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/IntrinsicFunctions.h"
#include "runtime/application.h"
#include "runtime/eventLayer.h"
#include "runtime/mainloop.h"

namespace qz {
__attribute__((weak)) void CreateApplicationClass() {}
__attribute__((weak)) bool TryApplicationUnhandledException(RuntimeObject*) { return false; }
__attribute__((weak)) void CreateIntrinsicFunctions() {}
__attribute__((weak)) void InstallEventQueue() {}
__attribute__((weak)) void ReleaseEventFilter() {}
__attribute__((weak)) void InitStackChecker(int32_t, const void*) {}
__attribute__((weak)) bool IsAppShuttingDown() { return false; }
}  // namespace qz
