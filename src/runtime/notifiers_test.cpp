#include "runtime/notifiers.h"

#include <gtest/gtest.h>

#include <vector>

#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
ActionNotifierHandler notifier;
std::vector<RuntimeObject*> told;
RuntimeObject* leaving;

// "Class Listener Implements actionNotificationReceiver", as it is compiled.
RuntimeClass* ListenerClass() {
  static RuntimeClass* const listener = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 0, 1, 0, 0, 0);
    made->name = string("Listener").Detach();
    RuntimeEntry* methods = RuntimeNewVtable(1);
    RuntimeEventHandler perform = [](RuntimeObject* self) {
      told.push_back(self);
      notifier.RemoveHandler(leaving);
    };
    methods[0] = {reinterpret_cast<RuntimeFunction>(perform), string("Listener.PerformAction%%o<Listener>").Detach()};
    *Interfaces(made) = {LookupObjectDefinition(ActionNotificationReceiverClass()), 1, methods};
    return made;
  }();
  return listener;
}

TEST(ActionNotifierHandler, TellsTheNewestFirst) {
  RuntimeObject* listeners[3];
  for (RuntimeObject*& each : listeners) {
    each = RuntimeNewObject(ListenerClass());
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
