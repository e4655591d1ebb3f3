// What a row must meet to be shown, changed or deleted.
#pragma once
#include "database/file/Tables.h"
#include "qzruntime/database/engine.h"

namespace qz::database {
struct Condition {
  int32_t operation = kDBAnd;            // without children every row meets it
  std::vector<Condition> children = {};  // of kDBAnd and kDBOr
  uint8_t column = 0;
  FieldType type = FieldType::kNull;  // the column's
  int32_t fold = kDBNoFold;

  string value = {};
  // What the column holds where it equals the value. Nothing: no row does, or that can't be told from what is stored.
  std::optional<std::string> stored = {};

  void Want(string text);
  void Want(const Value& value);
};

// Nothing: the table lacks a column that it names.
std::optional<Condition> ConditionFrom(const KOVAcolumnConstraints* constraints, const Table& table);
bool Meets(std::string_view row, const Condition& condition, Tables& tables);

// Where the keys lie of all rows that meet a condition: from `first` on, and up to all that begin with `last`.
struct KeyRange {
  std::string first, last;
};
KeyRange KeyRangeOf(const Condition& condition, const Table& table);
}  // namespace qz::database
