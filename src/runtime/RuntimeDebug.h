#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* RuntimeDebugClass();  // "Runtime", which lists the live objects
}
