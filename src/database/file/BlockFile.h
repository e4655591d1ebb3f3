// The blocks of a database file and their transactions. A transaction is in the file as a whole or not at all, also
// after a crash.
//
// Changed blocks wait in memory. A commit writes them in these steps, and each is on the disk before the next begins:
//
//              header    undo file  old blocks   whoever opens the database after a crash
//              unmarked  absent     whole
//   SaveOld    unmarked  complete   whole        deletes the undo file
//   Mark       marked    complete   whole        puts the old blocks back, or refuses the database without an intact
//   Write      marked    complete   overwritten  undo file, and leaves it as it is
//   unmark     unmarked  complete   overwritten  deletes the undo file: this is the new database
//   remove it  unmarked  absent     overwritten
//
// When too many blocks wait, those are written before the commit, by the first three steps. They can be repeated.
//
// Blocks that nobody needs any more are used again.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "database/file/KeyList.h"
#include "database/file/UndoFile.h"
#include "database/file/format.h"
#include "platform/files.h"
#include "runtime/memory.h"

namespace qz::database {
class BlockFile;

struct Block final : purgableObject {
  struct Entry {
    uint16_t offset, length;  // among the records
  };
  Block(BlockFile& owner, uint32_t itsNumber) : purgableObject(Budget::kDatabases), file(owner), number(itsNumber) {}
  bool purge() override;
  void CountBytes() { SetHeldBytes(sizeof *this + entries.capacity() * sizeof(Entry) + keys.HeldBytes()); }
  BlockType type() const;
  std::string_view records() const;  // the length was checked when the block was read
  void SetRecords(std::string_view records);

  BlockFile& file;
  uint32_t number;
  int users = 0;
  bool isChanged = false;
  bool hasEntries = false;
  std::vector<Entry> entries;  // see RecordTree; each has its key
  KeyList keys;
  char bytes[kBlockSize] = {};
};

// Holds a block in memory. None may outlive the file.
class BlockUse {
 public:
  BlockUse() = default;
  explicit BlockUse(Block* block) : block_(block) {
    if (block_) ++block_->users;
  }
  BlockUse(const BlockUse& other) : BlockUse(other.block_) {}
  BlockUse(BlockUse&& other) noexcept : block_(std::exchange(other.block_, nullptr)) {}
  BlockUse& operator=(BlockUse other) noexcept {
    std::swap(block_, other.block_);
    return *this;
  }
  ~BlockUse() {
    if (block_) --block_->users;
  }
  Block* operator->() const { return block_; }
  Block& operator*() const { return *block_; }
  explicit operator bool() const { return block_; }

 private:
  Block* block_ = nullptr;
};

class BlockFile {
 public:
  // For this process alone. Null: `error` says why.
  static std::unique_ptr<BlockFile> Open(const std::string& path, int32_t& error);
  // The new database takes its place when `fill` has answered true and all is on the disk; until then an old file
  // stays.
  static std::unique_ptr<BlockFile> Create(const std::string& path, const std::function<bool(BlockFile&)>& fill,
                                           int32_t& error);
  ~BlockFile();  // without a commit, what changed is given up
  BlockFile(const BlockFile&) = delete;
  BlockFile& operator=(const BlockFile&) = delete;

  int32_t error() const { return error_; }  // of the last operation that failed
  bool Fail(int32_t error) {                // answers false
    error_ = error ? error : int32_t{kIOError};
    return false;
  }

  BlockUse Use(uint32_t number);                             // none: it can't be read, or holds nonsense
  BlockUse Add(BlockType type, uint32_t stream = kNoBlock);  // its own number where no stream is named
  [[nodiscard]] bool Reserve(uint32_t count);                // that many Add() can't fail then
  void Change(Block& block);  // before its bytes change, while it is in use; only after a Reserve()
  void Free(Block& block);    // the same; nothing may lead to it any more

  bool CanWrite() const { return canWrite_; }  // false: the user may only read it
  uint32_t count() const { return count_; }
  uint32_t transaction() const { return transaction_; }
  uint32_t NewKey() { return nextKey_ == UINT32_MAX ? 0 : nextKey_++; }  // 0: there are no more
  uint32_t nextKey() const { return nextKey_; }
  uint32_t root() const { return root_; }  // of the contents
  void SetRoot(uint32_t root) { root_ = root, isHeaderChanged_ = true; }
  uint64_t version() const { return version_; }  // another one: records may have moved
  void Moved() { ++version_; }

  // False: it can be tried again, and the transaction goes on. But a Rollback that has begun to put blocks back must
  // succeed first: until then nothing can be read or changed.
  [[nodiscard]] bool Commit();
  [[nodiscard]] bool Rollback();                  // while no block is in use
  void RequireRollback() { oldHeader_.clear(); }  // a change was left half done: until then there are no others

 private:
  friend struct Block;
  BlockFile(int16_t fork, Access access, bool isNew);
  bool Load();
  void FindEnd(const char* header);
  std::string Header(std::string_view mark = {}) const;
  bool Write(uint64_t offset, std::string_view bytes);
  bool Flush();
  void SetRoom(uint32_t room);
  void LeavePlace();
  void FindFree();
  bool SaveOld(const std::vector<Block*>& changed, bool isLast);
  bool Mark();
  bool WriteChanged(bool all);
  void EndTransaction();
  void HoldSpares();
  void FreeSpares();
  uint32_t oldCount() const { return oldHeader_.empty() ? 0 : BlocksIn(oldHeader_); }

  int16_t fork_;
  int file_;
  bool canWrite_;
  bool isNew_;  // nobody else sees it yet: it needs no undo file
  int32_t error_ = 0;
  std::vector<std::unique_ptr<Block>> blocks_;  // by number, as far as there is room for them; null: it isn't in memory
  size_t changedCount_ = 0, spillAt_ = 0;
  bool isMemoryFull_ = false;     // blocks were purged
  uint32_t lastRead_ = kNoBlock;  // unless it was used again
  uint32_t reads_ = 0;
  uint32_t count_ = 0, room_ = 0;  // blocks: that it has, and that there is room for
  uint32_t transaction_ = 1, nextKey_ = 1, root_ = 0, lastChanged_ = kNoBlock;
  uint64_t version_ = 0;
  std::vector<uint32_t> free_;  // the beginning of the list of free blocks, the first one last
  uint32_t moreFree_ = 0;       // how it goes on; 0: not at all
  bool isHeaderChanged_ = false;

  std::string oldHeader_;           // of the last commit; empty: the file is new, or needs a Rollback first
  std::unique_ptr<UndoFile> undo_;  // null: no old block has been overwritten
  int spares_[2] = {-1, -1};        // for its file and the folder: clients take all descriptors that there are
  std::string mark_;                // that the header has for certain; empty: perhaps none
};
}  // namespace qz::database
