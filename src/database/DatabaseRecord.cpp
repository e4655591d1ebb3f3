#include "database/DatabaseRecord.h"

#include <algorithm>

#include "database/RowStore.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/notifiers.h"
#include "strings/comparison.h"
#include "strings/numbertext.h"
#include "values/DateImp/DateCommon.h"
#include "values/VariantBoxes.h"

namespace qz::database {
namespace {
struct DatabaseRecord {
  RuntimeObject object;
  recordColumn* columns;
};
recordColumn*& Columns(RuntimeObject* record) { return Instance<DatabaseRecord>(record)->columns; }

recordColumn* Find(RuntimeObject* record, const string& name) {
  recordColumn* column = Columns(record);
  while (column && CompareTexts(string(column->name), name) != 0) column = column->next;
  return column;
}
string TextIn(RuntimeObject* record, stringStorage* name) {
  const recordColumn* column = Find(record, NameFrom(name));
  return column ? string(column->value) : string();
}
void Set(RuntimeObject* record, stringStorage* givenName, const string& value, int32_t type) {
  string name = NameFrom(givenName);
  recordColumn* column = Find(record, name);  // one that is there keeps its type
  if (!column) column = Columns(record) = new recordColumn{Columns(record), name.Detach(), nullptr, type};
  RemoveReference(std::exchange(column->value, value.ExtractStringStorage()));
}

struct ScrollableCursor {
  RuntimeObject object;
  RowStore* rows;
};
}  // namespace

recordColumn* ColumnsOf(RuntimeObject* record) { return Columns(record); }

ObjectDefinition* DatabaseRecordClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "DatabaseRecord",
       .objectSize = sizeof(DatabaseRecord),
       .finalizer = Code<databaseRecordDestructor>(),
       .methods =
           {Method<getDatabaseRecordColumn, setDatabaseRecordColumn>("Column(Name As String) As String"),
            Method<getDatabaseRecordDoubleColumn, setDatabaseRecordDoubleColumn>(
                "DoubleColumn(Name As String) As Double"),
            Method<getDatabaseRecordIntegerColumn, setDatabaseRecordIntegerColumn>(
                "IntegerColumn(Name As String) As Integer"),
            Method<GetDatabaseRecordInt64Column, SetDatabaseRecordInt64Column>("Int64Column(Name As String) As Int64"),
            Method<GetDatabaseRecordCurrencyColumn, SetDatabaseRecordCurrencyColumn>(
                "CurrencyColumn(Name As String) As Currency"),
            Method<getDatabaseRecordDateColumn, setDatabaseRecordDateColumn>("DateColumn(Name As String) As Date"),
            Method<getDatabaseRecordMacPictColumn, setDatabaseRecordMacPictColumn>(
                "MacPictColumn(Name As String) As Picture"),
            Method<getDatabaseRecordJPEGColumn, setDatabaseRecordJPEGColumn>("JPEGColumn(Name As String) As Picture"),
            Method<GetDatabaseRecordBlobColumn, SetDatabaseRecordBlobColumn>("BlobColumn(Name As String) As String"),
            Method<GetDatabaseRecordBooleanColumn, SetDatabaseRecordBooleanColumn>(
                "BooleanColumn(Name As String) As Boolean"),
            Method<getDatabaseRecordFieldCount>("FieldCount() As Integer"),
            Method<getDatabaseRecordIndString>("getIndString(v As Integer) As String")},
       .interfaces = {TupleInterfaceClass()}});
  return definition;
}

ObjectDefinition* ScrollableCursorClass() {
  static ObjectDefinition* const definition =
      Define({.name = "ScrollableCursor",
              .objectSize = sizeof(ScrollableCursor),
              .finalizer = Code<scrollableCursorDestructor>(),
              .methods = {Method<scrollableCursorConstructor>("ScrollableCursor(cursor As RecordSet)"),
                          Method<scrollableCursorGetCount>("GetCount() As Integer"),
                          Method<scrollableCursorGetRow>("GetRow(v As Integer) As tupleInterface")},
              .interfaces = {ListDataProviderClass()}});
  return definition;
}

QZ_EXPORT void databaseRecordDestructor(RuntimeObject* record) {
  while (recordColumn* column = Columns(record)) {
    Columns(record) = column->next;
    RemoveReference(column->name);
    RemoveReference(column->value);
    delete column;
  }
}

QZ_EXPORT stringStorage* getDatabaseRecordColumn(RuntimeObject* record, stringStorage* name) {
  return TextIn(record, name).Detach();
}
QZ_EXPORT void setDatabaseRecordColumn(RuntimeObject* record, stringStorage* name, stringStorage* value) {
  Set(record, name, InUTF8(string(value)), kDBText);
}
QZ_EXPORT double getDatabaseRecordDoubleColumn(RuntimeObject* record, stringStorage* name) {
  return DoubleIn(TextIn(record, name));
}
QZ_EXPORT void setDatabaseRecordDoubleColumn(RuntimeObject* record, stringStorage* name, double value) {
  Set(record, name, ExactTextOf(value), kDBDouble);
}
QZ_EXPORT int32_t getDatabaseRecordIntegerColumn(RuntimeObject* record, stringStorage* name) {
  return static_cast<int32_t>(std::clamp<int64_t>(IntegerIn(TextIn(record, name)), INT32_MIN, INT32_MAX));
}
QZ_EXPORT void setDatabaseRecordIntegerColumn(RuntimeObject* record, stringStorage* name, int32_t value) {
  Set(record, name, ultoa(value), kDBInteger);
}
QZ_EXPORT int64_t GetDatabaseRecordInt64Column(RuntimeObject* record, stringStorage* name) {
  return IntegerIn(TextIn(record, name));
}
QZ_EXPORT void SetDatabaseRecordInt64Column(RuntimeObject* record, stringStorage* name, int64_t value) {
  Set(record, name, ulltoa(value), kDBInt64);
}
QZ_EXPORT int64_t GetDatabaseRecordCurrencyColumn(RuntimeObject* record, stringStorage* name) {
  return CurrencyIn(TextIn(record, name));
}
QZ_EXPORT void SetDatabaseRecordCurrencyColumn(RuntimeObject* record, stringStorage* name, int64_t value) {
  Set(record, name, CurrencyText(value), kDBCurrency);
}
QZ_EXPORT RuntimeObject* getDatabaseRecordDateColumn(RuntimeObject* record, stringStorage* name) {
  return ReadSQLDate(TextIn(record, name)).Detach();
}
QZ_EXPORT void setDatabaseRecordDateColumn(RuntimeObject* record, stringStorage* name, RuntimeObject* value) {
  if (value) Set(record, name, MTDateToDBDate(value), kDBDate);
}
QZ_EXPORT stringStorage* GetDatabaseRecordBlobColumn(RuntimeObject* record, stringStorage* name) {
  return TextIn(record, name).Detach();
}
QZ_EXPORT void SetDatabaseRecordBlobColumn(RuntimeObject* record, stringStorage* name, stringStorage* value) {
  Set(record, name, string(value), kDBBinary);
}
QZ_EXPORT uint8_t GetDatabaseRecordBooleanColumn(RuntimeObject* record, stringStorage* name) {
  return CompareNames(TextIn(record, name), "true") == 0;
}
QZ_EXPORT void SetDatabaseRecordBooleanColumn(RuntimeObject* record, stringStorage* name, uint8_t value) {
  Set(record, name, value ? "true" : "false", kDBBoolean);
}

void SetBytes(RuntimeObject* record, stringStorage* name, const string& bytes) { Set(record, name, bytes, kDBText); }

QZ_EXPORT int32_t getDatabaseRecordFieldCount(RuntimeObject* record) {
  int32_t count = 0;
  for (recordColumn* column = Columns(record); column; column = column->next) ++count;
  return count;
}
QZ_EXPORT stringStorage* getDatabaseRecordIndString(RuntimeObject* record, int32_t index) {
  recordColumn* column = index > 0 ? Columns(record) : nullptr;
  while (column && --index) column = column->next;
  return column ? AddReference(column->value) : nullptr;
}

QZ_EXPORT void scrollableCursorConstructor(RuntimeObject* object, RuntimeObject* source) {
  if (!source) return void(RaiseNilObject());
  RecordSet& set = *Instance<RecordSet>(source);
  Object held(source);
  auto rows = std::make_unique<RowStore>(cursorFieldCount(source, 0));
  ForEachRow(set, [&](RowView row) { return rows->Add(row); });
  if (rows->error && set.owner) SetError(*Instance<Database>(set.owner), rows->error, "There is no room for the rows");
  delete std::exchange(Instance<ScrollableCursor>(object)->rows, rows.release());
}
QZ_EXPORT void scrollableCursorDestructor(RuntimeObject* object) {
  delete std::exchange(Instance<ScrollableCursor>(object)->rows, nullptr);
}
QZ_EXPORT int32_t scrollableCursorGetCount(RuntimeObject* object) {
  const RowStore* rows = Instance<ScrollableCursor>(object)->rows;
  return rows ? static_cast<int32_t>(rows->Count()) : 0;
}
QZ_EXPORT RuntimeObject* scrollableCursorGetRow(RuntimeObject* object, int32_t number) {
  if (number < 1 || number > scrollableCursorGetCount(object)) return nullptr;
  RuntimeObject* record = CreateInstance(DatabaseRecordClass());
  if (!record) return nullptr;
  RowView row = Instance<ScrollableCursor>(object)->rows->At(number - 1);
  for (int32_t i = row.size(); i-- > 0;)
    Columns(record) = new recordColumn{Columns(record), nullptr, TextOf(row[i]).Detach(), kDBText};
  return record;
}
}  // namespace qz::database
