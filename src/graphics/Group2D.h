// The groups of vector objects that pictures hold.
#pragma once
#include "qzruntime/abi.h"

namespace qz {
RuntimeObject* NewGroup2D();  // an empty one, for the caller
}  // namespace qz
