// The language's toolbars, and what is in them.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
struct ToolbarEvents {
  Event<void(RuntimeObject*)> Action{"Action(item As ToolItem)"};
};
inline ToolbarEvents ToolbarHooks;

ObjectDefinition* ToolbarClass();
ObjectDefinition* ToolItemClass();
ObjectDefinition* ToolButtonClass();  // what is shown
}  // namespace qz
