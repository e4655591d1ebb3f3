#include "system/OLEObject.h"

#include <gtest/gtest.h>

#include "qzruntime/system/OLEObject.h"
#include "qzruntime/system/RegistryItem.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "system/RegistryItem.h"

namespace qz {
namespace {
TEST(ClassesOfOtherPlatforms, CanBeMadeButNotUsed) {
  const auto object = Object::Adopt(CreateInstance(OLEObjectClass()));
  OLEObjectProgramIDConstructor(object.get(), string("Excel.Application").storage());
  const Object raised = CatchException([&] { OLEObjectInvokeNoReturnValue(object.get(), nullptr); });
  ASSERT_TRUE(raised);
  const auto* exception = Instance<RuntimeException>(raised.get());
  EXPECT_STREQ(CString(exception->message), "OLE not supported on this platform.");
  EXPECT_EQ(exception->errorNumber, 1);
  EXPECT_EQ(Object::Adopt(OLEObjectOperatorConvert(object.get())).get(), object.get());
  EXPECT_EQ(OLEObjectOperatorCompare(object.get(), object.get()), 0);

  const auto item = Object::Adopt(CreateInstance(RegistryItemClass()));
  EXPECT_EQ(Caught([&] { RegistryItemPathCtor(item.get(), nullptr, 1); }), "RegistryAccessErrorException");
}

TEST(OLEParameter, KeepsItsValueBesideAnArray) {
  const auto parameter = Object::Adopt(CreateInstance(OLEParameterClass()));
  const auto text = Object::Adopt(StringToVariant(string("x").storage()));
  OLEParameterValueSetter(parameter.get(), text.get());
  OLEParameterValueArraySetter(parameter.get(), nullptr);
  EXPECT_EQ(Object::Adopt(OLEParameterValueGetter(parameter.get())).get(), text.get());
}
}  // namespace
}  // namespace qz
