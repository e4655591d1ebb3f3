/*
 * Reads, writes and examines the memory of this process. ReadMemory and WriteMemory have the
 * kernel copy through Move, so a wrong address makes a call fail instead of ending the process.
 * They depend on the process id in `own`, which a fork handler renews in the child; the other
 * functions ask the system directly and share no state.
 */
#include "platform/ownmemory.h"

#include <link.h>
#include <pthread.h>
#include <sanitizer/lsan_interface.h>
#include <sys/mman.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cstdio>
#include <memory>

namespace qz {
namespace {
pid_t own = getpid();  // to ask the system each time takes half as long as the reading
// Without this, a forked child would go on with its parent's id and reach for the parent's memory.
// The variable exists to register the handler during initialization.
const bool followsForks = (pthread_atfork(nullptr, nullptr, [] { own = getpid(); }), true);

using Transfer = decltype(process_vm_readv);

// A transfer that stops partway returns a smaller count and is a failure too, though some bytes
// may have been copied by then.
bool Move(Transfer transfer, uintptr_t address, void* bytes, size_t count) {
  iovec ours = {bytes, count}, theirs = {reinterpret_cast<void*>(address), count};
  return transfer(own, &ours, 1, &theirs, 1, 0) == static_cast<ssize_t>(count);
}
}  // namespace

bool ReadMemory(uintptr_t address, void* bytes, size_t count) { return Move(process_vm_readv, address, bytes, count); }
bool WriteMemory(uintptr_t address, const void* bytes, size_t count) {
  return Move(process_vm_writev, address, const_cast<void*>(bytes), count);
}

void UseLargePages(void* block, size_t size) {
  constexpr size_t kPage = 4096, kLargePage = 2 << 20;
  // From 4 MiB on, a block holds at least one whole aligned page of 2 MiB, wherever it begins.
  if (size < 2 * kLargePage) return;
  // madvise wants an address at a page boundary: a block at 0x1010 skips 4080 bytes to 0x2000, an
  // aligned one skips none.
  const size_t skipped = -reinterpret_cast<uintptr_t>(block) % kPage;
  madvise(static_cast<char*>(block) + skipped, size - skipped, MADV_HUGEPAGE);
}

void* MapForGood(size_t size) {
  void* mapped = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (mapped == MAP_FAILED) return nullptr;
#ifdef __SANITIZE_ADDRESS__
  // LeakSanitizer doesn't search mapped memory by itself, and would report heap blocks to which
  // only this memory points.
  __lsan_register_root_region(mapped, size);
#endif
  return mapped;
}

std::optional<MemoryRegion> RegionAround(uintptr_t address) {
  std::unique_ptr<FILE, decltype(&fclose)> list(fopen("/proc/self/maps", "re"), fclose);
  MemoryRegion region = {0, 0};
  char line[8192];  // an address range, and the path of a file
  while (list && fgets(line, sizeof line, list.get())) {
    unsigned long begin, end;
    if (sscanf(line, "%lx-%lx", &begin, &end) != 2) continue;
    // The list ascends, so ranges that touch are joined. With 1000-2000, 2000-5000 and 7000-8000,
    // address 3000 gives 1000-5000, and the gap before 7000 ends the search.
    if (begin != region.end) {
      if (address < region.end) break;
      region.begin = begin;
    }
    region.end = end;
  }
  // For an address in a gap, such as 6000 above, the region is by now the one behind it, or the
  // last.
  if (address < region.begin || address >= region.end) return {};
  return region;
}

uintptr_t ExecutableBase() {
  uintptr_t base = 0;
  auto takeFirst = [](dl_phdr_info* info, size_t, void* found) {
    *static_cast<uintptr_t*>(found) = info->dlpi_addr;
    // Anything but zero ends the walk, and the first object is the executable itself.
    return 1;
  };
  dl_iterate_phdr(takeFirst, &base);
  return base;
}
}  // namespace qz
