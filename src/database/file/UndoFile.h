// The old bytes of what a transaction overwrites in a database, by which it is put back: in a rollback, or after a
// crash by whoever opens it next.
//
//   0 the old header, but at 36 the inode of the database, and at 44 random bytes: so no two are the same
//   64 u32 blocks before   68 for each old block: u32 number, the block
//
// It is complete or absent: one that can't be made leaves no trace, and blocks that can't be added leave it as it was.
// Before any of them is overwritten, the header of the database gets this mark:
//
//   0 u32 block of the database where the undo data begin, or 0   4 u64 their length   12 their SHA-256
//
// So only who may write to the database can have made them, and what was added since then doesn't count. In a header
// without a mark, 36 to 63 repeat 4 to 31 of the last one: the database is done with those undo data.
//
// It is a hidden file beside the database. Where none can be made, it lies behind the database's own blocks.
//
// The user may copy, rename or set aside a database that a killed program left marked, and put another in its place. So
// the digest alone tells whose an undo file is, not its name, and one that somebody may still need is never deleted. It
// can be the database's own
//   when its header says that it is done with it,
//   when it was never complete, or
//   when the database hasn't been touched since it was written: then it was never marked;
// and then nobody else beside it may be marked with the same data.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "database/file/Sha256.h"

namespace qz::database {
constexpr size_t kMarkAt = 20, kMarkSize = 44, kDoneAt = 36, kDoneSize = 28;  // in the header

class UndoFile {
 public:
  // With the header of the database and the blocks that will be overwritten; new ones among them need nothing. It lies
  // behind block `end` where no file can be made, unless that is 0. Null: `error` says why.
  static std::unique_ptr<UndoFile> Make(int database, const std::string& header, const std::vector<uint32_t>& blocks,
                                        uint32_t end, int32_t& error);
  // The one that a marked header is about, whatever it is called.
  static std::unique_ptr<UndoFile> Find(int database, std::string_view mark, int32_t& error);
  // That of a database without a mark, or one that another file has replaced.
  static void RemoveAbandoned(int database);

  ~UndoFile();  // it stays on the disk
  UndoFile(const UndoFile&) = delete;
  UndoFile& operator=(const UndoFile&) = delete;

  [[nodiscard]] int32_t Add(const std::vector<uint32_t>& blocks) { return Append({}, blocks); }
  std::string Mark() const;
  void NoteDone(std::string& header) const;
  bool IsInside() const { return block_; }  // the database can't grow meanwhile

  // What fails can be tried again, while the mark is there. Afterwards that is gone, and the undo file too.
  [[nodiscard]] int32_t PutBack();
  void Remove();  // once the mark is gone

 private:
  explicit UndoFile(int database) : database_(database) {}
  int32_t Create(uint32_t end);
  int32_t Append(std::string piece, const std::vector<uint32_t>& blocks);
  uint64_t start() const;

  const int database_;
  int file_ = -1;        // the database where it lies in there
  std::string path_;     // else
  bool isLeft_ = false;  // by a killed program: copies of the database may need it, too
  uint32_t block_ = 0;   // these three as in the mark
  uint64_t length_ = 0;
  std::string digest_;
  Sha256 sum_;                 // to go on with
  std::vector<bool> isSaved_;  // by number of block
};
}  // namespace qz::database
