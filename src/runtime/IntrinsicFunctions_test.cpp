#include "runtime/IntrinsicFunctions.h"

#include <gtest/gtest.h>

#include "qzruntime/strings/basicstr.h"
#include "runtime/ObjectModel/MemberDeclaration.h"
#include "runtime/intrinsicClass.h"
#include "runtime/relocentry.h"
#include "strings/lineendings.h"

namespace qz {
namespace {
TEST(IntrinsicFunctions, AreFoundByNameAndPlace) {
  EXPECT_EQ(CountIntrinsicFunctions(), 261);
  EXPECT_STREQ(GetIntrinsicFunction("hex")->declaration, "Hex(value As Int8) As String");
  EXPECT_STREQ(GetIntrinsicFunction("Mid")->linkName, "StringDBCSMid2");
  EXPECT_EQ(GetIntrinsicFunction("LeftB")->code, reinterpret_cast<RuntimeFunction>(StringLeft));
  EXPECT_FALSE(GetIntrinsicFunction("Lefty"));
  EXPECT_FALSE(GetIntrinsicFunction(261));
  EXPECT_FALSE(GetIntrinsicFunction(-1));
  EXPECT_EQ(resolveRelocEntry("StringLeft")->function, reinterpret_cast<RuntimeFunction>(StringLeft));
  EXPECT_FALSE(resolveRelocEntry("_InitPluginEntrypoints"));
  addIntrinsicClass(EndOfLineClass());
  EXPECT_TRUE(resolveRelocEntry("RuntimeEndOfLine")) << "a class brings more than its members";

  int extending = 0;
  for (int32_t i = 0; i < 261; ++i) {  // each declaration is sound: otherwise it raises an alert
    MemberDeclaration member = ParseDeclaration(GetIntrinsicFunction(i)->declaration);
    extending += member.parameterCount && member.parameters[0].extends;
  }
  EXPECT_EQ(extending, 36);
}
}  // namespace
}  // namespace qz
