// The language's System, for the list of classes.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* SystemClass();
ObjectDefinition* QTInstallStatusClass();
}  // namespace qz
