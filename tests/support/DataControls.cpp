#include "support/DataControls.h"

#include <map>

#include "controls/RuntimeControl.h"

namespace qz {
namespace {
std::multimap<RuntimeObject*, std::pair<Object, DataAwareControl>> bound;
void Release(RuntimeObject* dataControl) { bound.erase(dataControl); }
void Note(char sign, DataAwareControl kind) { toldDataControls += sign + std::to_string(static_cast<int>(kind)) + " "; }
}  // namespace

ObjectDefinition* DataControlClass() {
  static ObjectDefinition* const definition =
      Define({.name = "DataControl", .super = RectControlClass(), .finalizer = Code<Release>()});
  return definition;
}
void AddBindControl(RuntimeObject* dataControl, RuntimeObject* control, DataAwareControl kind) {
  bound.emplace(dataControl, std::pair(Object(control), kind));
  Note('+', kind);
}
void DelBindControl(RuntimeObject* dataControl, RuntimeObject* control, DataAwareControl kind) {
  auto [first, last] = bound.equal_range(dataControl);
  for (; first != last; ++first)
    if (first->second.first.get() == control && first->second.second == kind) {
      Note('-', kind);
      const Object released = first->second.first;
      return void(bound.erase(first));
    }
}
void DataControlRepopulateData(RuntimeObject*) { toldDataControls += "! "; }
}  // namespace qz
