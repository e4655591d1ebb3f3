#include "platform/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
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
// Stored as 20 bytes: 0 type, 4 creator, 8 flags (1: invisible), 12 creation date; big-endian.

namespace {
constexpr char kAttribute[] = "user.mintaro.file";
constexpr size_t kAttributeSize = 20;

void Pack(const FileAttributes& attributes, char* bytes) {
  StoreBig<uint32_t>(bytes, attributes.type);
  StoreBig<uint32_t>(bytes + 4, attributes.creator);
  StoreBig<uint32_t>(bytes + 8, attributes.isInvisible);
  StoreBig<double>(bytes + 12, attributes.creationDate);
}
FileAttributes Unpack(const char* bytes, ssize_t size) {
  if (size != kAttributeSize) return {};
  return {LoadBig<uint32_t>(bytes), LoadBig<uint32_t>(bytes + 4), (LoadBig<uint32_t>(bytes + 8) & 1) != 0,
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

// ---- Open files ----

namespace {
struct Fork {
  int descriptor;
  std::string path;
  dev_t device;
  ino_t inode;
};
std::unordered_map<int16_t, Fork>& Forks() {
  static auto& forks = *new std::unordered_map<int16_t, Fork>;
  return forks;
}

int16_t Enter(int descriptor, const std::string& path, const struct stat& file) {
  static int16_t last;
  if (Forks().size() >= INT16_MAX) return 0;
  do last = last == INT16_MAX ? 1 : static_cast<int16_t>(last + 1);
  while (Forks().count(last));
  Forks()[last] = {descriptor, path, file.st_dev, file.st_ino};
  return last;
}
}  // namespace

bool IsOpen(const struct stat& file) {
  return std::any_of(Forks().begin(), Forks().end(),
                     [&](auto& each) { return each.second.inode == file.st_ino && each.second.device == file.st_dev; });
}

int16_t OpenFork(const std::string& path, Access access, Sharing sharing, int32_t& error) {
  constexpr int kFlags[] = {0, O_RDONLY, O_WRONLY, O_RDWR};
  int descriptor = open(path.c_str(), kFlags[static_cast<int>(access)] | O_CLOEXEC | O_NOCTTY);
  struct stat file;
  if (descriptor < 0 || fstat(descriptor, &file) != 0) {
    error = FileErrorFrom(errno);
    if (descriptor >= 0) close(descriptor);
    return 0;
  }
  error = kNoFileError;
  if (S_ISDIR(file.st_mode)) {
    error = kIsAFolder;
  } else if (sharing == Sharing::kAlone) {
    // A file system without locks has no other owner that we could ask for.
    bool isTaken = flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    if (isTaken || IsOpen(file)) error = kFileIsBusy;
  } else if (access != Access::kRead) {
    (void)flock(descriptor, LOCK_SH | LOCK_NB);  // tells others that somebody writes; it keeps nobody out
  }
  int16_t fork = error ? int16_t{0} : Enter(descriptor, path, file);
  if (!fork) {
    if (!error) error = kNoMemory;
    close(descriptor);
  }
  return fork;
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
std::string PathOf(int16_t fork) {
  auto found = Forks().find(fork);
  return found == Forks().end() ? std::string() : found->second.path;
}

// ---- Making and replacing files ----

namespace {
std::string RandomDigits() {
  uint32_t number = 0;
  (void)!getrandom(&number, sizeof number, 0);
  return std::to_string(number);
}

// An empty file of a name that begins so and that nobody could have known. Answers its descriptor, or -1 and the error.
int MakeOwnFile(const std::string& prefix, std::string& path, int32_t& error) {
  for (int tries = 100; tries--;) {
    path = prefix + RandomDigits();
    int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    error = descriptor < 0 ? FileErrorFrom(errno) : int32_t{kNoFileError};
    if (descriptor >= 0 || error != kNameIsTaken) return descriptor;
  }
  return -1;
}

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

mode_t NewFileMode() {  // what the user wants of new files; the system tells it only by changing it
  mode_t mask = umask(022);
  umask(mask);
  return 0666 & ~mask;
}
}  // namespace

NewFile::NewFile(const std::string& path) : target_(path) {
  int descriptor = MakeOwnFile(FolderOf(path) + "temp_", path_, error_);
  struct stat file;
  if (descriptor < 0 || fstat(descriptor, &file) != 0) return;
  fork_ = Enter(descriptor, path_, file);
  if (!fork_) error_ = kNoMemory, close(descriptor), unlink(path_.c_str());
}
NewFile::~NewFile() {
  if (!path_.empty() && fork_) unlink(path_.c_str());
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
  int descriptor = DescriptorOf(fork_);
  struct stat old, now;
  bool isReplacing = lstat(target_.c_str(), &old) == 0 && S_ISREG(old.st_mode);
  if (fstat(descriptor, &now) != 0) return FileErrorFrom(errno);
  if (isReplacing && (old.st_uid != now.st_uid || old.st_gid != now.st_gid))
    (void)!fchown(descriptor, old.st_uid, old.st_gid);  // only the superuser may give files away
  fchmod(descriptor, isReplacing ? old.st_mode & 0777 : NewFileMode());
  // What replaces data must be on the disk before them.
  if (now.st_size && fdatasync(descriptor) != 0) return FileErrorFrom(errno);
  if (rename(path_.c_str(), target_.c_str()) != 0) return FileErrorFrom(errno);
  Forks()[fork_].path = target_;
  path_.clear();
  return kNoFileError;
}

std::string TemporaryFolder() {
  const char* folder = getenv("TMPDIR");
  std::string path = folder && *folder == '/' ? folder : "/tmp";
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}
std::string MakeTemporaryFile(std::string_view prefix, int32_t& error) {
  std::string path;
  int descriptor = MakeOwnFile(TemporaryFolder() + "/" + std::string(prefix), path, error);
  if (descriptor < 0) return {};
  close(descriptor);
  return path;
}
}  // namespace qz
