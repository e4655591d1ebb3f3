// What a row must meet to be shown, changed or deleted.
#pragma once
#include "database/file/Tables.h"
#include "qzruntime/database/engine.h"

namespace qz::database {
struct Condition {
  int32_t operation = kDBAnd;       // without children every row meets it
  std::vector<Condition> children;  // two at most
  uint8_t column = 0;
  FieldType type = FieldType::kNull;  // the column's
  int32_t fold = kDBNoFold;
  string value;
};

// Nothing: the table lacks a column that it names.
std::optional<Condition> ConditionFrom(const KOVAcolumnConstraints* constraints, const Table& table);
bool Meets(std::string_view row, const Condition& condition, Tables& tables);

// What the keys of all rows begin with that meet it; mostly nothing. It is there where the condition asks for one value
// of the first key column.
std::string KeyPrefix(const Condition& condition, const Table& table);
}  // namespace qz::database
