// The interfaces that classes of several folders have in common.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* ReadableInterface();  // streams, sockets, serial ports
ObjectDefinition* WriteableInterface();
ObjectDefinition* PollableInterface();  // "_Poll" is called in every pass of the main loop
}  // namespace qz
