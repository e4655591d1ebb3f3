// The language's DataControl, for its own files: RuntimeDataControl.cpp has its members, DataControlRecords.cpp what it
// does with its records.
#pragma once
#include <vector>

#include "controls/DataControl.h"
#include "controls/DataControlPane.h"
#include "controls/RuntimeControl.h"

namespace qz {
struct DataControlEvents {
  // True: the button doesn't move.
  Event<uint8_t()> MoveNext{"MoveNext() As Boolean"};
  Event<uint8_t()> MovePrevious{"MovePrevious() As Boolean"};
  Event<uint8_t()> MoveFirst{"MoveFirst() As Boolean"};
  Event<uint8_t()> MoveLast{"MoveLast() As Boolean"};
  Event<void(int32_t)> Reposition{"Reposition(index As Integer)"};
  Event<uint8_t(int32_t)> Validate{"Validate(action As Integer) As Boolean"};  // before one; true: it is cancelled
  Event<uint8_t()> Insert{"Insert() As Boolean"};                              // true: the controls keep their contents
  Event<void()> Update{"Update()"};
  Event<void()> Delete{"Delete()"};
};
inline DataControlEvents DataControlHooks;

enum class RecordAction : int32_t { kInsert, kUpdate, kDelete, kNewRecord };

struct BoundControl {
  Object control;
  const DataAwareControl* how;
  string value;            // of its column, when it was filled
  string filled;           // what it had right after that: anything else was changed
  string given;            // likewise, or after it was cleared: anything else is the user's
  bool isWaiting = false;  // for the row on show: it still has what belongs to the one before
};
struct TableColumn {
  string name;
  uint8_t type;  // as in engine.h
};

struct RuntimeDataControl {
  RuntimeControl control;
  stringStorage *caption, *tableName, *query;
  RuntimeObject* database;  // counted, as is the encoding
  ObjFontStructure font;
  int16_t align;
  uint32_t color;
  uint8_t readOnly, commits;
  RuntimeObject* encoding;
  std::vector<BoundControl>* bound;   // owned, the newest first
  std::vector<TableColumn>* columns;  // owned; null: nobody has asked the table yet
};

// What can fire events, which may close the pane. Without a pane nothing happens.
void RunQuery(RuntimeObject* dataControl);
void OpenQuery(RuntimeObject* dataControl);      // the same, but without Reposition
void ShowRecord(RuntimeObject* dataControl);     // in the bound controls
void ClearControls(RuntimeObject* dataControl);  // likewise
bool IsLocked(RuntimeObject* dataControl);       // its row, by somebody else
void MoveTo(RuntimeObject* dataControl, DataControlPane::Way way);
void MoveTo(RuntimeObject* dataControl, int32_t row);           // from 0
void Perform(RuntimeObject* dataControl, RecordAction action);  // not while it is read-only

const std::vector<TableColumn>& ColumnsOf(RuntimeObject* dataControl);  // of its table
}  // namespace qz
