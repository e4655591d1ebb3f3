#include "qzruntime/ui/MDIWindow.h"

#include <gtest/gtest.h>

#include <string>

#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/KOVAstring.h"
#include "ui/application.h"

namespace qz {
namespace {
// What the language's property reads.
template <class Value>
Value Read(RuntimeObject* object, const char* property) {
  for (int32_t i = 0; i < object->runtimeClass->propertyCount; ++i) {
    const RuntimePropertyEntry& found = object->runtimeClass->properties[i];
    if (Bytes(found.key).starts_with(std::string(property) + "%"))
      return reinterpret_cast<Value (*)(RuntimeObject*, intptr_t)>(found.getter)(object, found.parameter);
  }
  ADD_FAILURE() << property;
  return {};
}

TEST(MDIWindow, KeepsWhatItIsTold) {
  auto application = Object::Adopt(CreateInstance(ApplicationClass()));
  auto frame = Object::Adopt(Read<RuntimeObject*>(application.get(), "MDIWindow"));
  ASSERT_TRUE(frame);
  enum { kLeft, kTop, kWidth, kHeight, kNone };
  for (int side : {kLeft, kTop, kWidth, kHeight, kNone}) EXPECT_EQ(MDIWindowPosGetter(frame.get(), side), 0) << side;
  EXPECT_EQ(Read<int32_t>(frame.get(), "MinWidth"), 64);
  EXPECT_EQ(Read<int32_t>(frame.get(), "MaxHeight"), 32000);
  EXPECT_TRUE(MDIWindowVisibleGetter(frame.get(), 0));

  MDIWindowPosSetter(frame.get(), kLeft, 10);
  MDIWindowPosSetter(frame.get(), kWidth, 100);
  MDIWindowPosSetter(frame.get(), kLeft, 50);
  MDIWindowPosSetter(frame.get(), kNone, 1);
  EXPECT_EQ(MDIWindowPosGetter(frame.get(), kLeft), 50);
  EXPECT_EQ(MDIWindowPosGetter(frame.get(), kWidth), 100);
}
}  // namespace
}  // namespace qz
