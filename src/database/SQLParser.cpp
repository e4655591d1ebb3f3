#include "database/SQLParser.h"

#include <algorithm>
#include <charconv>

#include "strings/comparison.h"

namespace qz::database {
namespace {
constexpr char kInvalidReference[] = "Invalid column/table identifier";
constexpr char kNoCommaOrEnd[] = "Expecting ',' or ')'";

std::vector<string> OperandsOf(const SQLToken& token) {
  std::vector<string> operands;
  for (std::string_view each : token.Operands()) operands.push_back(TextFrom(each));
  return operands;
}

SQLValue ValueFrom(string column, const SQLToken& token) {
  bool isNull = token.Is("NULL");
  return {std::move(column), TextOf(token), isNull,
          token.IsName() && !isNull && !token.Is("TRUE") && !token.Is("FALSE"), OperandsOf(token)};
}
}  // namespace

string TextOf(const SQLToken& token) { return TextFrom(token.text); }

bool SQLParser::Fail(int32_t code, string text) {
  errorCode = code;
  errorText = std::move(text);
  return false;
}
bool SQLParser::Expect(std::string_view word, const char* text) { return Accept(word) || Fail(kDBMissingToken, text); }

bool SQLParser::ReadName(string& name, const char* text) {
  SQLToken token = tokens_.Take();
  name = TextOf(token);
  return token.IsName() || Fail(kDBInvalidToken, text);
}
bool SQLParser::ReadColumn(SQLColumn& column, const char* tableText, const char* columnText) {
  if (!ReadName(column.name, tableText)) return false;
  if (!Accept(".")) return true;
  column.table = std::move(column.name);
  return ReadName(column.name, columnText);
}

// ---- SELECT ----

bool SQLParser::ReadSelect(SQLSelect& select) {
  if (!Expect("SELECT", "Expected 'SELECT'")) return false;
  do {
    if (!ReadSelected(select.columns.emplace_back())) return false;
  } while (Accept(","));
  return Expect("FROM", "Expecting ','") && ReadTables(select.tables) &&
         (!Accept("WHERE") || ReadCondition(select.condition)) && ReadKeys(select);
}

bool SQLParser::ReadSelected(SQLSelected& selected) {
  SQLColumn& column = selected.column;
  if (Accept("*")) {
    column.name = "*";
    return true;
  }
  if (!ReadName(column.name, "Invalid column/table name")) return false;
  if (Accept(".")) {
    column.table = std::move(column.name);
    column.name = "*";
    return Accept("*") || ReadName(column.name, "Invalid column name");
  }
  if (!Accept("(")) return true;

  static constexpr std::pair<const char*, Aggregate> kFunctions[] = {{"COUNT", Aggregate::kCount},
                                                                     {"AVG", Aggregate::kAverage},
                                                                     {"SUM", Aggregate::kSum},
                                                                     {"MIN", Aggregate::kMinimum},
                                                                     {"MAX", Aggregate::kMaximum}};
  for (auto [name, aggregate] : kFunctions)
    if (CompareNames(column.name, name) == 0) selected.aggregate = aggregate;
  column.name = "*";
  if (selected.aggregate == Aggregate::kNone) return Fail(kDBInvalidToken, "Unsupported SELECT function");
  if (selected.aggregate == Aggregate::kCount) {
    if (!Accept("*")) return Fail(kDBInvalidToken, "Only COUNT(*) supported");
  } else if (!ReadColumn(column, "Invalid column/table name", "Invalid column name")) {
    return false;
  }
  return Expect(")", "Expected ')'");
}

bool SQLParser::ReadTables(std::vector<SQLTable>& tables) {
  auto isLast = [&] {
    const SQLToken& next = tokens_.Next();
    return next.kind == SQLToken::kEnd || next.Is("WHERE") || next.Is("ORDER") || next.Is("GROUP");
  };
  for (;;) {
    SQLTable& table = tables.emplace_back();
    table.name = table.alias = TextOf(tokens_.Take());
    if (!isLast() && !tokens_.Next().Is(",") && !ReadName(table.alias, "Invalid table name")) return false;
    if (isLast()) return true;
    if (!Expect(",", "Expecting ','")) return false;
  }
}

bool SQLParser::ReadKeys(SQLSelect& select) {
  bool isOrdered = Accept("ORDER");
  select.isGrouped = !isOrdered && Accept("GROUP");
  if (!isOrdered && !select.isGrouped) return ReadEnd();
  if (!Expect("BY", "Expecting 'BY'")) return false;
  do {
    SQLKey key;
    const char* problem = select.isGrouped      ? "Invalid GROUP BY column"
                          : select.keys.empty() ? "Invalid ORDER BY column"
                                                : "Invalid column index";
    if (isOrdered && IsWholeNumber(tokens_.Next().text) && tokens_.Next().kind == SQLToken::kPlain) {
      std::string_view digits = tokens_.Take().text;
      if (std::from_chars(digits.data(), digits.data() + digits.size(), key.place).ec != std::errc()) key.place = 0;
      --key.place;
    } else if (!ReadColumn(key.column, problem, problem)) {
      return false;
    }
    if (isOrdered) key.isDescending = !Accept("ASC") && Accept("DESC");
    select.keys.push_back(std::move(key));
  } while (isOrdered && Accept(","));
  if (tokens_.Next().Is(isOrdered ? "GROUP" : "ORDER"))
    return Fail(kDBInvalidToken, "ORDER BY can't be used in conjunction with GROUP BY");
  if (select.isGrouped && tokens_.Next().Is(","))
    return Fail(kDBInvalidToken, "Only single GROUP BY columns currently supported");
  return ReadEnd();
}

// ---- Conditions ----

// What would choose other rows is never ignored.
bool SQLParser::ReadEnd() {
  return tokens_.Next().kind == SQLToken::kEnd || Fail(kDBInvalidToken, "Invalid operator " + TextOf(tokens_.Next()));
}

bool SQLParser::ReadWhere(SQLCondition& condition) {
  if (tokens_.Next().kind == SQLToken::kEnd) return true;
  return Expect("WHERE", "Expecting 'WHERE'") && ReadCondition(condition) && ReadEnd();
}

bool SQLParser::ReadCondition(SQLCondition& condition) {
  do {
    SQLTerm& term = condition.emplace_back();
    if (!ReadTerm(term)) return false;
    term.orRest = Accept("OR");
  } while (condition.back().orRest || Accept("AND"));
  return true;
}

bool SQLParser::ReadTerm(SQLTerm& term) {
  if (Accept("UPPER"))
    term.fold = kDBUpper;
  else if (Accept("LOWER"))
    term.fold = kDBLower;
  if (term.fold && !Expect("(", "Expected '('")) return false;
  if (!ReadColumn(term.column, kInvalidReference, kInvalidReference)) return false;
  if (term.fold && !Expect(")", "Expected ')'")) return false;
  if (!ReadOperation(term.operation)) return false;
  if (term.operation == kDBIsNull || term.operation == kDBIsNotNull) return true;

  const SQLToken& next = tokens_.Next();
  if (next.kind != SQLToken::kQuoted && (term.operation == kDBLike || term.operation == kDBNotLike))
    return Fail(kDBInvalidToken, "Quotes expected after LIKE operation");
  if (next.IsName()) return ReadColumn(term.other.emplace(), kInvalidReference, kInvalidReference);
  if (next.kind == SQLToken::kEnd) return Fail(kDBInvalidToken, kInvalidReference);
  term.operands = OperandsOf(next);
  term.value = TextOf(tokens_.Take());
  return true;
}

bool SQLParser::ReadOperation(int32_t& operation) {
  static constexpr std::pair<const char*, int32_t> kSigns[] = {
      {"=", kDBEqual},           {"<", kDBLess},      {">", kDBGreater}, {"<=", kDBLessOrEqual},
      {">=", kDBGreaterOrEqual}, {"<>", kDBNotEqual}, {"LIKE", kDBLike}};
  for (auto [sign, meaning] : kSigns) {
    if (!Accept(sign)) continue;
    operation = meaning;
    return true;
  }
  auto refuse = [&](string token) { return Fail(kDBInvalidToken, "Invalid operator " + token); };
  if (Accept("NOT")) {
    operation = kDBNotLike;
    return Accept("LIKE") || refuse(TextOf(tokens_.Next()));
  }
  if (!Accept("IS")) return refuse(TextOf(tokens_.Next()));
  bool isNot = Accept("NOT");
  operation = isNot ? kDBIsNotNull : kDBIsNull;
  return Accept("NULL") || refuse(isNot ? "NOT" : TextOf(tokens_.Next()));
}

// ---- Changes ----

bool SQLParser::ReadInsert(string& table, std::vector<SQLValue>& values) {
  if (!Expect("INTO", "Expecting 'INTO'") || !ReadName(table, "Invalid table name") || !Expect("(", "Expecting '('"))
    return false;
  do {
    if (!ReadName(values.emplace_back().column, "Invalid column name")) return false;
  } while (Accept(","));
  if (!Expect(")", "Expecting ')'") || !Expect("VALUES", "Expecting 'VALUES'") || !Expect("(", "Expecting '('"))
    return false;
  size_t count = 0;
  do {
    if (count == values.size()) return Fail(kDBMismatch, "Mismatched INSERT columns");
    values[count] = ValueFrom(std::move(values[count].column), tokens_.Take());
    ++count;
  } while (Accept(","));
  if (count < values.size()) return Fail(kDBMismatch, "Mismatched INSERT columns");
  if (!Expect(")", "Expecting ')'")) return false;
  return !tokens_.Next().Is(",") || Fail(kDBMismatch, "Mismatched INSERT columns");  // a second row
}

bool SQLParser::ReadUpdate(string& table, std::vector<SQLValue>& changes, SQLCondition& condition) {
  table = TextOf(tokens_.Take());
  if (!Expect("SET", "Expecting 'SET'")) return false;
  do {
    string column;
    if (!ReadName(column, "Invalid column name") || !Expect("=", "Expecting '='")) return false;
    if (tokens_.Next().kind == SQLToken::kEnd) return Fail(kDBMismatch, "Mismatched update fields");
    changes.push_back(ValueFrom(std::move(column), tokens_.Take()));
  } while (Accept(","));
  return ReadWhere(condition);
}

bool SQLParser::ReadDelete(string& table, SQLCondition& condition) {
  if (!Expect("FROM", "Expecting 'FROM'")) return false;
  table = TextOf(tokens_.Take());
  return ReadWhere(condition);
}

// ---- Tables ----

bool SQLParser::ReadCreateTable(string& table, std::vector<SQLDefinition>& columns, std::vector<uint8_t>& keys) {
  table = TextOf(tokens_.Take());
  if (!Expect("(", "Expecting '('")) return false;
  do {
    if (Accept("PRIMARY")) return ReadPrimaryKey(columns, keys);
    if (!ReadDefinition(columns.emplace_back())) return false;
  } while (Accept(","));
  return Expect(")", kNoCommaOrEnd);
}

bool SQLParser::ReadPrimaryKey(const std::vector<SQLDefinition>& columns, std::vector<uint8_t>& keys) {
  if (!Expect("KEY", "Expecting 'KEY'") || !Expect("(", "Expecting '('")) return false;
  do {
    string name;
    if (!ReadName(name, "Invalid column name")) return false;
    auto found = std::find_if(columns.begin(), columns.end(),
                              [&](const SQLDefinition& column) { return CompareTexts(column.name, name) == 0; });
    if (found == columns.end()) return Fail(kDBInvalidToken, "Invalid column");
    if (found - columns.begin() > UINT8_MAX) return Fail(kDBInvalidToken, "Too many columns");
    keys.push_back(static_cast<uint8_t>(found - columns.begin()));
  } while (Accept(","));
  return Accept(")") || Fail(kDBInvalidToken, kNoCommaOrEnd);
}

bool SQLParser::ReadAlterTable(string& table, SQLDefinition& added) {
  table = TextOf(tokens_.Take());
  if (Accept("DROP")) return Fail(kDBCantDropColumn, "Dropping columns is not supported for this database");
  if (!Expect("ADD", "Expected 'ADD'")) return false;
  Accept("COLUMN");
  return ReadDefinition(added);
}

bool SQLParser::ReadDefinition(SQLDefinition& column) {
  column.name = TextOf(tokens_.Take());
  if (!ReadType(column.type)) return false;
  column.mayBeNull = !Accept("NOT");
  return column.mayBeNull || Expect("NULL", "Expecting 'NULL'");
}

bool SQLParser::ReadType(int32_t& type) {
  static constexpr std::pair<const char*, int32_t> kTypes[] = {
      {"CHAR", kDBText},       {"CHARACTER", kDBText},      {"VARCHAR", kDBText},   {"SMALLINT", kDBSmallInt},
      {"INTEGER", kDBInteger}, {"FLOAT", kDBFloat},         {"DOUBLE", kDBDouble},  {"DATE", kDBDate},
      {"TIME", kDBTime},       {"TIMESTAMP", kDBTimestamp}, {"BOOLEAN", kDBBoolean}};
  SQLToken word = tokens_.Take();
  if (word.Is("LONG")) {
    type = Accept("VARCHAR") ? kDBLongText : Accept("VARBINARY") ? kDBLongBinary : 0;
    return type || Fail(kDBMissingToken, "Expecting field type");
  }
  auto found = std::find_if(std::begin(kTypes), std::end(kTypes), [&](auto& each) { return word.Is(each.first); });
  if (found == std::end(kTypes)) return Fail(kDBMissingToken, "Expecting field type");
  type = found->second;
  if (type != kDBText || !Accept("(")) return true;
  if (!IsWholeNumber(tokens_.Take().text)) return Fail(kDBInvalidToken, "Invalid field constraint");
  return Expect(")", "Expecting ')'");
}
}  // namespace qz::database
