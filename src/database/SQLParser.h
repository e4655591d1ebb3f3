// What SQL statements say. Names are checked for their form only; whether a table or column exists shows when the
// statement runs.
#pragma once
#include <optional>
#include <vector>

#include "database/SQLTokens.h"
#include "database/values.h"
#include "qzruntime/database/engine.h"

namespace qz::database {
struct SQLColumn {
  string table, name;  // the table, or its alias, is empty where it isn't written
  // Known when the statement runs: the table's place in FROM, and the column's in that table. -1: there is none.
  int32_t from = -1, place = -1;
};

// One comparison of WHERE. AND and OR group to the right, so that a condition is a list: a AND b OR c is a, which is
// met together with all that follows, then b, or else c.
struct SQLTerm {
  int32_t operation = kDBEqual, fold = kDBNoFold;
  SQLColumn column;
  std::optional<SQLColumn> other;  // what it is compared with, in place of the value
  string value;
  std::vector<string> operands = {};  // see SQLToken
  bool orRest = false;                // else: and the rest
};
using SQLCondition = std::vector<SQLTerm>;  // empty: every row meets it

struct SQLValue {
  string column, text;
  bool isNull = false;
  bool mayBeColumn = false;           // a word that can name one
  std::vector<string> operands = {};  // see SQLToken
};

enum class Aggregate : uint8_t { kNone, kCount, kAverage, kSum, kMinimum, kMaximum };
struct SQLSelected {
  SQLColumn column;  // "*" for all
  Aggregate aggregate = Aggregate::kNone;
};
struct SQLKey {       // of ORDER BY and GROUP BY
  SQLColumn column;   // without a name where the position counts
  int64_t place = 0;  // among the selected columns, from 0
  bool isDescending = false;
};
struct SQLTable {
  string name, alias;  // the alias is the name where none is written
};
struct SQLSelect {
  std::vector<SQLSelected> columns;
  std::vector<SQLTable> tables;
  SQLCondition condition;
  std::vector<SQLKey> keys;
  bool isGrouped = false;
};

struct SQLDefinition {
  string name;
  int32_t type = 0;
  bool mayBeNull = true;
};

// Each reads what follows the statement's first word. False: the error tells why.
class SQLParser {
 public:
  explicit SQLParser(stringStorage* statement) : tokens_(InUTF8(string(statement)).Bytes()) {}

  int32_t errorCode = 0;
  string errorText;

  bool Accept(std::string_view word) { return tokens_.Accept(word); }

  bool ReadSelect(SQLSelect& select);  // with the word SELECT
  bool ReadInsert(string& table, std::vector<SQLValue>& values);
  bool ReadUpdate(string& table, std::vector<SQLValue>& changes, SQLCondition& condition);
  bool ReadDelete(string& table, SQLCondition& condition);
  bool ReadCreateTable(string& table, std::vector<SQLDefinition>& columns, std::vector<uint8_t>& keys);
  bool ReadAlterTable(string& table, SQLDefinition& added);

 private:
  bool Fail(int32_t code, string text);
  bool Expect(std::string_view word, const char* text);
  bool ReadName(string& name, const char* text);
  bool ReadColumn(SQLColumn& column, const char* tableText, const char* columnText);
  bool ReadSelected(SQLSelected& selected);
  bool ReadTables(std::vector<SQLTable>& tables);
  bool ReadKeys(SQLSelect& select);
  bool ReadEnd();
  bool ReadWhere(SQLCondition& condition);
  bool ReadCondition(SQLCondition& condition);
  bool ReadTerm(SQLTerm& term);
  bool ReadOperation(int32_t& operation);
  bool ReadDefinition(SQLDefinition& column);
  bool ReadType(int32_t& type);
  bool ReadPrimaryKey(const std::vector<SQLDefinition>& columns, std::vector<uint8_t>& keys);

  SQLTokens tokens_;
};
string TextOf(const SQLToken& token);
}  // namespace qz::database
