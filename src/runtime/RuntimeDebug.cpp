/*
 * Lets the language count the live objects and ask about one by its number, which is its position
 * in the active object list, from 0 at the head. Questions about one object go through ObjectAt,
 * which walks on from where the last one led while the list is unchanged. The Runtime object that
 * the language must hold to ask is in that list too, so the walk and the count leave it out, and
 * its creation and end are kept from spoiling the remembered place.
 */
#include "runtime/RuntimeDebug.h"

#include "qzruntime/runtime/RuntimeDebug.h"
#include "qzruntime/runtime/memory.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"

namespace qz {
namespace {
RuntimeObject* instance;

bool IsAlive() { return instance && instance->referenceCount; }  // its last release can come before its finalizer

// Where the last question led, so that asking for one object after the other doesn't walk from the start each time.
struct {
  int32_t index = -1;
  RuntimeObject* object = nullptr;
  uint32_t changes = 0;  // of the list, when it was valid
} place;

// The link is a parameter so that one function walks both ways.
RuntimeObject* Step(RuntimeObject* from, RuntimeObject* RuntimeObject::*link) {
  RuntimeObject* next = from->*link;
  return next && next == instance ? next->*link : next;
}

RuntimeObject* ObjectAt(int32_t index) {
  if (index < 0) return nullptr;
  // Starts at the head too where that is nearer: from place 10, number 4 takes 4 steps from the
  // head instead of 6 back.
  if (place.changes != ObjectListChanges() || !place.object || index < place.index / 2) {
    RuntimeObject* first = GetActiveObjectListHead();
    if (first && first == instance) first = first->next;
    place = {0, first, ObjectListChanges()};
  }
  RuntimeObject* object = place.object;
  int32_t at = place.index;
  for (; object && at < index; ++at) object = Step(object, &RuntimeObject::next);
  for (; object && at > index; --at) object = Step(object, &RuntimeObject::previous);
  // A number beyond the end leads to null and leaves the place as it was, still good for the next
  // question.
  if (object) place = {index, object, place.changes};
  return object;
}
}  // namespace

ObjectDefinition* RuntimeDebugClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Runtime",
              .objectSize = sizeof(RuntimeObject),
              .finalizer = Code<RuntimeDebugDestructor>(),
              .properties = {Property<RuntimeDebugObjectCount>("ObjectCount As Integer"),
                             Property<RuntimeDebugMemoryUsed>("MemoryUsed As Integer")},
              .methods = {Method<RuntimeDebugObjectID>("ObjectID(Index As Integer) As Integer"),
                          Method<RuntimeDebugObjectClass>("ObjectClass(Index As Integer) As String"),
                          Method<RuntimeDebugObjectRefs>("ObjectRefs(Index As Integer) As Integer")}});
  return definition;
}

// The language asks for this object before each question and releases it afterwards. Its own coming and going moves
// nobody's number.
QZ_EXPORT RuntimeObject* RuntimeDebugInstance() {
  if (IsAlive()) return RuntimeLockObject(instance);
  // Has to be asked before the new object joins the list, which counts as a change.
  bool valid = place.changes == ObjectListChanges();
  instance = CreateInstance(RuntimeDebugClass());
  if (valid) place.changes = ObjectListChanges();
  // The caller gets the only reference; instance itself holds none, so the object goes when the
  // language releases it.
  return instance;
}

QZ_EXPORT void RuntimeDebugDestructor(RuntimeObject* runtime) {
  // A released object can wait for its finalizer while another has taken over as instance, which
  // must then stay.
  if (runtime != instance) return;
  instance = nullptr;
  // Counts the coming removal in advance. A place that was already outdated stays so.
  if (place.changes == ObjectListChanges()) ++place.changes;  // it leaves the list next
}

QZ_EXPORT int32_t RuntimeDebugObjectCount(RuntimeObject*, intptr_t) { return CountAllocatedObjects() - IsAlive(); }
QZ_EXPORT int32_t RuntimeDebugMemoryUsed(RuntimeObject*, intptr_t) { return gTotalAllocLen; }

QZ_EXPORT int32_t RuntimeDebugObjectID(RuntimeObject*, int32_t index) {
  constexpr uint32_t kScramble = 0x57187357;
  RuntimeObject* object = ObjectAt(index);
  if (!object) return 0;
  auto address = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(object) >> 3);  // objects begin at multiples of 8
  // 0 means that there is no object, and the XOR gives 0 just for kScramble itself, which is
  // therefore returned unchanged. An object at 0x1000 becomes 0x200 and gets 0x57187157.
  return static_cast<int32_t>(address == kScramble ? kScramble : address ^ kScramble);
}

QZ_EXPORT stringStorage* RuntimeDebugObjectClass(RuntimeObject*, int32_t index) {
  RuntimeObject* object = ObjectAt(index);
  if (!object) return nullptr;
  if (!object->runtimeClass) {
    FailedAssertion("RuntimeDebug", 176, "defn");
    return nullptr;
  }
  if (!object->runtimeClass->name) FailedAssertion("RuntimeDebug", 177, "defn->name");
  return RuntimeLockString(object->runtimeClass->name);
}

QZ_EXPORT int32_t RuntimeDebugObjectRefs(RuntimeObject*, int32_t index) {
  RuntimeObject* object = ObjectAt(index);
  return object ? object->referenceCount : 0;
}

QZ_EXPORT void CarbonDebug(const char*) {}
QZ_EXPORT void lineTrace() {}
}  // namespace qz
