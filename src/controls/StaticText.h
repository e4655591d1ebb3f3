// The language's label.
#pragma once
#include "controls/ClickablePane.h"

namespace qz {
struct StaticTextEvents {
  Event<void()> AcceleratorKey{"AcceleratorKey()"};  // never: a label has no use for its mnemonic
  ClickEvents mouse;
};
inline StaticTextEvents StaticTextHooks;

ObjectDefinition* StaticTextClass();
}  // namespace qz
