#include "qzruntime/files/FileIO/runFolderItem.h"
#include "ui/ClassLib/window.h"
#include "ui/menus.h"

namespace qz {
__attribute__((weak)) bool IsWindowClosed(RuntimeObject*) { return false; }
__attribute__((weak)) void FireCloseEvents() {}
__attribute__((weak)) void DestroyFloaters() {}
__attribute__((weak)) void CreateStandAloneWindow(RuntimeObject*) {}
__attribute__((weak)) void SetWindowVisible(RuntimeObject*, bool) {}
__attribute__((weak)) bool IsWindowVisible(RuntimeObject*) { return false; }
__attribute__((weak)) void CloseWindow(RuntimeObject*) {}
__attribute__((weak)) RuntimeObject* FindControl(RuntimeObject*, const string&) { return nullptr; }
__attribute__((weak)) int32_t CountWindows() { return 0; }
__attribute__((weak)) RuntimeObject* WindowAt(int32_t) { return nullptr; }
__attribute__((weak)) bool IsContextualClick() { return false; }
__attribute__((weak)) void WindowsAboutToYield() {}
__attribute__((weak)) void InvalidateChangedBackdrops() {}
__attribute__((weak)) void RefreshWindows() {}
__attribute__((weak)) void UpdateFloaters() {}
__attribute__((weak)) void HandleMouseMoved(Point) {}
__attribute__((weak)) void UpdateMouseCursor() {}
__attribute__((weak)) void FireDropObject(RuntimeObject*, RuntimeObject*, RuntimeObject*) {}
__attribute__((weak)) void HandleMouseDown(const EventRecord&) {}
__attribute__((weak)) SubPane* WindowOfFocus(SubPane*) { return nullptr; }
__attribute__((weak)) SubPane* FrontWindow(SubPane*) { return nullptr; }
__attribute__((weak)) bool BringSheetForward() { return false; }
__attribute__((weak)) bool CloseWindowsToQuit() { return true; }
__attribute__((weak)) RuntimeObject* MenuBarOfFrontWindow() { return nullptr; }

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
