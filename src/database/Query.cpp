#include "database/Query.h"

#include <algorithm>

#include "database/file/engine.h"
#include "strings/comparison.h"

namespace qz::database {
namespace {
constexpr size_t kMostPushed = 500;  // engines walk conditions by recursion
KOVAcolumnConstraints never;         // stands for a condition that no row meets

int32_t Mirrored(int32_t operation) {
  switch (operation) {
    case kDBLess:
      return kDBGreater;
    case kDBGreater:
      return kDBLess;
    case kDBLessOrEqual:
      return kDBGreaterOrEqual;
    case kDBGreaterOrEqual:
      return kDBLessOrEqual;
    default:
      return operation;
  }
}

bool IsSame(const string& a, const string& b) { return CompareNames(a, b) == 0; }
}  // namespace

Query::Query(RuntimeObject* database, std::vector<SQLTable> tables, SQLCondition condition)
    : database_(database), condition_(std::move(condition)) {
  for (SQLTable& each : tables) tables_.push_back({std::move(each.name), std::move(each.alias), {}, {}, {}, {}});
}

bool Query::Fail(int32_t code, const string& text) const {
  SetError(*Instance<Database>(database_), code, text);
  return false;
}

bool Query::Prepare() {
  for (Table& table : tables_) {
    auto schema = Object::Adopt(databaseFieldSchema(database_, table.name.storage()));
    if (!schema) return Fail(kDBInvalidTable, "Invalid table " + table.name);
    RecordSet& rows = *Instance<RecordSet>(schema.get());
    if (!cursorFieldCount(schema.get(), 0) || !rows.definition->columnValue)
      return Fail(kDBInternalError, "Internal validation error");
    for (; !rows.isEOF; MoveNext(rows)) table.columns.push_back(TextOf(ColumnValue(rows, 0)));
  }
  for (SQLTerm& term : condition_)
    if (!Resolve(term.column) || (term.other && !Resolve(*term.other)) || !IsPlain(term.value, term.operands))
      return false;
  Divide();
  return true;
}

size_t Query::FindTable(const string& alias) const {
  size_t table = 0;
  while (table < tables_.size() && !IsSame(tables_[table].alias, alias)) ++table;
  return table;
}

bool Query::Resolve(SQLColumn& column) const {
  for (size_t i = 0; i < tables_.size(); ++i) {
    const Table& table = tables_[i];
    if (!column.table.empty() && !IsSame(column.table, table.alias)) continue;
    for (size_t place = 0; place < table.columns.size(); ++place) {
      if (!IsSame(table.columns[place], column.name)) continue;
      if (column.from >= 0) return Fail(kDBAmbiguousColumn, "Ambiguous column reference: " + column.name);
      column.from = static_cast<int32_t>(i);
      column.place = static_cast<int32_t>(place);
      break;
    }
    if (column.from >= 0 && !column.table.empty()) break;
  }
  return column.from >= 0 || Fail(kDBUnknownColumn, "Unknown column: " + column.name);
}

bool Query::IsPlain(const string& value, const std::vector<string>& operands) const {
  for (const string& operand : operands)
    for (const Table& table : tables_)
      for (const string& column : table.columns)
        if (IsSame(column, operand)) return Fail(kDBInvalidToken, "Invalid operator " + value);
  return true;
}

// ---- Who decides what ----

int32_t Query::PushedTo(const SQLTerm& term) const {
  if (!term.other) return term.column.from;
  return term.column.from == term.other->from ? -1 : std::max(term.column.from, term.other->from);
}

// Terms before the first OR count each alone; from there on they belong together.
void Query::Divide() {
  std::vector<size_t> pushed(tables_.size());
  for (size_t begin = 0, end; begin < condition_.size(); begin = end) {
    end = condition_[begin].orRest ? condition_.size() : begin + 1;
    Part part{begin, end, 0, Judge::kEngine, false};
    for (size_t i = begin; i < end; ++i) {
      const SQLTerm& term = condition_[i];
      part.table = std::max({part.table, term.column.from, term.other ? term.other->from : 0});
      part.comparesTables |= term.other.has_value();
      if (PushedTo(term) != PushedTo(condition_[begin]) || PushedTo(term) < 0) part.judge = Judge::kQuery;
    }
    size_t& count = pushed[static_cast<size_t>(part.table)];
    if (end - begin > kMostPushed || (part.judge == Judge::kEngine && (count += end - begin) > kMostPushed))
      part.judge = Judge::kQuery;
    parts_.push_back(part);
  }
  if (Instance<Database>(database_)->engine == &fileEngine) FindLinks();
  testsRows_ = std::any_of(parts_.begin(), parts_.end(), [](const Part& part) { return part.judge == Judge::kQuery; });
}

// What else compares a linked table with earlier ones is tested here: its cursor keeps its condition.
void Query::FindLinks() {
  for (Part& part : parts_) {
    const SQLTerm& term = condition_[part.begin];
    if (part.judge != Judge::kEngine || part.end - part.begin > 1 || !term.other || term.operation != kDBEqual ||
        term.fold != kDBNoFold)
      continue;
    Link link{&term.column, &*term.other};
    if (link.column->from != part.table) std::swap(link.column, link.other);
    auto& links = tables_[static_cast<size_t>(part.table)].links;
    auto isSame = [&](const Link& each) { return each.column->place == link.column->place; };
    if (std::any_of(links.begin(), links.end(), isSame)) continue;
    links.push_back(link);
    part.judge = Judge::kLink;
  }
  for (Part& part : parts_)
    if (part.judge == Judge::kEngine && part.comparesTables && !tables_[static_cast<size_t>(part.table)].links.empty())
      part.judge = Judge::kQuery;
}

std::optional<Query::Comparison> Query::ComparisonFor(const SQLTerm& term) const {
  if (!term.other) return Comparison{term.column, term.operation, term.fold, term.value};
  bool isLater = term.column.from >= term.other->from;
  const SQLColumn& other = isLater ? *term.other : term.column;
  ColumnValue value(*rows(other.from), FieldFor(other));
  if (value.type == kDBNull) return {};
  string text = ExactTextOf(value);
  if (isLater) return Comparison{term.column, term.operation, term.fold, std::move(text)};
  return Comparison{*term.other, Mirrored(term.operation), kDBNoFold, Folded(text, term.fold)};
}

KOVAcolumnConstraints* Query::BuildTerm(const SQLTerm& term, Pushed& pushed) const {
  auto comparison = ComparisonFor(term);
  if (!comparison) return &never;
  const string& text = pushed.texts.emplace_back(std::move(comparison->value));
  return &pushed.nodes.emplace_back(KOVAcolumnConstraints{nullptr, nullptr, comparison->operation, comparison->fold,
                                                          comparison->column.name.storage(), text.storage()});
}

// False: no row can meet them.
bool Query::BuildConstraints(int32_t table, Pushed& pushed, KOVAcolumnConstraints*& root) const {
  auto join = [&](KOVAcolumnConstraints* left, int32_t operation, KOVAcolumnConstraints* right) {
    if (!right) return left;
    if (left == &never || right == &never) return operation == kDBAnd ? &never : left == &never ? right : left;
    return &pushed.nodes.emplace_back(KOVAcolumnConstraints{left, right, operation, kDBNoFold, nullptr, nullptr});
  };
  pushed.nodes.reserve(2 * std::min(kMostPushed, condition_.size()));  // they point to each other
  root = nullptr;
  for (size_t i = parts_.size(); i-- > 0;) {
    const Part& part = parts_[i];
    if (part.judge != Judge::kEngine || part.table != table) continue;
    KOVAcolumnConstraints* made = nullptr;
    for (size_t at = part.end; at-- > part.begin;)
      made = join(BuildTerm(condition_[at], pushed), condition_[at].orRest ? kDBOr : kDBAnd, made);
    root = join(made, kDBAnd, root);
  }
  return root != &never;
}

bool Query::IsMet(const SQLTerm& term) const {
  auto comparison = ComparisonFor(term);
  if (!comparison) return false;
  ColumnValue value(*rows(comparison->column.from), FieldFor(comparison->column));
  return Meets(value, comparison->operation, comparison->fold, comparison->value);
}
bool Query::IsMet(const Part& part) const {
  for (size_t i = part.begin; i + 1 < part.end; ++i) {
    bool isMet = IsMet(condition_[i]);
    if (isMet == condition_[i].orRest) return isMet;
  }
  return IsMet(condition_[part.end - 1]);
}
bool Query::PassesTests(int32_t table) const {
  return !testsRows_ || std::all_of(parts_.begin(), parts_.end(), [&](const Part& part) {
    return part.judge != Judge::kQuery || part.table != table || IsMet(part);
  });
}

// ---- Rows ----

RecordSet* Query::rows(int32_t table) const {
  return Instance<RecordSet>(tables_[static_cast<size_t>(table)].rows.get());
}
int32_t Query::FieldFor(const SQLColumn& column) const {
  const std::vector<int32_t>& fields = tables_[static_cast<size_t>(column.from)].fields;
  auto place = static_cast<size_t>(column.place);
  return place < fields.size() ? fields[place] : -1;
}

bool Query::Open(int32_t at) {
  Table& table = tables_[static_cast<size_t>(at)];
  if (!table.rows && !OpenCursor(at)) return false;
  RecordSet& rows = *Instance<RecordSet>(table.rows.get());
  for (const Link& link : table.links) {
    ColumnValue value(*this->rows(link.other->from), FieldFor(*link.other));
    if (rows.cursor) Require(rows.cursor, FieldFor(*link.column), value);
  }
  if (!table.links.empty()) MoveNext(rows);
  return !rows.isEOF;
}

bool Query::OpenCursor(int32_t at) {
  Table& table = tables_[static_cast<size_t>(at)];
  const auto& database = *Instance<Database>(database_);
  Pushed pushed;
  KOVAcolumnConstraints* constraints;
  if (!database.engine->tableCursor || !BuildConstraints(at, pushed, constraints)) return false;
  string all = "*";
  selectColumn columns{nullptr, all.storage()};
  auto* open = table.links.empty() ? database.engine->tableCursor : JoinedCursor;
  table.rows = Object::Adopt(open(database.connection, table.name.storage(), &columns, constraints));
  if (!table.rows) return false;
  RecordSet& rows = *Instance<RecordSet>(table.rows.get());
  SetOwner(rows, database_);
  // The table can have got columns since it was last open, or lost them by a rollback. A cursor without names has them
  // in the order of the schema.
  table.fields.clear();
  for (const string& column : table.columns) {
    auto place = static_cast<int32_t>(table.fields.size());
    bool isThere =
        rows.definition->fieldName ? IsSame(NameOf(rows, place), column) : place < cursorFieldCount(&rows.object, 0);
    int32_t field = isThere ? place : FindColumn(rows, column);
    if (field < 0) {
      table.rows = {};
      return Fail(kDBUnknownColumn, "Unknown column: " + column);
    }
    table.fields.push_back(field);
  }
  return true;
}

bool Query::Next() {
  if (isAtEnd_) return false;
  auto last = static_cast<int32_t>(tables_.size()) - 1;
  int32_t at = isOnRow_ ? last : 0;
  bool isOpen = isOnRow_;
  for (;;) {
    Table& table = tables_[static_cast<size_t>(at)];
    bool hasRow;
    if (isOpen) {
      MoveNext(*rows(at));
      hasRow = !rows(at)->isEOF;
    } else {
      hasRow = Open(at);
    }
    while (hasRow && !PassesTests(at)) {
      MoveNext(*rows(at));
      hasRow = !rows(at)->isEOF;
    }
    if (hasRow && at == last) return isOnRow_ = true;
    isOpen = !hasRow;
    if (hasRow) {
      ++at;
      continue;
    }
    if (table.links.empty() && !keepsCursor_) table.rows = {};
    if (at-- > 0) continue;
    if (!keepsCursor_) Restart();
    isOnRow_ = false;
    isAtEnd_ = true;
    return false;
  }
}

void Query::Restart() {
  for (Table& table : tables_) table.rows = {};
  isOnRow_ = isAtEnd_ = keepsCursor_ = false;
}
}  // namespace qz::database
