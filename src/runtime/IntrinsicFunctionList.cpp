// Apart from everything else, because here each function is declared without its signature: only its address is taken.
// Weakly, so that one which isn't built yet is null.
#include "runtime/IntrinsicFunctionList.h"

extern "C" {
#define FUNCTION(declaration, name) __attribute__((weak)) void name();
#define UNBOUND(declaration, name)
#include "runtime/IntrinsicFunctions.inc"
#undef FUNCTION
#undef UNBOUND
}

namespace qz {
namespace {
constexpr IntrinsicFunction kFunctions[] = {
#define FUNCTION(declaration, name) {declaration, name, #name},
#define UNBOUND(declaration, name) {declaration, nullptr, #name},
#include "runtime/IntrinsicFunctions.inc"
};
}  // namespace

std::span<const IntrinsicFunction> IntrinsicFunctionList() { return kFunctions; }
}  // namespace qz
