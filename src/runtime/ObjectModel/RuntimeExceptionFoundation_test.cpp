#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

#include <gtest/gtest.h>

#include "runtime/CallApplication.h"
#include "strings/KOVAstring.h"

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

  Object first = Object::Adopt(RuntimeNewObject(ExceptionClass("FirstException")));
  Object second = Object::Adopt(RuntimeNewObject(ExceptionClass("SecondException")));
};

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

TEST_F(Exceptions, CallApplicationHoldsTheObjectAndTellsWhenItIsGone) {
  static RuntimeObject* held;
  held = RuntimeNewObject(ExceptionClass("FirstException"));
  RuntimeBooleanEventHandler release = [](RuntimeObject* self) -> uint8_t {
    RuntimeUnlockObject(std::exchange(held, nullptr));
    return self->referenceCount == 1;
  };
  auto called = CallApplication(release, held);
  EXPECT_TRUE(called.result);
  EXPECT_TRUE(called.gone);
  EXPECT_FALSE(CallApplication(release, first.get()).gone);
}
}  // namespace
}  // namespace qz
