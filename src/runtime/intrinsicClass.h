// The classes that compiled code, plug-ins and the debugger find by name. Registering one, or a module, also enters the
// functions behind its members in the entry-point table.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/stringmap.h"

namespace qz {
void addIntrinsicClass(ObjectDefinition* definition);
ObjectDefinition* getIntrinsicClass(const MapKey& name);  // null: there is none

void AddIntrinsicModule(ObjectDefinition* definition);  // has functions, but no instances
}  // namespace qz
