#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* CollectionClass();
ObjectDefinition* CollectionElementClass();  // what an ObjectCursor hands out
ObjectDefinition* ObjectCursorClass();
}  // namespace qz
