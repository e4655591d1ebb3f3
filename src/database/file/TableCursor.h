// A way through the rows of a table that meet a condition, in the order of the table. It only goes forward, and isn't
// disturbed by changes that it or others make meanwhile. A row that it has changed isn't met again.
#pragma once
#include "database/file/Condition.h"

namespace qz::database {
class TableCursor {
 public:
  TableCursor(Tables& tables, std::shared_ptr<const Table> table, Condition condition);
  ~TableCursor() { Leave(); }
  TableCursor(const TableCursor&) = delete;
  TableCursor& operator=(const TableCursor&) = delete;

  bool Next();  // false at the end, and once the database is closed
  bool isOnRow() const { return isOnRow_; }
  std::string_view row() const { return row_; }  // as it was when the cursor came to it, or changed it
  Tables* tables() const { return tables_; }
  const Table& table() const { return *table_; }

  bool Update(const std::vector<Change>& changes);
  bool Delete();

 private:
  friend class Tables;
  void LetGo();  // of its place, which it looks up again
  void Leave();  // for good
  bool Step();

  Tables* tables_;
  const std::shared_ptr<const Table> table_;
  const Condition condition_;
  const std::string prefix_;  // of all keys that can meet the condition

  std::optional<Tables::Stream> stream_;
  RecordTree::Position at_;
  uint64_t version_ = 0;
  RowPlace passed_;  // rows with the same key are passed from the highest id down

  bool isOnRow_ = false;
  std::string row_;
  RowPlace place_;
  std::unordered_set<uint32_t> written_;
};
}  // namespace qz::database
