// Finding a function by its name as a plug-in does, beside dlsym on the library itself.
#include <dlfcn.h>

#include <cstdlib>
#include <vector>

#include "bench.h"
#include "qzruntime/plugins/resolver.h"

namespace {
constexpr const char* kNames[] = {
#define ENTRY(name, ...) #name,
#define ALIAS(name, function, ...) #name,
#include "../src/runtime/relocentry.inc"
};
}  // namespace

void BenchEntries() {
  Dl_info library;
  if (!dladdr(reinterpret_cast<void*>(ResolverPPC), &library)) abort();
  void* handle = dlopen(library.dli_fname, RTLD_NOW | RTLD_NOLOAD);
  std::vector<const char*> known;
  for (const char* name : kNames)
    if (ResolverPPC(name) && dlsym(handle, name)) known.push_back(name);
  Report("find an entry point", MeasureEach(known, ResolverPPC), "dlsym",
         MeasureEach(known, [&](const char* name) { return dlsym(handle, name); }));
  dlclose(handle);
}
