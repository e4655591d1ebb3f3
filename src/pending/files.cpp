#include "files/FolderItemImp/FolderItemImp.h"
#include "files/InternetConfig.h"

namespace qz {
__attribute__((weak)) std::unique_ptr<FolderItemImp> FolderItemImp::New(const string&) { return nullptr; }
__attribute__((weak)) std::unique_ptr<FolderItemImp> FolderItemImp::NewFromSystemPath(std::string_view) {
  return nullptr;
}
__attribute__((weak)) void shutdownInternetConfig() {}
}  // namespace qz
