#include "runtime/IntrinsicFunctions.h"

#include "runtime/IntrinsicFunctionList.h"
#include "runtime/ObjectModel/MemberDeclaration.h"
#include "runtime/SimpleVector.h"
#include "runtime/alert.h"
#include "runtime/relocentry.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
SimpleVector<const IntrinsicFunction*>& Functions() {
  static auto& functions = *new SimpleVector<const IntrinsicFunction*>;
  return functions;
}
}  // namespace

void CreateIntrinsicFunctions() {
  if (!Functions().empty()) return;
  for (const IntrinsicFunction& each : IntrinsicFunctionList()) AddIntrinsicFunction(&each);
}

void AddIntrinsicFunction(const IntrinsicFunction* added) {
  if (!added) return FailedAssertion("IntrinsicFunctions", 0, "item");
  Functions().Append(added);
  AddRelocEntry(added->linkName, added->code);
}

int32_t CountIntrinsicFunctions() {
  CreateIntrinsicFunctions();
  return static_cast<int32_t>(Functions().mQtyItems);
}

const IntrinsicFunction* GetIntrinsicFunction(int32_t index) {
  return index >= 0 && index < CountIntrinsicFunctions() ? Functions()[static_cast<size_t>(index)] : nullptr;
}

const IntrinsicFunction* GetIntrinsicFunction(std::string_view name) {
  CreateIntrinsicFunctions();
  for (const IntrinsicFunction* each : Functions())
    if (ustrcmpi(ParseDeclaration(each->declaration).name, name) == 0) return each;
  return nullptr;
}
}  // namespace qz
