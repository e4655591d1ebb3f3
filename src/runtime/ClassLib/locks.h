/*
 * Gives access to the three lock classes, whose definitions are made at the first call.
 */
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* SemaphoreClass();
ObjectDefinition* CriticalSectionClass();
ObjectDefinition* MutexClass();
}  // namespace qz
