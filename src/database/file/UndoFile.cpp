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

std::string OpenPathOf(int descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

// Beside the file itself, whatever links or former names led to it.
std::string PathFor(int database) {
  char actual[PATH_MAX];
  ssize_t length = readlink(OpenPathOf(database).c_str(), actual, sizeof actual);
  std::string path(actual, static_cast<size_t>(std::max<ssize_t>(length, 0)));
  return path.insert(path.rfind('/') + 1, ".") + "-undo";
}
}  // namespace

std::unique_ptr<UndoFile> UndoFile::Make(int database, const std::string& header, const std::vector<uint32_t>& blocks,
                                         uint32_t end, int32_t& error) {
  std::unique_ptr<UndoFile> made(new UndoFile(database));
  made->isSaved_.resize(BlocksIn(header));
  std::string head = header + std::string(4, '\0');
  StoreBig<uint32_t>(head.data() + kHeaderSize, BlocksIn(header));
  error = made->Create(end);
  if (!error) error = made->Append(std::move(head), blocks);
  if (!error) return made;
  made->Remove();
  return nullptr;
}

int32_t UndoFile::Create(uint32_t end) {
  struct stat database;
  if (fstat(database_, &database) != 0) return FileErrorFrom(errno);
  ++currentFileGeneration;
  path_ = PathFor(database_);
  unlink(path_.c_str());
  file_ = open(path_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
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
  found->path_ = PathFor(database);
  found->file_ = found->block_ ? database : open(found->path_.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC | O_NONBLOCK);
  struct stat info;
  error = found->file_ >= 0 && fstat(found->file_, &info) == 0 ? int32_t{kNoFileError} : FileErrorFrom(errno);
  if (!error && !S_ISREG(info.st_mode)) error = kIOError;
  return error ? nullptr : std::move(found);
}

void UndoFile::RemoveAbandoned(int database) {
  if (unlink(PathFor(database).c_str()) == 0) ++currentFileGeneration;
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
  std::string header = head.substr(0, kHeaderSize);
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
