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

// For the owners of large blocks: how many bytes one has from the heap before a change, and after it. The heap keeps
// free memory as long as something behind it is in use, and something always is. So it is asked to give it back
// whenever more than a third of what was counted has gone, and 32 MB: that takes milliseconds. Blocks below 32 KB don't
// count, nor do those of 32 MB and more, which go back by themselves.
void CountLargeMemory(size_t before, size_t after);

// Where the executable is loaded: a variable lies there plus the value of its symbol.
uintptr_t ExecutableBase();
}  // namespace qz
