// The rows of a query, of which somebody shows one at a time, changes it and moves on in any direction.
//
//   Records records;
//   records.Run(database, "SELECT * FROM people");
//   records.GoTo(records.Count() - 1);
//   if (records.Edit()) Change(*records.Set(), column, text);
//   if (!records.Update()) ...                                   the database has refused it, and knows why
//
// Rows count from 0. It has a RecordSet of its own, which programs can get and keep; where one of them moves it away or
// changes the row, the next change still goes to the row that is shown here, or to none.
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
  RuntimeObject* RecordSetObject();                      // for programs. Null: there is none
  RecordSet* Set() const { return Instance<RecordSet>(set_.get()); }

  int32_t Count() const { return count_; }
  int32_t Row() const { return row_; }
  void GoTo(int32_t row);                  // or to the last one, where there are fewer
  uint32_t Turn() const { return turn_; }  // another number from each Run, Close, GoTo and Delete on

  // Where a program has moved the RecordSet away; Edit and Delete do so too. False, with the error 208: the row can't
  // be found again. Somebody has deleted or changed it, or the program has taken it out of the query.
  bool Return();
  bool IsHere();                        // the RecordSet stands on the row
  string TextIn(int32_t column) const;  // of the row, also where it can't be found

  // Each looks at its own errors alone.
  bool Edit();    // from now on fields can be set. False: somebody else has locked the row
  bool Update();  // writes what was set. False: the row is what it was
  bool Delete();  // and stands on the row that takes its place

 private:
  friend class KeepPlace;
  void Open();
  Object Select();
  void Advance(int32_t row);
  void StandOn(int32_t row);
  void Arrive();
  bool IsFound();  // the RecordSet stands on a row that is the one on show
  bool FindFromHere();
  bool IsGone() const;
  void Lose(int32_t row);

  Object set_, database_;
  Object aside_;  // while a program loops over the RecordSet: another one of the query, which waits at the row on show
  string query_;
  int32_t count_ = 0, row_ = 0;
  uint32_t turn_ = 0;
  uint32_t moves_ = 0;    // of the RecordSet, when it came to the row
  bool isGiven_ = false;  // to a program, which may move it
  uint64_t lostIn_ = 0;   // the code, as RunningCode.h numbers it, that has looked for the row in vain: once is enough
};

// For what a program may call in the middle of a loop over the RecordSet: that stands on the row on show as long as
// this lives, and then goes on where it was. Without such a loop it stays on the row.
class KeepPlace {
 public:
  explicit KeepPlace(Records& records);
  ~KeepPlace();
  KeepPlace(const KeepPlace&) = delete;
  KeepPlace& operator=(const KeepPlace&) = delete;

 private:
  bool ComeBack();
  void Wait();

  Records& records_;
  Object set_, aside_;  // the second one has the program's rows meanwhile
  int32_t place_ = 0;   // of the program's row, from 1, where there can't be two
};
}  // namespace qz::database
