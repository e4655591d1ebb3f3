// Records in the order of their keys: leaves hold them, index nodes the first key of each child. Keys are compared byte
// by byte; of equal ones the newest record comes first.
//
//   RecordTree::Position at;
//   for (bool ok = tree.Find(key, at); ok && at; ok = tree.Next(at)) Show(at.record());
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "database/file/BlockFile.h"

namespace qz::database {
class RecordTree {
 public:
  using KeyOf = std::function<std::string(std::string_view record)>;

  // A live record, or the end. It holds until the file's version changes: then Find() the key again.
  class Position {
   public:
    explicit operator bool() const { return !steps_.empty(); }
    std::string_view record() const;
    std::string key() const { return steps_.back().block->keys[steps_.back().index]; }
    int CompareKey(std::string_view other) const {
      return steps_.back().block->keys.Compare(steps_.back().index, other);
    }
    bool IsBehindAll(std::string_view beginning) const {  // keys that begin so
      return steps_.back().block->keys.IsBehindAll(steps_.back().index, beginning);
    }

   private:
    friend class RecordTree;
    struct Step {
      BlockUse block;
      size_t index;  // among its entries
    };
    const Block::Entry& entry() const { return steps_.back().block->entries[steps_.back().index]; }
    std::vector<Step> steps_;  // from the root
    uint32_t visited_ = 0;     // leaves and nodes: a damaged file could lead in circles
  };

  // `keyOf` is the same for all who use that tree, and so is what its leaves hold.
  RecordTree(BlockFile& file, uint32_t root, KeyOf keyOf, BlockType leaves = BlockType::kTable)
      : file_(&file), root_(root), keyOf_(std::move(keyOf)), leaves_(leaves) {}
  uint32_t root() const { return root_; }  // an insertion can change it

  // False: the file can't be read, written or is damaged; its error() says which.
  [[nodiscard]] bool Find(std::string_view key, Position& at);  // the first whose key isn't below
  [[nodiscard]] bool Next(Position& at);
  [[nodiscard]] bool Insert(std::string_view record);  // a whole one, in front of those with its key
  [[nodiscard]] bool Delete(Position& at);             // which then is nowhere. False: the record is still there

  // With another record of the same key. The position stays on it, and so do all others unless the version changes.
  [[nodiscard]] bool Replace(Position& at, std::string_view record);

  // To write to the record, whose length and key stay. Only after a Reserve() of the file.
  char* Change(Position& at);

 private:
  bool Prepare(Block& block);
  void AddEntry(Block& block, size_t index, size_t offset, std::string_view record);
  bool Enter(uint32_t number, Position& at);
  bool Descend(std::string_view key, Position& at);
  bool SkipEnds(Position& at);
  void Prune(Position& at);
  static uint32_t MostAdded(const Position& at);
  bool Put(std::vector<Position::Step>& steps, size_t level, size_t offset, const std::vector<std::string>& added);
  bool Spread(std::vector<Position::Step>& steps, size_t level, const std::vector<std::string>& filled);
  std::string IndexRecord(uint32_t child, std::string_view key) const;

  BlockFile* file_;
  uint32_t root_;
  KeyOf keyOf_;
  BlockType leaves_;
};
}  // namespace qz::database
