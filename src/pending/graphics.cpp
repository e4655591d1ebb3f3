#include "files/FolderItemImp/FolderItemImp.h"
#include "graphics/Drawable.h"
#include "graphics/printing.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/files/FileIO/runFolderItem.h"

namespace qz {
__attribute__((weak)) void ShutdownPrinter() {}
__attribute__((weak)) DrawableRef GetDrawablePicture(int16_t) { return {}; }

QZ_EXPORT __attribute__((weak)) void resourceForkAddPicture(RuntimeObject*, RuntimeObject*, int32_t, stringStorage*) {}
QZ_EXPORT __attribute__((weak)) RuntimeObject* resourceForkGetPicture(RuntimeObject*, int32_t) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* resourceForkGetNamedPicture(RuntimeObject*, stringStorage*) {
  return nullptr;
}
QZ_EXPORT __attribute__((weak)) RuntimeObject* resourceForkGetCicn(RuntimeObject*, int32_t) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* resourceForkGetIcl(RuntimeObject*, int32_t) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* resourceForkGetIcs(RuntimeObject*, int32_t) { return nullptr; }

QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenImage(RuntimeObject*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* FolderItemOpenVectorImage(RuntimeObject*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) void FolderItemSaveAsPicture(RuntimeObject* item, RuntimeObject*, int32_t) {
  FolderItemSetLastError(item, 0, kAccessDeniedError);
}
QZ_EXPORT __attribute__((weak)) void FolderItemSaveAsJPEG(RuntimeObject* item, RuntimeObject*) {
  FolderItemSetLastError(item, 0, kAccessDeniedError);
}
}  // namespace qz
