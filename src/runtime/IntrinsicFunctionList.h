#pragma once
#include <span>

#include "runtime/IntrinsicFunctions.h"

namespace qz {
std::span<const IntrinsicFunction> IntrinsicFunctionList();
}
