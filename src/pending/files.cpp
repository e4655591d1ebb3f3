#include "qzruntime/files/FileIO/runFolderItem.h"

namespace qz {
QZ_EXPORT __attribute__((weak)) RuntimeObject* folderVirtVolGetter(RuntimeObject*, intptr_t) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemCreateVirtualVolume(RuntimeObject*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenAsVirtualVolume(RuntimeObject*) { return nullptr; }
}  // namespace qz
