// The event queue, as far as start-up and shutdown ask for it.
#pragma once

namespace qz {
void InstallEventQueue();
void ReleaseEventFilter();
}  // namespace qz
