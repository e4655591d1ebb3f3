// The language's Clipboard. ui/clipboard.h is for the library's own code.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* ClipboardClass();
}  // namespace qz
