#include "runtime/ObjectModel/ExceptionClasses.h"

#include <gtest/gtest.h>

#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
RuntimeClass* ClassFor(const char* name) { return RuntimeLookupClass(string(name).storage()); }

TEST(ExceptionClasses, AreFoundByNameAndCaughtAsTheirSuperclasses) {
  AddRuntimeExceptions();
  RuntimeClass* outOfBounds = ClassFor("OutOfBoundsException");
  static RuntimeClass* own =
      NewClass({.super = outOfBounds, .propertyCount = outOfBounds->propertyCount});  // the application's
  Object exception = Object::Adopt(RuntimeNewObject(own));
  EXPECT_TRUE(RuntimeObjectIsa(exception.get(), outOfBounds));
  EXPECT_TRUE(RuntimeObjectIsa(exception.get(), ClassFor("RuntimeException")));
  EXPECT_FALSE(RuntimeObjectIsa(exception.get(), ClassFor("ThreadAlreadyRunningException")));
  EXPECT_TRUE(IsRuntimeException(exception.get()));
  static RuntimeClass* other = NewClass({});
  EXPECT_FALSE(IsRuntimeException(Object::Adopt(RuntimeNewObject(other)).get()));
}

TEST(ExceptionClasses, CarryAMessageAndANumber) {
  Object caught =
      CatchException([] { RuntimeRaiseFunctionNotFoundException(string("Beep").storage(), string("libc").storage()); });
  ASSERT_TRUE(ObjectIsa(caught.get(), FunctionNotFoundExceptionClass()));
  const RuntimePropertyEntry* properties = caught->runtimeClass->properties;
  ASSERT_EQ(Bytes(properties[0].key), "Message%s%");
  auto getter = reinterpret_cast<stringStorage* (*)(RuntimeObject*, intptr_t)>(properties[0].getter);
  EXPECT_EQ(string::Adopt(getter(caught.get(), properties[0].parameter)).Bytes(), "Could not load Beep from libc");
}
}  // namespace
}  // namespace qz
