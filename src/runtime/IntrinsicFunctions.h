// The global functions of the language: by their declarations for plug-ins, and by the names of the functions behind
// them in the entry-point table.
#pragma once
#include <string_view>

#include "qzruntime/abi.h"

namespace qz {
struct IntrinsicFunction {
  const char* declaration;  // "Left(str As String, count As Integer) As String"
  RuntimeFunction code;     // null: not built
  const char* linkName;
};

void CreateIntrinsicFunctions();  // enters them in the entry-point table
int32_t CountIntrinsicFunctions();
const IntrinsicFunction* GetIntrinsicFunction(int32_t index);          // in the order of the list; null outside it
const IntrinsicFunction* GetIntrinsicFunction(std::string_view name);  // the first of that name, regardless of case
void AddIntrinsicFunction(const IntrinsicFunction* added);             // which stays where it is
}  // namespace qz
