#include "files/FileIO/DraggedFiles.h"

#include <strings.h>
#include <unistd.h>

#include <climits>
#include <cstring>

#include "files/FileIO/FSSpecs.h"
#include "platform/ByteOrder.h"

namespace qz {
namespace {
constexpr size_t kCreator = 4, kFlags = 8, kVolume = 10, kFolder = 12, kName = 16, kRecordSize = 80;
constexpr size_t kLongestName = kRecordSize - kName - 1;
constexpr size_t kPromised = 10, kPromiseSize = 14;
constexpr uint16_t kIsInvisible = 0x4000;

bool IsThisMachine(std::string_view host) {
  char own[HOST_NAME_MAX + 1] = "";
  gethostname(own, sizeof own - 1);
  auto is = [&](std::string_view name) {
    return name.size() == host.size() && strncasecmp(name.data(), host.data(), host.size()) == 0;
  };
  return host.empty() || is("localhost") || is(own);
}
}  // namespace

std::string RecordOf(FolderItemImp& item) {
  if (!item.SystemPath() || !item.Exists()) return {};
  const FSSpec place = SpecificationOf(*item.SystemPath());
  const bool isVolume = place.parID == kAboveRoot, isFolder = isVolume || item.IsDirectory();
  std::string record(kRecordSize, '\0');
  StoreBig<uint32_t>(&record[0], isVolume ? "disk"_type : isFolder ? "fold"_type : item.GetType());
  StoreBig<uint32_t>(&record[kCreator], isFolder ? "MACS"_type : item.GetCreator());
  StoreBig<uint16_t>(&record[kFlags], item.GetVisible() ? 0 : kIsInvisible);
  StoreBig<int16_t>(&record[kVolume], place.vRefNum);
  StoreBig<int32_t>(&record[kFolder], place.parID);
  memcpy(&record[kName], place.name, sizeof place.name);
  return record;
}
std::string RecordOf(const std::string& path) {
  const FolderItemRef item = FolderItemImp::NewFromSystemPath(path);
  return item ? RecordOf(*item) : "";
}

std::optional<DraggedFile> FileInRecord(std::string_view record) {
  if (record.size() != kRecordSize || static_cast<unsigned char>(record[kName]) > kLongestName) return {};
  FSSpec place{LoadBig<int16_t>(&record[kVolume]), LoadBig<int32_t>(&record[kFolder]), {}};
  memcpy(place.name, &record[kName], sizeof place.name);
  const std::optional<std::string> path = PathOf(place);
  if (!path) return {};
  return DraggedFile{*path, LoadBig<uint32_t>(&record[0]), LoadBig<uint32_t>(&record[kCreator])};
}

OSType PromisedType(std::string_view promise) {
  const OSType type = promise.size() == kPromiseSize ? LoadBig<uint32_t>(&promise[kPromised]) : 0;
  return type == "rWm1"_type ? 0 : type;
}

std::string ListOfURLs(const std::vector<std::string>& paths) {
  std::string list;
  for (const std::string& path : paths)
    if (const FolderItemRef item = FolderItemImp::NewFromSystemPath(path))
      list += std::string(item->GetURL().Bytes()) + "\r\n";
  return list;
}

std::vector<std::string> FilesInURLs(std::string_view list) {
  constexpr std::string_view kScheme = "file://";
  std::vector<std::string> paths;
  while (!list.empty()) {
    const size_t end = std::min(list.find_first_of("\r\n"), list.size());
    const std::string_view url = list.substr(0, end);
    list.remove_prefix(std::min(end + 1, list.size()));
    const size_t path = std::min(url.find('/', kScheme.size()), url.size());
    if (path == url.size() || strncasecmp(url.data(), kScheme.data(), kScheme.size()) != 0 ||
        !IsThisMachine(url.substr(kScheme.size(), path - kScheme.size())))
      continue;
    const FolderItemRef item =
        FolderItemImp::NewFromURL(string(std::string(kScheme) + std::string(url.substr(path)), kUTF8));
    if (item && item->SystemPath()) paths.push_back(*item->SystemPath());
  }
  return paths;
}
}  // namespace qz
