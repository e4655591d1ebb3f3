#include "files/FolderItemImp/FolderItemImp.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "text/editControl.h"

namespace qz {
__attribute__((weak)) void editControlShellShutdown() {}

QZ_EXPORT __attribute__((weak)) void FolderItemOpenStyledEditField(RuntimeObject* item, RuntimeObject*) {
  FolderItemSetLastError(item, 0, kAccessDeniedError);
}
QZ_EXPORT __attribute__((weak)) void FolderItemSaveStyledEditField(RuntimeObject* item, RuntimeObject*) {
  FolderItemSetLastError(item, 0, kAccessDeniedError);
}
}  // namespace qz
