// Rows that were read to be sorted or grouped, and the RecordSet that shows them.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "database/ListChunk.h"
#include "database/RecordSet.h"
#include "runtime/memory.h"

namespace qz::database {
// The values of a row side by side: for each its type and where it ends, then the data of all.
class RowView {
 public:
  RowView(const char* bytes, int32_t columns) : bytes_(bytes), columns_(columns) {}  // null: all values are null
  Value operator[](int32_t column) const;
  int32_t size() const { return columns_; }
  std::string_view bytes() const;

 private:
  const char* bytes_;
  int32_t columns_;
};

class RowBuilder {
 public:
  explicit RowBuilder(int32_t columns) : columns_(columns) { Clear(); }
  void Clear();
  void Add(const Value& value);                            // of the next column
  RowView row() const { return {row_.data(), columns_}; }  // valid until it changes

 private:
  int32_t columns_, next_ = 0;
  std::string row_;
};

struct SortKey {
  int32_t column;
  bool isDescending = false;
};
using SortKeys = std::vector<SortKey>;
int CompareRows(RowView a, RowView b, const SortKeys& keys);  // equal ones by all columns

// Rows in order. More than 64 MB of them lie in temporary files.
class RowStore {
 public:
  explicit RowStore(int32_t columns) : columns_(columns) {}

  // False: there is no room, and `error` is the stream's code.
  [[nodiscard]] bool Add(RowView row, uint64_t mark = 0);  // the mark is for Sort
  [[nodiscard]] bool MoveToFile();
  int32_t error = 0;

  void Sort(const SortKeys& keys);  // while they are in memory, with the marks of MarkFor
  bool HasRoomFor(RowView row) const { return heldBytes_ + row.bytes().size() <= mostInMemory; }

  int64_t Count() const { return file_ ? file_->Count() : static_cast<int64_t>(rows_.size()); }
  RowView At(int64_t i);  // valid until another one is read; nulls where it can't be read

  static inline size_t mostInMemory = 64 << 20;

 private:
  struct Row {
    uint64_t mark;  // decides nearly all comparisons without a look at the values
    const char* bytes;
  };
  struct Release {
    void operator()(void* block) const { OSfree(block); }
  };
  bool AddToFile(RowView row);

  int32_t columns_;
  std::vector<Row> rows_;
  std::vector<std::unique_ptr<void, Release>> blocks_;
  char* free_ = nullptr;  // in the last block
  size_t freeBytes_ = 0, heldBytes_ = 0;
  std::unique_ptr<ListChunk> file_;
  int64_t readRow_ = -1;
  std::string read_;
};

uint64_t MarkFor(RowView row, const SortKeys& keys);

// The rows of a RecordSet from the current one on. Null: another thread has closed it, or there is no room (`error`).
std::unique_ptr<RowStore> SortRows(RecordSet& source, const SortKeys& keys, int32_t& error);

// Calls it for each of them, until it answers false; then the answer is false too. The same when another thread closes
// the RecordSet meanwhile.
bool ForEachRow(RecordSet& source, const std::function<bool(RowView)>& use);

// The columns' names, without those that don't show.
RuntimeObject* ShowRows(std::unique_ptr<RowStore> rows, std::vector<string> names);
RowStore* RowsShownBy(const RecordSet& set, int64_t*& current);  // null: it shows others
}  // namespace qz::database
