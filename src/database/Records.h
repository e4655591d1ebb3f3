// The rows of a query, of which somebody shows one at a time, changes it and moves on in any direction.
//
//   Records records;
//   records.Run(database, "SELECT * FROM people");
//   records.GoTo(records.Count() - 1);
//   if (records.Edit()) Change(*records.Set(), column, text);
//   if (!records.Update()) ...                                   the database has refused it, and knows why
//
// Rows count from 0. It has a RecordSet of its own, which programs can get and keep; where one of them moves it away,
// the next change still goes to the row that is shown here.
#pragma once
#include "database/RecordSet.h"

namespace qz::database {
class Records {
 public:
  Records() = default;
  ~Records() { Close(); }
  Records(const Records&) = delete;
  Records& operator=(const Records&) = delete;

  void Run(RuntimeObject* database, const string& query);  // and stands on the first row
  void Close();
  bool IsOpen() const { return set_ && Set()->cursor; }  // false: the query has failed, or the database has been closed
  RuntimeObject* RecordSetObject() const { return set_.get(); }  // null: there is none
  RecordSet* Set() const { return Instance<RecordSet>(set_.get()); }

  int32_t Count() const { return count_; }
  int32_t Row() const { return row_; }
  void GoTo(int32_t row);  // or to the last one, where there are fewer
  void Return();           // where a program has moved the RecordSet away; Edit and Delete do so too
  bool isUnsure = false;   // Return has counted to the row: it may be another one by now, until somebody has looked

  // Each looks at its own errors alone.
  bool Edit();    // from now on fields can be set. False: somebody else has locked the row
  bool Update();  // writes what was set. False: the row is what it was
  bool Delete();  // and stands on the row that takes its place

 private:
  void Open();
  void Select();
  void StandOn(int32_t row);

  Object set_, database_;
  string query_;
  int32_t count_ = 0, row_ = 0;
  uint32_t moves_ = 0;  // of the RecordSet, when it came to the row
};
}  // namespace qz::database
