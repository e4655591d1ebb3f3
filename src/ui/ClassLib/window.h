// Windows, as far as the rest of the library asks for them.
#pragma once
#include "qzruntime/abi.h"

namespace qz {
bool IsWindowClosed(RuntimeObject* object);  // the object is, or lay in, a window that has been closed
void FireCloseEvents();                      // closes every window, with its Close events
void DestroyFloaters();
}  // namespace qz
