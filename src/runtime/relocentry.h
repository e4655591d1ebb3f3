// The functions that plug-ins and the debugger find by name: a fixed part, in the order of relocentry.inc, and what
// the classes, modules and plug-ins add. Names are the same whatever their case.
#pragma once
#include "qzruntime/abi.h"
#include "runtime/stringmap.h"

namespace qz {
struct RelocEntry {
  const char* name;
  RuntimeFunction function;  // null: not built
  uint32_t procedureInformation;
  uint32_t reserved;
};

const RelocEntry* resolveRelocEntry(const MapKey& name);  // null: unknown
RuntimeFunction FindEntryPoint(const char* name);  // also of all that the library exports; the name as it is goes first
void AddRelocEntry(const char* name, RuntimeFunction function);  // a known name keeps its function
int32_t GetRelocEntryTableSize();
const RelocEntry* GetRelocEntry(int32_t index);  // null outside the table
}  // namespace qz
