#include "database/file/UndoFile.h"

#include <fcntl.h>
#include <limits.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "database/file/format.h"
#include "platform/ByteOrder.h"
#include "platform/files.h"

namespace qz::database {
namespace {
constexpr size_t kHeadSize = kHeaderSize + 4, kSavedSize = 4 + kBlockSize, kWrittenAtOnce = 1 << 20;
constexpr size_t kInodeAt = 36;
constexpr int kReading = O_RDONLY | O_NOFOLLOW | O_CLOEXEC | O_NONBLOCK;

std::string OpenPathOf(int descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

std::string PathBeside(std::string database) { return database.insert(database.rfind('/') + 1, ".") + "-undo"; }

// Beside the file itself, whatever links or former names led to it.
std::string PathFor(int database) {
  char actual[PATH_MAX];
  ssize_t length = readlink(OpenPathOf(database).c_str(), actual, sizeof actual);
  std::string path(actual, static_cast<size_t>(std::max<ssize_t>(length, 0)));
  constexpr std::string_view kGone = " (deleted)";  // as the system marks a file that another has replaced
  struct stat info;
  if (path.ends_with(kGone) && fstat(database, &info) == 0 && !info.st_nlink) path.resize(path.size() - kGone.size());
  return PathBeside(path);
}

// Under another name, a marked database wouldn't find its undo file. Most files have none beside them, and aren't read.
[[maybe_unused]] const bool keepsTheirNames = [] {
  isMarkedDatabase = [](const std::string& path) {
    if (access(PathBeside(path).c_str(), F_OK) != 0) return false;
    char header[kHeaderSize];
    int file = open(path.c_str(), kReading);
    bool isRead = file >= 0 && ReadAt(file, header, sizeof header, 0) == 0;
    if (file >= 0) close(file);
    return isRead && LoadBig<uint32_t>(header) == kMagic && IsMarked({header, sizeof header}) &&
           !LoadBig<uint32_t>(header + kMarkAt);
  };
  return true;
}();

uint64_t InodeOf(int file) {
  struct stat info;
  return fstat(file, &info) == 0 ? info.st_ino : 0;
}
// Where that name is taken.
std::string SecondPathFor(int database) { return PathFor(database) + "-" + std::to_string(InodeOf(database)); }

// One that was never completed belongs to nobody. A file may have got the inode, or the contents, of another one: so it
// must also be about the last transaction.
bool MayBelongToOthers(int undo, int database) {
  char head[kHeadSize], header[kHeaderSize];
  int32_t error = ReadAt(undo, head, sizeof head, 0);
  if (error || LoadBig<uint32_t>(head) != kMagic) return error && error != kReadAtEnd;
  return LoadBig<uint64_t>(head + kInodeAt) != InodeOf(database) || ReadAt(database, header, sizeof header, 0) != 0 ||
         LoadBig<uint32_t>(header + 8) - LoadBig<uint32_t>(head + 8) > 1;
}
}  // namespace

std::unique_ptr<UndoFile> UndoFile::Make(int database, const std::string& header, const std::vector<uint32_t>& blocks,
                                         uint32_t end, int32_t& error) {
  std::unique_ptr<UndoFile> made(new UndoFile(database));
  made->isSaved_.resize(BlocksIn(header));
  std::string head = header + std::string(4, '\0');
  StoreBig<uint64_t>(head.data() + kInodeAt, InodeOf(database));
  StoreBig<uint32_t>(head.data() + kHeaderSize, BlocksIn(header));
  error = made->Create(end);
  if (error) return nullptr;
  error = made->Append(std::move(head), blocks);
  if (!error) return made;
  made->Remove();
  return nullptr;
}

int32_t UndoFile::Create(uint32_t end) {
  struct stat database;
  if (fstat(database_, &database) != 0) return FileErrorFrom(errno);
  ++currentFileGeneration;
  RemoveAbandoned(database_);
  auto create = [&](std::string path) {
    path_ = std::move(path);
    file_ = open(path_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    return file_ >= 0;
  };
  if (!create(PathFor(database_)) && errno == EEXIST) create(SecondPathFor(database_));
  if (file_ < 0 && !end) return FileErrorFrom(errno);
  if (file_ < 0) {
    file_ = database_;
    block_ = end;
    return kNoFileError;
  }
  // Whoever may open the database must be able to put it right.
  bool isSameGroup = fchown(file_, database.st_uid, database.st_gid) == 0 ||
                     fchown(file_, static_cast<uid_t>(-1), database.st_gid) == 0;
  CopyModeAndLists(OpenPathOf(database_), file_, database.st_mode & (isSameGroup ? 0666 : 0606));
  return kNoFileError;
}

std::unique_ptr<UndoFile> UndoFile::Find(int database, std::string_view mark, int32_t& error) {
  std::unique_ptr<UndoFile> found(new UndoFile(database));
  found->block_ = LoadBig<uint32_t>(mark.data());
  found->length_ = LoadBig<uint64_t>(mark.data() + 4);
  found->digest_ = mark.substr(12, 32);
  found->file_ = found->block_ ? database : -1;
  for (const std::string& path : {SecondPathFor(database), PathFor(database)}) {
    if (found->file_ >= 0) break;
    found->path_ = path;
    found->file_ = open(path.c_str(), kReading);
  }
  struct stat info;
  error = found->file_ >= 0 && fstat(found->file_, &info) == 0 ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (!error && !S_ISREG(info.st_mode)) error = kIOError;
  return error ? nullptr : std::move(found);
}

void UndoFile::RemoveAbandoned(int database) {
  auto remove = [](const std::string& path) {
    if (unlink(path.c_str()) == 0) ++currentFileGeneration;
  };
  remove(SecondPathFor(database));
  const std::string path = PathFor(database);
  int undo = open(path.c_str(), kReading);
  if (undo < 0) return;
  if (!MayBelongToOthers(undo, database)) remove(path);
  close(undo);
}

UndoFile::~UndoFile() {
  if (file_ != database_ && file_ >= 0) close(file_);
}

uint64_t UndoFile::start() const { return block_ ? OffsetOf(block_) : 0; }

std::string UndoFile::Mark() const {
  std::string mark(12, '\0');
  StoreBig<uint32_t>(mark.data(), block_);
  StoreBig<uint64_t>(mark.data() + 4, length_);
  return mark + digest_;
}

// Those that it doesn't have yet.
int32_t UndoFile::Append(std::string piece, const std::vector<uint32_t>& blocks) {
  std::vector<uint32_t> added;
  std::copy_if(blocks.begin(), blocks.end(), std::back_inserter(added),
               [&](uint32_t number) { return number < isSaved_.size() && !isSaved_[number]; });
  if (piece.empty() && added.empty()) return kNoFileError;

  uint64_t length = length_;
  Sha256 sum = sum_;
  int32_t error = kNoFileError;
  auto write = [&] {
    if (!error) error = WriteAt(file_, piece, start() + length);
    sum.Add(piece);
    length += piece.size();
    piece.clear();
  };
  for (size_t i = 0; i < added.size() && !error; ++i) {
    size_t at = piece.size();
    piece.resize(at + kSavedSize);
    StoreBig<uint32_t>(piece.data() + at, added[i]);
    error = ReadAt(database_, piece.data() + at + 4, kBlockSize, OffsetOf(added[i]));
    if (piece.size() > kWrittenAtOnce) write();
  }
  write();
  if (!error && fdatasync(file_) != 0) error = FileErrorFrom(errno);
  if (!error && !length_ && !IsInside()) error = SyncFolderOf(path_, file_);
  if (error) {  // a full disk gets its room back
    (void)!ftruncate(file_, static_cast<off_t>(start() + length_));
    return error;
  }
  length_ = length;
  sum_ = sum;
  digest_ = sum.Result();
  for (uint32_t number : added) isSaved_[number] = true;
  return kNoFileError;
}

// The mark goes last: this can be interrupted, and begun again.
int32_t UndoFile::PutBack() {
  std::string head(kHeadSize, '\0'), saved(kSavedSize, '\0');
  auto read = [&](std::string& to, uint64_t at) { return ReadAt(file_, to.data(), to.size(), start() + at) == 0; };
  if (!read(head, 0)) return kIOError;
  std::string header = head.substr(0, kHeaderSize).replace(kInodeAt, 8, 8, '\0');
  const uint32_t count = LoadBig<uint32_t>(head.data() + kHeaderSize);
  Sha256 found;
  found.Add(head);
  for (uint64_t at = kHeadSize; at < length_; at += kSavedSize) {
    if (!read(saved, at)) return kIOError;
    found.Add(saved);
  }
  if (found.Result() != digest_ || count > kMostBlocks || IsMarked(header)) return kIOError;

  for (uint64_t at = kHeadSize; at < length_; at += kSavedSize) {
    if (!read(saved, at)) return kIOError;
    uint32_t number = LoadBig<uint32_t>(saved.data());
    if (number >= count) return kIOError;
    if (int32_t error = WriteAt(database_, std::string_view(saved).substr(4), OffsetOf(number))) return error;
  }
  if (fdatasync(database_) != 0) return FileErrorFrom(errno);
  if (int32_t error = WriteAt(database_, header, 0)) return error;
  if (fdatasync(database_) != 0) return FileErrorFrom(errno);
  Remove();
  (void)!ftruncate(database_, static_cast<off_t>(OffsetOf(count)));  // what is too much does no harm
  return kNoFileError;
}

void UndoFile::Remove() {
  if (IsInside()) return void(!ftruncate(database_, static_cast<off_t>(start())));
  ++currentFileGeneration;
  unlink(path_.c_str());
}
}  // namespace qz::database
