// Files as games pack them.
#pragma once
#include "files/FolderItem.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/files/VirtualVolumes/VirtualVolume.h"
#include "support/TestFolder.h"

namespace qz {
// A copy of the file in a new virtual volume, which lies in the folder.
inline Object InVolume(const TestFolder& folder, const Object& file) {
  const Object place = Object::Adopt(NewFolderItem(folder / "volume")),
               volume = Object::Adopt(FolderItemCreateVirtualVolume(place.get())),
               root = Object::Adopt(VirtVolRootGetter(volume.get(), 0));
  Object packed = Object::Adopt(FolderTrueChild(root.get(), string("packed").storage()));
  FolderItemCopyFileTo(file.get(), packed.get());
  return packed;
}
}  // namespace qz
