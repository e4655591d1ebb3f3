// A way through the rows of a table that meet a condition, in the order of the table. It only goes forward, and isn't
// disturbed by changes that it or others make meanwhile: each row that was there when it began is met once, unless it
// has been deleted. Those whose key has changed before their turn come last.
#pragma once
#include "database/file/Condition.h"

namespace qz::database {
class TableCursor {
 public:
  TableCursor(Tables& tables, std::shared_ptr<const Table> table, Condition condition);
  ~TableCursor() { Leave(); }
  TableCursor(const TableCursor&) = delete;
  TableCursor& operator=(const TableCursor&) = delete;

  void Restart();  // Next() comes to the first row again, of those that are there now

  // It begins again, and only with rows whose column equals the value. That stays until the column is named again. Rows
  // are found by the key; where that begins with another column, they are noted once it begins for the second time.
  void Require(uint8_t column, const Value& value);
  void AwaitRequired() { hasBegun_ = true; }  // without a row until then

  // For who goes back and forth, from the first row on: numbers all rows, from 0, and answers how many there are.
  // Next() comes to the one behind, or to any that is set here; those that are gone lose their numbers.
  size_t NumberRows();
  bool GoOnWith(size_t row);                    // false: they have no numbers
  bool NumberRowsAs(const TableCursor& other);  // also those that don't meet the condition any more

  bool Next();  // false at the end, and once the database is closed
  bool isOnRow() const { return isOnRow_; }
  std::string_view row() const { return row_; }  // as it was when the cursor came to it, or changed it
  Tables* tables() const { return tables_; }
  const Table& table() const { return *table_; }

  // False with the error 208: the row isn't any more what it was when the cursor came to it.
  bool Update(const std::vector<Change>& changes);
  bool Delete();

 private:
  friend class Tables;
  void Begin();
  void NoteRows();
  bool OpenStream();
  bool Step();
  bool StepToLate();
  bool NextByNumber();
  RowPlace Passed() const { return passed_ ? *passed_ : PlaceOf(row_, *table_); }
  bool FindRow();
  bool Replace(std::string_view row);
  bool Move(std::string_view row);
  void NoteMove(const RowPlace& from, const std::string& key);
  void ForgetMoves();  // before a rollback
  void Leave();        // for good

  Tables* tables_;
  const std::shared_ptr<const Table> table_;
  Condition condition_;    // all children have to be met
  const size_t ownCount_;  // of them; the others are required
  uint32_t firstNewId_;    // rows with this id and those behind it were added since

  std::optional<Tables::Stream> stream_;
  uint64_t version_ = 0;     // of the file, for which the stream and the position hold
  RecordTree::Position at_;  // in the tree; nowhere: it is found again

  bool hasBegun_ = false, isWalking_ = false, hasWalked_ = false;
  std::string last_;  // all keys behind those that begin so are behind its rows
  // How far it has walked, where that isn't the place of its row. Rows with the same key are passed from the highest id
  // down.
  std::optional<RowPlace> passed_;
  std::vector<RowPlace> late_;                       // what comes when it has walked, the last one first
  std::unordered_map<uint32_t, std::string> moved_;  // the new keys of rows, by id
  std::optional<std::unordered_multimap<uint64_t, RowPlace>> noted_;  // by the hash of the first required column

  std::optional<std::vector<RowPlace>> numbered_;
  size_t next_ = 1;  // of them

  bool isOnRow_ = false;
  std::string row_;
};
}  // namespace qz::database
