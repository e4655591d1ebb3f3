#include "files/FolderItemImp/colonpaths.h"

#include <linux/limits.h>
#include <mntent.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <memory>

#include "strings/TextEncodingUtil.h"
#include "strings/escapes.h"

namespace qz {
namespace {
constexpr char kFirstVolume[] = "Linux";
constexpr size_t kLongestPath = 3 * PATH_MAX;  // the system's own limit holds for what is left without "a/.."

std::string SwapSeparators(std::string text) {
  for (char& c : text) c = c == '/' ? ':' : c == ':' ? '/' : c;
  return text;
}
bool IsWithin(const std::string& path, const std::string& folder) {
  return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}
bool CanHoldDisks(const std::string& path) {
  return IsWithin(path, "/media") || IsWithin(path, "/mnt") || IsWithin(path, "/run/media");
}
}  // namespace

std::vector<MountedVolume> MountedVolumes() {
  std::vector<MountedVolume> volumes = {{kFirstVolume, "/"}};
  std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent("/proc/self/mounts", "re"), endmntent);
  while (mntent* mount = table ? getmntent(table.get()) : nullptr) {
    std::string path = mount->mnt_dir;
    bool isListed = std::any_of(volumes.begin(), volumes.end(), [&](auto& each) { return each.path == path; });
    if (CanHoldDisks(path) && !isListed) volumes.push_back({SwapSeparators(NameOf(path)), path});
  }
  return volumes;
}

namespace {
// The innermost one that holds the item. Where two have the same name, the second is reached through "/".
MountedVolume VolumeOf(const std::string& path) {
  if (!CanHoldDisks(path)) return {kFirstVolume, "/"};
  std::vector<MountedVolume> volumes = MountedVolumes();
  MountedVolume* found = &volumes[0];
  for (MountedVolume& each : volumes) {
    auto first = std::find_if(volumes.begin(), volumes.end(), [&](auto& other) { return other.name == each.name; });
    if (&*first == &each && each.path.size() > found->path.size() && IsWithin(path, each.path)) found = &each;
  }
  return *found;
}
}  // namespace

bool IsVolume(const std::string& path) { return VolumeOf(path).path == path; }

string LanguageName(const std::string& path) {
  return string(path == "/" ? kFirstVolume : SwapSeparators(NameOf(path)), kUTF8);
}
string ColonPathOf(const std::string& path) {
  MountedVolume volume = VolumeOf(path);
  std::string inside = volume.path == path ? "" : volume.path == "/" ? path : path.substr(volume.path.size());
  return string(volume.name + SwapSeparators(inside), kUTF8);
}

std::optional<std::string> FindColonPath(const string& path, const std::string& folder) {
  std::string text = SwapSeparators(std::string(ConvertEncoding(path, kUTF8).Bytes()));
  if (text.size() > kLongestPath || text.find('\0') != text.npos) return {};
  std::string found = folder;
  size_t separator = text.find('/');
  if (separator != text.npos && separator > 0) {
    std::string name = SwapSeparators(text.substr(0, separator));
    std::vector<MountedVolume> volumes = MountedVolumes();
    auto volume = std::find_if(volumes.begin(), volumes.end(), [&](auto& each) { return each.name == name; });
    if (volume == volumes.end()) return {};
    found = volume->path;
  }
  for (size_t next = separator + 1; next < text.size();) {  // a name alone has no separator: it begins at 0
    size_t end = std::min(text.find('/', next), text.size());
    std::string name = text.substr(next, end - next);
    if (name == "." || name == ".." || (name.empty() && IsVolume(found))) return {};
    found = name.empty() ? FolderOf(found) : ChildPath(found, name);
    next = end + 1;
  }
  if (!IsFolder(FolderOf(found))) return {};
  return found;
}

std::optional<std::string> FindSystemPath(std::string_view path) {
  if (path.size() > kLongestPath || !path.starts_with('/') || path.find('\0') != path.npos) return {};
  std::string found = "/";
  for (size_t next = 1; next < path.size();) {
    size_t end = std::min(path.find('/', next), path.size());
    std::string_view name = path.substr(next, end - next);
    next = end + 1;
    if (name == "..") {  // of the folder that a link leads to
      std::error_code error;
      found = FolderOf(std::filesystem::canonical(found, error).string());
      if (error) return {};
    } else if (!name.empty() && name != ".") {
      found = ChildPath(found, name);
    }
  }
  if (!IsFolder(FolderOf(found))) return {};
  return found;
}

std::string EscapedPath(const std::string& path) {
  std::string escaped(EncodeURLComponent(string(path, kUTF8)).Bytes());
  for (size_t slash = 0; (slash = escaped.find("%2F", slash)) != escaped.npos;) escaped.replace(slash++, 3, "/");
  return escaped;
}

std::string ChildPath(const std::string& folder, std::string_view name) {
  return (folder == "/" ? "" : folder) + "/" + std::string(name);
}
std::string FolderOf(const std::string& path) {
  size_t slash = path.rfind('/');
  return slash && slash != path.npos ? path.substr(0, slash) : "/";
}
std::string NameOf(const std::string& path) { return path.substr(path.rfind('/') + 1); }
std::string ShortNameOf(const std::string& path) {
  std::string name = NameOf(path);
  size_t size = std::min<size_t>(name.size(), 200);
  while (size < name.size() && size > 196 && (name[size] & 0xC0) == 0x80) --size;
  return name.substr(0, size);
}
bool IsFolder(const std::string& path) {
  struct stat file;
  return stat(path.c_str(), &file) == 0 && S_ISDIR(file.st_mode);
}
}  // namespace qz
