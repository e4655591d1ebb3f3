// The classes of binders; qzruntime/controls/binders.h tells what each does.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* EnablingBinderClass();
ObjectDefinition* ActionBinderClass();
ObjectDefinition* StringBinderClass();
ObjectDefinition* ListBinderClass();

// The source of a string binder also gets back what the user types in an EditField. That class stands above these, and
// sets the function; it passes over all other destinations.
inline void (*bindTypedText)(RuntimeObject* destination, RuntimeObject* source);
}  // namespace qz
