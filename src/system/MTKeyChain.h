#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* KeyChainClass();
ObjectDefinition* KeyChainItemClass();
}  // namespace qz
