// Rows of a database, for the library's own code. See the public headers RecordSet.h and engine.h too.
//
//   for (; !set.isEOF; MoveNext(set)) {
//     ColumnValue name(set, 0);
//     ... TextOf(name) ...
#pragma once
#include <vector>

#include "database/Database.h"
#include "database/values.h"
#include "qzruntime/database/RecordSet.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz::database {
class ShownRow;

struct RecordSet {
  RuntimeObject object;
  dbCursor* cursor;  // null: it is closed
  KOVAdbCursorDefinition* definition;
  RuntimeObject* owner;  // the Database; Nil for what the library reads itself
  uint8_t isEOF, isBOF, isEditing;
  uint8_t isRefused;         // the last Update failed: its changes are still shown, and the next one sends them again
  uint8_t hasWritten;        // an Update has succeeded: the engine's cursor may still have the old values
  uint8_t isLent;            // since the last move a plug-in has asked for the cursor, and may have begun a new row
  fieldEdit* changes;        // what the next Update sends
  fieldEdit* written;        // what earlier ones have sent from this row: still shown
  uint32_t moves;            // how often anybody has moved it
  uint64_t mover;            // the code that has done so last, as RunningCode.h numbers it
  int32_t place;             // of its row, from 1. Negative: unknown
  int32_t placeOnShow;       // likewise, of the row that somebody shows
  ShownRow* shown;           // that row, also after it has moved. Owned; null: nobody will look for it
  RecordSet** siblings;      // the list in which it stands while it is open
  RecordSet *newer, *older;  // in it
};
ObjectDefinition* DatabaseCursorClass();
ObjectDefinition* RecordSetClass();
ObjectDefinition* DatabaseCursorFieldClass();
ObjectDefinition* DatabaseFieldClass();

void SetOwner(RecordSet& set, RuntimeObject* database);  // which closes it with itself
void CloseAll(RecordSet*& sets);
void CloseUnowned();
void SwapRows(RecordSet& a, RecordSet& b);  // and where they stand. Programs may hold either, and fields of it

void MoveNext(RecordSet& set);
string NameOf(RecordSet& set, int32_t column);
int32_t FindColumn(RecordSet& set, const string& name);  // -1: there is none
uint8_t TypeAt(RecordSet& set, int32_t column);          // or else of the row's value; kDBNull: nobody knows
void Change(RecordSet& set, int32_t column, const string& text, bool isNull = false);  // in edit mode
bool GiveUp(RecordSet& set);  // what the last Update was refused for: what is set from now on counts. False: nothing

// The bytes of a DatabaseField, when its column has one of these types.
string BytesIn(RuntimeObject* field, std::initializer_list<int32_t> types);
void SetBytes(RuntimeObject* field, const string& bytes, bool isNull);

string TextIn(RecordSet& set, int32_t column);  // with what was set and not yet left

// True: it has moved to a row, but none is left. Only the library's own cursors know.
bool HasLostRows(const RecordSet& set);

// ---- For who shows one row at a time, and goes back and forth (Records.h) ----

// Whether the row's column can be written: nobody hears of it before an Update. Rows that are sorted or grouped can't.
bool CanWrite(RecordSet& set, int32_t column);
// The rows of a statement, from 0, when it stands on the first one. -1: whoever wants to know walks over them.
int32_t NumberRows(RecordSet& set);
bool NumberRowsAs(RecordSet& set, const RecordSet& other);  // of the same statement. False: that has no numbers
bool GoOnWith(RecordSet& set, int32_t row);                 // MoveNext comes to that one. False: only to the next
bool IsBeingWalked(const RecordSet& set);  // the code that has moved it still runs, and may be in a loop over it
void BeginShow(RecordSet& set);            // of the row on which it stands, which it knows from now on
// Which rows of its tables it stands on, also where it shows no key. Nothing: their engine is another one.
std::vector<uint32_t> IdsOfRow(const RecordSet& set);

// What else the tables' rows hold, where only that tells them apart: their engine has no such numbers.
std::string HiddenIn(const RecordSet& set);

void ReportUnwritten(const RecordSet& set);  // the error 208 of its Database

// What the engine delivers for a column of the current row. It is released at the end of the scope.
class ColumnValue : public Value {
 public:
  ColumnValue(RecordSet& set, int32_t column);
  ~ColumnValue();
  ColumnValue(const ColumnValue&) = delete;
  ColumnValue& operator=(const ColumnValue&) = delete;

 private:
  RecordSet& set_;
};
}  // namespace qz::database
