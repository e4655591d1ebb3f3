// The language's DockItem objects.
#pragma once
#include "platform/toolbox/Windows.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* DockItemClass();

RuntimeObject* NewDockItem(WindowRef window);  // for the caller; null: of all windows, also those to come
}  // namespace qz
