#include "runtime/relocentry.h"
namespace qz {
static StringMap<const RelocEntry*>& M() {
  static auto& m = *new StringMap<const RelocEntry*>;
  return m;
}
__attribute__((weak)) const RelocEntry* resolveRelocEntry(const MapKey& name) {
  const RelocEntry* e = nullptr;
  M().Lookup(name, e);
  return e;
}
__attribute__((weak)) void AddRelocEntry(const char* name, RuntimeFunction f) {
  if (f && !resolveRelocEntry(name)) M().Add(name, new RelocEntry{name, f, 0, 0});
}
}  // namespace qz
