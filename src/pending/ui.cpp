#include "ui/Drag.h"

namespace qz {
__attribute__((weak)) void FireDropObject(RuntimeObject*, RuntimeObject*, RuntimeObject*) {}
}  // namespace qz
