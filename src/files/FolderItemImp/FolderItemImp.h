// An item of the file system: a file, a folder, or a name that nothing has yet.
#pragma once
#include <memory>
#include <optional>
#include <string_view>

#include "qzruntime/abi.h"
#include "strings/KOVAstring.h"

namespace qz {
class FolderItemImp {
 public:
  static std::unique_ptr<FolderItemImp> New(const string& path);  // null: the path leads nowhere
  static std::unique_ptr<FolderItemImp> NewFromSystemPath(
      std::string_view path);  // the same for the system's own paths
  virtual ~FolderItemImp() = default;

  virtual FSSpec Specification() const = 0;
  virtual std::optional<int32_t> GetItemDirID() const = 0;  // as the parID of what lies in it; only of a folder
};
}  // namespace qz
