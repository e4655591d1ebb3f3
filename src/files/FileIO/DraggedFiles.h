// Files as what is copied or dragged has them.
//
// Within the application a file is an "hfs " record, big-endian. It means nothing elsewhere: the folder is a number.
//
//  offset  size
//       0     4  the file's type; "fold" of a folder, "disk" of a volume
//       4     4  its creator
//       8     2  its flags
//      10    70  where it is: an FSSpec
//
// Other programs have a list of URLs, one on each line.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "files/FolderItemImp/FolderItemImp.h"

namespace qz {
struct DraggedFile {
  std::string path;
  OSType type, creator;
};

std::string RecordOf(FolderItemImp& item);  // empty: it is no file of the system's, or isn't there
std::string RecordOf(const std::string& path);
// Nothing: it is no such record. An application may call any bytes one.
std::optional<DraggedFile> FileInRecord(std::string_view record);
// A sender's promise to make a file, once it has: "phfs" names the type that has the record. Nothing: it hasn't.
OSType PromisedType(std::string_view promise);  // 0: none

std::string ListOfURLs(const std::vector<std::string>& paths);
std::vector<std::string> FilesInURLs(std::string_view list);  // those of this machine
}  // namespace qz
