#include "system/sound.h"

namespace qz {
__attribute__((weak)) void InitSounds() {}
__attribute__((weak)) void StopAllSounds() {}
}  // namespace qz
