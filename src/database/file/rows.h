// Making rows of tables and their keys, and the values in them.
//
//   std::string row = NewRow();
//   AddField(row, 0, FieldType::kText, "Emma");
#pragma once
#include <string>
#include <vector>

#include "database/file/format.h"
#include "database/values.h"
#include "platform/ByteOrder.h"

namespace qz::database {
std::string NewRow();
void AddField(std::string& row, uint8_t column, FieldType type, std::string_view value);  // as FindField answers it
void AddNumber(std::string& row, uint8_t column, FieldType type, int32_t value);          // kShort, kLong and BLOB ids
// In place of the column's field, or behind all others; a null takes it out. False: the row is damaged.
[[nodiscard]] bool SetField(std::string& row, uint8_t column, const Field& field);

inline uint32_t IdOf(std::string_view row) { return LoadBig<uint32_t>(row.data() + 6); }
int32_t NumberIn(std::string_view row, uint8_t column);  // what AddNumber stored; 0: there is none

// What rows are ordered by: the parts of these columns; without any, the row id.
std::string KeyOf(std::string_view row, const std::vector<uint8_t>& columns);
void AddToKey(std::string& key, const Field& field);

// As the machine has it; numbers go into `number`. Of a BLOB it is the id.
Value ValueOf(const Field& field, char (&number)[8]);

// A text as a column's value. Nothing: `problem` tells why. BLOBs are written elsewhere.
std::optional<std::string> ValueFrom(const string& text, FieldType type, const char*& problem);
}  // namespace qz::database
