/*
 * Turns absolute paths into specifications of fixed size and back, by means of tables that number
 * folders and long names. SpecificationOf splits a path into a volume number, a folder number and
 * a length-prefixed name; PathOf joins folder and name again through the same tables and ignores
 * the volume. Numbers follow the order in which texts were first asked for, so they mean nothing
 * to another process.
 */
#include "files/FileIO/FSSpecs.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <unordered_map>
#include <vector>

#include "files/FolderItemImp/colonpaths.h"

namespace qz {
namespace {
// What has got a number keeps it until the process ends.
class Numbers {
 public:
  explicit Numbers(int32_t first) : first_(first) {}
  int32_t Of(const std::string& text) {
    auto [entry, isNew] = numbers_.try_emplace(text, first_ + static_cast<int32_t>(texts_.size()));
    // The vector points at the map's own key, which keeps its address when the map rehashes.
    if (isNew) texts_.push_back(&entry->first);
    return entry->second;
  }
  const std::string* Find(int32_t number) const {
    // A number below first_ wraps to a huge index, so one comparison rejects both sides: 15 in a
    // table that starts at 16 gives SIZE_MAX.
    size_t index = static_cast<size_t>(int64_t{number} - first_);
    return index < texts_.size() ? texts_[index] : nullptr;
  }

 private:
  int32_t first_;
  std::unordered_map<std::string, int32_t> numbers_;
  std::vector<const std::string*> texts_;
};
Numbers& Folders() {
  static auto& folders = *new Numbers(16);
  return folders;
}
Numbers& LongNames() {
  static auto& names = *new Numbers(1);
  return names;
}
Numbers& Handles() {  // of paths
  static auto& handles = *new Numbers(1);
  return handles;
}

constexpr int32_t kRoot = 2;
constexpr size_t kLongestName = sizeof(FSSpec::name) - 1;

// One for each file system, the first for that of "/".
int16_t VolumeNumber(const std::string& folder) {
  static std::vector<dev_t> devices;
  struct stat file;
  if (devices.empty()) devices.push_back(stat("/", &file) == 0 ? file.st_dev : 0);
  if (stat(folder.c_str(), &file) != 0) return -1;
  auto found = std::find(devices.begin(), devices.end(), file.st_dev);
  if (found == devices.end()) found = devices.insert(found, file.st_dev);
  // Index 0, the device of "/", gives -1, the next device -2, and so on.
  return static_cast<int16_t>(-1 - (found - devices.begin()));
}

// Where the number of a shortened name begins, or of one that looks like it.
std::optional<size_t> FindMark(const std::string& name) {
  size_t mark = name.rfind('#');
  // At most 9 digits may follow the "#", so std::stoi can't overflow. The cut in SetName can drop
  // up to 3 bytes of a letter, hence the lower limit on the size.
  if (mark == name.npos || name.size() < kLongestName - 3 || name.size() - mark > 10) return {};
  if (name.find_first_not_of("0123456789", mark + 1) != name.npos || mark + 1 == name.size()) return {};
  return mark;
}
void SetName(FSSpec& specification, const std::string& name) {
  std::string shown = name;
  // A name that merely looks shortened gets a number too, or FullName could take its digits for
  // another name's number.
  if (name.size() > kLongestName || FindMark(name)) {
    std::string number = "#" + std::to_string(LongNames().Of(name));
    // With "#12" up to 60 bytes of the name remain, since 63 is the limit.
    size_t length = std::min(name.size(), kLongestName - number.size());
    while (length && (name[length] & 0xC0) == 0x80) --length;  // not within a letter
    shown = name.substr(0, length) + number;
  }
  specification.name[0] = static_cast<unsigned char>(shown.size());
  memcpy(specification.name + 1, shown.data(), shown.size());
}
std::string FullName(const FSSpec& specification) {
  std::string name(reinterpret_cast<const char*>(specification.name + 1),
                   std::min<size_t>(specification.name[0], kLongestName));
  auto mark = FindMark(name);
  const std::string* full = mark ? LongNames().Find(std::stoi(name.substr(*mark + 1))) : nullptr;
  // The number counts only if its name begins with the same bytes; otherwise the name is taken as
  // it stands.
  return full && full->starts_with(name.substr(0, *mark)) ? *full : name;
}
}  // namespace

int32_t FolderNumber(const std::string& path) { return path == "/" ? kRoot : Folders().Of(path); }

FSSpec SpecificationOf(const std::string& path) {
  FSSpec specification{};
  if (path == "/") {
    specification.vRefNum = -1;
    specification.parID = kAboveRoot;
    return specification;
  }
  std::string folder = FolderOf(path);
  specification.vRefNum = VolumeNumber(folder);
  specification.parID = FolderNumber(folder);
  SetName(specification, NameOf(path));
  return specification;
}

std::optional<std::string> PathOf(const FSSpec& specification) {
  if (specification.parID == kAboveRoot) return "/";
  std::string name = FullName(specification);
  // The root has no entry in the table, and joining it like other folders would double the slash.
  if (specification.parID == kRoot) return "/" + name;
  const std::string* folder = Folders().Find(specification.parID);
  if (!folder) return {};
  return name.empty() ? *folder : *folder + "/" + name;  // without a name it is the folder
}

int32_t HandleOf(const std::string& path) { return Handles().Of(path); }
const std::string* PathFrom(int32_t handle) { return Handles().Find(handle); }
}  // namespace qz
