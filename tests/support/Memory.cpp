#include "support/Memory.h"

#include <cstddef>

namespace {
constexpr int kNever = -1;
int left = kNever;  // requests until the one that fails; 0 from then on
size_t refused;     // its size, while the library asks for the same again

bool IsRefused(size_t size) {
  if (left > 0 && --left == 0) refused = size;
  if (refused == size) return true;
  refused = 0;
  return false;
}
}  // namespace

// The linker sends the calls of malloc here, but not those of other libraries or of operator new.
extern "C" void* __real_malloc(size_t size);
extern "C" void* __wrap_malloc(size_t size) { return IsRefused(size) ? nullptr : __real_malloc(size); }

// Large blocks and the chunks for small ones come from elsewhere.
extern "C" void* __real__ZN2qz13AllocateBlockEm(size_t size);
extern "C" void* __wrap__ZN2qz13AllocateBlockEm(size_t size) {
  constexpr size_t kLarge = 64 << 10;
  return size >= kLarge && IsRefused(size) ? nullptr : __real__ZN2qz13AllocateBlockEm(size);
}
extern "C" void* __real__ZN2qz10MapForGoodEm(size_t size);
extern "C" void* __wrap__ZN2qz10MapForGoodEm(size_t size) {
  return IsRefused(size) ? nullptr : __real__ZN2qz10MapForGoodEm(size);
}

FailingMemory::FailingMemory(int request) { left = request; }
FailingMemory::~FailingMemory() {
  left = kNever;
  refused = 0;
}
bool FailingMemory::failed() const { return left == 0; }
