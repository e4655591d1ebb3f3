// For containers that hold something about texts. Their blocks come from the library's heap, and so never lie behind
// the texts in the C library's: that keeps a few small ones when they are released, and with them all that is free in
// front of them.
#pragma once
#include <algorithm>
#include <new>

#include "runtime/memory.h"

namespace qz {
template <class T>
struct HeapAllocator {
  using value_type = T;
  HeapAllocator() = default;
  template <class Other>
  HeapAllocator(const HeapAllocator<Other>&) {}

  [[nodiscard]] T* allocate(size_t count) {
    void* block = OSalloclen(SizeOf(count));
    if (!block) throw std::bad_alloc();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, size_t count) { OSfreelen(block, SizeOf(count)); }
  bool operator==(const HeapAllocator&) const = default;

 private:
  static constexpr size_t kLargestKept = 1032;  // by the C library
  static size_t SizeOf(size_t count) {
    const size_t size = count * sizeof(T);
    return size <= heap::kLargestSmall ? size : std::max(size, kLargestKept + 1);
  }
};
}  // namespace qz
