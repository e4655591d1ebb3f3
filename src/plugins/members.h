// What the records of a class tell of its members.
#pragma once
#include <string>
#include <string_view>

#include "runtime/ObjectModel/LanguageTypes.h"

namespace qz {
// A type as link names have it: "i4", "o<Timer>", "a2s". The name is what declarations call it.
struct CodedType {
  std::string_view name;  // of an array: its elements'; empty: declarations have no word for it
  Stored stored = Stored::kNothing;
  int32_t dimensions = 0;  // 0: no array
};
CodedType TakeType(std::string_view& codes);  // the first one, which it takes away

struct ClassProperty {  // names are parts of the entry's key
  std::string_view name;
  CodedType type;
  RuntimeFunction getter, setter;  // null: none
  intptr_t parameter;
};
ClassProperty ReadProperty(const RuntimePropertyEntry& entry);
}  // namespace qz
