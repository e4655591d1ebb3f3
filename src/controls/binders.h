// The classes of binders; qzruntime/controls/binders.h tells what each does.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* EnablingBinderClass();
ObjectDefinition* ActionBinderClass();
ObjectDefinition* StringBinderClass();
ObjectDefinition* ListBinderClass();
}  // namespace qz
