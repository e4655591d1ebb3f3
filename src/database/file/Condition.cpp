#include "database/file/Condition.h"

#include <algorithm>

namespace qz::database {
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
  made.value = string(constraints->value);
  return made;
}

bool Meets(std::string_view row, const Condition& condition, Tables& tables) {
  auto isMet = [&](const Condition& child) { return Meets(row, child, tables); };
  const auto& children = condition.children;
  if (condition.operation == kDBAnd) return std::all_of(children.begin(), children.end(), isMet);
  if (condition.operation == kDBOr) return std::any_of(children.begin(), children.end(), isMet);
  ValueBuffer buffer;
  Value value = tables.Read(FindField(row, condition.column).value_or(Field{}), buffer);
  return Meets(value, condition.operation, condition.fold, condition.value);
}

std::string KeyPrefix(const Condition& condition, const Table& table) {
  if (condition.operation == kDBAnd) {
    for (const Condition& child : condition.children)
      if (std::string prefix = KeyPrefix(child, table); !prefix.empty()) return prefix;
    return {};
  }
  FieldType type = condition.type;
  if (condition.operation != kDBEqual || condition.fold != kDBNoFold || IsBlob(type) || table.key.empty() ||
      table.key[0] != condition.column)
    return {};
  bool isFloating = type == FieldType::kSingle || type == FieldType::kDouble;
  if (isFloating && DoubleIn(condition.value) == 0) return {};  // there are two zeros
  const char* problem = "";
  auto stored = ValueFrom(condition.value, type, problem);
  char number[8];
  std::string key;
  if (stored && Meets(ValueOf({type, *stored}, number), kDBEqual, kDBNoFold, condition.value))
    AddToKey(key, {type, *stored});
  return key;
}
}  // namespace qz::database
