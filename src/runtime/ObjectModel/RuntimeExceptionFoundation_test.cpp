#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "platform/coroutine.h"
#include "qzruntime/runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/CallApplication.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Memory.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
int unhandled;

class Exceptions : public testing::Test {
 protected:
  Exceptions() {
    unhandled = 0;
    SetUnhandledExceptionHook([](RuntimeObject*) { ++unhandled; });
  }
  ~Exceptions() override { SetUnhandledExceptionHook(nullptr); }

  Object first = Object::Adopt(CreateInstance(KeyNotFoundExceptionClass()));
  Object second = Object::Adopt(CreateInstance(TypeMismatchExceptionClass()));
};

// What the function raises, as a Try around it finds it.
__attribute__((noinline)) Object Catch(void (*function)()) {
  RuntimeHandler handler;
  RuntimeOpenHandler(&handler);
  function();
  RuntimeCloseHandler(&handler);
  return Object::Adopt(handler.caught);
}

TEST_F(Exceptions, ReachTheInnermostRecordAndPassOn) {
  RuntimeHandler outer, inner;
  RuntimeOpenHandler(&outer);
  RuntimeOpenHandler(&inner);
  RuntimeRaiseException(first.get());
  EXPECT_EQ(inner.caught, first.get());
  EXPECT_EQ(outer.caught, nullptr);
  EXPECT_EQ(first->referenceCount, 2);

  RuntimeCloseHandler(&inner);
  RuntimeReraiseException(inner.caught);
  RuntimeRaiseException(second.get());  // a destructor on the way out: must not replace the first
  RuntimeUnlockObject(inner.caught);
  EXPECT_EQ(outer.caught, first.get());
  RuntimeCloseHandler(&outer);
  RuntimeUnlockObject(outer.caught);
  EXPECT_EQ(first->referenceCount, 1);
  EXPECT_EQ(second->referenceCount, 1);
  EXPECT_EQ(unhandled, 0);
}

TEST_F(Exceptions, WithoutARecordAskTheHook) {
  RuntimeRaiseException(first.get());
  EXPECT_EQ(unhandled, 1);
  RuntimeRaiseException(nullptr);
  EXPECT_EQ(unhandled, 1);
}

// A dialog inside a Try: its first event's exception waits for the Try, the next event's has nobody to go to.
TEST_F(Exceptions, OfALaterEventAreNotDropped) {
  static RuntimeObject* raised;
  RuntimeEventHandler click = [](RuntimeObject*) { RuntimeRaiseException(raised); };
  Object button = first;
  RuntimeHandler around;
  RuntimeOpenHandler(&around);
  raised = first.get();
  CallApplication(click, button.get());
  RuntimeRaiseException(second.get());
  EXPECT_EQ(unhandled, 0);
  raised = second.get();
  CallApplication(click, button.get());
  EXPECT_EQ(unhandled, 1);
  RuntimeRaiseException(second.get());  // no event's: the dialog cleans up
  EXPECT_EQ(unhandled, 1);
  EXPECT_EQ(around.caught, first.get());
  RuntimeCloseHandler(&around);
  RuntimeUnlockObject(around.caught);
}

TEST_F(Exceptions, CallApplicationHoldsTheObject) {
  static RuntimeObject* held;
  held = CreateInstance(KeyNotFoundExceptionClass());
  RuntimeBooleanEventHandler release = [](RuntimeObject* self) -> uint8_t {
    RuntimeUnlockObject(std::exchange(held, nullptr));
    return self->referenceCount == 1;
  };
  EXPECT_TRUE(CallApplication(release, held).result);
}

TEST_F(Exceptions, CallApplicationTellsWhenTheyLeaveTheHandler) {
  RuntimeEventHandler raising = [](RuntimeObject* self) { RuntimeRaiseException(self); };
  RuntimeEventHandler catching = [](RuntimeObject* self) { CatchException([&] { RuntimeRaiseException(self); }); };
  static RuntimeEventHandler within;
  RuntimeEventHandler nested = [](RuntimeObject* self) { EXPECT_TRUE(CallApplication(within, self).raised); };
  within = raising;
  auto check = [&] {
    EXPECT_TRUE(CallApplication(raising, first.get()).raised);
    EXPECT_FALSE(CallApplication(catching, first.get()).raised);
  };
  check();  // nobody catches it
  EXPECT_EQ(unhandled, 1);
  EXPECT_FALSE(CallApplication(nested, first.get()).raised);
  EXPECT_EQ(unhandled, 2);
  CatchException([&] {
    check();
    check();  // the first one still waits
  });
  EXPECT_EQ(unhandled, 3);
}

TEST_F(Exceptions, AreShownToTheMonitorBeforeTheyAreDelivered) {
  static std::vector<RuntimeObject*> shown;
  static RuntimeHandler handler;
  RuntimeOpenHandler(&handler);
  SetExceptionMonitor([](RuntimeObject* exception) {
    EXPECT_EQ(handler.caught, nullptr);
    shown.push_back(exception);
  });
  RuntimeRaiseException(first.get());
  RuntimeRaiseException(second.get());  // is dropped
  SetExceptionMonitor(nullptr);
  RuntimeCloseHandler(&handler);
  RuntimeUnlockObject(handler.caught);
  EXPECT_EQ(std::exchange(shown, {}), std::vector{first.get()});
}

// ---- The Stack ----

using Names = std::vector<std::string>;

Names StackOf(const Object& exception, size_t most = 1000) {
  auto stack = ArrayReference::Adopt(RuntimeExceptionStack(exception.get()));
  Names names;
  for (stringStorage* each : Elements<stringStorage*>(stack.get()))
    if (names.size() < most) names.emplace_back(Bytes(each));
  return names;
}

// Functions of the application. They do something after the call, as compiled ones do.
RuntimeObject* again;
int32_t calls;
#define COMPILED __attribute__((noinline)) void
COMPILED Index() { RaiseOutOfBoundsException(), ++calls; }
COMPILED UseNil() { RuntimeNilObject(), ++calls; }
COMPILED Raise() { RuntimeRaiseException(again), ++calls; }
COMPILED Cast() { RuntimeLookupInterfaceVtable(again, again->runtimeClass), ++calls; }
COMPILED Library() { (void)RaiseOutOfMemory(); }
COMPILED LibraryInVoid() { return void(RaiseOutOfMemory()); }
COMPILED LibraryWithText() { (void)RaiseExceptionClassWMessage(KeyNotFoundExceptionClass(), "", 0); }
COMPILED Load() { RuntimeRaiseFunctionNotFoundException(nullptr, nullptr), ++calls; }
COMPILED Outer() { Index(), ++calls; }

TEST_F(Exceptions, NameTheFunctionsThatRanWhenTheyWereRaised) {
  again = first.get();
  struct {
    void (*function)();
    Names want;
  } cases[] = {
      {Index, {"Index", "Catch"}},
      {UseNil, {"UseNil", "Catch"}},
      {Raise, {"Raise", "Catch"}},
      {Cast, {"RuntimeLookupInterfaceVtable", "Cast"}},
      {Library, {"Library", "Catch"}},
      {LibraryInVoid, {"LibraryInVoid", "Catch"}},
      {LibraryWithText, {"LibraryWithText", "Catch"}},
      {Load, {"Load", "Catch"}},
      {Outer, {"Index", "Outer"}},
  };
  for (auto& c : cases) EXPECT_EQ(StackOf(Catch(c.function), 2), c.want);

  Names whole = StackOf(Catch(Outer));
  EXPECT_EQ(std::count(whole.begin(), whole.end(), "main"), 1);
  EXPECT_EQ(StackOf(first = Object::Adopt(CreateInstance(EndExceptionClass()))), Names());  // not raised yet
}

TEST_F(Exceptions, KeepTheStackOfTheLastRaise) {
  again = first.get();
  Catch(Raise);
  auto held = ArrayReference::Adopt(RuntimeExceptionStack(first.get()));
  Catch([] { RuntimeReraiseException(again); });
  EXPECT_EQ(ArrayReference::Adopt(RuntimeExceptionStack(first.get())).get(), held.get());
  RuntimeHandler handler;
  RuntimeOpenHandler(&handler);
  RuntimeRaiseException(second.get());
  Outer();
  RuntimeRaiseException(first.get());  // dropped
  RuntimeCloseHandler(&handler);
  RuntimeUnlockObject(handler.caught);
  EXPECT_EQ(StackOf(first, 1), Names{"Raise"});

  Catch([] { Raise(), ++calls; });
  EXPECT_NE(ArrayReference::Adopt(RuntimeExceptionStack(first.get())).get(), held.get());
  EXPECT_EQ(Bytes(Elements<stringStorage*>(held.get())[1]), "Catch");  // the application's own
}

TEST_F(Exceptions, EndTheirStackWithTheThread) {
  static Object caught;
  Coroutine* thread = Coroutine::New(
      [](void* main) {
        caught = Catch(Outer);
        return static_cast<Coroutine*>(main);
      },
      Coroutine::Current(), 256 * 1024);
  thread->SwitchTo();
  delete thread;
  Names names = StackOf(std::exchange(caught, {}));
  EXPECT_EQ(Names(names.begin(), names.begin() + 3), (Names{"Index", "Outer", "Catch"}));
  EXPECT_EQ(std::count(names.begin(), names.end(), "main"), 0);
}

TEST_F(Exceptions, AreRaisedWithoutMemory) {
  std::vector<Object> caught;
  FailingMemory memory(1);
  do {
    caught.push_back(Catch(Library));
    ASSERT_TRUE(ObjectIsa(caught.back().get(), OutOfMemoryExceptionClass()));
    ASSERT_LT(caught.size(), 10'000u);
  } while (caught.back()->referenceCount);
}
}  // namespace
}  // namespace qz
