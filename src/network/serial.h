// The Serial control and the ports that it opens. What the main loop asks of them stands in network.h.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* SerialControlClass();
ObjectDefinition* SerialPortClass();

// While the debugger holds the application no byte moves and no event fires.
void DebuggerSuspendSerialDispatcher();
void DebuggerResumeSerialDispatcher();
}  // namespace qz
