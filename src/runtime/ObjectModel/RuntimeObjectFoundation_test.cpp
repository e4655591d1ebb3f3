/*
 * Checks classes, objects and casts through the exported functions. Many of the classes made here
 * have constructors, destructors or finalizers that append letters to a shared log, and comparing
 * it with a string shows what ran and in which order. Others count how deep destructors nest in
 * chains of up to 300,000 objects. Classes are made once, in statics, because they stay in the
 * list of all classes.
 */
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "runtime/CallApplication.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/WeakReference.h"
#include "strings/KOVAstring.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Memory.h"
#include "support/Threads.h"

namespace qz {
namespace {
// The object's head comes first, because the tests cast between RuntimeObject* and Node*. NewClass
// sets instanceSize to match; without that there would be no room for the two fields.
struct Node {
  RuntimeObject object;
  int32_t value;
  // A counted reference, which nothing releases unless the class's destructor or finalizer does.
  RuntimeObject* next;
};
std::string log;
RuntimeObject* kept;

// Asks for tables as large as the superclass's, so that none is reported as too small. The name's
// reference is handed to the class.
RuntimeClass* NewClass(const char* name, RuntimeClass* super = nullptr) {
  RuntimeClass* made = RuntimeNewClass(super, super ? super->methodCount : 0, super ? super->interfaceCount : 0,
                                       super ? super->eventCount : 0, super ? super->memberFunctionCount : 0,
                                       super ? super->propertyCount : 0);
  made->name = string(name).Detach();
  made->instanceSize = sizeof(Node);
  return made;
}

TEST(Objects, LiveAndDieInOrder) {
  static RuntimeClass* base = [] {
    RuntimeClass* made = NewClass("Base");
    made->constructor = [](RuntimeObject*) { log += "b"; };
    made->destructor = [](RuntimeObject*) { log += "B"; };
    made->finalizer = [](RuntimeObject*) { log += "f"; };
    return made;
  }();
  // Its functions don't replace those of the base: making and destroying an object calls one per
  // class along the chain.
  static RuntimeClass* derived = [] {
    RuntimeClass* made = NewClass("Derived", base);
    made->constructor = [](RuntimeObject*) { log += "d"; };
    made->destructor = [](RuntimeObject*) { log += "D"; };
    made->finalizer = [](RuntimeObject*) { log += "F"; };
    return made;
  }();
  log.clear();
  RuntimeObject* object = RuntimeNewObject(derived);
  EXPECT_EQ(log, "bd");
  EXPECT_EQ(object->referenceCount, 1);
  EXPECT_EQ(GetActiveObjectListHead(), object);
  RuntimeLockObject(object);
  RuntimeUnlockObject(object);
  EXPECT_EQ(log, "bd");
  RuntimeUnlockObject(object);
  // Both destructors, the derived one first, run before either finalizer.
  EXPECT_EQ(log, "bdDBFf");
}

// Destructors run at the moment of the release; finalizers wait until the current object is gone, the newest first.
TEST(Objects, ReleasedWhileAnotherIsFinalized) {
  static RuntimeClass* list = [] {
    RuntimeClass* made = NewClass("List");
    made->destructor = [](RuntimeObject* self) { log += "D" + std::to_string(reinterpret_cast<Node*>(self)->value); };
    made->finalizer = [](RuntimeObject* self) {
      auto* node = reinterpret_cast<Node*>(self);
      // Comes before the log entry, so that the log shows which of the next node's functions run
      // inside this finalizer.
      RuntimeUnlockObject(node->next);
      log += "F" + std::to_string(node->value);
    };
    return made;
  }();
  auto chain = [](int length) {
    RuntimeObject* head = nullptr;
    // Built from the tail, so the head gets the value 1. Each node takes over the reference to the
    // one made before it, which leaves the caller just the head's.
    for (int i = length; i > 0; --i) {
      auto* node = reinterpret_cast<Node*>(RuntimeNewObject(list));
      node->value = i, node->next = head, head = &node->object;
    }
    return head;
  };
  log.clear();
  RuntimeUnlockObject(chain(3));
  // D1 runs, then the finalizer of 1 releases 2: D2 runs at once, while the finalizer of 2 waits
  // until F1 is logged. Likewise D3 comes before F2, and F3 is last.
  EXPECT_EQ(log, "D1D2F1D3F2F3");
  RuntimeUnlockObject(chain(300'000));  // needs no deep stack
}

// As in "Sub Destructor(): next = Nil". From some hundred deep on destructors wait for those around them.
TEST(Objects, ReleasedByDestructorsInsideEachOther) {
  static int32_t destroyed, mostDepth;
  static RuntimeObject* seen;
  static RuntimeClass* node = [] {
    RuntimeClass* made = NewClass("Linked");
    made->destructor = [](RuntimeObject* self) {
      static int32_t depth;
      [[maybe_unused]] volatile char locals[4000];  // 200 of them don't fit onto a thread's stack
      locals[0] = 0;
      mostDepth = std::max(mostDepth, ++depth);
      ++destroyed;
      RuntimeUnlockObject(std::exchange(reinterpret_cast<Node*>(self)->next, nullptr));
      --depth;
    };
    return made;
  }();
  static auto release = [](int length) {
    RuntimeObject* head = nullptr;
    for (int i = 0; i < length; ++i) {
      auto* made = reinterpret_cast<Node*>(RuntimeNewObject(node));
      made->next = head;
      head = &made->object;
    }
    destroyed = mostDepth = 0;
    RuntimeUnlockObject(head);
    return destroyed;
  };
  EXPECT_EQ(release(100), 100);
  EXPECT_EQ(mostDepth, 100);
  EXPECT_EQ(release(300'000), 300'000);
  // Nesting ends at 200 at the latest. The next object opens a queue, and those after it run from
  // there one by one, so the depth is 201 at most, well below this bound.
  EXPECT_LT(mostDepth, 1000);
  static Object thread;
  thread = NewThread([] { release(20'000); });
  threadRun(thread.get());
  LetThreadsRun(5);
  thread = {};
  // Counted within the thread, so it also shows that the thread has finished its release.
  EXPECT_EQ(destroyed, 20'000);

  // One that somebody takes up while it waits lives on, and its destructor waits for the next time.
  static RuntimeClass* taker = [] {
    RuntimeClass* made = NewClass("Taker");
    made->destructor = [](RuntimeObject* self) {
      RuntimeObject* next = std::exchange(reinterpret_cast<Node*>(self)->next, nullptr);
      // Made while `next` is still referenced. If the release destroys it at once, the weak
      // reference is empty afterwards; if it has to wait, the weak reference still leads to it,
      // and locking raises its count to 2.
      const WeakReference reference(next);
      RuntimeUnlockObject(next);
      if (reference.get()) seen = RuntimeLockObject(reference.get());
    };
    return made;
  }();
  RuntimeObject* chain = RuntimeNewObject(node);
  for (int i = 0; i < 1000; ++i) {
    RuntimeObject* made = RuntimeNewObject(taker);
    reinterpret_cast<Node*>(made)->next = chain;
    chain = made;
  }
  RuntimeUnlockObject(chain);
  ASSERT_TRUE(seen);
  // The queue has dropped its own reference without running the destructor, which leaves the one
  // in `seen`. Each round below then releases the rest of the chain, until no more is taken up.
  EXPECT_EQ(seen->referenceCount, 1);
  while (seen) RuntimeUnlockObject(std::exchange(seen, nullptr));
}

// Only the owner's own fields wait for it, not what other code releases meanwhile.
TEST(Objects, ReleasedByOthersWhileOneIsFinalized) {
  static RuntimeClass* plain = [] {
    RuntimeClass* made = NewClass("Plain");
    made->finalizer = [](RuntimeObject*) { log += "."; };
    return made;
  }();
  static void (*meanwhile)();
  static RuntimeClass* field = [] {
    RuntimeClass* made = NewClass("Field");
    made->destructor = [](RuntimeObject*) { meanwhile(); };
    made->finalizer = [](RuntimeObject*) { log += "F"; };
    return made;
  }();
  static RuntimeObject* itsField;
  static RuntimeClass* owner = [] {
    RuntimeClass* made = NewClass("Owner");
    made->finalizer = [](RuntimeObject*) {
      // Either the finalizer releases a field, whose destructor calls `meanwhile`, or it calls
      // `meanwhile` itself. "O" is logged at its end, so whatever comes after that has waited.
      itsField ? RuntimeUnlockObject(std::exchange(itsField, nullptr)) : meanwhile();
      log += "O";
    };
    return made;
  }();
  static RuntimeEventHandler release = [](RuntimeObject*) { RuntimeUnlockObject(RuntimeNewObject(plain)); };
  static Object thread;
  thread = NewThread([] {
    // One plain object per turn, three in all, which gives the three dots.
    for (int i = 0; i < 3; ++i) release(nullptr), DispatchRuntimeThreads();
  });
  // In the first case the owner's finalizer releases the field, whose destructor drops a plain
  // object. DestroyNow has set running.finalizing aside, so that object is finalized inside,
  // giving ".", then "d". The field itself waits for the owner: "O", then "F".
  struct {
    const char* what;
    bool byField;
    void (*meanwhile)();
    const char* want;
  } cases[] = {
      {"a destructor", true, [] { release(nullptr), log += "d"; }, ".dOF"},
      {"an event", false, [] { CallApplication(release, thread.get()), log += "e"; }, ".eO"},
      {"another thread", false, [] { threadRun(thread.get()), LetThreadsRun(5), log += "t"; }, "...tO"},
      {"another thread", true, [] { threadRun(thread.get()), LetThreadsRun(5), log += "t"; }, "...tOF"},
  };
  for (auto& c : cases) {
    log.clear();
    meanwhile = c.meanwhile;
    if (c.byField) itsField = RuntimeNewObject(field);
    RuntimeUnlockObject(RuntimeNewObject(owner));
    EXPECT_EQ(log, c.want) << c.what;
  }
  thread = {};
}

TEST(Objects, DestructorThatKeepsItsObject) {
  static RuntimeClass* base = [] {
    RuntimeClass* made = NewClass("Kept");
    made->destructor = [](RuntimeObject*) { log += "B"; };
    return made;
  }();
  static RuntimeClass* phoenix = [] {
    RuntimeClass* made = NewClass("Phoenix", base);
    made->destructor = [](RuntimeObject* self) {
      log += "D";
      // Only the first time: `kept` stays set, so the second release goes through.
      if (!kept) kept = RuntimeLockObject(self);
    };
    return made;
  }();
  log.clear();
  kept = nullptr;
  // The destructor raises the count from 1 to 2, so the base's destructor is skipped and one
  // reference remains.
  RuntimeUnlockObject(RuntimeNewObject(phoenix));
  ASSERT_TRUE(kept);
  EXPECT_EQ(kept->referenceCount, 1);
  EXPECT_EQ(log, "D");
  RuntimeUnlockObject(kept);
  // The second release starts from the derived class again, and now reaches the base.
  EXPECT_EQ(log, "DDB");
}

TEST(Objects, CountOfZeroIsNeverCounted) {
  static RuntimeClass* plain = NewClass("Static");
  RuntimeObject* object = RuntimeNewObject(plain);
  object->referenceCount = 0;
  RuntimeLockObject(object);
  EXPECT_EQ(object->referenceCount, 0);
  RuntimeUnlockObject(object);
  EXPECT_EQ(GetActiveObjectListHead(), object);
  object->referenceCount = 1;
  RuntimeUnlockObject(object);
}

TEST(Classes, InheritTheirTables) {
  static RuntimeClass* shape = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 1, 1, 2, 1, 1);
    made->methods[0].code = reinterpret_cast<RuntimeFunction>(RuntimeNewObject);
    made->properties[0].parameter = 40;
    reinterpret_cast<RuntimeInterfaceEntry*>(made + 1)->interfaceClass = made;
    return made;
  }();
  static RuntimeClass* circle = [] {
    // Room for three methods: the first is inherited, the others stay empty. Having no member
    // functions, though the superclass has one, is not reported.
    RuntimeClass* made = RuntimeNewClass(shape, 3, 2, 2, 0, 4);
    EXPECT_EQ(GetClassListHead(), made);
    EXPECT_EQ(made->next, shape);
    return made;
  }();
  EXPECT_EQ(circle->super, shape);
  EXPECT_EQ(circle->methodCount, 3);
  EXPECT_EQ(circle->methods[0].code, shape->methods[0].code);
  EXPECT_EQ(circle->methods[2].code, nullptr);
  EXPECT_EQ(circle->memberFunctionCount, 0);
  EXPECT_EQ(circle->propertyCount, 4);
  EXPECT_EQ(circle->properties[0].parameter, 40);
  EXPECT_EQ(reinterpret_cast<RuntimeInterfaceEntry*>(circle + 1)->interfaceClass, shape);
  EXPECT_EQ(RuntimeNewVtable(0), nullptr);
}

TEST(Classes, WithFewerEntriesThanTheirSuperclassAreReported) {
  static RuntimeClass* base = RuntimeNewClass(nullptr, 2, 0, 0, 0, 0);
  static RuntimeClass* smaller = [] {
    RuntimeClass* made = RuntimeNewClass(base, 1, 0, 0, 0, 0);
    auto alerts = TakeAlerts();
    EXPECT_EQ(alerts.size(), 1u);
    EXPECT_NE(
        alerts.at(0).find("RuntimeObjectFoundation:166\rFailure Condition: out->methodCount >= base->methodCount"),
        std::string::npos);
    return made;
  }();
  // The class is made all the same, with the one method that fits.
  EXPECT_EQ(smaller->methodCount, 1);
}

TEST(Casts, FollowClassesAndInterfaces) {
  static RuntimeClass* printable = NewClass("Printable");
  printable->isAnInterface = 1;
  static RuntimeClass* base = NewClass("CastBase");
  static RuntimeClass* derived = [] {
    RuntimeClass* made = RuntimeNewClass(base, 0, 1, 0, 0, 0);
    made->instanceSize = sizeof(Node);
    static RuntimeEntry methods[1];
    *reinterpret_cast<RuntimeInterfaceEntry*>(made + 1) = {printable, 1, methods};
    return made;
  }();
  static RuntimeClass* generic = NewClass("OLEObject");
  // `direct` sits right below OLEObject and so accepts a generic object; `grandchild` is one class
  // further down and doesn't.
  static RuntimeClass* direct = NewClass("Sheet", generic);
  static RuntimeClass* grandchild = NewClass("Chart", direct);

  Object some = Object::Adopt(RuntimeNewObject(derived));
  Object ole = Object::Adopt(RuntimeNewObject(generic));
  struct {
    RuntimeObject* object;
    RuntimeClass* wanted;
    bool fits;
  } cases[] = {{some.get(), base, true},     {some.get(), derived, true}, {some.get(), printable, true},
               {some.get(), generic, false}, {ole.get(), direct, true},   {ole.get(), grandchild, false},
               {ole.get(), printable, false}};
  for (auto& c : cases) {
    // Goes at the end of each round, which brings the object back to one reference for the next
    // case.
    Object cast;
    EXPECT_EQ(Caught([&] { cast = Object::Adopt(RuntimeCheckCast(c.object, c.wanted)); }),
              c.fits ? "" : "IllegalCastException")
        << &c - cases;
    EXPECT_EQ(cast.get(), c.fits ? c.object : nullptr) << &c - cases;
    EXPECT_EQ(c.object->referenceCount, c.fits ? 2 : 1) << &c - cases;
  }
  EXPECT_TRUE(RuntimeObjectIsa(some.get(), nullptr));
  EXPECT_FALSE(RuntimeObjectIsa(nullptr, base));
  // With no class wanted no reference is added, so there is none to adopt.
  EXPECT_EQ(RuntimeCheckCast(some.get(), nullptr), some.get());
  EXPECT_EQ(some->referenceCount, 1);

  EXPECT_TRUE(RuntimeLookupInterfaceVtable(some.get(), printable));
  struct {
    RuntimeObject* object;
    RuntimeClass* interfaceClass;
    const char* raises;
  } lookups[] = {{nullptr, printable, "NilObjectException"},
                 {some.get(), nullptr, "NilObjectException"},
                 {some.get(), base, "IllegalCastException"},
                 {ole.get(), printable, "IllegalCastException"}};
  for (auto& c : lookups) {
    EXPECT_EQ(Caught([&] { EXPECT_EQ(RuntimeLookupInterfaceVtable(c.object, c.interfaceClass), nullptr); }), c.raises);
  }
}

// As a program does that reads "register your classes" and calls both.
TEST(Classes, AreRegisteredOnce) {
  static RuntimeClass* made = NewClass("Twice");
  RuntimeRegisterClass(made);
  int count = 0;
  // The bound ends the walk if registering again had linked the class to itself; it would then be
  // counted 1000 times, not once.
  for (RuntimeClass* each = GetClassListHead(); each && count < 1000; each = each->next) count += each == made;
  EXPECT_EQ(count, 1);
}

TEST(Objects, WithoutMemoryRaise) {
  static RuntimeClass* large = [] {
    RuntimeClass* made = NewClass("Large");
    made->instanceSize = 4000;
    return made;
  }();
  // Starts once the class exists, so that what lacks memory is the object.
  FailingMemory memory(1);
  EXPECT_EQ(Caught([] { EXPECT_EQ(RuntimeNewObject(large), nullptr); }), "NilObjectException");
}

TEST(Objects, OfNoClassRaise) {
  EXPECT_EQ(Caught([] { EXPECT_EQ(RuntimeNewObject(nullptr), nullptr); }), "NilObjectException");
}
}  // namespace
}  // namespace qz
