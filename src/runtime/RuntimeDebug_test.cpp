#include "qzruntime/runtime/RuntimeDebug.h"

#include <gtest/gtest.h>

#include <vector>

#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
Object NewObject() { return Object::Adopt(CreateInstance(ObjectClass())); }

// As compiled code asks: it gets the Runtime object for each question and releases it.
int32_t RefsOf(int32_t index) {
  auto runtime = Object::Adopt(RuntimeDebugInstance());
  return RuntimeDebugObjectRefs(runtime.get(), index);
}
int32_t Count() {
  auto runtime = Object::Adopt(RuntimeDebugInstance());
  return RuntimeDebugObjectCount(runtime.get(), 0);
}

TEST(Runtime, FindsLiveObjectsByNumber) {
  int32_t others = Count();
  std::vector<Object> objects;
  for (int32_t refs = 1; refs <= 5; ++refs) {  // each has its own number of references
    objects.push_back(NewObject());
    for (int32_t i = 1; i < refs; ++i) RuntimeLockObject(objects.back().get());
  }
  EXPECT_EQ(Count(), others + 5);
  for (int32_t index : {0, 1, 2, 3, 4, 3, 2, 1, 0, 4}) EXPECT_EQ(RefsOf(index), 5 - index);

  for (int i = 1; i < 3; ++i) RuntimeUnlockObject(objects[2].get());
  EXPECT_EQ(RefsOf(2), 1);
  objects[2] = {};  // the one that was asked for last
  EXPECT_EQ(RefsOf(2), 2);
  objects.push_back(NewObject());
  EXPECT_EQ(RefsOf(0), 1);
  EXPECT_EQ(RefsOf(3), 2);
  EXPECT_EQ(RefsOf(-1), 0);
  EXPECT_EQ(RefsOf(others + 5), 0);

  for (size_t i : {1, 3, 4})
    while (objects[i]->referenceCount > 1) RuntimeUnlockObject(objects[i].get());
}

// A finalizer that releases the Runtime object leaves it waiting for its own. Who asks then gets another one.
TEST(Runtime, IsNotAnsweredOnceReleased) {
  static int32_t references, count;
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 0, 0, 0, 0, 0);
    made->finalizer = [](RuntimeObject*) {
      RuntimeUnlockObject(RuntimeDebugInstance());
      auto runtime = Object::Adopt(RuntimeDebugInstance());
      references = runtime->referenceCount;
      count = RuntimeDebugObjectCount(runtime.get(), 0);
    };
    return made;
  }();
  int32_t others = Count();
  RuntimeUnlockObject(RuntimeNewObject(itsClass));
  EXPECT_EQ(references, 1);
  EXPECT_EQ(count, others + 1);  // the one that is being finalized
}
}  // namespace
}  // namespace qz
