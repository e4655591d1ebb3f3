#include "qzruntime/files/FileIO/runFolderItem.h"
#include "system/sound.h"

namespace qz {
__attribute__((weak)) void MovieIdle() {}
__attribute__((weak)) bool HasLoadedMovies() { return false; }

QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenMovie(RuntimeObject*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenResourceMovie(RuntimeObject*, int32_t) { return nullptr; }
}  // namespace qz
