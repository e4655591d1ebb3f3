#include "qzruntime/files/FileIO/runFolderItem.h"
#include "ui/menus.h"
#include "ui/windows.h"

namespace qz {
__attribute__((weak)) bool DisplayObjectContextualMenu(RuntimeObject*, int, int) { return false; }
__attribute__((weak)) void FireDropObject(RuntimeObject*, RuntimeObject*, RuntimeObject*) {}

__attribute__((weak)) void TryInstallCMM() {}
__attribute__((weak)) bool gUpdateMenus = false;
__attribute__((weak)) void EnableMenus() {}
__attribute__((weak)) RuntimeObject* RuntimeMenuItemLookup(RuntimeObject*, stringStorage*) { return nullptr; }
__attribute__((weak)) void SetMenuBarDirty() {}
__attribute__((weak)) void RebuildMacMenuBar() {}
__attribute__((weak)) void HandleMenu(uint32_t) {}
__attribute__((weak)) bool HandleMenuKey(const EventRecord&) { return false; }
__attribute__((weak)) bool ClickQuitItem() { return false; }
__attribute__((weak)) void ClickPreferencesItem() {}

QZ_EXPORT __attribute__((weak)) RuntimeObject* RuntimeGetOpenFolderItem(stringStorage*) { return nullptr; }
QZ_EXPORT __attribute__((weak)) RuntimeObject* RuntimeGetSaveFolderItem(stringStorage*, stringStorage*) {
  return nullptr;
}
QZ_EXPORT __attribute__((weak)) RuntimeObject* RuntimeSelectFolder() { return nullptr; }
}  // namespace qz
