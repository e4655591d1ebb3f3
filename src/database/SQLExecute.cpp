// Statements that change something, for engines without an SQL of their own.
#include <algorithm>

#include "database/Query.h"
#include "database/SQLParser.h"
#include "strings/comparison.h"

namespace qz::database {
namespace {
// Lists as the engine wants them, in the order of the elements.
template <class Node>
Node* Chain(std::vector<Node>& nodes) {
  for (size_t i = 1; i < nodes.size(); ++i) nodes[i - 1].next = &nodes[i];
  return nodes.empty() ? nullptr : nodes.data();
}

columnDefinition NodeFor(const SQLDefinition& column) {
  return {nullptr, column.name.storage(), column.type, column.mayBeNull};
}

// Whether the engine has the function that a statement needs.
template <class Function>
bool Offers(Function function, SQLParser& parser) {
  if (function) return true;
  parser.errorCode = kDBMismatch;
  parser.errorText = "This database can't do that";
  return false;
}

bool CreateTable(const Database& database, SQLParser& parser) {
  string table;
  std::vector<SQLDefinition> columns;
  std::vector<uint8_t> keys;
  if (!parser.Accept("TABLE")) return true;
  if (!parser.ReadCreateTable(table, columns, keys)) return false;
  if (!Offers(database.engine->createTable, parser)) return false;
  std::vector<columnDefinition> nodes;
  for (const SQLDefinition& each : columns) nodes.push_back(NodeFor(each));
  database.engine->createTable(database.connection, table.storage(), Chain(nodes), keys.data(),
                               static_cast<int32_t>(keys.size()));
  return true;
}

bool AlterTable(const Database& database, SQLParser& parser) {
  string table;
  SQLDefinition added;
  if (!parser.Accept("TABLE")) return true;
  if (!parser.ReadAlterTable(table, added)) return false;
  if (!Offers(database.engine->addColumn, parser)) return false;
  columnDefinition node = NodeFor(added);
  database.engine->addColumn(database.connection, table.storage(), &node);
  return true;
}

bool Insert(const Database& database, SQLParser& parser) {
  string table;
  std::vector<SQLValue> values;
  if (!parser.ReadInsert(table, values)) return false;
  if (!Offers(database.engine->insertRecord, parser)) return false;
  std::vector<recordColumn> nodes;
  nodes.reserve(values.size());
  for (const SQLValue& each : values)
    if (!each.isNull) nodes.push_back({nullptr, each.column.storage(), each.text.storage(), kDBText});
  database.engine->insertRecord(database.connection, table.storage(), Chain(nodes));
  return true;
}

// The column that a new value names. Its place is -1 where the text itself is the value.
SQLColumn SourceOf(const SQLValue& value, const Query& query) {
  const std::vector<string>& names = query.ColumnsOf(0);
  auto named = std::find_if(names.begin(), names.end(),
                            [&](const string& name) { return value.mayBeColumn && !CompareNames(name, value.text); });
  return {{}, value.text, 0, named == names.end() ? -1 : static_cast<int32_t>(named - names.begin())};
}

bool Update(RuntimeObject* database, SQLParser& parser) {
  string table;
  std::vector<SQLValue> changes;
  SQLCondition condition;
  if (!parser.ReadUpdate(table, changes, condition)) return false;
  if (!Offers(Instance<Database>(database)->engine->tableCursor, parser)) return false;
  Query query(database, {{table, table}}, std::move(condition));
  if (!query.Prepare()) return true;
  std::vector<SQLColumn> columns, sources;
  for (const SQLValue& each : changes) {
    SQLColumn& column = columns.emplace_back(SQLColumn{{}, each.column});
    sources.push_back(SourceOf(each, query));
    if (!query.IsPlain(each.text, each.operands)) return true;
    if (!query.Resolve(column)) {
      SetError(*Instance<Database>(database), kDBMismatch, "Mismatched update fields");
      return true;
    }
  }
  while (query.Next()) {
    RecordSet& rows = *query.rows(0);
    // Without either, the changes would come back as another UPDATE.
    if (!Offers(rows.definition->update || Instance<Database>(database)->engine->updateFields, parser)) return false;
    cursorEdit(&rows.object);
    for (size_t i = changes.size(); i-- > 0;) {  // of two values for one column the first one counts
      string text = changes[i].text;
      bool isNull = changes[i].isNull;
      if (sources[i].place >= 0) {
        ColumnValue value(rows, query.FieldFor(sources[i]));  // the old one, until the Update
        text = ExactTextOf(value);
        isNull = value.type == kDBNull;
      }
      Change(rows, query.FieldFor(columns[i]), text, isNull);
    }
    if (databaseErrorGetter(database, 0)) return true;  // one of them couldn't be read
    cursorUpdate(&rows.object);
    if (databaseErrorGetter(database, 0)) return true;  // what has changed until now stays
  }
  return true;
}

bool Delete(RuntimeObject* database, SQLParser& parser) {
  string table;
  SQLCondition condition;
  if (!parser.ReadDelete(table, condition)) return false;
  if (!Offers(Instance<Database>(database)->engine->tableCursor, parser)) return false;
  Query query(database, {{table, table}}, std::move(condition));
  if (!query.Prepare()) return true;
  while (query.Next()) {
    cursorDeleteRecord(&query.rows(0)->object);
    if (databaseErrorGetter(database, 0)) return true;
  }
  return true;
}

// False: the parser has an error.
bool Execute(RuntimeObject* object, SQLParser& parser) {
  const auto& database = *Instance<Database>(object);
  if (parser.Accept("INSERT")) return Insert(database, parser);
  if (parser.Accept("UPDATE")) return Update(object, parser);
  if (parser.Accept("DELETE")) return Delete(object, parser);
  if (parser.Accept("CREATE")) return CreateTable(database, parser);
  if (parser.Accept("ALTER")) return AlterTable(database, parser);
  if (parser.Accept("COMMIT") && database.engine->commit) database.engine->commit(database.connection);
  if (parser.Accept("ROLLBACK") && database.engine->rollback) database.engine->rollback(database.connection);
  if (!parser.Accept("DROP")) return true;
  parser.errorCode = kDBCantDropTable;
  parser.errorText = "Dropping tables from this database is not currently supported.";
  return false;
}
}  // namespace

QZ_EXPORT void databaseSQLExecute(RuntimeObject* object, stringStorage* statement) {
  Object held(object);
  auto& database = *Instance<Database>(object);
  if (!BeginStatement(object)) return;
  if (database.engine->sqlExecute) return database.engine->sqlExecute(database.connection, statement);
  SQLParser parser(statement);
  if (!Execute(object, parser)) SetError(database, parser.errorCode, parser.errorText);
}
}  // namespace qz::database
