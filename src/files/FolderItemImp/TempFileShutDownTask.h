// Files and folders that the library made for itself, and that go when the application ends.
#pragma once
#include <vector>

#include "files/FolderItemImp/FolderItemImp.h"
#include "runtime/shutdown.h"

namespace qz {
class TempFileShutDownTask : public runShutdownTask {
 public:
  ~TempFileShutDownTask() override {
    for (FolderItemRef& item : items_) item->IsDirectory() ? item->DeleteFolder() : item->DeleteFile();
  }
  void Add(const FolderItemImp& item) { items_.push_back(item.Clone()); }

 private:
  std::vector<FolderItemRef> items_;
};
}  // namespace qz
