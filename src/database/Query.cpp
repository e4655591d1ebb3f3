#include "database/Query.h"

#include <algorithm>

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
  for (SQLTable& each : tables) tables_.push_back({std::move(each.name), std::move(each.alias), {}, {}, {}});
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
    if (!cursorFieldCount(schema.get(), 0)) return Fail(kDBInternalError, "Internal validation error");
    for (; !rows.isEOF; MoveNext(rows)) table.columns.push_back(TextOf(ColumnValue(rows, 0)));
  }
  for (SQLTerm& term : condition_)
    if (!Resolve(term.column) || (term.other && !Resolve(*term.other))) return false;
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
    Part part{begin, end, 0, end - begin <= kMostPushed};
    for (size_t i = begin; i < end; ++i) {
      const SQLTerm& term = condition_[i];
      part.table = std::max({part.table, term.column.from, term.other ? term.other->from : 0});
      if (PushedTo(term) != PushedTo(condition_[begin]) || PushedTo(term) < 0) part.isPushed = false;
    }
    size_t& count = pushed[static_cast<size_t>(part.table)];
    if (part.isPushed && (count += end - begin) > kMostPushed) part.isPushed = false;
    if (!part.isPushed) testsRows_ = true;
    parts_.push_back(part);
  }
}

bool Query::ReadText(const SQLColumn& column, string& text) const {
  ColumnValue value(*rows(column.from), FieldFor(column));
  text = TextOf(value, kAllDigits);  // so that a double meets itself
  return value.type != kDBNull;
}

KOVAcolumnConstraints* Query::BuildTerm(int32_t table, const SQLTerm& term, Pushed& pushed) const {
  KOVAcolumnConstraints node{
      nullptr, nullptr, term.operation, term.fold, term.column.name.storage(), term.value.storage()};
  if (term.other) {
    bool isLeft = term.column.from == table;
    string text;
    if (!ReadText(isLeft ? *term.other : term.column, text)) return &never;
    if (!isLeft) {
      text = Folded(text, term.fold);
      node.operation = Mirrored(term.operation);
      node.fold = kDBNoFold;
      node.column = term.other->name.storage();
    }
    pushed.texts.push_back(text);
    node.value = text.storage();
  }
  return &pushed.nodes.emplace_back(node);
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
    if (!part.isPushed || part.table != table) continue;
    KOVAcolumnConstraints* made = nullptr;
    for (size_t at = part.end; at-- > part.begin;)
      made = join(BuildTerm(table, condition_[at], pushed), condition_[at].orRest ? kDBOr : kDBAnd, made);
    root = join(made, kDBAnd, root);
  }
  return root != &never;
}

bool Query::IsMet(const SQLTerm& term) const {
  string text = term.value;
  if (term.other && !ReadText(*term.other, text)) return false;
  ColumnValue value(*rows(term.column.from), FieldFor(term.column));
  return Meets(value, term.operation, term.fold, text);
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
    return part.isPushed || part.table != table || IsMet(part);
  });
}

// ---- Rows ----

RecordSet* Query::rows(int32_t table) const {
  return Instance<RecordSet>(tables_[static_cast<size_t>(table)].rows.get());
}
int32_t Query::FieldFor(const SQLColumn& column) const {
  const std::vector<int32_t>& fields = tables_[static_cast<size_t>(column.from)].fields;
  return fields.empty() ? -1 : fields[static_cast<size_t>(column.place)];
}

bool Query::Open(int32_t at) {
  Table& table = tables_[static_cast<size_t>(at)];
  const auto& database = *Instance<Database>(database_);
  Pushed pushed;
  KOVAcolumnConstraints* constraints;
  if (!database.engine->tableCursor || !BuildConstraints(at, pushed, constraints)) return false;
  string all = "*";
  selectColumn columns{nullptr, all.storage()};
  table.rows =
      Object::Adopt(database.engine->tableCursor(database.connection, table.name.storage(), &columns, constraints));
  if (!table.rows) return false;
  RecordSet& rows = *Instance<RecordSet>(table.rows.get());
  SetOwner(rows, database_);
  for (auto i = static_cast<int32_t>(table.fields.size()); i < static_cast<int32_t>(table.columns.size()); ++i) {
    const string& column = table.columns[static_cast<size_t>(i)];
    table.fields.push_back(IsSame(NameOf(rows, i), column) ? i : FindColumn(rows, column));
  }
  return !rows.isEOF;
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
    table.rows = {};
    if (at-- > 0) continue;
    isOnRow_ = false;
    isAtEnd_ = true;
    return false;
  }
}

void Query::Restart() {
  for (Table& table : tables_) table.rows = {};
  isOnRow_ = isAtEnd_ = false;
}
}  // namespace qz::database
