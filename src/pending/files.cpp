#include "files/FolderItem.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "files/InternetConfig.h"

namespace qz {
__attribute__((weak)) std::unique_ptr<FolderItemImp> FolderItemImp::New(const string&) { return nullptr; }
__attribute__((weak)) std::unique_ptr<FolderItemImp> FolderItemImp::NewFromSystemPath(std::string_view) {
  return nullptr;
}
__attribute__((weak)) void shutdownInternetConfig() {}
__attribute__((weak)) void FileSystemYield() {}
__attribute__((weak)) RuntimeObject* NewFolderItem(std::string_view) { return nullptr; }
}  // namespace qz
