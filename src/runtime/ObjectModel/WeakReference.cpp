/*
 * Keeps one shared place for each watched object, which all weak references to it hold, so
 * clearing that place empties them together.
 */
#include "runtime/ObjectModel/WeakReference.h"

#include <unordered_map>

#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
namespace {
auto& Places() {  // of the objects that are marked as watched
  static auto& places = *new std::unordered_map<RuntimeObject*, std::shared_ptr<RuntimeObject*>>;
  return places;
}
}  // namespace

WeakReference::WeakReference(RuntimeObject* object) {
  if (!object || IsDead(object)) return;
  auto& place = Places()[object];
  if (!place) place = std::make_shared<RuntimeObject*>(object);
  object->marks |= kWatched;
  place_ = place;
}

void ForgetWeakReferences(RuntimeObject* dead) {
  // Not checked for a miss: the caller tests kWatched, which is set with each entry.
  auto found = Places().find(dead);
  *found->second = nullptr;
  Places().erase(found);
}
}  // namespace qz
