#include "runtime/notifiers.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/Subclass.h"

namespace qz {
namespace {
ActionNotifierHandler notifier;
std::vector<RuntimeObject*> told;
RuntimeObject* leaving;

TEST(ActionNotifierHandler, TellsTheNewestFirst) {
  static RuntimeClass* const itsClass =
      Implementing("Listener", ActionNotificationReceiverClass(), "PerformAction", [](RuntimeObject* self) {
        told.push_back(self);
        notifier.RemoveHandler(leaving);
      });
  RuntimeObject* listeners[3];
  for (RuntimeObject*& each : listeners) {
    each = RuntimeNewObject(itsClass);
    notifier.AddHandler(each);
    RuntimeUnlockObject(each);  // the notifier holds it
  }
  leaving = nullptr;
  notifier.PerformAction();
  EXPECT_EQ(told, (std::vector{listeners[2], listeners[1], listeners[0]}));

  told.clear();
  leaving = listeners[1];  // removed by the first that is told, before its own turn
  notifier.PerformAction();
  EXPECT_EQ(told, (std::vector{listeners[2], listeners[0]}));
  told = {};
  notifier.Clear();
}
}  // namespace
}  // namespace qz
