// The language's group box: a frame with a caption, around other controls.
#pragma once
#include "controls/ClickablePane.h"

namespace qz {
inline ClickEvents GroupBoxHooks;

ObjectDefinition* GroupBoxClass();
}  // namespace qz
