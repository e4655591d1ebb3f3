// The language's VirtualVolume objects: each holds an open volume, and is held by the items and streams of it.
#pragma once
#include "files/VirtualVolumes/VHFS.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* VirtVolClass();
VHFSVolume* VolumeOf(RuntimeObject* object);  // null for one that the application made with New
}  // namespace qz
