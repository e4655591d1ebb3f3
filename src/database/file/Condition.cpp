/*
 * Builds the condition tree of a statement, tells whether a row meets it, and derives the stretch
 * of keys in which such rows can lie. ConditionFrom makes the tree, and Want adds the wanted value
 * in its stored form where that can be compared instead of the text. Meets prefers the stored form
 * and otherwise reads the field. KeyRangeOf works from stored forms too, but its range may hold
 * rows that don't meet the condition, so Meets still has to try them.
 */
#include "database/file/Condition.h"

#include <algorithm>

namespace qz::database {
// Operation, type and fold must be set before, as they decide whether a stored form is allowed.
void Condition::Want(string text) {
  value = std::move(text);
  stored.reset();
  // Texts are compared byte by byte, and ordered otherwise.
  if (operation > kDBNotEqual || (type == FieldType::kText && operation != kDBEqual) || fold != kDBNoFold ||
      IsBlob(type))
    return;
  const char* problem = "";
  char number[8];
  stored = ValueFrom(value, type, problem);
  // The stored form is turned back and compared with the text. If storing changed the value, it
  // would match the wrong rows, so Meets has to use the text.
  if (stored && !database::Meets(ValueOf({type, *stored}, number), kDBEqual, kDBNoFold, value)) stored.reset();
}

// For a value of the column's own type `value` stays as it was, since Meets looks at `stored`
// first.
void Condition::Want(const Value& wanted) {
  if (wanted.type != static_cast<uint8_t>(type) || IsBlob(type)) return Want(ExactTextOf(wanted));
  char bytes[8];
  stored = ValueOf({type, wanted.data}, bytes).data;  // it turns the bytes of numbers round, either way
}

std::optional<Condition> ConditionFrom(const KOVAcolumnConstraints* constraints, const Table& table) {
  Condition made;
  if (!constraints) return made;
  made.operation = constraints->operation;
  if (made.operation == kDBAnd || made.operation == kDBOr) {
    for (auto* each : {constraints->left, constraints->right}) {
      auto child = ConditionFrom(each, table);
      if (!child) return {};
      made.children.push_back(std::move(*child));
    }
    return made;
  }
  const Column* column = table.Find(string(constraints->column));
  if (!column) return {};
  made.column = column->number;
  made.type = column->type;
  made.fold = constraints->fold;
  made.Want(string(constraints->value));
  return made;
}

bool Meets(std::string_view row, const Condition& condition, Tables& tables) {
  auto isMet = [&](const Condition& child) { return Meets(row, child, tables); };
  const auto& children = condition.children;
  if (condition.operation == kDBAnd) return std::all_of(children.begin(), children.end(), isMet);
  if (condition.operation == kDBOr) return std::any_of(children.begin(), children.end(), isMet);

  Field field = FindField(row, condition.column).value_or(Field{});
  bool asksForNull = condition.operation == kDBIsNull || condition.operation == kDBIsNotNull;
  if (asksForNull || field.type == FieldType::kNull)  // which needs no data
    return Meets({static_cast<uint8_t>(field.type), {}}, condition.operation, kDBNoFold, {});
  if (condition.stored) {
    char number[8], wanted[8];
    return Decide(CompareValues(ValueOf(field, number), ValueOf({condition.type, *condition.stored}, wanted)),
                  condition.operation);
  }
  ValueBuffer buffer;
  return Meets(tables.Read(field, buffer), condition.operation, condition.fold, condition.value);
}

// ---- Keys ----

// A part of the condition by which a column has one value; null: there is none, or it can lie in several places.
static const Condition* OneValueOf(uint8_t column, const Condition& condition) {
  if (condition.operation == kDBAnd)
    for (const Condition& child : condition.children)
      if (const Condition* found = OneValueOf(column, child)) return found;
  if (condition.operation != kDBEqual || condition.column != column || !condition.stored) return nullptr;
  if (condition.type != FieldType::kSingle && condition.type != FieldType::kDouble) return &condition;
  char number[8];
  // 0.0 and -0.0 are equal but differ in their bytes, so the key of one would miss rows with the
  // other.
  return DoubleIn(ValueOf({condition.type, *condition.stored}, number)) == 0 ? nullptr : &condition;  // there are two
}

// Narrows the range of one column's part of the keys, where these have the order of the values.
static void Narrow(KeyRange& part, uint8_t column, const Condition& condition) {
  if (condition.operation == kDBAnd)
    for (const Condition& child : condition.children) Narrow(part, column, child);
  FieldType type = condition.type;
  bool isOrdered = type == FieldType::kShort || type == FieldType::kLong || type == FieldType::kDate;
  if (condition.operation >= kDBNotEqual || condition.column != column || !condition.stored || !isOrdered) return;
  std::string key;
  AddToKey(key, {type, *condition.stored});
  // `id > 1` and `id >= 1` start at the same key, so id 1 stays in the range of both. An empty
  // `last` means no limit yet and must not win the min.
  if (condition.operation == kDBGreater || condition.operation == kDBGreaterOrEqual)
    part.first = std::max(part.first, key);
  else
    part.last = part.last.empty() ? key : std::min(part.last, key);
}

KeyRange KeyRangeOf(const Condition& condition, const Table& table) {
  KeyRange range;
  for (uint8_t column : table.key) {
    if (const Condition* one = OneValueOf(column, condition)) {
      AddToKey(range.first, {one->type, *one->stored});
      continue;
    }
    KeyRange part;
    Narrow(part, column, condition);
    // With a key of a and b, `a = 1 AND b > 2` gives first = key(1) + key(2) and last = key(1).
    // Later columns can't narrow this further, since the earlier ones decide the order.
    return {range.first + part.first, range.first + part.last};
  }
  range.last = range.first;
  return range;
}
}  // namespace qz::database
