#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* OLEObjectClass();
ObjectDefinition* OLEParameterClass();
}  // namespace qz
