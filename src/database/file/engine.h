// The engine of databases in one file, as the database classes see it.
#pragma once
#include <optional>
#include <string>

#include "database/Database.h"
#include "database/values.h"

namespace qz::database {
extern KOVAdbEngineDefinition fileEngine;
void ForgetError(dbDatabase* connection);
void CloseFile(dbDatabase* connection, Database& closed);  // which keeps the error where something couldn't be written
bool IsReadOnly(const Database& database);                 // a file that the user may only read
void RequireRollback(const Database& database);            // a change was left half done; other engines can't be told

// For the inner tables of a join: a cursor as from the engine's tableCursor, but without a row until one of its columns
// is required to have a value. Then it stands in front of the rows that have it, which it finds quickly; and so again
// with the next value. Several columns can be required, each until it is again.
RuntimeObject* JoinedCursor(dbDatabase* database, stringStorage* table, selectColumn* columns,
                            KOVAcolumnConstraints* condition);
void Require(dbCursor* cursor, int32_t column, const Value& value);

// Of a table's cursor, as TableCursor.h has them. -1, false and nothing: it is another engine's.
int32_t NumberRows(dbCursor* cursor, const KOVAdbCursorDefinition* definition);
bool GoOnWith(dbCursor* cursor, const KOVAdbCursorDefinition* definition, int32_t row);
bool NumberRowsAs(dbCursor* cursor, dbCursor* other, const KOVAdbCursorDefinition* definition);  // of both
std::optional<uint32_t> IdOfRow(dbCursor* cursor, const KOVAdbCursorDefinition* definition);     // which it keeps

// Connections; null: the file can't be opened, or made, for that error. They are closed with their Database.
dbDatabase* OpenFile(const std::string& path, int32_t& error);
dbDatabase* CreateFile(const std::string& path, int32_t& error);
}  // namespace qz::database
