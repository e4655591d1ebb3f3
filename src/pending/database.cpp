#include "database/DataControl.h"

namespace qz {
__attribute__((weak)) ObjectDefinition* DataControlClass() { return nullptr; }
__attribute__((weak)) void AddBindControl(RuntimeObject*, RuntimeObject*, DataAwareControl) {}
__attribute__((weak)) void DelBindControl(RuntimeObject*, RuntimeObject*, DataAwareControl) {}
__attribute__((weak)) void DataControlRepopulateData(RuntimeObject*) {}
}  // namespace qz
