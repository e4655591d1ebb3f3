// Sound, as far as start-up and shutdown ask for it.
#pragma once

namespace qz {
void InitSounds();
void StopAllSounds();
}  // namespace qz
