#include "files/FileIO/DataFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "files/FileIO/FSSpecs.h"
#include "files/FileIO/ResourceForks.h"
#include "runtime/alert.h"
#include "runtime/shutdown.h"

namespace qz {
// Programs end with files still open: what was written arrives all the same, and temporary files go. Other files stay
// open, because a database writes its last blocks later.
class DataFile::Cleaner : public runShutdownTask {
 public:
  explicit Cleaner(DataFile* file) : file_(file) {}
  ~Cleaner() override {
    if (!file_->cleaner_) return;
    (void)file_->cleaner_.release();  // this
    if (file_->isTemporary_)
      file_->Close();
    else
      file_->FlushBuffer();
  }

 private:
  DataFile* file_;
};

DataFile::DataFile() = default;
DataFile::~DataFile() { Close(); }

// ---- Opening ----

bool DataFile::Adopt(int16_t fork, const std::string& path) {
  int descriptor = DescriptorOf(fork);
  int access = fcntl(descriptor, F_GETFL) & O_ACCMODE;
  fork_ = fork;
  path_ = path;
  canRead_ = access != O_WRONLY;
  canWrite_ = access != O_RDONLY;
  hasPositions_ = lseek(descriptor, 0, SEEK_CUR) >= 0;
  return true;
}

bool DataFile::Open(const std::string& path, Access access, Sharing sharing) {
  int32_t error = 0;
  int16_t fork = OpenFork(path, access, sharing, error);
  return fork ? Adopt(fork, path) : Fail(error);
}

bool DataFile::OpenFromHandle(int32_t handle, int32_t type) {
  if (type == kMacFileSpecPointer) {
    std::optional<FSSpec> specification = SpecificationFrom(handle);
    std::optional<std::string> path = specification ? PathOf(*specification) : std::nullopt;
    return path ? Open(*path, Access::kReadWrite) : Fail(kFileNotFound);
  }
  bool isOpen = type == kMacFileRefNum && handle > 0 && handle <= INT16_MAX;
  isOpen = isOpen && DescriptorOf(static_cast<int16_t>(handle)) >= 0;
  if (!isOpen) return Fail(kFileNotOpen);
  return Adopt(static_cast<int16_t>(handle), {});
}

bool DataFile::Created(OSType type, OSType creator) {
  FileAttributes attributes{.type = type, .creator = creator};
  if (attributes != FileAttributes{}) WriteAttributes(DescriptorOf(fork_), attributes);  // where there is a place
  length_ = 0;
  return true;
}

bool DataFile::Create(const std::string& path, OSType type, OSType creator, Replace replace) {
  struct stat old;
  if (lstat(path.c_str(), &old) != 0) {
    int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (descriptor < 0) return Fail(FileErrorFrom(errno));
    close(descriptor);
    isNew_ = replace == Replace::kAtClose;
    return Open(path, Access::kReadWrite) && Created(type, creator);
  }
  if (S_ISDIR(old.st_mode)) return Fail(kIsAFolder);
  if (replace == Replace::kAtClose && IsOpen(old)) return Fail(kFileIsBusy);

  auto made = std::make_unique<NewFile>(path);
  bool keepsOwner = old.st_uid == geteuid() || geteuid() == 0;
  if (made->error() || !keepsOwner ||
      !(S_ISREG(old.st_mode) || S_ISLNK(old.st_mode)))  // then it is emptied where it is
    return Open(path, Access::kReadWrite) && SetLength(0) && Created(type, creator);

  FileAttributes attributes = ReadAttributes(path);
  bool isOfSameKind = attributes.type == type && attributes.creator == creator;
  if (replace == Replace::kAtClose && isOfSameKind) {
    Adopt(made->ReleaseFork(), path);
    replacement_ = std::move(made);
  } else {
    if (int32_t error = made->TakePlace()) return Fail(error);
    DeleteResourceFork(path);
    Adopt(made->ReleaseFork(), path);
  }
  return Created(type, creator);
}

bool DataFile::CreateTemporaryFile() {
  int32_t error = 0;
  std::string path = MakeTemporaryFile("TempData", error);
  if (path.empty()) return Fail(error);
  if (!Open(path, Access::kReadWrite)) return unlink(path.c_str()), false;
  isTemporary_ = true;
  cleaner_ = std::make_unique<Cleaner>(this);
  return true;
}

bool DataFile::Close() {
  cleaner_.reset();
  if (!fork_) return true;
  FlushBuffer();
  held_ = 0;
  bool isWhole = lastError() == 0;
  if (replacement_ && isWhole) {
    if (int32_t error = replacement_->TakePlace())
      Fail(error);
    else
      DeleteResourceFork(path_);
  }
  if (isNew_ && !isWhole) unlink(path_.c_str());  // half a file would pass for a whole one
  if (int32_t error = CloseFork(std::exchange(fork_, int16_t{0}))) Fail(error);
  replacement_.reset();
  if (isTemporary_ && unlink(path_.c_str()) != 0 && errno != ENOENT) Fail(FileErrorFrom(errno));
  return lastError() == 0;
}

// ---- The buffer ----

ssize_t DataFile::ReadFile(void* buffer, size_t count) {
  int descriptor = DescriptorOf(fork_);
  ssize_t got;
  do
    got = hasPositions_ ? pread(descriptor, buffer, count, static_cast<off_t>(position_))
                        : read(descriptor, buffer, count);
  while (got < 0 && errno == EINTR);
  if (got < 0) Fail(descriptor < 0 ? kFileNotOpen : canRead_ ? FileErrorFrom(errno) : kFileIsLocked);
  return got;
}

size_t DataFile::WriteFile(const char* bytes, size_t count, uint64_t offset) {
  int descriptor = DescriptorOf(fork_);
  size_t arrived = 0;
  while (arrived < count) {
    ssize_t written = hasPositions_
                          ? pwrite(descriptor, bytes + arrived, count - arrived, static_cast<off_t>(offset + arrived))
                          : write(descriptor, bytes + arrived, count - arrived);
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) {
      Fail(descriptor < 0 ? int32_t{kFileNotOpen} : FileErrorFrom(errno));
      break;
    }
    arrived += static_cast<size_t>(written);
  }
  return arrived;
}

bool DataFile::FlushBuffer() {
  if (holdsWrites_) {
    size_t arrived = WriteFile(buffer_.get(), held_, offset_);
    if (arrived < held_) {  // the rest waits for another try: the disk may have room by then
      held_ -= static_cast<uint32_t>(arrived);
      offset_ += arrived;
      memmove(buffer_.get(), buffer_.get() + arrived, held_);
      return false;
    }
    holdsWrites_ = false;
  }
  held_ = 0;
  return true;
}

bool DataFile::Resize(uint32_t size) {  // while it is empty
  if (size <= size_) return true;
  std::unique_ptr<char[]> larger(new (std::nothrow) char[size]);
  if (!larger) return size_ || Fail(kNoMemory);  // the old one serves, too
  buffer_ = std::move(larger);
  size_ = size;
  return true;
}

bool DataFile::Fill() {
  bool goesOn = held_ && !holdsWrites_ && position_ == offset_ + held_;
  if (!FlushBuffer()) return false;
  if (!Resize(goesOn ? std::min(size_ * 2, kLargest) : std::max(size_, kSmallest))) return false;
  ssize_t got = ReadFile(buffer_.get(), size_);
  if (got <= 0) return false;
  offset_ = position_;
  held_ = static_cast<uint32_t>(got);
  return true;
}

inline uint32_t DataFile::Buffered() const {
  uint64_t skipped = position_ - offset_;  // wraps before the buffer
  return holdsWrites_ || skipped >= held_ ? 0 : held_ - static_cast<uint32_t>(skipped);
}

// ---- Reading and writing ----

namespace {
void Copy(char* to, const char* from, uint32_t count) {  // mostly numbers
  if (count == 4)
    memcpy(to, from, 4);
  else if (count == 8)
    memcpy(to, from, 8);
  else
    memcpy(to, from, count);
}
}  // namespace

bool DataFile::ReadData(void* buffer, uint32_t count, int32_t* actual) {
  if (actual) *actual = 0;
  if (!count) return true;
  if (!buffer) return FailedAssertion("DataFile", 0, "data"), false;
  auto* to = static_cast<char*>(buffer);
  uint32_t got = 0;
  bool isSound = true;
  if (Buffered() >= count) [[likely]] {
    Copy(to, buffer_.get() + (position_ - offset_), count);
    position_ += count;
    got = count;
  } else {
    if (!fork_) return false;
    isSound = ReadOn(to, count, got);
  }
  ApplyDecryption(to, got);
  if (actual) *actual = static_cast<int32_t>(got);
  return isSound;
}

bool DataFile::ReadOn(char* to, uint32_t count, uint32_t& got) {
  while (got < count) {
    uint32_t wanted = count - got;
    if (uint32_t ready = std::min(Buffered(), wanted)) {
      memcpy(to + got, buffer_.get() + (position_ - offset_), ready);
      position_ += ready;
      got += ready;
    } else if (wanted < std::max(size_, kSmallest)) {
      int32_t before = lastError();
      if (!Fill()) return lastError() == before;
    } else {
      if (!FlushBuffer()) return false;
      ssize_t arrived = ReadFile(to + got, wanted);
      if (arrived <= 0) return arrived == 0;
      position_ += static_cast<uint64_t>(arrived);
      got += static_cast<uint32_t>(arrived);
      if (!hasPositions_) return true;  // what a pipe has now is enough
    }
  }
  return true;
}

bool DataFile::WriteData(const void* buffer, uint32_t count) {
  if (!count) return true;
  if (!buffer) return FailedAssertion("DataFile", 0, "data"), false;
  bool fits = holdsWrites_ && offset_ + held_ == position_ && held_ + uint64_t{count} <= writeSize_;
  if (!fits) [[unlikely]] {
    if (!fork_) return false;
    if (!canWrite_) return Fail(kFileIsLocked);
    if (count > writeSize_) return FlushBuffer() && WriteDirectly(static_cast<const char*>(buffer), count);
    if (!BeginWriting()) return false;
  }
  Copy(buffer_.get() + held_, static_cast<const char*>(buffer), count);
  ApplyEncryption(buffer_.get() + held_, count);
  held_ += count;
  position_ += count;
  if (length_ < position_) length_ = position_;
  return true;
}

bool DataFile::BeginWriting() {
  using namespace std::chrono_literals;
  bool wasFull = holdsWrites_ && offset_ + held_ == position_;
  if (!FlushBuffer()) return false;
  if (wasFull) {
    Clock::Span now = Clock::Coarse();
    writeSize_ = now - std::exchange(filledAt_, now) < 20ms ? std::min(writeSize_ * 2, kLargestForWrites) : kSmallest;
  }
  if (!Resize(writeSize_)) return false;
  writeSize_ = std::min(writeSize_, size_);
  if (!cleaner_) cleaner_ = std::make_unique<Cleaner>(this);
  offset_ = position_;
  holdsWrites_ = true;
  return true;
}

bool DataFile::WriteDirectly(const char* bytes, uint32_t count) {
  std::unique_ptr<char[]> scrambled;
  if (isScrambled()) {
    scrambled.reset(new (std::nothrow) char[count]);
    if (!scrambled) return Fail(kNoMemory);
    memcpy(scrambled.get(), bytes, count);
    ApplyEncryption(scrambled.get(), count);
    bytes = scrambled.get();
  }
  size_t arrived = WriteFile(bytes, count, position_);
  position_ += arrived;
  if (length_ < position_) length_ = position_;
  return arrived == count;
}

void DataFile::FlushToDisk() {
  if (!FlushBuffer() || !canWrite_) return;
  if (fdatasync(DescriptorOf(fork_)) != 0 && errno != EINVAL && errno != EROFS) Fail(FileErrorFrom(errno));
}

// ---- Places ----

bool DataFile::IsEOF() {
  if (Buffered()) return false;
  if (position_ < GetLength() && (holdsWrites_ || !canRead_)) return false;
  if (holdsWrites_ || !canRead_) return true;
  // Only reading tells: another program may have made the file longer, and the system doesn't know every length.
  length_ = kUnknown;
  return !Fill();
}

bool DataFile::SeekFromStart(uint64_t position) {
  if (!fork_) return false;
  if (!holdsWrites_ && position - offset_ < held_) return position_ = position, true;
  if (!hasPositions_) return position == position_ || Fail(kIOError);
  if (!FlushBuffer()) return false;
  if (position > GetLength()) length_ = kUnknown;  // it may have grown
  struct stat file;
  if (position > GetLength() && fstat(DescriptorOf(fork_), &file) == 0 && S_ISREG(file.st_mode))
    return Fail(kReadAtEnd);
  position_ = position;
  return true;
}

uint64_t DataFile::GetLength() {
  if (length_ != kUnknown) return length_;
  struct stat file;
  if (!fork_) return 0;
  if (fstat(DescriptorOf(fork_), &file) != 0) return Fail(FileErrorFrom(errno)), 0;
  uint64_t waiting = holdsWrites_ ? offset_ + held_ : 0;
  return length_ = std::max(static_cast<uint64_t>(file.st_size), waiting);
}

bool DataFile::SetLength(uint64_t length) {
  if (!fork_ || !FlushBuffer()) return false;
  if (length > INT64_MAX || ftruncate(DescriptorOf(fork_), static_cast<off_t>(length)) != 0)
    return Fail(length > INT64_MAX ? int32_t{kDiskFull} : FileErrorFrom(errno));
  length_ = length;
  return true;
}

int32_t DataFile::GetFileHandle(int32_t type) {
  if (!fork_) return -1;
  if (type == kMacFileRefNum) return fork_;
  return type == kMacFileSpecPointer && !path_.empty() ? HandleOf(SpecificationOf(path_)) : -1;
}
}  // namespace qz
