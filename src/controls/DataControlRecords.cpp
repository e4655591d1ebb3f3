// What a DataControl does with its records: shows them in the bound controls, and writes back what has changed there.
// In between run handlers of its own events and those of the controls, which may close any pane or move on.
#include <algorithm>

#include "controls/RuntimeDataControl.h"
#include "database/DatabaseRecord.h"
#include "qzruntime/strings/encodings.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/comparison.h"
#include "strings/numbervalues.h"

namespace qz {
namespace {
using database::Records;
using database::RecordSet;
using Way = DataControlPane::Way;

RuntimeDataControl& Of(RuntimeObject* object) { return *Instance<RuntimeDataControl>(object); }
auto Validate(RuntimeObject* object, RecordAction action) {
  return DataControlHooks.Validate.Fire(object, static_cast<int32_t>(action));
}
bool IsConfirmed(RuntimeObject* object, RecordAction action) {
  const auto answer = Validate(object, action);
  return !answer.raised && !answer.result;
}

// ---- Columns ----

string ColumnOf(const BoundControl& bound) {
  return string::Adopt(stringGetter(bound.control.get(), static_cast<intptr_t>(bound.how->dataField)));
}

// As the table declares it, or else as the row has it.
uint8_t TypeOf(const std::vector<TableColumn>& columns, const string& name, int32_t stored) {
  for (const TableColumn& each : columns)
    if (CompareTexts(each.name, name) == 0) return each.type;
  return static_cast<uint8_t>(std::max(stored, 0));
}

// What the database gets for the text of a control. Nothing: null.
std::optional<string> ToStore(const string& text, uint8_t type) {
  const database::Value column{type, {}};
  const bool isNumber = IsNumber(column);
  if (text.empty() && (isNumber || IsMoment(column) || type == kDBBoolean)) return std::nullopt;
  if (!isNumber) return text;
  if (text.Bytes() == "true" || text.Bytes() == "false") return string(text.Bytes() == "true" ? "1" : "0");
  return IsAsStrWrites(text) ? text : NumberForPrograms(text);
}

// ---- Controls ----

string Contents(const BoundControl& bound) { return bound.how->read(bound.control.get()).value_or(string()); }
bool IsChanged(const BoundControl& bound) {
  const std::optional<string> now = bound.how->read(bound.control.get());
  return now && now->CompareWithCase(bound.filled) != 0;
}
std::vector<BoundControl> BoundTo(RuntimeObject* object) {
  return Of(object).bound ? *Of(object).bound : std::vector<BoundControl>();
}
// Of a row that can be written.
std::vector<BoundControl> ChangedControls(RuntimeObject* object, const Records& records) {
  std::vector<BoundControl> changed = BoundTo(object);
  std::erase_if(changed, [&](const BoundControl& each) {
    if (!IsChanged(each)) return true;
    const int32_t column = FindColumn(*records.Set(), ColumnOf(each));
    return column < 0 || !CanWrite(*records.Set(), column);
  });
  return changed;
}

void NoteFilled(RuntimeObject* object, const BoundControl& filled) {
  if (!Of(object).bound) return;
  for (BoundControl& each : *Of(object).bound)
    if (each.control.get() == filled.control.get()) each.filled = Contents(each);
}

// Calls it for each that is still bound when its turn comes. False: the pane has closed, or a handler has had them
// filled anew.
template <class Fill>
bool FillControls(RuntimeObject* object, Fill fill) {
  auto* pane = PaneOf<DataControlPane>(object);
  const Hold hold(pane);
  const int filling = ++pane->fillings;
  for (const BoundControl& each : BoundTo(object)) {
    const std::vector<BoundControl>* now = Of(object).bound;
    auto isSame = [&](const BoundControl& other) { return other.control.get() == each.control.get(); };
    if (now && std::ranges::any_of(*now, isSame) && PaneOf(each.control.get())) fill(each);
    if (hold.IsClosing() || pane->fillings != filling) return false;
  }
  return true;
}

// The row that is shown, in all of them.
bool Show(RuntimeObject* object) {
  Records& records = PaneOf<DataControlPane>(object)->records;
  records.Return();
  if (!records.IsOpen()) return false;
  const Object encoding(Of(object).encoding);
  const bool isEmpty = !records.Count(), isFree = !Of(object).readOnly && (isEmpty || records.Edit());
  return FillControls(object, [&](const BoundControl& each) {
    if (!records.IsOpen()) return;
    const int32_t column = FindColumn(*records.Set(), ColumnOf(each));
    string value = column < 0 ? string() : TextIn(*records.Set(), column);
    if (encoding && value.Encoding() == kUnknownEncoding)
      value = string(value.Bytes(), GetEncodingFromTEObject(encoding.get()));
    each.how->setWritable(each.control.get(), isFree && (isEmpty || CanWrite(*records.Set(), std::max(column, 0))));
    each.how->show(each.control.get(), value);
    NoteFilled(object, each);
  });
}

void Announce(RuntimeObject* object) {
  auto* pane = PaneOf<DataControlPane>(object);
  pane->ShowWays();
  if (!Show(object)) return;
  const Records& records = pane->records;
  DataControlHooks.Reposition.Fire(object, records.Count() ? records.Row() + 1 : 0);
}

// ---- Moves and changes. Each holds object and pane ----

// False: the row isn't written, and stays.
bool Save(RuntimeObject* object, const Hold& hold) {
  Records& records = PaneOf<DataControlPane>(object)->records;
  if (!records.Count() || Of(object).readOnly) return true;
  if (ChangedControls(object, records).empty()) return records.Update();  // the program may have set some fields itself
  const auto answer = Validate(object, RecordAction::kUpdate);
  if (answer.raised || hold.IsClosing()) return false;
  if (answer.result || !records.IsOpen()) return true;

  const std::vector<TableColumn>& columns = ColumnsOf(object);
  if (!records.Edit()) return false;
  const std::vector<BoundControl> changed = ChangedControls(object, records);
  for (const BoundControl& each : changed) {
    const string name = ColumnOf(each);
    const int32_t column = FindColumn(*records.Set(), name);
    const uint8_t type = TypeOf(columns, name, RecordSetColumnType(records.RecordSetObject(), column));
    const std::optional<string> value = ToStore(Contents(each), type);
    Change(*records.Set(), column, database::InUTF8(value.value_or(string())), !value);
  }
  if (!records.Update()) return false;
  if (Of(object).commits) {
    const Object database(Of(object).database);
    databaseCommit(database.get());
    if (databaseErrorGetter(database.get(), 0)) return false;
  }
  for (const BoundControl& each : changed) NoteFilled(object, each);
  DataControlHooks.Update.Fire(object);
  return !hold.IsClosing();
}

int32_t RowAt(const Records& records, Way way) {
  const int32_t row = records.Row(), last = std::max(records.Count() - 1, 0);
  switch (way) {
    case Way::kFirst:
      return 0;
    case Way::kPrevious:
      return std::max(row - 1, 0);
    case Way::kNext:
      return std::min(row + 1, last);
    default:
      return last;
  }
}

template <class RowOf>
void Move(RuntimeObject* object, bool savesAnyway, RowOf rowOf) {
  auto* pane = PaneOf<DataControlPane>(object);
  if (!pane || !pane->records.IsOpen()) return;
  const Object held(object);
  const Hold hold(pane);
  Records& records = pane->records;
  if (!savesAnyway && rowOf(records) == records.Row()) return;
  if (!Save(object, hold) || !records.IsOpen()) return;
  const int32_t row = rowOf(records);
  if (row == records.Row()) return void(!Of(object).readOnly && records.Edit());
  records.GoTo(row);
  Announce(object);
}

void Clear(RuntimeObject* object) {
  const bool isNew = !PaneOf<DataControlPane>(object)->records.IsOpen();
  FillControls(object, [&](const BoundControl& each) {
    if (isNew) each.how->setWritable(each.control.get(), true);
    each.how->show(each.control.get(), {});
    if (isNew) NoteFilled(object, each);
  });
}

void Insert(RuntimeObject* object, DataControlPane* pane, const Hold& hold) {
  const bool isConfirmed = IsConfirmed(object, RecordAction::kInsert);
  const Object database(Of(object).database), record = Object::Adopt(CreateInstance(database::DatabaseRecordClass()));
  if (!isConfirmed || hold.IsClosing() || !database || !record) return;
  const std::vector<TableColumn>& columns = ColumnsOf(object);
  std::vector<BoundControl> all = BoundTo(object);
  std::ranges::stable_partition(all, [](const BoundControl& each) { return !IsChanged(each); });
  for (const BoundControl& each : all) {  // of several that show a column, the changed one counts
    const string name = ColumnOf(each);
    const std::optional<string> value = ToStore(Contents(each), TypeOf(columns, name, kDBNull));
    if (value && !name.empty()) setDatabaseRecordColumn(record.get(), name.storage(), value->storage());
  }
  databaseInsertRecord(database.get(), Of(object).tableName, record.get());
  if (databaseErrorGetter(database.get(), 0)) return;
  pane->records.Close();
  pane->ShowWays();
  const bool keepsContents = DataControlHooks.Insert.Fire(object).result;
  if (!keepsContents && !hold.IsClosing() && !pane->records.IsOpen()) Clear(object);
}

void Delete(RuntimeObject* object, DataControlPane* pane, const Hold& hold) {
  if (!pane->records.Count() || !IsConfirmed(object, RecordAction::kDelete)) return;
  if (hold.IsClosing() || !pane->records.Delete()) return;
  Announce(object);
  if (!hold.IsClosing()) DataControlHooks.Delete.Fire(object);
}

bool Open(RuntimeObject* object) {
  auto* pane = PaneOf<DataControlPane>(object);
  RuntimeDataControl& control = Of(object);
  pane->records.Update();
  pane->records.Close();
  delete std::exchange(control.columns, nullptr);
  ColumnsOf(object);  // now, since asking for them forgets the query's error
  if (control.database && Length(control.tableName) && Length(control.query))
    pane->records.Run(control.database, string(control.query));
  pane->ShowWays();
  return pane->records.IsOpen();
}
}  // namespace

const std::vector<TableColumn>& ColumnsOf(RuntimeObject* object) {
  RuntimeDataControl& control = Of(object);
  if (control.columns) return *control.columns;
  control.columns = new std::vector<TableColumn>;
  if (!control.database || !Length(control.tableName) || !Length(control.query)) return *control.columns;
  const Object schema = Object::Adopt(databaseFieldSchema(control.database, control.tableName));
  if (!schema) return *control.columns;
  RecordSet& set = *Instance<RecordSet>(schema.get());
  const int32_t typeColumn = FindColumn(set, "FieldType");
  for (; !set.isEOF; MoveNext(set)) {
    const int64_t type = typeColumn < 0 ? 0 : database::IntegerIn(TextIn(set, typeColumn));
    control.columns->push_back({TextIn(set, 0), static_cast<uint8_t>(type)});
  }
  return *control.columns;
}

void OpenQuery(RuntimeObject* object) {
  const Object held(object);
  if (PaneOf(object) && Open(object)) Show(object);
}
void RunQuery(RuntimeObject* object) {
  const Object held(object);
  if (PaneOf(object) && Open(object)) Announce(object);
}

void ShowRecord(RuntimeObject* object) {
  const Object held(object);
  if (PaneOf(object)) Show(object);
}
void ClearControls(RuntimeObject* object) {
  const Object held(object);
  if (PaneOf(object)) Clear(object);
}

void MoveTo(RuntimeObject* object, Way way) {
  Move(object, way == Way::kNext, [&](const Records& records) { return RowAt(records, way); });
}
void MoveTo(RuntimeObject* object, int32_t row) {
  Move(object, false, [&](const Records& records) { return std::clamp(row, 0, std::max(records.Count() - 1, 0)); });
}

void Perform(RuntimeObject* object, RecordAction action) {
  auto* pane = PaneOf<DataControlPane>(object);
  if (!pane || Of(object).readOnly) return;
  const Object held(object);
  const Hold hold(pane);
  switch (action) {
    case RecordAction::kInsert:
      return Insert(object, pane, hold);
    case RecordAction::kUpdate:
      if (pane->records.IsOpen() && Save(object, hold)) pane->records.Edit();
      return;
    case RecordAction::kDelete:
      return Delete(object, pane, hold);
    case RecordAction::kNewRecord:
      pane->records.Update();
      pane->records.Close();
      pane->ShowWays();
      return Clear(object);
  }
}
}  // namespace qz
