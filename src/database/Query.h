// The rows that a statement is about: nested loops over its tables, the first one outermost.
//
//   Query query(database, tables, condition);
//   if (query.Prepare())                          else the Database knows why
//     while (query.Next()) ... query.rows(0) ...
//
// Engines choose the rows of each table by the part of the condition that belongs to it. What compares several tables
// becomes a condition on the last of them, with the values on which the others stand. The rest is tested here.
//
// Where a column of an inner table must equal one of an earlier table, the built-in engine finds its rows again and
// again with one cursor.
#pragma once
#include <vector>

#include "database/RecordSet.h"
#include "database/SQLParser.h"

namespace qz::database {
class Query {
 public:
  Query(RuntimeObject* database, std::vector<SQLTable> tables, SQLCondition condition);  // the caller holds it

  bool Prepare();                         // finds the tables and their columns
  bool Resolve(SQLColumn& column) const;  // false: there is none of that name, or there are several
  // False: a value without quotes is a calculation with columns, which nobody does here.
  bool IsPlain(const string& value, const std::vector<string>& operands) const;
  bool Fail(int32_t code, const string& text) const;  // sets the error of the Database, and answers false

  bool Next();     // false: there is no further row, and stays so until a Restart
  void Restart();  // Next begins with the first row again
  bool IsOnRow() const { return isOnRow_; }

  // Of one table, for who leads its cursor to any row, also from the end: that stays open there.
  void KeepCursor() { keepsCursor_ = true; }
  void GoOn() { isOnRow_ = true, isAtEnd_ = false; }

  size_t CountTables() const { return tables_.size(); }
  const std::vector<string>& ColumnsOf(size_t table) const { return tables_[table].columns; }
  size_t FindTable(const string& alias) const;  // CountTables() where there is none
  bool TestsRows() const { return testsRows_; }

  RecordSet* rows(int32_t table) const;             // null while it is closed
  int32_t FieldFor(const SQLColumn& column) const;  // its place in them, or -1

 private:
  struct Link {  // a column has the value of one of an earlier table
    const SQLColumn *column, *other;
  };
  struct Table {
    string name, alias;
    std::vector<string> columns;
    std::vector<int32_t> fields;  // of the columns in the engine's cursor
    std::vector<Link> links;      // with them one cursor does for all rows of the earlier tables
    Object rows;
  };
  // Terms that stand or fall together. All parts have to be met.
  enum class Judge : uint8_t { kEngine, kLink, kQuery };
  struct Part {
    size_t begin, end;
    int32_t table;  // on whose rows it is decided
    Judge judge;
    bool comparesTables;
  };
  // A term as a condition on the later table's column, whose type decides.
  struct Comparison {
    const SQLColumn& column;
    int32_t operation, fold;
    string value;
  };
  struct Pushed {  // a condition for an engine, with what it refers to
    std::vector<KOVAcolumnConstraints> nodes;
    std::vector<string> texts;
  };

  void Divide();
  void FindLinks();
  int32_t PushedTo(const SQLTerm& term) const;  // -1: to none
  bool BuildConstraints(int32_t table, Pushed& pushed, KOVAcolumnConstraints*& root) const;
  KOVAcolumnConstraints* BuildTerm(const SQLTerm& term, Pushed& pushed) const;
  std::optional<Comparison> ComparisonFor(const SQLTerm& term) const;  // nothing: it compares with null
  bool Open(int32_t table);
  bool OpenCursor(int32_t table);
  bool IsMet(const SQLTerm& term) const;
  bool IsMet(const Part& part) const;
  bool PassesTests(int32_t table) const;

  RuntimeObject* database_;
  std::vector<Table> tables_;
  SQLCondition condition_;
  std::vector<Part> parts_;
  bool testsRows_ = false;
  bool isOnRow_ = false, isAtEnd_ = false, keepsCursor_ = false;
};
}  // namespace qz::database
