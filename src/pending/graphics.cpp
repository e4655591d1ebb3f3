#include "files/FolderItemImp/FolderItemImp.h"
#include "graphics/Drawable.h"
#include "graphics/Group2D.h"
#include "graphics/printing.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/RuntimeGraphics.h"

namespace qz {
__attribute__((weak)) void ShutdownPrinter() {}
__attribute__((weak)) DrawableRef GetDrawablePicture(int16_t) { return {}; }
__attribute__((weak)) RuntimeObject* NewGroup2D() { return nullptr; }

QZ_EXPORT __attribute__((weak)) void RuntimeGraphicsDrawObject(RuntimeObject*, RuntimeObject*) {}
QZ_EXPORT __attribute__((weak)) void RuntimeGraphicsDrawObjectXY(RuntimeObject*, RuntimeObject*, int32_t, int32_t) {}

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
