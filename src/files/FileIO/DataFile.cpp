/*
 * Reads and writes one open file through a single buffer that holds either bytes read ahead or
 * bytes not yet written, never both; holdsWrites_ tells which. The buffer's first byte belongs at
 * offset_ in the file, held_ counts its bytes, and position_ is where the caller stands. Small
 * reads are served from the buffer and refilled by Fill, small writes gather there until
 * FlushBuffer sends them, and large ones go past it. Changing direction, seeking away, resizing
 * and closing first go through LeaveBuffer, so that pending bytes reach the file before anything
 * else happens.
 */
#include "files/FileIO/DataFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "files/FileIO/FSSpecs.h"
#include "platform/saving.h"
#include "platform/wait.h"
#include "runtime/alert.h"
#include "runtime/shutdown.h"

namespace qz {
// Programs end with files still open: what was written arrives all the same. They stay open, because a database writes
// its last blocks later.
class DataFile::Cleaner : public runShutdownTask {
 public:
  explicit Cleaner(DataFile* file) : file_(file) {}
  // Close resets cleaner_, and a unique_ptr is already empty when it deletes, so the check returns
  // and Close writes the buffer by itself. Destroyed from elsewhere, this object is still owned by
  // cleaner_, which must let go of it or it would be deleted twice. A later write can then make a
  // new one.
  ~Cleaner() override {
    if (!file_->cleaner_) return;
    (void)file_->cleaner_.release();  // this
    file_->Arrive();
  }

 private:
  DataFile* file_;
};

DataFile::DataFile() = default;
DataFile::~DataFile() { Close(); }
void DataFile::ArriveAtTheEnd() {
  if (!cleaner_) cleaner_ = std::make_unique<Cleaner>(this);
}
void DataFile::Arrive() { FlushBuffer(); }

bool DataFile::writesAtEnd() const { return fcntl(descriptor(), F_GETFL) & O_APPEND; }

// ---- Opening ----

void DataFile::Adopt(int16_t fork, const std::string& path) {
  fork_ = fork;
  path_ = path;
  canRead_ = AccessOf(fork) != Access::kWrite;
  canWrite_ = AccessOf(fork) != Access::kRead;
  hasPositions_ = HasPositions(fork);
}

bool DataFile::Open(const std::string& path, Access access, Sharing sharing) {
  int32_t error = 0;
  int16_t fork = OpenFork(path, access, sharing, error);
  if (!fork) return Fail(error);
  Adopt(fork, path);
  return true;
}

bool DataFile::OpenFromHandle(int32_t handle, int32_t type) {
  if (type == kMacFileSpecPointer) {
    const std::string* path = PathFrom(handle);
    return path ? Open(*path, Access::kReadWrite) : Fail(kFileNotFound);
  }
  // The range is checked before the cast to 16 bits: 65537 would otherwise become 1 and could pass
  // for another open file.
  bool isNumber = type == kMacFileRefNum && handle > 0 && handle <= INT16_MAX;
  if (!isNumber || DescriptorOf(static_cast<int16_t>(handle)) < 0) return Fail(kFileNotOpen);
  Adopt(static_cast<int16_t>(handle), {});
  return true;
}

bool DataFile::OpenTemporary() {
  int32_t error = 0;
  int16_t fork = OpenUnnamedFork(error);
  if (!fork) return Fail(error);
  Adopt(fork, {});
  return true;
}

bool DataFile::OpenLog(const std::string& path, OSType type, OSType creator) {
  int32_t error = 0;
  int16_t fork = OpenLogFork(path, error);
  if (!fork) return Fail(error);
  Adopt(fork, path);
  isLog_ = true;
  position_ = GetLength();
  // Only an empty log gets its type and creator; one that has lines keeps its attributes.
  if (!position_) SetAttributes(ReadAttributes(DescriptorOf(fork_)), type, creator);
  return true;
}

void DataFile::SetAttributes(FileAttributes attributes, OSType type, OSType creator) {
  attributes.type = type;
  attributes.creator = creator;
  if (attributes != FileAttributes{}) WriteAttributes(DescriptorOf(fork_), attributes);
}

bool DataFile::Close() {
  cleaner_.reset();
  if (!fork_) return true;
  LeaveBuffer();
  // fork_ is zero before the fork closes, so a second Close, or the destructor after it, finds
  // nothing to do.
  int32_t error = CloseFork(std::exchange(fork_, int16_t{0}));
  return error ? Fail(error) : !hasLostWrites_;
}

// ---- The buffer ----

ssize_t DataFile::ReadFile(void* buffer, size_t count) {
  int descriptor = DescriptorOf(fork_);
  if (!hasPositions_)  // a pipe may have nothing for hours
    for (Clock::Span log = SettleFiles(LookAt::kOthers); log != kForever && !WaitFor(descriptor, true, false, log);)
      log = SettleFiles(LookAt::kLogs);
  ssize_t got;
  // A signal may interrupt the call before any byte came, so it is repeated. position_ stays put
  // here: the callers move it, or take it as the start of the buffer.
  do
    got = hasPositions_ ? pread(descriptor, buffer, count, static_cast<off_t>(position_))
                        : read(descriptor, buffer, count);
  while (got < 0 && errno == EINTR);
  if (got < 0) Fail(descriptor < 0 ? kFileNotOpen : canRead_ ? FileErrorFrom(errno) : kFileIsLocked);
  return got;
}

// Returns how many bytes arrived, fewer than count only after a failure. A short write goes on
// with the rest: of 1000 bytes, if 600 arrive, the next call sends 400 at offset + 600.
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
      // With 100 bytes held for 4000 and 30 of them written, 70 remain for 4030. The end is still
      // 4100, equal to position_, so further writes can be added behind them.
      held_ -= static_cast<uint32_t>(arrived);
      offset_ += arrived;
      memmove(buffer_.get(), buffer_.get() + arrived, held_);
      return false;
    }
  }
  held_ = 0;
  holdsWrites_ = false;
  return true;
}

void DataFile::LeaveBuffer() {
  // Unlike FlushBuffer, this gives up what could not be written, because the buffer is needed for
  // something else. The loss is remembered until SyncData or Close reports it.
  if (!FlushBuffer()) hasLostWrites_ = true;
  held_ = 0;
  holdsWrites_ = false;
}

bool DataFile::HasBuffer() {
  if (!buffer_) buffer_.reset(new (std::nothrow) char[kLargest]);
  return buffer_.get();
}

ssize_t DataFile::Fill() {
  // Worked out before LeaveBuffer clears held_. A caller who used the buffer exactly to its end
  // (offset_ 4096, held_ 4096, position_ 8192) is reading in sequence and gets twice as much;
  // after a jump the size starts small again.
  bool goesOn = held_ && !holdsWrites_ && position_ == offset_ + held_;
  size_ = goesOn ? std::min(size_ * 2, kLargest) : kSmallest;
  LeaveBuffer();
  if (!HasBuffer()) return Fail(kNoMemory), -1;
  ssize_t got = ReadFile(buffer_.get(), size_);
  offset_ = position_;
  held_ = static_cast<uint32_t>(std::max<ssize_t>(got, 0));
  return got;
}

// With offset_ 100 and held_ 50, position 120 leaves 30 bytes, while 90 wraps to a huge number and
// gives 0. Pending writes count as nothing to read, which sends readers to Fill or ReadFile after
// LeaveBuffer has written them.
inline uint32_t DataFile::Buffered() const {
  uint64_t skipped = position_ - offset_;  // wraps before the buffer
  return holdsWrites_ || skipped >= held_ ? 0 : held_ - static_cast<uint32_t>(skipped);
}

// ---- Reading and writing ----

namespace {
void Copy(char* to, const char* from, uint32_t count) {  // mostly numbers
  // A fixed size lets the compiler replace the call with a plain load and store.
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
    isSound = ReadOn(to, std::min<uint32_t>(count, INT32_MAX), got);
  }
  // Done on the caller's copy, so the buffer keeps the bytes as they are in the file and can serve
  // them again after a seek back.
  ApplyDecryption(to, got);
  if (actual) *actual = static_cast<int32_t>(got);
  return isSound;
}

// The end of the file is no failure: the result is true and got stays below count. Short
// remainders come through the buffer, so that the next small reads find their bytes there; long
// ones go straight to the caller's memory without a second copy.
bool DataFile::ReadOn(char* to, uint32_t count, uint32_t& got) {
  while (got < count) {
    uint32_t wanted = count - got;
    if (uint32_t ready = std::min(Buffered(), wanted)) {
      memcpy(to + got, buffer_.get() + (position_ - offset_), ready);
      position_ += ready;
      got += ready;
    } else if (wanted < kSmallest) {
      ssize_t arrived = Fill();
      if (arrived <= 0) return arrived == 0;
    } else {
      LeaveBuffer();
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
  // Added in 64 bits: held_ 100 and count 4294967290 would wrap to 94 in 32 bits and seem to fit.
  bool fits = holdsWrites_ && held_ + uint64_t{count} <= size_;
  if (!fits) [[unlikely]] {
    if (!fork_) return false;
    if (!canWrite_) return Fail(kFileIsLocked);
    if (isLog_) return WriteToLog(static_cast<const char*>(buffer), count);
    // The older bytes must leave first, since they belong before these.
    if (count > kSmallest) return FlushBuffer() && WriteDirectly(static_cast<const char*>(buffer), count);
    if (!BeginWriting()) return false;
  }
  Copy(buffer_.get() + held_, static_cast<const char*>(buffer), count);
  ApplyEncryption(buffer_.get() + held_, count);
  held_ += count;
  position_ += count;
  return true;
}

bool DataFile::BeginWriting() {
  using namespace std::chrono_literals;
  // Must be read before FlushBuffer clears holdsWrites_. A buffer that fills within 20 ms of the
  // last one doubles, up to kLargestForWrites; after 50 ms it would fall back to kSmallest.
  bool wasFull = holdsWrites_;
  if (!FlushBuffer()) return false;
  if (!HasBuffer()) return Fail(kNoMemory);
  Clock::Span now = wasFull ? Clock::Coarse() : Clock::Span();
  size_ = wasFull && now - filledAt_ < 20ms ? std::min(size_ * 2, kLargestForWrites) : kSmallest;
  filledAt_ = now;
  ArriveAtTheEnd();
  offset_ = position_;
  holdsWrites_ = true;
  ++buffersWritten_;
  return true;
}

bool DataFile::WriteDirectly(const char* bytes, uint32_t count) {
  std::unique_ptr<char[]> scrambled;
  // The caller's bytes are const, so they are scrambled in a copy.
  if (isScrambled()) {
    scrambled.reset(new (std::nothrow) char[count]);
    if (!scrambled) return Fail(kNoMemory);
    memcpy(scrambled.get(), bytes, count);
    ApplyEncryption(scrambled.get(), count);
    bytes = scrambled.get();
  }
  if (WriteFile(bytes, count, position_) < count) return false;  // another try begins at the same place
  position_ += count;
  ++buffersWritten_;
  return true;
}

// Lines of several programs mix, but none is cut: neither by the end of the buffer, nor where it was written in pieces.
bool DataFile::WriteToLog(const char* bytes, uint32_t count) {
  // A line longer than the whole buffer passes this test too, so earlier lines are already out
  // when it is written directly.
  if (held_ + uint64_t{count} > kLargest && !FlushBuffer()) return false;
  if (count > kLargest) return WriteDirectly(bytes, count);
  if (!HasBuffer()) return Fail(kNoMemory);
  ArriveAtTheEnd();
  memcpy(buffer_.get() + held_, bytes, count);
  held_ += count;
  position_ += count;
  holdsWrites_ = true;
  if (bytes[count - 1] == '\r' || bytes[count - 1] == '\n') FlushBuffer();  // else it waits for the next line
  return true;
}

bool DataFile::SyncData() {
  bool isWhole = FlushBuffer();
  // Reporting a loss also clears it, so a later call can succeed again.
  if (std::exchange(hasLostWrites_, false) || !isWhole) return false;
  // EINVAL comes from things that cannot be synced, such as pipes, and EROFS from a disk that
  // takes no writes; neither counts as failure.
  bool isSynced = !canWrite_ || fdatasync(DescriptorOf(fork_)) == 0 || errno == EINVAL || errno == EROFS;
  return isSynced || Fail(FileErrorFrom(errno));
}
bool DataFile::FlushToDisk() {
  if (!SyncData()) return false;
  // Syncing a file doesn't secure its name in the folder. That is needed once, and not for a file
  // without a path.
  if (isInFolder_ || !canWrite_ || path_.empty()) return true;
  if (int32_t error = SyncFolderOf(path_, DescriptorOf(fork_))) return Fail(error);
  return isInFolder_ = true;
}

// ---- Places ----

bool DataFile::IsEOF() {
  if (Buffered()) return false;
  if (holdsWrites_ || !canRead_) return position_ >= GetLength();
  // Bytes that arrive stay in the buffer for the next read. A failed read also counts as the end,
  // so loops that wait for it stop.
  return Fill() <= 0;  // another program may have made it longer, and the system doesn't know every length
}

bool DataFile::SeekFromStart(uint64_t position) {
  if (!fork_) return false;
  if (position == position_) return true;
  if (!holdsWrites_ && position - offset_ < held_) return position_ = position, true;
  if (!hasPositions_) return Fail(kIOError);
  LeaveBuffer();
  struct stat file;
  // length_ is the size last seen, so only a seek beyond it asks the system. The end itself is
  // allowed, but nothing past it in a regular file; for other kinds st_size sets no limit.
  if (position > length_) {
    if (fstat(DescriptorOf(fork_), &file) != 0) return Fail(kFileNotOpen);
    length_ = static_cast<uint64_t>(file.st_size);
    if (position > length_ && S_ISREG(file.st_mode)) return Fail(kReadAtEnd);
  }
  position_ = position;
  return true;
}

uint64_t DataFile::GetLength() {
  struct stat file;
  if (!fork_) return 0;
  if (fstat(DescriptorOf(fork_), &file) != 0) return Fail(kFileNotOpen), 0;
  // Pending bytes end at position_: with 1000 bytes in the file and writes held up to 1200, the
  // length is 1200.
  return std::max(static_cast<uint64_t>(file.st_size), holdsWrites_ ? position_ : 0);
}

bool DataFile::SetLength(uint64_t length) {
  if (!fork_) return false;
  if (!canWrite_) return Fail(kFileIsLocked);
  // Bytes still held could lengthen the file again after it was cut.
  LeaveBuffer();
  length_ = 0;
  if (length > INT64_MAX) return Fail(kDiskFull);
  int descriptor = DescriptorOf(fork_);
  auto before = static_cast<off_t>(GetLength()), after = static_cast<off_t>(length);
  if (after <= before) return ftruncate(descriptor, after) == 0 || Fail(FileErrorFrom(errno));
  int32_t error = Lengthen(descriptor, before, after);
  return !error || Fail(error);
}

int32_t DataFile::GetFileHandle(int32_t type) {
  if (!fork_) return -1;
  if (type == kMacFileRefNum) return fork_;
  return type == kMacFileSpecPointer && !path_.empty() ? HandleOf(path_) : -1;
}

// Two changes within a step of the system's clock leave the same date. It takes some milliseconds, and two seconds on
// disks that keep no fractions.
uint64_t DataFile::ChangeMark() {
  auto nanoseconds = [](const timespec& time) {
    return static_cast<uint64_t>(time.tv_sec) * 1'000'000'000 + static_cast<uint64_t>(time.tv_nsec);
  };
  struct stat file;
  timespec now;
  if (fstat(descriptor(), &file) != 0 || clock_gettime(CLOCK_REALTIME, &now) != 0) return 0;
  uint64_t step = file.st_mtim.tv_nsec ? 20'000'000 : 2'000'000'000;
  // A change 5 ms old gives the present time, so the mark keeps moving and no second change can
  // hide behind the same date. Once the step has passed, the mark settles on the file's own date.
  // A date in the future wraps to a large difference and is returned as it is.
  return nanoseconds(now) - nanoseconds(file.st_mtim) < step ? nanoseconds(now) : nanoseconds(file.st_mtim);
}
}  // namespace qz
