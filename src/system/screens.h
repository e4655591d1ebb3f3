// The screens, and whether there are any.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* ScreenClass();

bool HasScreen();  // to ask, which this opens. A console application has none
}  // namespace qz
