/*
 * Puts the tables of one file behind the lists of functions that the database classes call:
 * fileEngine for a connection, tableCursor and its two variants for a cursor. Both handles are
 * casts: a dbDatabase is a Tables, a dbCursor a View, which joins a TableCursor with the columns
 * asked for. A request for rows goes through MakeView and Show to a cursor, whose calls translate
 * positions among the shown columns into the table's own column numbers. A connection lives until
 * CloseDatabase or CloseFile, a view until Close.
 */
#include "database/file/engine.h"

#include <algorithm>
#include <charconv>

#include "database/file/TableCursor.h"
#include "platform/Handles.h"

namespace qz::database {
namespace {
// ---- Cursors ----

struct ShownColumn {
  string name;
  uint8_t number;
};

struct View {  // what a dbCursor points to
  View(Tables& tables, std::shared_ptr<const Table> table, Condition condition, std::vector<ShownColumn> shown)
      : rows(tables, std::move(table), std::move(condition)), columns(std::move(shown)) {}

  // A position outside the shown columns, a cursor without a row and a damaged row all give a null
  // field, so callers needn't tell them apart.
  Field At(int32_t column) const {
    if (!rows.isOnRow() || column < 0 || static_cast<size_t>(column) >= columns.size()) return {};
    return FindField(rows.row(), columns[static_cast<size_t>(column)].number).value_or(Field{});
  }

  TableCursor rows;
  std::vector<ShownColumn> columns;
  ValueBuffer buffer;
  // FieldKey hands out pointers into these two, so they live as long as the view and change with
  // its next call.
  std::string reference, condition;
};
View& Of(dbCursor* cursor) { return *reinterpret_cast<View*>(cursor); }

void Close(dbCursor* cursor) { delete &Of(cursor); }
int32_t FieldCount(dbCursor* cursor) { return static_cast<int32_t>(Of(cursor).columns.size()); }
stringStorage* FieldName(dbCursor* cursor, int32_t column) {
  auto& columns = Of(cursor).columns;
  return column < 0 || column >= FieldCount(cursor) ? nullptr
                                                    : columns[static_cast<size_t>(column)].name.ExtractStringStorage();
}
uint8_t MoveNext(dbCursor* cursor) { return Of(cursor).rows.Next(); }
void MoveFirst(dbCursor* cursor) {
  Of(cursor).rows.Restart();
  Of(cursor).rows.Next();
}

// The caller gets a pointer, not a copy: it mustn't be used once the cursor has moved, another
// value was read into the same buffer or ReleaseValue was called.
void ColumnValue(dbCursor* cursor, int32_t column, void** data, uint8_t* type, int32_t* length) {
  View& view = Of(cursor);
  Field field = view.At(column);
  Value value = field.type == FieldType::kNull ? Value{} : view.rows.tables()->Read(field, view.buffer);
  *type = value.type;
  *data = const_cast<char*>(value.data.data());
  *length = static_cast<int32_t>(value.data.size());
}
void ReleaseValue(dbCursor* cursor) { Of(cursor).buffer.blob = {}; }
int32_t ColumnType(dbCursor* cursor, int32_t column) { return static_cast<int32_t>(Of(cursor).At(column).type); }

void DeleteRecord(dbCursor* cursor) { Of(cursor).rows.Delete(); }
void Update(dbCursor* cursor, fieldEdit* edits) {
  View& view = Of(cursor);
  std::vector<Change> changes;
  for (; edits; edits = edits->next) {
    if (edits->column < 0 || edits->column >= FieldCount(cursor)) continue;
    // Edits are compared by the table's number, not by position: where a cursor shows column 2
    // twice, edits of positions 0 and 1 are one change, and the first in the list wins.
    uint8_t column = view.columns[static_cast<size_t>(edits->column)].number;
    auto isSame = [&](const Change& each) { return each.column == column; };  // then what was set last counts
    if (std::none_of(changes.begin(), changes.end(), isSame))
      changes.push_back({column, string(edits->value), edits->isNull != 0});
  }
  if (!view.rows.table().columns.empty()) view.rows.Update(changes);
}

// How a condition asks for it; false: there is no way.
bool AddValue(std::string& condition, const Value& value) {
  if (value.type == kDBNull) {
    condition += " IS NULL";
    return true;
  }
  auto add = [&](auto number) {
    // The longest double takes 24 characters. to_chars writes no zero at the end, so the pointer
    // it returns has to bound the text; and it writes a point whatever the locale.
    char text[32];
    condition.append(text, std::to_chars(text, std::end(text), number).ptr);
    return true;
  };
  auto addThree = [&](char separator) {
    // Three numbers in the machine's byte order, copied because the bytes may lie unaligned. 1815,
    // 12 and 10 become ='1815-12-10' as a date; 9, 5 and 0 become ='9:5:0' as a time, without
    // leading zeros.
    int16_t parts[3];
    memcpy(parts, value.data.data(), sizeof parts);
    for (int i = 0; i < 3; ++i) {
      condition += i ? separator : '\'';
      add(parts[i]);
    }
    condition += '\'';
    return true;
  };
  condition += '=';
  switch (value.type) {
    case kDBSmallInt:
    case kDBInteger:
      return add(IntegerOf(value));
    case kDBFloat:
    case kDBDouble: {
      float single = 0;
      double number = 0;
      // One of the two is filled and the other stays 0, so the sum is the value. A float is
      // widened before it is written: the one nearest to 0.1 gives =0.10000000149011612, as 0.1
      // would be another number than the stored one.
      memcpy(value.type == kDBFloat ? static_cast<void*>(&single) : &number, value.data.data(), value.data.size());
      return add(number + single);  // with all digits, so that it meets the row
    }
    case kDBDate:
      return addThree('-');
    case kDBTime:
      return addThree(':');
    case kDBText:
      condition += '\'';
      // A quote inside is doubled, or it would end the text: O'Neil becomes ='O''Neil'.
      for (char byte : value.data) condition.append(byte == '\'' ? 2 : 1, byte);
      condition += '\'';
      return true;
    default:
      return false;
  }
}

// Describes the field of the current row in text: for column Name of a table People whose key Id
// is 7, the reference is People!Name and the condition Id=7. Each key column takes part, whether
// the cursor shows it or not. When it returns false, the four results are untouched; otherwise
// they point into the view, until the next call or Close.
uint8_t FieldKey(dbCursor* cursor, int32_t column, char** reference, int32_t* referenceLength, char** condition,
                 int32_t* conditionLength, RuntimeObject*) {
  View& view = Of(cursor);
  const Table& table = view.rows.table();
  if (column < 0 || column >= FieldCount(cursor) || !view.rows.isOnRow() || table.key.empty()) return false;
  auto append = [](std::string& text, const string& name) { text += name.Bytes(); };
  view.reference.clear();
  append(view.reference, table.name);
  view.reference += '!';
  append(view.reference, view.columns[static_cast<size_t>(column)].name);
  view.condition.clear();
  for (uint8_t number : table.key) {
    auto key = std::find_if(table.columns.begin(), table.columns.end(),
                            [&](const Column& each) { return each.number == number; });
    if (key == table.columns.end()) return false;
    if (!view.condition.empty()) view.condition += " and ";
    std::string_view name = key->name.Bytes();
    // In brackets, a name with a space stays one name: [First Name]='Emma'.
    bool isWord = name.find(' ') == name.npos;
    view.condition += isWord ? std::string(name) : "[" + std::string(name) + "]";
    char bytes[8];
    if (!AddValue(view.condition, ValueOf(FindField(view.rows.row(), number).value_or(Field{}), bytes))) return false;
  }
  *reference = view.reference.data();
  *referenceLength = static_cast<int32_t>(view.reference.size());
  *condition = view.condition.data();
  *conditionLength = static_cast<int32_t>(view.condition.size());
  return true;
}

// What is null isn't offered. The address matters, too: NumberRows, GoOnWith, NumberRowsAs and
// IdOfRow take a dbCursor for a View only when its definition is this very object, so a copy of it
// wouldn't do.
KOVAdbCursorDefinition tableCursor = {
    .version = 4,
    .flags = 0,
    .close = Close,
    .fieldCount = FieldCount,
    .fieldName = FieldName,
    .recordCount = nullptr,
    .columnValue = ColumnValue,
    .releaseValue = ReleaseValue,
    .moveNext = MoveNext,
    .deleteRecord = DeleteRecord,
    .reserved = nullptr,
    .fieldKey = FieldKey,
    .update = Update,
    .edit = nullptr,
    .movePrevious = nullptr,
    .moveFirst = MoveFirst,
    .moveLast = nullptr,
    .columnType = ColumnType,
};

// ---- Schemas, which only statements change ----

KOVAdbCursorDefinition schemaCursor = [] {
  // Copied when the program starts. As fieldSchemaCursor copies this one in turn, the three
  // definitions must stay in this order in the same file.
  KOVAdbCursorDefinition made = tableCursor;
  made.deleteRecord = nullptr;
  made.fieldKey = nullptr;
  made.update = nullptr;
  made.edit = [](dbCursor* cursor) {
    if (Tables* tables = Of(cursor).rows.tables()) tables->Fail(kDBMismatch, "Mismatched update fields");
  };
  return made;
}();

// Positions in the cursor that FieldSchema makes, so its list of shown columns must keep this
// order. They aren't the numbers in the system table: IsPrimary is at 2 here, but stored as column
// 5.
enum FieldSchemaColumn { kName, kType, kIsPrimary, kIsNotNull, kLength };

void FieldSchemaValue(dbCursor* cursor, int32_t column, void** data, uint8_t* type, int32_t* length) {
  View& view = Of(cursor);
  if (column == kName || !view.rows.isOnRow()) return ColumnValue(cursor, column, data, type, length);
  Field stored = view.At(column);
  // Taken before anything is written to `bytes`, as both use the same buffer. A missing field
  // counts as 0.
  int32_t value = stored.type == FieldType::kNull ? 0 : IntegerOf(ValueOf(stored, view.buffer.number));
  char* bytes = view.buffer.number;
  *data = bytes;
  switch (column) {
    case kType: {
      auto code = static_cast<int16_t>(stored.type == FieldType::kNull ? 255 : value);
      memcpy(bytes, &code, sizeof code);
      *type = kDBSmallInt;
      *length = sizeof code;
      return;
    }
    case kIsPrimary:
    case kIsNotNull:
      // One comparison serves both: a stored 1 gives 1 for IsPrimary but 0 for NotNull, where it
      // means that null is allowed. If that field is missing, it counts as 0, and NotNull gives 1.
      bytes[0] = (column == kIsPrimary) == (value != 0);  // what is stored is whether it may be null
      *type = kDBBoolean;
      *length = 1;
      return;
    case kLength:
      memset(bytes, 0, 4);
      *type = kDBInteger;
      *length = 4;
      return;
    default:
      return ColumnValue(cursor, column, data, type, length);
  }
}

KOVAdbCursorDefinition fieldSchemaCursor = [] {
  KOVAdbCursorDefinition made = schemaCursor;
  made.columnValue = FieldSchemaValue;
  made.columnType = nullptr;
  return made;
}();

// ---- Connections ----

// A dbDatabase stands for its Tables.
Tables& Of(dbDatabase* database) { return *reinterpret_cast<Tables*>(database); }
// Gives up the ownership, which CloseDatabase or CloseFile takes back. Null stays null: so
// OpenFile and CreateFile pass on a failure.
dbDatabase* Connect(std::unique_ptr<Tables> tables) { return reinterpret_cast<dbDatabase*>(tables.release()); }

void CloseDatabase(dbDatabase* database) {
  std::unique_ptr<Tables> tables(&Of(database));
  tables->Commit();
}

int32_t ErrorCode(dbDatabase* database) { return database ? Of(database).errorCode : -1; }
stringStorage* ErrorMessage(dbDatabase* database) {
  // ForgetError clears only the code, so the text may be an old one; without a code nobody gets
  // it.
  return database && ErrorCode(database) ? Of(database).errorText.ExtractStringStorage() : nullptr;
}
void Commit(dbDatabase* database) { Of(database).Commit(); }
void Rollback(dbDatabase* database) { Of(database).Rollback(); }

Column ColumnFrom(const columnDefinition& definition) {
  // A number above 255 would lose its upper bits and pass for another type: 261 would become 5, a
  // text. It becomes kNull instead, which CanStore refuses.
  bool isKnown = definition.type == static_cast<uint8_t>(definition.type);
  return {0, isKnown ? static_cast<FieldType>(definition.type) : FieldType::kNull, definition.nullAllowed != 0,
          string(definition.name)};
}
uint8_t CreateTable(dbDatabase* database, stringStorage* table, columnDefinition* columns, const uint8_t* keys,
                    int32_t keyCount) {
  std::vector<Column> list;
  for (; columns; columns = columns->next) list.push_back(ColumnFrom(*columns));
  return Of(database).CreateTable(string(table), std::move(list), std::vector<uint8_t>(keys, keys + keyCount));
}
void AddColumn(dbDatabase* database, stringStorage* table, columnDefinition* column) {
  Of(database).AddColumn(string(table), ColumnFrom(*column));
}
void InsertRecord(dbDatabase* database, stringStorage* table, recordColumn* columns) {
  std::vector<NamedValue> values;
  for (; columns; columns = columns->next) values.push_back({string(columns->name), string(columns->value)});
  Of(database).Insert(string(table), values);
}

RuntimeObject* Show(View* view, KOVAdbCursorDefinition& definition) {
  return KOVAdbCursorFromDBCursor(reinterpret_cast<dbCursor*>(view), &definition);
}

// Null when the table, a column or the condition isn't known. * stands for all columns in the
// table's order and can be mixed with names: * and Name shows Name twice.
View* MakeView(dbDatabase* database, stringStorage* name, selectColumn* columns, KOVAcolumnConstraints* constraints) {
  Tables& tables = Of(database);
  auto table = tables.Find(string(name));
  if (!table) return tables.Fail(kDBInvalidTable, "Invalid table " + string(name)), nullptr;
  std::vector<ShownColumn> shown;
  for (; columns; columns = columns->next) {
    string wanted(columns->name);
    if (wanted.Bytes() == "*") {
      for (const Column& column : table->columns) shown.push_back({column.name, column.number});
      continue;
    }
    const Column* column = table->Find(wanted);
    if (!column) return nullptr;
    shown.push_back({wanted, column->number});
  }
  auto condition = ConditionFrom(constraints, *table);
  if (!condition) return tables.Fail(kDBUnknownColumn, "Unknown column in a condition"), nullptr;
  return new View(tables, std::move(table), std::move(*condition), std::move(shown));
}
RuntimeObject* TableCursorOf(dbDatabase* database, stringStorage* name, selectColumn* columns,
                             KOVAcolumnConstraints* constraints) {
  return Show(MakeView(database, name, columns, constraints), tableCursor);
}

RuntimeObject* TableSchema(dbDatabase* database) {
  Tables& tables = Of(database);
  return Show(new View(tables, SystemTables(), {}, {{"TableName", 1}}), schemaCursor);
}

RuntimeObject* FieldSchema(dbDatabase* database, stringStorage* name) {
  Tables& tables = Of(database);
  auto table = tables.Find(string(name));
  if (!table) return nullptr;
  Condition isOfTable;
  isOfTable.operation = kDBEqual;
  isOfTable.type = FieldType::kLong;
  isOfTable.value = table->stream.c_str();
  return Show(new View(tables, SystemFields(), std::move(isOfTable),
                       {{"ColumnName", 2}, {"FieldType", 4}, {"IsPrimary", 5}, {"NotNull", 3}, {"Length", 6}}),
              fieldSchemaCursor);
}
}  // namespace

KOVAdbEngineDefinition fileEngine = {
    .version = 4,
    .flags = 0,
    .close = CloseDatabase,
    .tableSchema = TableSchema,
    .fieldSchema = FieldSchema,
    .sqlSelect = nullptr,
    .sqlExecute = nullptr,
    .createTable = CreateTable,
    .insertRecord = InsertRecord,
    .tableCursor = TableCursorOf,
    .updateFields = nullptr,
    .addColumn = AddColumn,
    .indexSchema = nullptr,
    .errorCode = ErrorCode,
    .errorMessage = ErrorMessage,
    .commit = Commit,
    .rollback = Rollback,
    .getProperty = nullptr,
};

void CloseFile(dbDatabase* connection, Database& closed) {
  std::unique_ptr<Tables> tables(&Of(connection));
  // The error has to be copied to `closed` here, as the Tables are deleted when the function ends.
  if (!tables->Commit()) SetError(closed, tables->errorCode, tables->errorText);
}

void ForgetError(dbDatabase* database) { Of(database).errorCode = 0; }
// The engine is compared first, because only a connection of this one can be cast to Tables. For
// another engine, or without a connection, the answer is false.
bool IsReadOnly(const Database& database) {
  return database.engine == &fileEngine && database.connection && !Of(database.connection).CanWrite();
}
void RequireRollback(const Database& database) {
  if (database.engine == &fileEngine && database.connection) Of(database.connection).RequireRollback();
}

RuntimeObject* JoinedCursor(dbDatabase* database, stringStorage* table, selectColumn* columns,
                            KOVAcolumnConstraints* condition) {
  View* view = MakeView(database, table, columns, condition);
  if (view) view->rows.AwaitRequired();
  return Show(view, tableCursor);
}
// `column` is a position among the shown columns and isn't checked here, so it must be from 0 to
// FieldCount - 1.
void Require(dbCursor* cursor, int32_t column, const Value& value) {
  Of(cursor).rows.Require(Of(cursor).columns[static_cast<size_t>(column)].number, value);
}

int32_t NumberRows(dbCursor* cursor, const KOVAdbCursorDefinition* definition) {
  if (!cursor || definition != &tableCursor) return -1;
  // Capped, since a larger number could turn negative in the cast, and -1 means another engine's
  // cursor.
  return static_cast<int32_t>(std::min<size_t>(Of(cursor).rows.NumberRows(), INT32_MAX));
}
bool GoOnWith(dbCursor* cursor, const KOVAdbCursorDefinition* definition, int32_t row) {
  return cursor && definition == &tableCursor && Of(cursor).rows.GoOnWith(static_cast<size_t>(row));
}
// One definition stands for both cursors, so the caller must know that `other` has the same one.
bool NumberRowsAs(dbCursor* cursor, dbCursor* other, const KOVAdbCursorDefinition* definition) {
  return cursor && other && definition == &tableCursor && Of(cursor).rows.NumberRowsAs(Of(other).rows);
}
std::optional<uint32_t> IdOfRow(dbCursor* cursor, const KOVAdbCursorDefinition* definition) {
  if (!cursor || definition != &tableCursor || !Of(cursor).rows.isOnRow()) return {};
  return IdOf(Of(cursor).rows.row());
}

dbDatabase* OpenFile(const std::string& path, int32_t& error) { return Connect(Tables::Open(path, error)); }
dbDatabase* CreateFile(const std::string& path, int32_t& error) { return Connect(Tables::Create(path, error)); }
}  // namespace qz::database
