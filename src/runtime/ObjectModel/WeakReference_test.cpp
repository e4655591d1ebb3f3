/*
 * Follows one object through its destructor, its rescue there, its second release and its
 * finalizer, and checks what weak references read on the way.
 */
#include "runtime/ObjectModel/WeakReference.h"

#include <gtest/gtest.h>

#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
namespace {
WeakReference last;
RuntimeObject *seenByDestructor, *seenByFinalizer, *kept;

TEST(WeakReferences, ReadNullOnceTheDestructorsHaveRun) {
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* made = NewClass({});
    made->destructor = [](RuntimeObject* self) {
      seenByDestructor = last.get();
      // The first run takes a reference, which saves the object; in the second, kept is set and
      // the object goes.
      if (!kept) kept = RuntimeLockObject(self);
    };
    // last is null by now, so this makes a new reference to the dying object, which must read null
    // too.
    made->finalizer = [](RuntimeObject* self) { seenByFinalizer = (last ? last : WeakReference(self)).get(); };
    return made;
  }();
  RuntimeObject* object = RuntimeNewObject(itsClass);
  last = WeakReference(object);
  WeakReference copy = last, other = WeakReference(object);
  EXPECT_EQ(object->referenceCount, 1);
  kept = nullptr;
  RuntimeUnlockObject(object);
  EXPECT_EQ(last.get(), object) << "its destructor kept it";
  RuntimeUnlockObject(kept);
  EXPECT_EQ(seenByDestructor, object);
  EXPECT_EQ(seenByFinalizer, nullptr);
  EXPECT_FALSE(last || copy || other || WeakReference() || WeakReference(nullptr));

  Object next = Object::Adopt(RuntimeNewObject(itsClass));  // perhaps at the same address
  EXPECT_FALSE(copy);
  other = WeakReference(next.get());
  // last still belongs to the dead object; dropping it must not cut off the new one's reference.
  last = {};
  EXPECT_EQ(other.get(), next.get());
}
}  // namespace
}  // namespace qz
