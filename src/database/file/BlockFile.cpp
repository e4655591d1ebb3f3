#include "database/file/BlockFile.h"

#include <fcntl.h>
#include <limits.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/ByteOrder.h"

namespace qz::database {
namespace {
// The undo file:
//   0 the old header   64 u32 blocks before   68 for each old block: u32 number, the block
// The marked header tells its length (24) and its SHA-256 (32). So only who may write to the database can have made it,
// and what was added since the header was written doesn't count: those blocks haven't been overwritten.
//
// Where the folder takes no new file, a commit puts it behind the blocks of the database itself, and the header tells
// the block where it begins (20, else 0).
constexpr size_t kUndoHead = kHeaderSize + 4, kSavedSize = 4 + kBlockSize;
constexpr size_t kMostChanged = (64 << 20) / kBlockSize;

bool ReadAll(int file, char* to, size_t count, uint64_t offset) {
  while (count) {
    ssize_t got = pread(file, to, count, static_cast<off_t>(offset));
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) return false;
    to += got, offset += static_cast<uint64_t>(got), count -= static_cast<size_t>(got);
  }
  return true;
}
int32_t WriteWhole(int file, std::string_view bytes, uint64_t offset) {
  while (!bytes.empty()) {
    ssize_t put = pwrite(file, bytes.data(), bytes.size(), static_cast<off_t>(offset));
    if (put < 0 && errno == EINTR) continue;
    if (put <= 0) return put ? FileErrorFrom(errno) : int32_t{kDiskFull};
    bytes.remove_prefix(static_cast<size_t>(put)), offset += static_cast<uint64_t>(put);
  }
  return kNoFileError;
}
uint64_t OffsetOf(uint32_t block) { return kHeaderSize + uint64_t{block} * kBlockSize; }
}  // namespace

bool Block::purge() {
  if (users || isChanged) return false;
  file.blocks_.erase(number);  // this
  return true;
}
BlockType Block::type() const { return static_cast<BlockType>(LoadBig<uint32_t>(bytes)); }
std::string_view Block::records() const { return {bytes + kBlockHeaderSize, LoadBig<uint16_t>(bytes + 16)}; }
void Block::SetRecords(std::string_view records) {
  if (!records.empty()) memmove(bytes + kBlockHeaderSize, records.data(), records.size());
  StoreBig<uint16_t>(bytes + 16, static_cast<uint16_t>(records.size()));
  hasEntries = false;
}

// ---- Opening ----

BlockFile::BlockFile(int16_t fork, std::string path, Access access)
    : fork_(fork),
      file_(DescriptorOf(fork)),
      path_(std::move(path)),
      canWrite_(access != Access::kRead),
      spillAt_(kMostChanged) {}

BlockFile::~BlockFile() {
  bool isOpen = !path_.empty() && !oldHeader_.empty();  // else a file that can't be put right stays as it is
  if (isOpen && (undo_ >= 0 || room_ != oldCount_)) (void)Rollback();
  blocks_.clear();
  if (undo_ >= 0) close(undo_);
  if (!path_.empty()) CloseFork(fork_);
}

std::unique_ptr<BlockFile> BlockFile::Open(const std::string& path, int32_t& error) {
  for (Access access : {Access::kReadWrite, Access::kRead}) {
    int16_t fork = OpenFork(path, access, Sharing::kAlone, error);
    if (!fork && error == kFileIsBusy) return nullptr;
    if (!fork) continue;
    std::unique_ptr<BlockFile> file(new BlockFile(fork, path, access));
    if (file->ReadHeader()) return file;
    error = file->error_;
    return nullptr;
  }
  return nullptr;
}

std::unique_ptr<BlockFile> BlockFile::Create(const std::string& path, const std::function<bool(BlockFile&)>& fill,
                                             int32_t& error) {
  int held = LockToReplace(path);
  if (held < 0 && errno == EWOULDBLOCK) {
    error = kFileIsBusy;
    return nullptr;
  }
  {
    NewFile made(path);
    error = made.error();
    if (!error) {
      BlockFile file(made.ReleaseFork(), {}, Access::kReadWrite);
      file.isHeaderChanged_ = true;
      WriteAttributes(file.file_, {.type = "Kdb2"_type, .creator = "MTv2"_type});
      if (!file.Reserve(1) || !file.Add(BlockType::kContents) || !fill(file) || !file.Commit())
        error = file.error_ ? file.error_ : int32_t{kIOError};
      if (!error) error = made.TakePlace();
      if (!error) error = SyncFolderOf(path, file.file_);
      CloseFork(file.fork_);
    }
  }
  if (held >= 0) close(held);
  return error ? nullptr : Open(path, error);
}

bool BlockFile::ReadHeader() {
  char header[kHeaderSize];
  struct stat info;
  if (!ReadAll(file_, header, sizeof header, 0) || LoadBig<uint32_t>(header) != kMagic ||
      LoadBig<uint32_t>(header + 4) != kVersion || fstat(file_, &info) != 0)
    return Fail(kIOError);
  transaction_ = LoadBig<uint32_t>(header + 8);
  if (LoadBig<uint32_t>(header + 12)) {
    if (!canWrite_) return Fail(kFileIsLocked);
    undoBlock_ = LoadBig<uint32_t>(header + 20);
    if (undoBlock_) {
      undo_ = fcntl(file_, F_DUPFD_CLOEXEC, 0);
    } else {
      undoPath_ = UndoPath();
      undo_ = open(undoPath_.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC | O_NONBLOCK);
    }
    struct stat undo;
    if (undo_ < 0 || fstat(undo_, &undo) != 0 || !S_ISREG(undo.st_mode)) return Fail(kIOError);
    return PutBack(LoadBig<uint64_t>(header + 24), {header + 32, 32}) && ReadHeader();
  }
  ++transaction_;
  nextKey_ = LoadBig<uint32_t>(header + 16);
  root_ = LoadBig<uint32_t>(header + 20);
  moreFree_ = LoadBig<uint32_t>(header + 24);
  oldHeader_.assign(header, sizeof header);
  uint64_t blocks = (static_cast<uint64_t>(info.st_size) - kHeaderSize) / kBlockSize;
  count_ = oldCount_ = room_ = static_cast<uint32_t>(std::min<uint64_t>(blocks, kMostBlocks));
  return true;
}

// Beside the file itself, whatever links or former names led to it.
std::string BlockFile::UndoPath() const {
  char actual[PATH_MAX];
  ssize_t length = readlink(("/proc/self/fd/" + std::to_string(file_)).c_str(), actual, sizeof actual);
  std::string path = length > 0 ? std::string(actual, static_cast<size_t>(length)) : path_;
  return path.insert(path.rfind('/') + 1, ".") + "-undo";
}

// ---- Blocks ----

BlockUse BlockFile::Use(uint32_t number) {
  auto found = blocks_.find(number);
  if (found != blocks_.end()) {
    BlockUse use(found->second.get());
    if (!use->isChanged) use->MarkUsed();
    return use;
  }
  if (number >= count_) return Fail(kIOError), BlockUse();
  auto made = std::make_unique<Block>(*this, number);
  if (!ReadAll(file_, made->bytes, kBlockSize, OffsetOf(number)) || !RecordsOf({made->bytes, kBlockSize}))
    return Fail(kIOError), BlockUse();
  BlockUse use(made.get());
  blocks_[number] = std::move(made);
  use->SetHeldBytes(sizeof(Block));
  use->LinkObject();
  return use;
}

bool BlockFile::Reserve(uint32_t count) {
  if (!canWrite_) return Fail(kFileIsLocked);
  while (free_.size() < count && moreFree_) FindFree();
  count -= static_cast<uint32_t>(std::min<size_t>(count, free_.size()));
  if (count_ + count > kMostBlocks) return Fail(kDiskFull);
  if (count_ + count <= room_) return true;
  if (undoBlock_) return Fail(kDiskFull);  // it is in the way until the commit succeeds
  // Twice what the transaction has added: a small one takes little, a large one asks seldom.
  uint32_t wanted = std::min(count_ + count + (count_ - oldCount_), kMostBlocks);
  for (uint32_t room : {wanted, count_ + count}) {
    int32_t error = Lengthen(file_, static_cast<off_t>(OffsetOf(room_)), static_cast<off_t>(OffsetOf(room)));
    if (!error) return room_ = room, true;
    error_ = error;
  }
  return false;
}

// In a damaged file the list could lead in circles, or to blocks in use: there it ends.
void BlockFile::FindFree() {
  uint32_t number = std::exchange(moreFree_, 0);
  BlockUse block = Use(number);
  if (!block || block->type() != BlockType::kFree || std::find(free_.begin(), free_.end(), number) != free_.end())
    return;
  free_.insert(free_.begin(), number);
  moreFree_ = LoadBig<uint32_t>(block->bytes + 4);
}

BlockUse BlockFile::Add(BlockType type, uint32_t stream) {
  if (free_.empty() && count_ >= room_) return Fail(kDiskFull), BlockUse();
  uint32_t number = free_.empty() ? count_++ : free_.back();
  if (!free_.empty()) free_.pop_back();
  std::unique_ptr<Block>& block = blocks_[number];
  if (!block) block = std::make_unique<Block>(*this, number);
  BlockUse use(block.get());
  Change(*use);
  StoreBig<uint32_t>(use->bytes, static_cast<uint32_t>(type));
  StoreBig<uint32_t>(use->bytes + 4, stream == kNoBlock ? number : stream);
  return use;
}

void BlockFile::Free(Block& block) {
  Change(block);
  block.SetRecords({});
  StoreBig<uint32_t>(block.bytes, static_cast<uint32_t>(BlockType::kFree));
  StoreBig<uint32_t>(block.bytes + 4, free_.empty() ? moreFree_ : free_.back());
  free_.push_back(block.number);
}

void BlockFile::Change(Block& block) {
  if (block.isChanged) return;
  if (changedCount_ >= spillAt_) {
    // Without room for that they wait in memory, and the commit tells.
    if (path_.empty() || !WriteChanged(false)) spillAt_ = changedCount_ + kMostChanged;
  }
  block.UnlinkObject();
  block.isChanged = true;
  ++changedCount_;
  if (LoadBig<uint32_t>(block.bytes + 8) == transaction_) return;
  StoreBig<uint32_t>(block.bytes + 8, transaction_);
  StoreBig<uint32_t>(block.bytes + 12, lastChanged_);
  lastChanged_ = block.number;
}

// ---- Transactions ----

std::string BlockFile::Header(bool isMarked) const {
  std::string header(kHeaderSize, '\0');
  uint32_t free = free_.empty() ? moreFree_ : free_.back();
  const uint32_t words[] = {kMagic, kVersion, transaction_, isMarked, nextKey_, isMarked ? undoBlock_ : root_, free};
  for (size_t i = 0; i < std::size(words); ++i) StoreBig<uint32_t>(header.data() + 4 * i, words[i]);
  if (!isMarked) return header;
  StoreBig<uint64_t>(header.data() + 24, undoLength_);
  return header.replace(32, 32, undoSum_.Result());
}
bool BlockFile::WriteAt(uint64_t offset, std::string_view bytes) {
  int32_t error = WriteWhole(file_, bytes, offset);
  return !error || Fail(error);
}
bool BlockFile::Flush(int descriptor) { return fdatasync(descriptor) == 0 || Fail(FileErrorFrom(errno)); }

bool BlockFile::MakeUndoFile(bool mayLieInside) {
  struct stat database;
  ++currentFileGeneration;
  undoPath_ = UndoPath();
  unlink(undoPath_.c_str());
  undo_ = open(undoPath_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
  if (undo_ < 0 && mayLieInside) {
    undo_ = fcntl(file_, F_DUPFD_CLOEXEC, 0);
    undoBlock_ = room_;
    return undo_ >= 0 || Fail(FileErrorFrom(errno));
  }
  if (undo_ < 0 || fstat(file_, &database) != 0) return Fail(FileErrorFrom(errno));
  // Whoever may open the database must be able to put it right.
  bool isSameGroup = fchown(undo_, database.st_uid, database.st_gid) == 0 ||
                     fchown(undo_, static_cast<uid_t>(-1), database.st_gid) == 0;
  CopyModeAndLists(path_, undo_, database.st_mode & (isSameGroup ? 0666 : 0606));
  return true;
}

bool BlockFile::SaveOld(const std::vector<Block*>& changed, bool isLast) {
  if (undo_ < 0 && !MakeUndoFile(isLast)) return false;
  uint64_t at = undoLength_;
  Sha256 sum = undoSum_;
  std::string piece;
  std::vector<uint32_t> numbers;
  auto write = [&] {
    int32_t error = WriteWhole(undo_, piece, UndoOffset() + at);
    sum.Add(piece);
    at += piece.size();
    piece.clear();
    return !error || Fail(error);
  };
  if (!at) {
    piece = oldHeader_ + std::string(4, '\0');
    StoreBig<uint32_t>(piece.data() + kHeaderSize, oldCount_);
  }
  for (Block* block : changed) {
    if (block->number >= oldCount_ || saved_.count(block->number)) continue;
    numbers.push_back(block->number);
    size_t start = piece.size();
    piece.resize(start + kSavedSize);
    StoreBig<uint32_t>(piece.data() + start, block->number);
    if (!ReadAll(file_, piece.data() + start + 4, kBlockSize, OffsetOf(block->number))) return Fail(kIOError);
    if (piece.size() > (1 << 20) && !write()) return false;
  }
  if (!write()) return false;
  if (at == undoLength_) return true;
  if (!Flush(undo_)) return false;
  if (!undoLength_ && !undoBlock_) {
    if (int32_t error = SyncFolderOf(undoPath_, undo_)) return Fail(error);
  }
  undoLength_ = at;
  undoSum_ = sum;
  saved_.insert(numbers.begin(), numbers.end());
  return true;
}

bool BlockFile::MarkHeader() {
  if (markedLength_ == undoLength_) return true;
  if (!WriteAt(0, Header(true)) || !Flush(file_)) return false;
  markedLength_ = undoLength_;
  return true;
}

// All, or those that nobody uses: who does may go on to change them.
bool BlockFile::WriteChanged(bool all) {
  std::vector<Block*> changed;
  for (auto& [number, block] : blocks_)
    if (block->isChanged && (all || !block->users)) changed.push_back(block.get());
  std::sort(changed.begin(), changed.end(), [](Block* a, Block* b) { return a->number < b->number; });
  if (!path_.empty()) {
    if (!SaveOld(changed, all) || !MarkHeader()) return false;
  }
  for (Block* block : changed)
    if (!WriteAt(OffsetOf(block->number), {block->bytes, kBlockSize})) return false;
  if (!Flush(file_)) return false;
  for (Block* block : changed) {
    block->isChanged = false;
    --changedCount_;
    block->SetHeldBytes(sizeof(Block));
  }
  for (Block* block : changed) ++block->users;  // linking one may purge others
  for (Block* block : changed) block->LinkObject();
  for (Block* block : changed) --block->users;
  return true;
}

bool BlockFile::Commit() {
  if (!changedCount_ && !undoLength_ && !isHeaderChanged_) return true;
  if (!WriteChanged(true)) return false;
  markedLength_ = 0;  // whatever becomes of the next step
  if (!WriteAt(0, Header(false)) || !Flush(file_)) return false;
  oldHeader_ = Header(false);
  oldCount_ = count_;
  EndTransaction();
  return true;
}

void BlockFile::ForgetUndoFile() {
  if (undo_ < 0) return;
  ++currentFileGeneration;
  if (!std::exchange(undoBlock_, 0)) unlink(undoPath_.c_str());
  close(std::exchange(undo_, -1));
}

void BlockFile::EndTransaction() {
  if ((room_ != count_ || undoBlock_) && ftruncate(file_, static_cast<off_t>(OffsetOf(count_))) == 0) room_ = count_;
  ForgetUndoFile();
  undoLength_ = markedLength_ = 0;
  undoSum_ = {};
  saved_.clear();
  isHeaderChanged_ = false;
  spillAt_ = kMostChanged;
  lastChanged_ = kNoBlock;
  ++transaction_;
}

bool BlockFile::Rollback() {
  if (undoLength_ && (!MarkHeader() || !PutBack(undoLength_, undoSum_.Result()))) return false;
  blocks_.clear();
  changedCount_ = 0;
  count_ = oldCount_;
  free_.clear();
  if (!oldHeader_.empty()) {
    root_ = LoadBig<uint32_t>(oldHeader_.data() + 20);
    moreFree_ = LoadBig<uint32_t>(oldHeader_.data() + 24);
  }
  EndTransaction();
  Moved();
  return true;
}

uint64_t BlockFile::UndoOffset() const { return undoBlock_ ? OffsetOf(undoBlock_) : 0; }

// The undo file stays until the mark is gone from the disk: this can be interrupted, and begun again.
bool BlockFile::PutBack(uint64_t length, std::string_view sum) {
  std::string head(kUndoHead, '\0'), saved(kSavedSize, '\0');
  if (!ReadAll(undo_, head.data(), kUndoHead, UndoOffset())) return Fail(kIOError);
  std::string header = head.substr(0, kHeaderSize);
  uint32_t count = LoadBig<uint32_t>(head.data() + kHeaderSize);
  Sha256 found;
  found.Add(head);
  for (uint64_t at = kUndoHead; at < length; at += kSavedSize) {
    if (!ReadAll(undo_, saved.data(), kSavedSize, UndoOffset() + at)) return Fail(kIOError);
    found.Add(saved);
  }
  if (found.Result() != sum || count > kMostBlocks || LoadBig<uint32_t>(header.data() + 12)) return Fail(kIOError);

  for (uint64_t at = kUndoHead; at < length; at += kSavedSize) {
    if (!ReadAll(undo_, saved.data(), kSavedSize, UndoOffset() + at)) return Fail(kIOError);
    uint32_t number = LoadBig<uint32_t>(saved.data());
    if (number >= count) return Fail(kIOError);
    if (!WriteAt(OffsetOf(number), std::string_view(saved).substr(4))) return false;
  }
  if (!Flush(file_)) return false;
  markedLength_ = 0;
  if (!WriteAt(0, header) || !Flush(file_)) return false;
  (void)!ftruncate(file_, static_cast<off_t>(OffsetOf(count)));  // what is too much does no harm
  room_ = count;
  ForgetUndoFile();
  return true;
}
}  // namespace qz::database
