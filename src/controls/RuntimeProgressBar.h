// The language's progress bar.
#pragma once
#include "controls/ClickablePane.h"

namespace qz {
inline ClickEvents ProgressBarHooks;

ObjectDefinition* ProgressBarClass();
}  // namespace qz
