#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* NetworkClass();
ObjectDefinition* NetworkInterfaceClass();
}  // namespace qz
