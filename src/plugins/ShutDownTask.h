// Files that go when the application ends: for native code that writes some for a plug-in.
//
//   (new IDEPluginShutDownTask)->Add(*item);       the shutdown deletes the task, and that the files
#pragma once
#include <vector>

#include "files/FolderItemImp/FolderItemImp.h"
#include "runtime/shutdown.h"

namespace qz {
class PluginShutDownTask : public runShutdownTask {};  // for work of a plug-in's own

class IDEPluginShutDownTask : public PluginShutDownTask {
 public:
  ~IDEPluginShutDownTask() override {
    for (const FolderItemRef& each : items_) each->IsDirectory() ? each->DeleteFolder() : each->DeleteFile();
  }
  void Add(const FolderItemImp& item) { items_.push_back(item.Clone()); }  // a folder with all that is in it

 private:
  std::vector<FolderItemRef> items_;
};
}  // namespace qz
