// This process's memory, at addresses that somebody else remembers: what they stand for may be gone.
#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>

namespace qz {
// False, and no harm is done, where not all of it is there or may be written.
bool ReadMemory(uintptr_t address, void* bytes, size_t count);
bool WriteMemory(uintptr_t address, const void* bytes, size_t count);

struct MemoryRegion {
  uintptr_t begin, end;
};
std::optional<MemoryRegion> RegionAround(uintptr_t address);  // what is in use without a gap; none: nothing is there

// For a new block: the system gives a large one page by page, when they are first used. In large pages that takes a
// fraction of the time. Small blocks stay as they are.
void UseLargePages(void* block, size_t size);

// Memory apart from the C library's heap: what stays there to the end keeps the heap from becoming smaller. It is
// cleared. Null without memory.
[[nodiscard]] void* MapForGood(size_t size);

// Where the executable is loaded: a variable lies there plus the value of its symbol.
uintptr_t ExecutableBase();
}  // namespace qz
