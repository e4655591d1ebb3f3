#include "files/FolderItemImp/NativeItem.h"

#include <dirent.h>
#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <vector>

#include "files/FileIO/DataFile.h"
#include "files/FileIO/FSSpecs.h"
#include "files/FileIO/ResourceForks.h"
#include "files/FileIO/fileTypes.h"
#include "files/FolderItemImp/colonpaths.h"
#include "files/FolderItemImp/filework.h"
#include "files/FolderItemImp/specialfolders.h"
#include "platform/timezone.h"

namespace qz {
bool NativeItem::Note(int32_t fileError) { return !(lastErrorCode = FolderItemErrorFrom(fileError)); }
bool NativeItem::NoteResult(int result) { return Note(result == 0 ? int32_t{kNoFileError} : FileErrorFrom(errno)); }
bool NativeItem::NoteSystemResult(int result) { return !(lastErrorCode = result == 0 ? 0 : errno); }

bool NativeItem::Look(struct stat& file) { return NoteResult(lstat(path_.c_str(), &file)); }

// ---- What it is ----

bool NativeItem::Exists() {
  struct stat file;
  return Look(file);
}
bool NativeItem::IsAlias() {
  struct stat file;
  return Look(file) && S_ISLNK(file.st_mode);
}
bool NativeItem::IsDirectory() {
  struct stat file;
  return Look(file) && S_ISDIR(file.st_mode);
}
bool NativeItem::IsFile() {
  struct stat file;
  return Look(file) && S_ISREG(file.st_mode);
}
bool NativeItem::IsTrashFolder() {
  std::error_code none;
  return IsDirectory() && std::filesystem::equivalent(path_, SpecialFolder(1000, path_), none);
}
uint64_t NativeItem::GetLength() {
  struct stat file;
  return Look(file) && !S_ISDIR(file.st_mode) ? static_cast<uint64_t>(file.st_size) : 0;
}
uint32_t NativeItem::GetResourceForkLength() { return IsFile() ? ResourceForkLength(path_) : 0; }

// ---- Its names ----

namespace {
const char* EndOf(const std::string& path, const char* separator) {  // leaves the error code alone, as names do
  struct stat file;
  return lstat(path.c_str(), &file) == 0 && S_ISDIR(file.st_mode) ? separator : "";
}
}  // namespace
string NativeItem::GetName() { return LanguageName(path_); }
string NativeItem::GetAbsolutePath() { return ColonPathOf(path_) + EndOf(path_, ":"); }
string NativeItem::GetURL() {
  return string("file://" + EscapedPath(path_) + (path_ == "/" ? "" : EndOf(path_, "/")), kUTF8);
}
string NativeItem::GetShellPath() {
  std::string escaped;
  for (char c : path_) {
    auto byte = static_cast<unsigned char>(c);
    bool isPlain = byte < 0x80 && (isalnum(byte) || strchr("._/", c));
    if (!isPlain) escaped += '\\';
    if (byte < 0x80) {
      escaped += c;
    } else {
      for (int shift : {6, 3, 0}) escaped += static_cast<char>('0' + (byte >> shift & 7));
    }
  }
  return string(escaped, kUTF8);
}

bool NativeItem::SetName(const string& name) {
  bool isName = !name.empty() && name.GetUTF8String().Bytes().find(':') == std::string_view::npos;
  auto path = isName ? FindColonPath(name, FolderOf(path_)) : std::nullopt;
  if (!Note(path ? MoveItem(path_, *path) : int32_t{kBadName})) return false;
  path_ = *path;
  return true;
}

FSSpec NativeItem::Specification() const { return SpecificationOf(path_); }
std::optional<int32_t> NativeItem::GetItemDirID() const {
  if (!IsFolder(path_)) return {};
  return FolderNumber(path_);
}

// ---- What is kept beside its contents ----

template <class Change>
bool NativeItem::ChangeAttributes(Change change) {
  FileAttributes attributes = ReadAttributes(path_);
  change(attributes);
  return NoteResult(WriteAttributes(path_, attributes) ? 0 : -1);
}

OSType NativeItem::GetType() {
  if (IsDirectory()) return IsVolume(path_) ? "disk"_type : "fold"_type;
  return ReadAttributes(path_).type;
}
OSType NativeItem::GetCreator() { return IsDirectory() ? "MACS"_type : ReadAttributes(path_).creator; }
string NativeItem::GetTypeString() { return Exists() ? FileTypeOf(GetName(), GetType()) : string(); }
bool NativeItem::SetType(OSType type) {
  return IsFile() && ChangeAttributes([&](auto& attributes) { attributes.type = type; });
}
bool NativeItem::SetCreator(OSType creator) {
  return IsFile() && ChangeAttributes([&](auto& attributes) { attributes.creator = creator; });
}

bool NativeItem::GetVisible() {
  return Exists() && !NameOf(path_).starts_with('.') && !ReadAttributes(path_).isInvisible;
}
bool NativeItem::SetVisible(bool visible) {
  return Exists() && ChangeAttributes([&](auto& attributes) { attributes.isInvisible = !visible; });
}

double NativeItem::GetCreationDate() {
  if (!Exists()) return 0;
  double own = ReadAttributes(path_).creationDate;
  return own ? own : CreationDateOf(AT_FDCWD, path_.c_str());
}
namespace {
bool IsDate(double date) { return std::abs(date) < 1e12; }  // a Date can hold no later ones
}  // namespace
bool NativeItem::SetCreationDate(double date) {
  return Exists() && Note(IsDate(date) ? kNoFileError : kWrongParameter) &&
         ChangeAttributes([&](auto& attributes) { attributes.creationDate = std::trunc(date); });
}
double NativeItem::GetModificationDate() {
  struct stat file;
  return Look(file) ? static_cast<double>(LocalFromSystemTime(file.st_mtim.tv_sec)) : 0;
}
bool NativeItem::SetModificationDate(double date) {
  if (!IsDate(date)) return Note(kWrongParameter);
  timespec dates[] = {{0, UTIME_OMIT}, {SystemTimeFromLocal(static_cast<int64_t>(date)), 0}};
  return NoteResult(utimensat(AT_FDCWD, path_.c_str(), dates, AT_SYMLINK_NOFOLLOW));
}

// ---- Who may use it ----

bool NativeItem::GetLocked() {  // or on a disk that can't be written
  struct stat file;
  bool isThere = Look(file);
  if (isThere && S_ISREG(file.st_mode) && !(file.st_mode & 0222)) return true;
  struct statvfs disk;
  return statvfs((isThere ? path_ : FolderOf(path_)).c_str(), &disk) == 0 && (disk.f_flag & ST_RDONLY);
}
bool NativeItem::SetLocked(bool locked) {
  struct stat file;
  if (!Look(file) || !S_ISREG(file.st_mode)) return false;
  mode_t mode = locked ? file.st_mode & ~0222u : file.st_mode | 0200;
  return NoteResult(chmod(path_.c_str(), mode & 07777));
}
void NativeItem::MakeFileExecutable() {
  struct stat file;
  if (Look(file) && S_ISREG(file.st_mode)) NoteResult(chmod(path_.c_str(), (file.st_mode & 07777) | 0111));
}

int32_t NativeItem::GetPermissions() {
  struct stat file;
  return NoteSystemResult(lstat(path_.c_str(), &file)) ? static_cast<int32_t>(file.st_mode & 07777) : 0;
}
bool NativeItem::SetPermissions(int32_t permissions) {
  mode_t mode = static_cast<mode_t>(permissions) & 07777;
  return NoteSystemResult(fchmodat(AT_FDCWD, path_.c_str(), mode, AT_SYMLINK_NOFOLLOW));
}

namespace {
string NameFrom(const char* name) { return string(name, kUTF8); }
}  // namespace
string NativeItem::GetOwner() {
  struct stat file;
  const passwd* user = NoteSystemResult(lstat(path_.c_str(), &file)) ? getpwuid(file.st_uid) : nullptr;
  return user ? NameFrom(user->pw_name) : string();
}
string NativeItem::GetGroup() {
  struct stat file;
  const group* found = NoteSystemResult(lstat(path_.c_str(), &file)) ? getgrgid(file.st_gid) : nullptr;
  return found ? NameFrom(found->gr_name) : string();
}
bool NativeItem::SetOwner(const string& owner) {
  errno = 0;
  const passwd* user = getpwnam(owner.GetUTF8String().CString());
  if (!user) return !(lastErrorCode = errno ? errno : ENOENT);
  return NoteSystemResult(lchown(path_.c_str(), user->pw_uid, static_cast<gid_t>(-1)));
}
bool NativeItem::SetGroup(const string& name) {
  errno = 0;
  const group* found = getgrnam(name.GetUTF8String().CString());
  if (!found) return !(lastErrorCode = errno ? errno : ENOENT);
  return NoteSystemResult(lchown(path_.c_str(), static_cast<uid_t>(-1), found->gr_gid));
}

namespace {
bool IsAllowed(const std::string& path, int what) { return faccessat(AT_FDCWD, path.c_str(), what, AT_EACCESS) == 0; }
}  // namespace
bool NativeItem::IsReadable() { return IsAllowed(Exists() ? path_ : FolderOf(path_), R_OK); }
bool NativeItem::IsWriteable() {
  if (GetLocked()) return false;
  struct stat file;
  if (!Look(file)) return IsAllowed(FolderOf(path_), W_OK | X_OK);
  return IsAllowed(path_, S_ISDIR(file.st_mode) ? W_OK | X_OK : W_OK);
}

// ---- Where it is ----

FolderItemRef NativeItem::GetParent() {
  return IsVolume(path_) ? nullptr : std::make_unique<NativeItem>(FolderOf(path_));
}

FolderItemRef NativeItem::GetSpecialFolder(uint32_t code) {
  std::string path = SpecialFolder(code, Exists() ? path_ : "");
  if (!Note(path.empty() ? kFileNotFound : kNoFileError)) return nullptr;
  return std::make_unique<NativeItem>(path);
}

// A change soon after the folder was read can leave its date as it is: the system's clock stands still for some
// milliseconds, and that of some disks for two seconds. Until that time is over, the folder is read again.
//
// Programs empty a folder by deleting its items one by one. So that this isn't a reading for each, those that go are
// taken from the list, which then counts for some milliseconds more.
struct NativeItem::Children {
  struct Child {
    std::string name;
    bool isPlain;  // certainly no link
  };
  using Time = std::chrono::system_clock::time_point;
  static constexpr std::chrono::milliseconds kClockStep{20};

  std::vector<Child> all;  // sorted
  struct stat folder;
  Time readAt = std::chrono::system_clock::now();
  bool isLate;  // read long enough after the last change
  bool hasShrunk = false;

  Children(DIR* open, const std::string& path);
  bool HaveDateOf(const struct stat& now) const {
    return now.st_dev == folder.st_dev && now.st_ino == folder.st_ino && now.st_ctim.tv_sec == folder.st_ctim.tv_sec &&
           now.st_ctim.tv_nsec == folder.st_ctim.tv_nsec;
  }
  bool AreThoseOf(const struct stat& now) const {
    return HaveDateOf(now) && (isLate || (hasShrunk && std::chrono::system_clock::now() - readAt < kClockStep));
  }
  void Remove(const std::string& name, const struct stat& now) {
    auto found =
        std::lower_bound(all.begin(), all.end(), name, [](auto& each, auto& other) { return each.name < other; });
    if (found != all.end() && found->name == name) all.erase(found);
    if (isLate) readAt = std::chrono::system_clock::now();
    folder = now;
    isLate = false;
    hasShrunk = true;
  }
};

NativeItem::Children::Children(DIR* open, const std::string& path) {
  using namespace std::chrono;
  if (fstat(dirfd(open), &folder) != 0) folder = {};
  nanoseconds changed = seconds(folder.st_ctim.tv_sec) + nanoseconds(folder.st_ctim.tv_nsec);
  isLate = readAt.time_since_epoch() - changed > (folder.st_ctim.tv_nsec ? nanoseconds(kClockStep) : 2s);
  while (const dirent* entry = readdir(open)) {
    std::string name = entry->d_name;
    if (name == "." || name == ".." || (name.starts_with("._") && IsCompanion(path + "/" + name))) continue;
    all.push_back({std::move(name), entry->d_type != DT_LNK && entry->d_type != DT_UNKNOWN});
  }
  std::sort(all.begin(), all.end(), [](const Child& a, const Child& b) { return a.name < b.name; });
}

const NativeItem::Children* NativeItem::ReadChildren() {
  struct stat now;
  if (!Look(now) || !S_ISDIR(now.st_mode)) return nullptr;
  if (children_ && children_->AreThoseOf(now)) return children_.get();
  std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(path_.c_str()), closedir);
  if (!NoteResult(open ? 0 : -1)) return nullptr;
  children_ = std::make_shared<Children>(open.get(), path_);
  return children_.get();
}

int32_t NativeItem::GetChildCount() {
  const Children* children = ReadChildren();
  return children ? static_cast<int32_t>(children->all.size()) : 0;
}
FolderItemRef NativeItem::GetChildByIndex(int32_t index, int32_t aliasDepth) {
  const Children* children = ReadChildren();
  if (!children || index < 0 || static_cast<size_t>(index) >= children->all.size()) return nullptr;
  const Children::Child& child = children->all[static_cast<size_t>(index)];
  auto found = std::make_unique<NativeItem>(ChildPath(path_, child.name));
  found->siblings_ = children_;
  return child.isPlain ? std::move(found) : Resolved(std::move(found), aliasDepth);
}
FolderItemRef NativeItem::GetChildByName(const string& name, int32_t aliasDepth) {
  auto path = name.empty() ? std::nullopt : FindColonPath(name, path_);
  if (!Note(path ? kNoFileError : kFileNotFound)) return nullptr;
  return Resolved(std::make_unique<NativeItem>(*path), aliasDepth);
}

FolderItemRef NativeItem::ResolveAlias(int32_t maxDepth) {
  std::string path = path_;
  for (std::error_code error; maxDepth > 0; --maxDepth) {
    std::string target = std::filesystem::read_symlink(path, error).string();
    auto next = error ? std::nullopt : FindSystemPath(target.starts_with('/') ? target : FolderOf(path) + "/" + target);
    struct stat file;
    if (!next || lstat(next->c_str(), &file) != 0) break;
    path = *next;
  }
  return path == path_ ? nullptr : std::make_unique<NativeItem>(path);
}

// ---- Work ----

std::unique_ptr<RandomAccessMechanism> NativeItem::OpenFile(bool forRead, bool forWrite) {
  auto file = std::make_unique<DataFile>();
  Access access = forRead == forWrite ? Access::kReadWrite : forRead ? Access::kRead : Access::kWrite;
  if (!Note(file->Open(path_, access) ? kNoFileError : file->lastError())) return nullptr;
  return file;
}
std::unique_ptr<RandomAccessMechanism> NativeItem::CreateFile(const string& typeName) {
  auto [creator, type] = CreatorAndTypeFor(typeName);
  auto file = std::make_unique<DataFile>();
  bool isMade = file->Create(path_, type, creator, DataFile::Replace::kAtOnce);
  if (!Note(isMade ? kNoFileError : file->lastError())) return nullptr;
  return file;
}
bool NativeItem::CreateFolder() { return NoteResult(mkdir(path_.c_str(), 0777)); }

bool NativeItem::DeleteFile() {
  std::string folder = FolderOf(path_);
  struct stat before, after;
  bool isListed = siblings_ && lstat(folder.c_str(), &before) == 0 && siblings_->HaveDateOf(before);
  if (!Note(DeleteItem(path_))) return false;
  if (isListed && lstat(folder.c_str(), &after) == 0) siblings_->Remove(NameOf(path_), after);
  return true;
}
bool NativeItem::DeleteFolder() { return IsDirectory() && Note(DeleteTree(path_)); }

bool NativeItem::Transfer(FolderItemImp& destination, int32_t (*work)(const std::string&, const std::string&)) {
  std::string to = *destination.SystemPath();
  if (destination.IsDirectory()) to = ChildPath(to, NameOf(path_));
  if (!IsFolder(FolderOf(to))) return !(lastErrorCode = kDestDoesNotExistError);
  return Note(work(path_, to));
}
bool NativeItem::CopyFileTo(FolderItemImp& destination) {
  return destination.IsVirtual() ? FolderItemImp::CopyFileTo(destination) : Transfer(destination, CopyItem);
}
bool NativeItem::MoveFileTo(FolderItemImp& destination) {
  return destination.IsVirtual() ? FolderItemImp::MoveFileTo(destination) : Transfer(destination, MoveItem);
}
bool NativeItem::MoveToTrash() { return Note(qz::MoveToTrash(path_)); }

bool NativeItem::Launch(const string&, bool) {  // nothing opens documents yet
  return Exists() && !(lastErrorCode = kAccessDeniedError);
}
}  // namespace qz
