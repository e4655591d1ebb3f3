/*
 * Makes classes and counted objects, and takes objects apart once their last reference goes. A
 * class is one block that holds copies of its superclass's entries and is linked into a list of
 * all classes. An object's end comes through RuntimeUnlockObject: Destroy either runs the
 * destructors at once or queues the object, and DestroyNow then passes it on to Finalize, which
 * frees it. The queues live on the stack and are found through `running`, whose pointers must be
 * null again before a queue goes.
 */
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

#include <algorithm>
#include <cstring>

#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ObjectList.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/WeakReference.h"
#include "runtime/alert.h"
#include "runtime/memory.h"
#include "strings/KOVAstring.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeObjectFoundation";

RuntimeClass* classes;
void (*destructionMonitor)(RuntimeObject*);

// Returns how many entries fitted, which NewClass compares with the inherited count: two methods
// into a table for one gives 1, less than 2, and is reported.
template <class Entry>
int32_t Inherit(Entry* entries, int32_t count, const Entry* inherited, int32_t inheritedCount) {
  int32_t copied = std::min(count, inheritedCount);
  std::copy_n(inherited, copied, entries);
  return copied;
}

// The size field is the compiler's; a class that hasn't set it still gets room for the head.
size_t InstanceSize(const RuntimeClass* itsClass) {
  return std::max<int32_t>(itsClass->instanceSize, sizeof(RuntimeObject));
}

const RuntimeInterfaceEntry* FindInterface(RuntimeClass* itsClass, const RuntimeClass* wanted) {
  // No superclass is searched, because NewClass has copied the inherited entries into this table.
  // An interface that a superclass gets after that isn't found here.
  const RuntimeInterfaceEntry* entries = Interfaces(itsClass);
  for (int32_t i = 0; i < itsClass->interfaceCount; ++i)
    if (entries[i].interfaceClass == wanted) return &entries[i];
  return nullptr;
}

bool Descends(const RuntimeClass* itsClass, const RuntimeClass* wanted) {
  while (itsClass && itsClass != wanted) itsClass = itsClass->super;
  return itsClass;
}

void Construct(RuntimeClass* itsClass, RuntimeObject* object) {
  if (itsClass->super) Construct(itsClass->super, object);
  if (itsClass->constructor) itsClass->constructor(object);
}

void Finalize(RuntimeObject* object) {
  RuntimeClass* itsClass = object->runtimeClass;
  for (RuntimeClass* each = itsClass; each; each = each->super)
    if (each->finalizer) each->finalizer(object);
  if (destructionMonitor) destructionMonitor(object);
  // The class's own table is shared by its objects, so it must stay; a table that belongs to this
  // object goes with it.
  if (object->eventTable != itsClass->events) OSfree(object->eventTable);
  allObjects.Remove(object);
  // The size is worked out anew, so a class must not change its instanceSize while it has objects.
  OSfreelen(object, InstanceSize(itsClass));
}

}  // namespace

// Objects whose last reference goes meanwhile wait here instead of in the list of all: for their finalizers while
// another is being finalized, and for their destructors where many run inside each other. So releasing a long chain
// needs no deep stack, and no memory. The newest goes first.
class Releases {
 public:
  Releases() : next_(newest_) {
    if (next_) next_->previous_ = this;
    newest_ = this;
  }
  // Unlinks from any position: with several threads, a queue made later can outlast this one.
  ~Releases() {
    (previous_ ? previous_->next_ : newest_) = next_;
    if (next_) next_->previous_ = previous_;
  }
  Releases(const Releases&) = delete;
  Releases& operator=(const Releases&) = delete;

  void Add(RuntimeObject* object) {
    // Comes first, because `next` is about to link the queue instead. Take reads it before the
    // object rejoins the list.
    allObjects.Remove(object);
    object->next = std::exchange(waiting_, object);
  }
  RuntimeObject* Take() {  // null: there is none
    RuntimeObject* object = waiting_;
    if (!object) return nullptr;
    waiting_ = object->next;
    allObjects.Add(object);
    return object;
  }
  static RuntimeObject* TakeAny() {
    for (Releases* each = newest_; each; each = each->next_)
      if (RuntimeObject* object = each->Take()) return object;
    return nullptr;
  }

 private:
  static inline Releases* newest_;  // of all; others are in other threads, and around destructors and events
  RuntimeObject* waiting_ = nullptr;
  Releases *next_, *previous_ = nullptr;
};

namespace {
// Whether another destructor may run inside those that do. A thread's stack has room for so many small ones.
bool HasRoomToDestroy() {
  constexpr int32_t kMostDestructors = 200;
  constexpr int kRoom = 128 * 1024;  // for one, and all that it calls
  // The stack grows downwards, so the address 131,072 bytes below this frame must still lie above
  // the limit. On a small stack this can end the nesting long before 200.
  const char* const needed = static_cast<const char*>(__builtin_frame_address(0)) - kRoom;
  return running.destructors < kMostDestructors && needed > CurrentStackLimit();
}

// Expects running.finalizing to be null. While it points here, DestroyNow adds what a finalizer
// releases to this queue rather than finalizing it inside, and the loop goes on until nothing more
// comes.
void FinalizeWithReleases(RuntimeObject* object) {
  Releases releases;
  running.finalizing = &releases;
  do {
    Finalize(object);
  } while ((object = releases.Take()));
  running.finalizing = nullptr;
}

bool HasDestructor(const RuntimeObject* object) {
  const RuntimeClass* each = object->runtimeClass;
  while (each && !each->destructor) each = each->super;
  return each;
}

// One that keeps the object ends the chain: it lives on. So does an object that somebody took up while it waited.
bool LivesOn(RuntimeObject* object) {
  // The count is checked before each class: once a destructor has taken a reference, those of the
  // superclasses don't run. The next time the last reference goes, it starts again at the object's
  // own class.
  for (RuntimeClass* each = object->runtimeClass; each && object->referenceCount <= 1; each = each->super)
    if (each->destructor) each->destructor(object);
  return object->referenceCount > 1;
}

// The last reference goes. The destructors may still use it.
void DestroyNow(RuntimeObject* object) {
  // They may run for long, even show a dialog: what they release doesn't wait for the object that is being finalized.
  Releases* outer = std::exchange(running.finalizing, nullptr);
  ++running.destructors;
  bool livesOn = LivesOn(object);
  --running.destructors;
  running.finalizing = outer;
  // Drops the reference that kept the object usable in its destructors: 1 becomes 0, or 2 becomes
  // 1 if one of them kept it. At 0 RuntimeLockObject no longer counts, so a finalizer can't revive
  // the object by locking it.
  --object->referenceCount;
  if (livesOn) return;

  // Weak references still lead to the object in its destructors, but must be empty before its
  // finalizers run. kDead then keeps new ones from being made.
  if (object->marks & kWatched) ForgetWeakReferences(object);
  object->marks |= kDead;
  outer ? outer->Add(object) : FinalizeWithReleases(object);
}

// Nests destructors while there is room, then changes to a queue. In a chain of 1000 on a large
// stack, the first 200 nest, the 201st finds running.destructors at 200 and opens the queue, and
// the 202nd waits in it, so the depth stays at 201. An object without destructors needn't wait,
// since it adds no level.
[[gnu::noinline]] void Destroy(RuntimeObject* object) {
  // It waits with its last reference still counted, so locking it makes 2 and LivesOn spares it.
  if (running.destroying && HasDestructor(object)) return running.destroying->Add(object);
  if (running.destroying || HasRoomToDestroy()) return DestroyNow(object);
  Releases releases;
  running.destroying = &releases;
  do {
    DestroyNow(object);
  } while ((object = releases.Take()));
  running.destroying = nullptr;
}
}  // namespace

RuntimeClass* FindClass(const char* name) {
  for (RuntimeClass* each = classes; each; each = each->next)
    if (ustrcmpi(Bytes(each->name), name) == 0) return each;
  return nullptr;
}

uint32_t ObjectListChanges() { return allObjects.joined + allObjects.left; }

void FinishReleases() {
  // The calls that would reset these never return. Their queues are still linked, and TakeAny
  // empties them: a dead object lacks only its finalizers, any other starts with its destructors.
  running.finalizing = running.destroying = nullptr;
  running.destructors = 0;
  while (RuntimeObject* object = Releases::TakeAny()) IsDead(object) ? FinalizeWithReleases(object) : Destroy(object);
}

RuntimeClass* NewClass(ClassTables tables) {
  auto [super, methodCount, interfaceCount, eventCount, memberFunctionCount, propertyCount] = tables;
  // Changes the counts themselves too, so -1 is stored as 0 below.
  auto room = [](int32_t& count) { return static_cast<size_t>(count = std::max(count, 0)); };
  size_t interfaces = room(interfaceCount) * sizeof(RuntimeInterfaceEntry);
  size_t methods = room(methodCount) * sizeof(RuntimeEntry);
  size_t events = room(eventCount) * sizeof(RuntimeEntry);
  size_t memberFunctions = room(memberFunctionCount) * sizeof(RuntimeEntry);
  size_t properties = room(propertyCount) * sizeof(RuntimePropertyEntry);
  // One block: the class, then its interfaces, methods, events, member functions and properties.
  // No field points to the interfaces; Interfaces() expects them right behind the class.
  size_t size = sizeof(RuntimeClass) + interfaces + methods + events + memberFunctions + properties;
  char* block = static_cast<char*>(OSalloclen(size));
  if (!block) return nullptr;
  memset(block, 0, size);

  auto* made = reinterpret_cast<RuntimeClass*>(block);
  block += sizeof(RuntimeClass) + interfaces;
  made->interfaceCount = interfaceCount;
  made->methodCount = methodCount;
  made->methods = reinterpret_cast<RuntimeEntry*>(block);
  made->eventCount = eventCount;
  // `block` moves on here and at the member functions, so these assignments depend on their order.
  made->events = reinterpret_cast<RuntimeEntry*>(block += methods);
  made->memberFunctionCount = memberFunctionCount;
  made->memberFunctions = reinterpret_cast<RuntimeEntry*>(block += events);
  made->propertyCount = propertyCount;
  made->properties = reinterpret_cast<RuntimePropertyEntry*>(block + memberFunctions);

  // The entries are copied now, so a superclass's tables must be filled before a subclass is made.
  // A table that is too small is reported, and the class is made with what fits.
  if (super) {
    if (Inherit(made->methods, methodCount, super->methods, super->methodCount) < super->methodCount)
      FailedAssertion(kFile, 166, "out->methodCount >= base->methodCount");
    if (Inherit(Interfaces(made), interfaceCount, Interfaces(super), super->interfaceCount) < super->interfaceCount)
      FailedAssertion(kFile, 168, "out->interfaceCount >= base->interfaceCount");
    if (Inherit(made->events, eventCount, super->events, super->eventCount) < super->eventCount)
      FailedAssertion(kFile, 170, "out->eventCount >= base->eventCount");
    if (Inherit(made->properties, propertyCount, super->properties, super->propertyCount) < super->propertyCount)
      FailedAssertion(kFile, 182, "out->propertyCount >= base->propertyCount");
    Inherit(made->memberFunctions, memberFunctionCount, super->memberFunctions, super->memberFunctionCount);
    made->instanceSize = super->instanceSize;
  }
  made->super = super;
  made->next = std::exchange(classes, made);
  return made;
}

QZ_EXPORT RuntimeClass* RuntimeNewClass(RuntimeClass* super, int32_t methodCount, int32_t interfaceCount,
                                        int32_t eventCount, int32_t memberFunctionCount, int32_t propertyCount) {
  RuntimeClass* made = NewClass({super, methodCount, interfaceCount, eventCount, memberFunctionCount, propertyCount});
  if (!made) return RaiseNilObject();
  return made;
}

QZ_EXPORT void RuntimeRegisterClass(RuntimeClass* made) {
  if (!made) return FailedAssertion(kFile, 114, "it");
  // RuntimeNewClass has already linked its classes. Linking the newest again would make it its own
  // successor, and a walk over the list would never end.
  for (RuntimeClass* each = classes; each; each = each->next)
    if (each == made) return;
  made->next = std::exchange(classes, made);
}

QZ_EXPORT RuntimeEntry* RuntimeNewVtable(int32_t count) {
  if (count <= 0) return nullptr;
  auto* entries = static_cast<RuntimeEntry*>(OSalloc(count * sizeof(RuntimeEntry)));
  if (!entries) return RaiseNilObject();
  return entries;
}

QZ_EXPORT RuntimeClass* GetClassListHead() { return classes; }
QZ_EXPORT void SetClassListHead(RuntimeClass* head) { classes = head; }

RuntimeObject* NewObject(RuntimeClass* itsClass) {
  size_t size = InstanceSize(itsClass);
  auto* object = static_cast<RuntimeObject*>(OSalloclen(size));
  if (!object) return nullptr;
  memset(static_cast<void*>(object), 0, size);
  StartObject(object, itsClass, 0);
  Construct(itsClass, object);
  return object;
}

QZ_EXPORT RuntimeObject* RuntimeNewObject(RuntimeClass* itsClass) {
  if (!itsClass) return RaiseNilObject();
  if (itsClass->isAnInterface) FailedAssertion(kFile, 271, "!parent->isAnInterface");
  RuntimeObject* object = NewObject(itsClass);
  if (!object) return RaiseNilObject();
  return object;
}

QZ_EXPORT RuntimeObject* RuntimeLockObject(RuntimeObject* object) {
  // Zero marks an object that isn't counted: locking leaves it at zero, and unlocking ignores it.
  if (object && object->referenceCount) ++object->referenceCount;
  return object;
}

QZ_EXPORT void RuntimeUnlockObject(RuntimeObject* object) {
  if (!object || object->referenceCount <= 0) return;
  if (object->referenceCount > 1) return void(--object->referenceCount);
  // The monitor is called in Finalize, which boxes otherwise skip.
  if (destructionMonitor) return Destroy(object);
  // The marks must match exactly, so a box with a further one, such as kWatched, goes through
  // Destroy, which empties its weak references.
  if (object->marks == BoxMarks(kTextBox)) [[likely]] {
    // Read before Keep takes the box for reuse.
    stringStorage* text = reinterpret_cast<Box<stringStorage*>*>(object)->mValue;
    spareBoxes[kTextBox].Keep(object);
    return RemoveReference(text);
  }
  const uint32_t kind = object->marks >> 8;
  if (object->marks != BoxMarks(kind)) return Destroy(object);
  spareBoxes[kind].Keep(object);
}

QZ_EXPORT void RuntimeLockUnlockObjects(RuntimeObject* added, RuntimeObject* released) {
  if (added == released) return;
  // In this order, since `released` may hold the last other reference to `added`.
  RuntimeLockObject(added);
  RuntimeUnlockObject(released);
}

QZ_EXPORT RuntimeClass* RuntimeClassOf(RuntimeObject* object) { return object ? object->runtimeClass : nullptr; }

QZ_EXPORT uint8_t RuntimeObjectIsa(RuntimeObject* object, RuntimeClass* wanted) {
  if (!object) return false;
  if (!wanted) return true;
  if (wanted->isAnInterface) return FindInterface(object->runtimeClass, wanted) != nullptr;
  return Descends(object->runtimeClass, wanted);
}

// An object of the class OLEObject may be taken for one of any direct subclass.
static bool IsGenericOLEObject(const RuntimeObject* object, const RuntimeClass* wanted) {
  constexpr std::string_view kOLEObject = "OLEObject";
  return wanted->super && Bytes(object->runtimeClass->name) == kOLEObject && Bytes(wanted->super->name) == kOLEObject;
}

QZ_EXPORT RuntimeObject* RuntimeCheckCast(RuntimeObject* object, RuntimeClass* wanted) {
  // Without a wanted class the object comes back with no reference added, unlike after a
  // successful cast.
  if (!object || !wanted) return object;
  if (RuntimeObjectIsa(object, wanted) || IsGenericOLEObject(object, wanted)) return RuntimeLockObject(object);
  return RaiseIllegalCast();
}

QZ_EXPORT RuntimeEntry* RuntimeLookupInterfaceVtable(RuntimeObject* object, RuntimeClass* interfaceClass) {
  if (!object || !interfaceClass) return RaiseNilObject();
  const RuntimeInterfaceEntry* entry = FindInterface(object->runtimeClass, interfaceClass);
  if (!interfaceClass->isAnInterface || !entry) return RaiseIllegalCast();
  return entry->methods;
}

QZ_EXPORT RuntimeObject* GetActiveObjectListHead() { return allObjects.newest; }
QZ_EXPORT int32_t CountAllocatedObjects() { return static_cast<int32_t>(allObjects.joined - allObjects.left); }
QZ_EXPORT void SetObjectDestructionMonitor(void (*monitor)(RuntimeObject*)) { destructionMonitor = monitor; }
}  // namespace qz
