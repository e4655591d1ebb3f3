#include "platform/files.h"

#include <fcntl.h>
#include <linux/limits.h>
#include <sys/mman.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/ByteOrder.h"
#include "platform/locking.h"
#include "platform/ownership.h"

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
    case EWOULDBLOCK:
    case ETXTBSY:
    case ENOTEMPTY:
      return kFileIsBusy;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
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

void CopyModeAndLists(const std::string& from, int to, mode_t mode, bool withTags) {
  std::string names(static_cast<size_t>(std::max<ssize_t>(listxattr(from.c_str(), nullptr, 0), 0)), '\0'), value;
  ssize_t size = names.empty() ? 0 : listxattr(from.c_str(), names.data(), names.size());
  for (const char *name = names.data(), *end = name + std::max<ssize_t>(size, 0); name < end;
       name += strlen(name) + 1) {
    std::string_view kind = name;
    if (kind == kAttribute || !(kind.starts_with("system.posix_acl_") || (withTags && kind.starts_with("user."))))
      continue;
    value.resize(XATTR_SIZE_MAX);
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
  Access access;
  bool hasPositions;
  bool isAlone;
  std::string path{};  // of one that is
  bool isHalfChanged = false;

  bool Is(const struct stat& file) const { return inode == file.st_ino && device == file.st_dev; }
};
std::unordered_map<int16_t, Fork>& Forks() {
  static auto& forks = *new std::unordered_map<int16_t, Fork>;
  return forks;
}

// Where the user limits the length of files, a write too many would end the process. A handler, unlike a signal that is
// ignored, isn't passed on to the programs that this one starts.
[[maybe_unused]] const bool survivesLongFiles = [] {
  struct sigaction known;
  bool isFree = sigaction(SIGXFSZ, nullptr, &known) == 0 && known.sa_handler == SIG_DFL;
  return !isFree || signal(SIGXFSZ, [](int) {}) != SIG_ERR;
}();

// Takes over what open() answered. 0 and the error when that is nothing that can be used.
int16_t Enter(int descriptor, int32_t& error, Access access = Access::kReadWrite, Sharing sharing = Sharing::kShared) {
  static int16_t last;
  struct stat file;
  error = descriptor >= 0 && fstat(descriptor, &file) == 0 ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (!error && S_ISDIR(file.st_mode)) error = kIsAFolder;
  if (!error && sharing == Sharing::kAlone && IsOpen(file)) error = kFileIsBusy;
  if (!error && Forks().size() >= INT16_MAX) error = kNoMemory;
  if (error) {
    if (descriptor >= 0) close(descriptor);
    return 0;
  }
  bool isRegular = S_ISREG(file.st_mode);
  if (!isRegular) fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) & ~O_NONBLOCK);
  do last = last == INT16_MAX ? 1 : static_cast<int16_t>(last + 1);
  while (Forks().count(last));
  Forks()[last] = {.descriptor = descriptor,
                   .device = file.st_dev,
                   .inode = file.st_ino,
                   .access = access,
                   .hasPositions = isRegular || lseek(descriptor, 0, SEEK_CUR) >= 0,
                   .isAlone = sharing == Sharing::kAlone};
  return last;
}

// A save locks the old file for a moment.
constexpr Clock::Span kPatience = std::chrono::milliseconds(200);

// Without O_NONBLOCK a pipe would hold up the program until somebody opens its other end.
constexpr int kOpening = O_CLOEXEC | O_NOCTTY | O_NONBLOCK;
}  // namespace

int LockToReplace(const std::string& path, Readers readers) {
  return OpenLocked(path, O_RDONLY | O_NOFOLLOW | kOpening, LOCK_EX, kPatience, readers);
}

bool IsOpen(const struct stat& file) {
  return std::any_of(Forks().begin(), Forks().end(), [&](auto& each) { return each.second.Is(file); });
}

static bool IsOneThat(bool Fork::*is, const std::string& path) {
  struct stat file;
  return std::any_of(Forks().begin(), Forks().end(), [&](auto& each) {
    return each.second.*is && lstat(path.c_str(), &file) == 0 && each.second.Is(file);
  });
}
std::string PathHeldAlone(int descriptor) {
  auto found = std::ranges::find(Forks(), descriptor, [](auto& each) { return each.second.descriptor; });
  return found == Forks().end() ? "" : found->second.path;
}
bool IsHeldAlone(const std::string& path) { return IsOneThat(&Fork::isAlone, path); }
bool IsHalfChanged(const std::string& path) { return IsOneThat(&Fork::isHalfChanged, path); }
void SetHalfChanged(int16_t fork, bool isHalfChanged) { Forks().at(fork).isHalfChanged = isHalfChanged; }

int16_t OpenFork(const std::string& path, Access access, Sharing sharing, int32_t& error) {
  constexpr int kFlags[] = {0, O_RDONLY, O_WRONLY, O_RDWR};
  SettleFiles(LookAt::kFile, path);
  int flags = kFlags[static_cast<int>(access)] | kOpening;
  bool isAlone = sharing == Sharing::kAlone;
  bool isLocked = isAlone || access != Access::kRead;  // who only reads keeps nobody out
  int descriptor = isLocked ? OpenLocked(path, flags, isAlone ? LOCK_EX : LOCK_SH, kPatience,
                                         isAlone ? Readers::kCount : Readers::kPass)
                            : open(path.c_str(), flags);
  const int16_t fork = Enter(descriptor, error, access, sharing);
  if (fork && isAlone) Forks()[fork].path = path;
  return fork;
}
int16_t OpenLogFork(const std::string& path, int32_t& error) {
  SettleFiles(LookAt::kFile, path);
  ++currentFileGeneration;
  constexpr int kFlags = O_RDWR | O_CREAT | O_APPEND | kOpening;
  return Enter(OpenLocked(path, kFlags, LOCK_SH, kPatience, Readers::kPass, 0666), error);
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
Access AccessOf(int16_t fork) { return Forks().at(fork).access; }
bool HasPositions(int16_t fork) { return Forks().at(fork).hasPositions; }
void WriteAtEnd(int16_t fork) { fcntl(DescriptorOf(fork), F_SETFL, O_APPEND); }  // under Linux it holds for pwrite, too

int32_t ReadAt(int descriptor, char* to, size_t count, uint64_t at) {
  while (count) {
    ssize_t got = pread(descriptor, to, count, static_cast<off_t>(at));
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) return got ? FileErrorFrom(errno) : int32_t{kReadAtEnd};
    to += got, at += static_cast<uint64_t>(got), count -= static_cast<size_t>(got);
  }
  return kNoFileError;
}
int32_t WriteAt(int descriptor, std::string_view bytes, uint64_t at) {
  while (!bytes.empty()) {
    ssize_t put = pwrite(descriptor, bytes.data(), bytes.size(), static_cast<off_t>(at));
    if (put < 0 && errno == EINTR) continue;
    if (put <= 0) return put ? FileErrorFrom(errno) : int32_t{kDiskFull};
    bytes.remove_prefix(static_cast<size_t>(put)), at += static_cast<uint64_t>(put);
  }
  return kNoFileError;
}

int32_t Lengthen(int descriptor, off_t from, off_t to) {
  int error = posix_fallocate(descriptor, from, to - from);
  if (error) (void)!ftruncate(descriptor, from);  // it may have taken a part
  return FileErrorFrom(error);
}

namespace {
std::string FolderOf(const std::string& path) {  // "" is the current one
  size_t end = path.rfind('/') + 1;
  return end ? path.substr(0, end) : "./";
}
}  // namespace

int32_t SyncFolderOf(const std::string& path, int descriptor) {
  int folder = open(FolderOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  // Whoever may not read the folder can still sync the whole disk.
  int result = folder >= 0 ? fsync(folder) : syncfs(descriptor);
  int32_t error = result == 0 || errno == EINVAL ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (folder >= 0) close(folder);
  return error;
}

// ---- Making and replacing files ----

bool IsUnfinished(std::string_view name) {
  return name.starts_with(kUnfinished) && name.find_first_not_of("0123456789", kUnfinished.size()) == name.npos;
}

namespace {
std::string RandomDigits() {
  uint32_t number = 0;
  (void)!getrandom(&number, sizeof number, 0);
  return std::to_string(number);
}

// Tries names that begin so and can't be guessed, until `make` answers something else than that the name is taken.
template <class Make>
bool TryNames(const std::string& prefix, std::string& path, Make make) {
  bool isMade = false;
  for (int tries = 100; !isMade && tries--;) {
    path = prefix + RandomDigits();
    isMade = make(path.c_str());
    if (!isMade && errno != EEXIST) break;
  }
  return isMade;
}
int CreateOwnFile(const std::string& prefix, std::string& path) {  // -1: errno tells why not
  ++currentFileGeneration;
  int descriptor = -1;
  TryNames(prefix, path, [&](const char* name) {
    descriptor = OpenLocked(name, O_RDWR | O_CREAT | O_EXCL, LOCK_SH, kPatience);
    return descriptor >= 0;
  });
  return descriptor;
}

mode_t NewFileMode() {  // what the user wants of new files; the system tells it only by changing it
  mode_t mask = umask(022);
  umask(mask);
  return 0666 & ~mask;
}

bool WriteAll(int descriptor, const char* bytes, size_t count) {
  while (count) {
    ssize_t written = write(descriptor, bytes, count);
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) return false;
    bytes += written;
    count -= static_cast<size_t>(written);
  }
  return true;
}
}  // namespace

bool CanNameUnnamed() { return access("/proc/self/fd", X_OK) == 0; }

// A program that is killed leaves nothing behind where the disk has files without a name. Those get the rights that the
// user and the folder want of new files; one with a name is for its owner alone until it is complete.
bool NewFile::Open(const std::string& folder) {
  const bool mayBeUnnamed = CanNameUnnamed();
  int descriptor = mayBeUnnamed ? open(folder.c_str(), O_RDWR | O_TMPFILE | O_CLOEXEC, 0666) : -1;
  if (descriptor < 0 && (!mayBeUnnamed || errno == EOPNOTSUPP || errno == EISDIR || errno == EINVAL)) {
    descriptor = CreateOwnFile(folder + std::string(kUnfinished), path_);
    if (descriptor < 0) path_.clear();
  }
  if (descriptor >= 0) (void)flock(descriptor, LOCK_SH | LOCK_NB);  // as for every file that is written
  fork_ = Enter(descriptor, error_);
  return fork_;
}

namespace {
bool GiveTo(const struct stat& owner, int descriptor) {  // some disks refuse this always
  struct stat now;
  bool isRight = fstat(descriptor, &now) == 0 && now.st_uid == owner.st_uid && now.st_gid == owner.st_gid;
  return isRight || fchown(descriptor, owner.st_uid, owner.st_gid) == 0;
}
}  // namespace

NewFile::NewFile(const std::string& path) : target_(path) {
  struct stat old, made;
  const bool isOpen = Open(FolderOf(path));
  if (IsPlanted(path, isOpen && fstat(DescriptorOf(fork_), &made) == 0 ? made.st_uid : geteuid())) {
    error_ = kFileIsLocked;
    return;
  }
  isReplacing_ = lstat(path.c_str(), &old) == 0 && S_ISREG(old.st_mode);
  if (isOpen && isReplacing_) {
    isCopied_ = !GiveTo(old, DescriptorOf(fork_));
  } else if (isReplacing_ && (error_ == kFileIsLocked || error_ == kVolumeIsReadOnly)) {
    isCopied_ = Open(TemporaryFolder() + "/");
  }
}
NewFile::~NewFile() {
  if (!path_.empty()) unlink(path_.c_str());
  if (fork_ && !isReleased_) CloseFork(fork_);
}
int16_t NewFile::ReleaseFork() {
  isReleased_ = true;
  return fork_;
}

int32_t NewFile::Write(std::string_view bytes) {
  return WriteAll(DescriptorOf(fork_), bytes.data(), bytes.size()) ? int32_t{kNoFileError} : FileErrorFrom(errno);
}

int32_t NewFile::Complete() {
  int descriptor = DescriptorOf(fork_);
  struct stat old, now;
  if (fstat(descriptor, &now) != 0) return kFileNotOpen;
  if (IsPlanted(target_, now.st_uid)) return kFileIsLocked;  // since then
  if (lstat(target_.c_str(), &old) == 0 && S_ISREG(old.st_mode)) {
    bool isSameGroup = old.st_gid == now.st_gid;          // else its rights were for other people
    fremovexattr(descriptor, "system.posix_acl_access");  // which the folder gave it
    CopyModeAndLists(target_, descriptor, old.st_mode & (isSameGroup ? 0777 : 0707));
  } else if (!path_.empty()) {
    fchmod(descriptor, NewFileMode());
  }
  isComplete_ = fdatasync(descriptor) == 0;
  return isComplete_ ? int32_t{kNoFileError} : FileErrorFrom(errno);
}

int32_t NewFile::TakePlace(int lock) {
  if (int32_t error = isComplete_ ? 0 : Complete()) return error;
  int32_t error = isCopied_ || IsPassedOver(lock) ? int32_t{kFileIsBusy} : Rename();
  return error == kFileIsBusy ? CopyInto() : error;  // something is mounted there
}

int32_t NewFile::Rename() {
  ++currentFileGeneration;
  std::string open = "/proc/self/fd/" + std::to_string(DescriptorOf(fork_));
  auto link = [&](const char* name) { return linkat(AT_FDCWD, open.c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) == 0; };
  if (path_.empty() && !isReplacing_ && link(target_.c_str())) return kNoFileError;
  if (path_.empty() && !TryNames(FolderOf(target_) + std::string(kUnfinished), path_, link)) {
    path_.clear();
    return FileErrorFrom(errno);
  }
  if (rename(path_.c_str(), target_.c_str()) != 0) return FileErrorFrom(errno);
  path_.clear();
  return kNoFileError;
}

// The fork goes on with the old file, which has the new contents then.
int32_t NewFile::CopyInto() {
  int from = DescriptorOf(fork_);
  struct stat file, old;
  if (fstat(from, &file) != 0) return kFileNotOpen;
  int to = open(target_.c_str(), O_RDWR | O_NOFOLLOW | kOpening);
  int32_t error = to >= 0 && fstat(to, &old) == 0 ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (!error && file.st_size > old.st_size) error = Lengthen(to, old.st_size, file.st_size);
  std::string piece(65536, '\0');
  for (off_t at = 0; !error && at < file.st_size;) {
    ssize_t got = pread(from, piece.data(), piece.size(), at);
    if (got <= 0 || !WriteAll(to, piece.data(), static_cast<size_t>(got)))
      error = got ? FileErrorFrom(errno) : kIOError;
    at += got;
  }
  if (!error && (ftruncate(to, file.st_size) != 0 || fdatasync(to) != 0)) error = FileErrorFrom(errno);
  if (!error) {
    FileAttributes attributes = ReadAttributes(from);  // the disk of the temporary folder may have none
    if (attributes != FileAttributes{}) WriteAttributes(to, attributes);
    GoOnIn(to);
  }
  if (to >= 0) close(to);
  return error;
}

void NewFile::GoOnIn(int file) {
  Fork& fork = Forks()[fork_];
  struct stat there;
  if (fstat(file, &there) == 0) fork.device = there.st_dev, fork.inode = there.st_ino;
  fcntl(file, F_SETFL, fcntl(fork.descriptor, F_GETFL));  // it may write at the end
  dup3(file, fork.descriptor, O_CLOEXEC);
}

int32_t NewFile::JoinLog() {
  int from = DescriptorOf(fork_);
  struct stat file;
  if (fstat(from, &file) != 0) return kFileNotOpen;
  int to = OpenLocked(target_, O_RDWR | O_APPEND | O_NOFOLLOW | kOpening, LOCK_SH, kPatience, Readers::kPass);
  if (to < 0) return FileErrorFrom(errno);
  bool isWritten = !file.st_size;
  if (auto size = static_cast<size_t>(file.st_size)) {  // in one call: others write there, too
    void* contents = mmap(nullptr, size, PROT_READ, MAP_SHARED, from, 0);
    isWritten = contents != MAP_FAILED && WriteAll(to, static_cast<const char*>(contents), size);
    int32_t error = errno;
    if (contents != MAP_FAILED) munmap(contents, size);
    errno = error;
  }
  int32_t error = isWritten ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (!error) GoOnIn(to);
  close(to);
  return error;
}

// ---- Files that the application still writes ----

namespace {
std::vector<UnsettledFile*>& UnsettledFiles() {
  static auto& files = *new std::vector<UnsettledFile*>;
  return files;
}
}  // namespace

void UnsettledFile::SettleLater(const std::string& path, int descriptor, bool hasOldText) {
  path_ = path;
  descriptor_ = descriptor;
  hasOldText_ = hasOldText;
  begun_ = quietSince_ = Clock::Now();
  UnsettledFiles().push_back(this);
}
void UnsettledFile::Withdraw() { std::erase(UnsettledFiles(), this); }

// What somebody looks for. The system is asked once, for all files.
struct UnsettledFile::Sought {
  explicit Sought(const std::string& its) : path(its), exists(!its.empty() && stat(its.c_str(), &file) == 0) {}
  const std::string& path;
  struct stat file;
  const bool exists;
};

bool UnsettledFile::IsSeen(LookAt look, const Sought& sought) {
  if (!hasOldText_) return true;
  switch (look) {
    case LookAt::kOthers:
      return false;
    case LookAt::kLogs:
      return BecomesLog() <= Clock::Now();
    case LookAt::kFile:
      return IsAt(sought, false);
    case LookAt::kTree:
      return sought.path.empty() || IsAt(sought, true);
  }
  return true;
}

// Many paths lead to a file, through links, mounted folders and /proc; and it may be gone.
bool UnsettledFile::IsAt(const Sought& sought, bool orInside) const {
  struct stat here;
  if (sought.path == path_) return true;
  if (!sought.exists) return false;
  return (stat(path_.c_str(), &here) == 0 && IsSameFile(sought.file, here)) ||
         (fstat(descriptor_, &here) == 0 && IsSameFile(sought.file, here)) ||
         (orInside && IsInside(FolderOf(path_), sought.file));
}

Clock::Span UnsettledFile::BecomesLog() {
  using namespace std::chrono_literals;
  if (writes_ != CountWrites()) {
    writes_ = CountWrites();
    quietSince_ = Clock::Now();
  }
  return writes_ ? std::min(quietSince_ + 1s, begun_ + 60s) : Clock::Span::max();
}

Clock::Span SettleFiles(LookAt look, const std::string& path) {
  auto& files = UnsettledFiles();
  Clock::Span next = Clock::Span::max();
  if (files.empty()) return next;
  const UnsettledFile::Sought sought(path);
  for (size_t i = 0; i < files.size();) {
    UnsettledFile* file = files[i];
    if (file->IsSeen(look, sought)) {
      file->Withdraw();
      file->Settle();  // this may wait, and others settle
      i = 0;
    } else {
      next = std::min(next, file->BecomesLog());
      ++i;
    }
  }
  return next;
}

bool IsStillWritten(const std::string& path) {
  const UnsettledFile::Sought sought(path);
  return std::ranges::any_of(UnsettledFiles(), [&](auto* each) { return each->IsAt(sought, false); });
}

std::string TemporaryFolder() {
  const char* folder = getenv("TMPDIR");
  std::string path = folder && *folder == '/' ? folder : "/tmp";
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}
std::string MakeTemporaryFile(std::string_view prefix, int32_t& error) {
  std::string path;
  int descriptor = CreateOwnFile(TemporaryFolder() + "/" + std::string(prefix), path);
  error = descriptor >= 0 ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (descriptor < 0) return {};
  close(descriptor);
  return path;
}
int16_t OpenUnnamedFork(int32_t& error) {
  std::string path;
  int descriptor = CreateOwnFile(TemporaryFolder() + "/TempData", path);
  if (descriptor >= 0) unlink(path.c_str());
  return Enter(descriptor, error);
}
}  // namespace qz
