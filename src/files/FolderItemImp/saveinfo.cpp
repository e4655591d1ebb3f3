// Save-info strings: an item as bytes that a program stores, and that find it again after it was renamed.
//
//   0  4  00 F1 D1 73
//   4  1  version, 1
//   5  1  mode: 0 both records, 1 the relative one, 2 the absolute one
//   6     chunks: a tag of 2 bytes, the lowest first; the length in 4 bytes, the highest first; the data
//           2  a record relative to another item       5  the name in the recorded folder, of an item that didn't exist
//           1  an absolute record                      0  the end
//
// A record has the device, the inode and its birth in 8 bytes each, the highest first, and then the path.
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <filesystem>
#include <memory>

#include "files/FolderItemImp/NativeItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "platform/ByteOrder.h"

namespace qz {
namespace {
constexpr uint32_t kMagic = 0x00F1D173;
enum Tag : uint16_t { kEnd = 0, kAbsoluteRecord = 1, kRelativeRecord = 2, kLeafName = 5 };
constexpr size_t kHeaderSize = 6, kChunkHeaderSize = 6, kRecordHeaderSize = 24;

void AppendChunk(std::string& info, Tag tag, std::string_view data) {
  char header[kChunkHeaderSize];
  StoreLittle<uint16_t>(header, tag);
  StoreBig<uint32_t>(header + 2, static_cast<uint32_t>(data.size()));
  info.append(header, sizeof header).append(data);
}

// In nanoseconds. A new file soon gets the inode of a deleted one, but not its birth. 0: the file system keeps none.
uint64_t BirthOf(const std::string& path) {
  struct statx file;
  if (statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BTIME, &file) != 0) return 0;
  if (!(file.stx_mask & STATX_BTIME)) return 0;
  return static_cast<uint64_t>(file.stx_btime.tv_sec) * 1'000'000'000 + file.stx_btime.tv_nsec;
}

std::string Record(const std::string& path, const std::string& shownPath) {  // empty: nothing is there
  struct stat file;
  if (lstat(path.c_str(), &file) != 0) return {};
  char header[kRecordHeaderSize];
  StoreBig<uint64_t>(header, file.st_dev);
  StoreBig<uint64_t>(header + 8, file.st_ino);
  StoreBig<uint64_t>(header + 16, BirthOf(path));
  return std::string(header, sizeof header) + shownPath;
}

// By its path; when nothing is there, by its inode in the same folder: then it was renamed.
std::optional<std::string> Find(std::string_view record, const std::string& base) {
  if (record.size() <= kRecordHeaderSize) return {};
  std::string_view shownPath = record.substr(kRecordHeaderSize);
  if (shownPath.find('\0') != shownPath.npos) return {};
  std::string path = (std::filesystem::path(base) / shownPath).lexically_normal().string();
  struct stat file;
  if (!path.starts_with('/')) return {};
  if (lstat(path.c_str(), &file) == 0) return path;
  auto birth = LoadBig<uint64_t>(record.data() + 16);
  if (!birth) return {};
  std::string folder = FolderOf(path);
  std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder.c_str()), closedir);
  while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
    if (entry->d_ino != LoadBig<uint64_t>(record.data() + 8)) continue;
    path = ChildPath(folder, entry->d_name);
    bool isHere = lstat(path.c_str(), &file) == 0 && file.st_dev == LoadBig<uint64_t>(record.data());
    if (isHere && BirthOf(path) == birth) return path;
  }
  return {};
}
}  // namespace

bool FolderItemImp::IsSaveInfo(const string& text) {
  return text.Length() >= 4 && LoadBig<uint32_t>(text.CString()) == kMagic;
}

string NativeItem::GetSaveInfo(const FolderItemImp* relativeTo, SaveInfoMode mode) {
  const std::string* base = relativeTo ? relativeTo->SystemPath() : nullptr;
  if (!base) mode = SaveInfoMode::kAbsolute;
  struct stat file;
  bool exists = lstat(path_.c_str(), &file) == 0;
  std::string recorded = exists ? path_ : FolderOf(path_);

  std::string info(kHeaderSize, '\1');
  StoreBig<uint32_t>(&info[0], kMagic);
  info[5] = static_cast<char>(mode);
  if (mode == SaveInfoMode::kDefault || mode == SaveInfoMode::kRelative)
    AppendChunk(info, kRelativeRecord,
                Record(recorded, std::filesystem::path(recorded).lexically_relative(*base).string()));
  if (mode == SaveInfoMode::kDefault || mode == SaveInfoMode::kAbsolute)
    AppendChunk(info, kAbsoluteRecord, Record(recorded, recorded));
  if (!exists) AppendChunk(info, kLeafName, GetName().Bytes());
  AppendChunk(info, kEnd, {});
  return string(info, kUnknownEncoding);
}

// Where both records lead to an item, the absolute one counts, which comes last.
FolderItemRef FolderItemImp::NewFromSaveInfo(const string& saveInfo, const FolderItemImp* relativeTo) {
  if (!IsSaveInfo(saveInfo) || saveInfo.Length() < kHeaderSize) return nullptr;
  const std::string* base = relativeTo ? relativeTo->SystemPath() : nullptr;
  std::optional<std::string> found;
  string leafName;
  for (std::string_view rest = saveInfo.Bytes().substr(kHeaderSize); rest.size() >= kChunkHeaderSize;) {
    auto tag = LoadLittle<uint16_t>(rest.data());
    auto length = LoadBig<uint32_t>(rest.data() + 2);
    rest.remove_prefix(kChunkHeaderSize);
    if (tag == kEnd || length > rest.size()) break;
    std::string_view data = rest.substr(0, length);
    rest.remove_prefix(length);
    if (tag == kLeafName) leafName = string(data, kUTF8);
    if (tag != kAbsoluteRecord && (tag != kRelativeRecord || !base)) continue;
    if (auto path = Find(data, tag == kRelativeRecord ? *base : "/")) found = path;
  }
  if (!found) return nullptr;
  auto item = std::make_unique<NativeItem>(*found);
  return leafName.empty() ? std::move(item) : item->GetChildByName(leafName, kDeepAlias);
}
}  // namespace qz
