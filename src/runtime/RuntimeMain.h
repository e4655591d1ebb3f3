// Start-up, for the library's own code. shutdown.h has the other end.
#pragma once
#include "qzruntime/runtime/RuntimeMain.h"

namespace qz {
void InitGlobals();  // sets the texts among the data of qzruntime/runtime/globals.h
}
