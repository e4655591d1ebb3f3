// The event queue, as far as start-up asks for it.
#pragma once

namespace qz {
void InstallEventQueue();
}
