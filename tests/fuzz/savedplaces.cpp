// Where a file lay when the program last ran, as FolderItem.GetSaveInfo has told it.
#include "files/FolderItemImp/FolderItemImp.h"

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const string info({reinterpret_cast<const char*>(data), size}, kUnknownEncoding);
  const FolderItemRef base = FolderItemImp::NewFromSystemPath("/usr");
  for (const FolderItemImp* relativeTo :
       {static_cast<const FolderItemImp*>(nullptr), static_cast<const FolderItemImp*>(base.get())})
    if (FolderItemRef found = FolderItemImp::NewFromSaveInfo(info, relativeTo)) found->Exists();
  return 0;
}
}  // namespace qz
