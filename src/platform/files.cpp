#include "platform/files.h"

#include <fcntl.h>
#include <linux/limits.h>
#include <sys/file.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <unordered_map>
#include <utility>

#include "platform/ByteOrder.h"

namespace qz {
int32_t FileErrorFrom(int systemError) {
  switch (systemError) {
    case 0:
      return kNoFileError;
    case ENOENT:
      return kFileNotFound;
    case ENOTDIR:
      return kFolderNotFound;
    case EEXIST:
      return kNameIsTaken;
    case EINVAL:
    case ENAMETOOLONG:
      return kBadName;
    case EACCES:
    case EPERM:
      return kFileIsLocked;
    case EROFS:
      return kVolumeIsReadOnly;
    case EBUSY:
    case ETXTBSY:
    case ENOTEMPTY:
      return kFileIsBusy;
    case ENOSPC:
    case EDQUOT:
      return kDiskFull;
    case EISDIR:
      return kIsAFolder;
    case EXDEV:
      return kOtherVolume;
    case ENOMEM:
      return kNoMemory;
    default:
      return kIOError;
  }
}

// ---- Attributes ----
// Stored as 20 bytes: 0 type, 4 creator, 8 flags (1: invisible, 2: hides its extension), 12 creation date; big-endian.

namespace {
constexpr char kAttribute[] = "user.mintaro.file";
constexpr size_t kAttributeSize = 20;

void Pack(const FileAttributes& attributes, char* bytes) {
  StoreBig<uint32_t>(bytes, attributes.type);
  StoreBig<uint32_t>(bytes + 4, attributes.creator);
  StoreBig<uint32_t>(bytes + 8, attributes.isInvisible | attributes.hidesExtension << 1);
  StoreBig<double>(bytes + 12, attributes.creationDate);
}
FileAttributes Unpack(const char* bytes, ssize_t size) {
  if (size != kAttributeSize) return {};
  auto flags = LoadBig<uint32_t>(bytes + 8);
  return {LoadBig<uint32_t>(bytes), LoadBig<uint32_t>(bytes + 4), (flags & 1) != 0, (flags & 2) != 0,
          LoadBig<double>(bytes + 12)};
}
}  // namespace

FileAttributes ReadAttributes(const std::string& path) {
  char bytes[kAttributeSize];
  return Unpack(bytes, lgetxattr(path.c_str(), kAttribute, bytes, sizeof bytes));
}
FileAttributes ReadAttributes(int descriptor) {
  char bytes[kAttributeSize];
  return Unpack(bytes, fgetxattr(descriptor, kAttribute, bytes, sizeof bytes));
}
bool WriteAttributes(const std::string& path, const FileAttributes& attributes) {
  if (attributes == FileAttributes{} && ReadAttributes(path) == attributes) return true;
  char bytes[kAttributeSize];
  Pack(attributes, bytes);
  return lsetxattr(path.c_str(), kAttribute, bytes, sizeof bytes, 0) == 0;
}
bool WriteAttributes(int descriptor, const FileAttributes& attributes) {
  char bytes[kAttributeSize];
  Pack(attributes, bytes);
  return fsetxattr(descriptor, kAttribute, bytes, sizeof bytes, 0) == 0;
}

void CopyModeAndLists(const std::string& from, int to, mode_t mode) {
  std::string names, value;
  if (listxattr(from.c_str(), nullptr, 0) > 0) names.resize(XATTR_LIST_MAX), value.resize(XATTR_SIZE_MAX);
  ssize_t size = names.empty() ? 0 : listxattr(from.c_str(), names.data(), names.size());
  for (const char *name = names.data(), *end = name + std::max<ssize_t>(size, 0); name < end;
       name += strlen(name) + 1) {
    std::string_view kind = name;
    if (kind == kAttribute || !(kind.starts_with("system.posix_acl_") || kind.starts_with("user."))) continue;
    ssize_t length = getxattr(from.c_str(), name, value.data(), value.size());
    bool isCopied = length >= 0 && fsetxattr(to, name, value.data(), static_cast<size_t>(length), 0) == 0;
    if (!isCopied && kind == "system.posix_acl_access") mode &= ~mode_t{070};  // these bits were the list's
  }
  fchmod(to, mode);
}

// ---- Open files ----

namespace {
struct Fork {
  int descriptor;
  dev_t device;
  ino_t inode;
};
std::unordered_map<int16_t, Fork>& Forks() {
  static auto& forks = *new std::unordered_map<int16_t, Fork>;
  return forks;
}

// Takes over what open() answered. 0 and the error when that is nothing that can be used.
int16_t Enter(int descriptor, Access access, Sharing sharing, int32_t& error) {
  static int16_t last;
  struct stat file;
  error = descriptor >= 0 && fstat(descriptor, &file) == 0 ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (!error && S_ISDIR(file.st_mode)) error = kIsAFolder;
  if (!error && sharing == Sharing::kAlone) {
    // A file system without locks has no other owner that we could ask for.
    bool isTaken = flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    if (isTaken || IsOpen(file)) error = kFileIsBusy;
  } else if (!error && access != Access::kRead) {
    (void)flock(descriptor, LOCK_SH | LOCK_NB);  // tells others that somebody writes; it keeps nobody out
  }
  if (!error && Forks().size() >= INT16_MAX) error = kNoMemory;
  if (error) {
    if (descriptor >= 0) close(descriptor);
    return 0;
  }
  do last = last == INT16_MAX ? 1 : static_cast<int16_t>(last + 1);
  while (Forks().count(last));
  Forks()[last] = {descriptor, file.st_dev, file.st_ino};
  return last;
}
}  // namespace

bool IsOpen(const struct stat& file) {
  return std::any_of(Forks().begin(), Forks().end(),
                     [&](auto& each) { return each.second.inode == file.st_ino && each.second.device == file.st_dev; });
}

int16_t OpenFork(const std::string& path, Access access, Sharing sharing, int32_t& error) {
  constexpr int kFlags[] = {0, O_RDONLY, O_WRONLY, O_RDWR};
  int flags = kFlags[static_cast<int>(access)] | O_CLOEXEC | O_NOCTTY;
  return Enter(open(path.c_str(), flags), access, sharing, error);
}
int16_t CreateFork(const std::string& path, int32_t& error, mode_t mode) {
  ++currentFileGeneration;
  int flags = O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC;
  return Enter(open(path.c_str(), flags, mode), Access::kReadWrite, Sharing::kShared, error);
}

int32_t CloseFork(int16_t fork) {
  auto entry = Forks().extract(fork);
  if (!entry) return kFileNotOpen;
  // An interrupted close has closed it all the same.
  return close(entry.mapped().descriptor) == 0 || errno == EINTR ? int32_t{kNoFileError} : FileErrorFrom(errno);
}
int DescriptorOf(int16_t fork) {
  auto found = Forks().find(fork);
  return found == Forks().end() ? -1 : found->second.descriptor;
}
void WriteAtEnd(int16_t fork) {  // under Linux this holds for pwrite, too
  int descriptor = DescriptorOf(fork);
  if (descriptor >= 0) fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) | O_APPEND);
}

// ---- Making and replacing files ----

namespace {
std::string RandomDigits() {
  uint32_t number = 0;
  (void)!getrandom(&number, sizeof number, 0);
  return std::to_string(number);
}

// A new file, open, whose name begins so and can't be guessed.
int16_t CreateOwnFork(const std::string& prefix, std::string& path, int32_t& error) {
  int16_t fork = 0;
  for (int tries = 100; tries--;) {
    path = prefix + RandomDigits();
    fork = CreateFork(path, error, 0600);
    if (error != kNameIsTaken) break;
  }
  return fork;
}

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

mode_t NewFileMode() {  // what the user wants of new files; the system tells it only by changing it
  mode_t mask = umask(022);
  umask(mask);
  return 0666 & ~mask;
}
}  // namespace

NewFile::NewFile(const std::string& path) : target_(path) {
  fork_ = CreateOwnFork(FolderOf(path) + "temp_", path_, error_);
  struct stat old;
  if (!fork_ || lstat(path.c_str(), &old) != 0 || !S_ISREG(old.st_mode)) return;
  // Each alone: a group that one belongs to can be kept without the owner.
  bool keepsGroup = fchown(DescriptorOf(fork_), static_cast<uid_t>(-1), old.st_gid) == 0;
  keepsOwners_ = fchown(DescriptorOf(fork_), old.st_uid, static_cast<gid_t>(-1)) == 0 && keepsGroup;
}
NewFile::~NewFile() {
  if (fork_ && !path_.empty()) unlink(path_.c_str());
  if (fork_ && !isReleased_) CloseFork(fork_);
}
int16_t NewFile::ReleaseFork() {
  isReleased_ = true;
  return fork_;
}

int32_t NewFile::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t written = write(DescriptorOf(fork_), bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) return FileErrorFrom(errno);
    bytes.remove_prefix(static_cast<size_t>(written));
  }
  return kNoFileError;
}

int32_t NewFile::TakePlace() {
  ++currentFileGeneration;
  int descriptor = DescriptorOf(fork_);
  struct stat old, now;
  if (fstat(descriptor, &now) != 0) return kFileNotOpen;
  bool isReplacing = lstat(target_.c_str(), &old) == 0 && S_ISREG(old.st_mode);
  if (isReplacing) {
    bool isSameGroup = old.st_gid == now.st_gid;  // else its rights were for other people
    CopyModeAndLists(target_, descriptor, old.st_mode & (isSameGroup ? 0777 : 0707));
  } else {
    fchmod(descriptor, NewFileMode());
  }
  // What replaces data must be on the disk before them.
  if (now.st_size && fdatasync(descriptor) != 0) return FileErrorFrom(errno);
  if (rename(path_.c_str(), target_.c_str()) != 0) return FileErrorFrom(errno);
  path_.clear();
  return kNoFileError;
}

std::string TemporaryFolder() {
  const char* folder = getenv("TMPDIR");
  std::string path = folder && *folder == '/' ? folder : "/tmp";
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}
int16_t CreateTemporaryFork(std::string_view prefix, std::string& path, int32_t& error) {
  return CreateOwnFork(TemporaryFolder() + "/" + std::string(prefix), path, error);
}
std::string MakeTemporaryFile(std::string_view prefix, int32_t& error) {
  std::string path;
  int16_t fork = CreateTemporaryFork(prefix, path, error);
  if (!fork) return {};
  CloseFork(fork);
  return path;
}
}  // namespace qz
