// The Application class, as far as the rest of the library asks for it.
#pragma once
#include "qzruntime/abi.h"

namespace qz {
void CreateApplicationClass();                                    // and registers the built-in classes
bool TryApplicationUnhandledException(RuntimeObject* exception);  // offers it to the application's event: true, handled
}  // namespace qz
