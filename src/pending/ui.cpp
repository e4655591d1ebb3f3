#include "qzruntime/files/FileIO/runFolderItem.h"
#include "ui/windows.h"

namespace qz {
__attribute__((weak)) void FireDropObject(RuntimeObject*, RuntimeObject*, RuntimeObject*) {}

QZ_EXPORT __attribute__((weak)) RuntimeObject* RuntimeGetOpenFolderItem(stringStorage*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* RuntimeGetSaveFolderItem(stringStorage*, stringStorage*) {
  return nullptr;
}
QZ_EXPORT __attribute__((weak)) RuntimeObject* RuntimeSelectFolder() { return nullptr; }
}  // namespace qz
