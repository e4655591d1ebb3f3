#include "platform/blocks.h"

#include <malloc.h>
#include <sanitizer/asan_interface.h>
#include <sys/mman.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <unordered_map>

#include "platform/ownmemory.h"

namespace qz {
namespace {
constexpr size_t kPage = 4096;

#ifdef __SANITIZE_ADDRESS__
constexpr size_t kLarge = SIZE_MAX;  // the sanitizer watches over the C library's blocks
#else
constexpr size_t kLarge = 64 << 10;
#endif

// Where `new` finds no memory it asks for kept blocks, which would change the list that needs it.
template <class T>
struct PlainAllocator {
  using value_type = T;
  PlainAllocator() = default;
  template <class Other>
  PlainAllocator(const PlainAllocator<Other>&) {}
  T* allocate(size_t count) {
    void* block = calloc(count, sizeof(T));
    if (!block) throw std::bad_alloc();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, size_t) { free(block); }
  bool operator==(const PlainAllocator&) const = default;
};

// Large blocks, each in a mapping of its own. They begin with a page, as few of the C library's do.
class Mappings {
 public:
  size_t RoomOf(void* block) const {  // 0: it is the C library's
    if (reinterpret_cast<uintptr_t>(block) % kPage) return 0;
    const auto found = rooms_.find(block);
    return found == rooms_.end() ? 0 : found->second;
  }

  void* Map(size_t size) {  // cleared; null without memory
    const size_t room = RoundUp(size);
    void* block = mmap(nullptr, room, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (block == MAP_FAILED) return nullptr;
    UseLargePages(block, room);
    if (Note(block, room)) return block;
    munmap(block, room);
    return nullptr;
  }

  void* Resize(void* block, size_t size) {  // null, and it stays, without memory
    const size_t before = RoomOf(block), room = RoundUp(size);
    if (room == before) return block;
    void* resized = mremap(block, before, room, MREMAP_MAYMOVE);
    if (resized == MAP_FAILED) return nullptr;
    auto node = rooms_.extract(block);
    node.key() = resized;
    node.mapped() = room;
    rooms_.insert(std::move(node));
    return resized;
  }

  void Unmap(void* block) {
    munmap(block, RoomOf(block));
    rooms_.erase(block);
  }

 private:
  static size_t RoundUp(size_t size) { return (size + kPage - 1) / kPage * kPage; }
  bool Note(void* block, size_t room) {
    try {
      return rooms_.emplace(block, room).second;
    } catch (const std::bad_alloc&) {
      return false;
    }
  }

  std::unordered_map<void*, size_t, std::hash<void*>, std::equal_to<>, PlainAllocator<std::pair<void* const, size_t>>>
      rooms_;
};
Mappings& AllMappings() {
  static auto& mappings = *new Mappings;
  return mappings;
}

// Free blocks that the next requests can have, the last released one first.
class KeptBlocks {
 public:
  void* Take(size_t size) {  // null where none fits well
    if (size < kSmallest / 2) return nullptr;
    for (size_t i = count_; i-- > 0;) {
      auto [block, room] = blocks_[i];
      if (room < size || room / 2 > size) continue;
      Remove(i);
      ASAN_UNPOISON_MEMORY_REGION(block, room);
      return block;
    }
    return nullptr;
  }
  bool Keep(void* block, size_t room) {
    if (room < kSmallest || room > kMost) return false;
    while (count_ == std::size(blocks_) || held_ + room > kMost) FreeOldest();
    blocks_[count_++] = {block, room};
    held_ += room;
    ASAN_POISON_MEMORY_REGION(block, room);
    return true;
  }
  bool FreeAll() {
    const bool hasAny = count_ > 0;
    while (count_) FreeOldest();
    return hasAny;
  }

 private:
  static constexpr size_t kSmallest = 32 << 10, kMost = 64 << 20;
  struct Block {
    void* block;
    size_t room;
  };

  void Remove(size_t i) {
    held_ -= blocks_[i].room;
    std::copy(blocks_ + i + 1, blocks_ + count_--, blocks_ + i);
  }
  void FreeOldest() {
    auto [block, room] = blocks_[0];
    Remove(0);
    ASAN_UNPOISON_MEMORY_REGION(block, room);
    ReturnBlock(block);
  }

  Block blocks_[1000];  // the oldest first
  size_t count_ = 0, held_ = 0;
} keptBlocks;
}  // namespace

// The system has a limit for the number of mappings, beyond which the C library still has room.
static void* AskSystem(size_t size) {
  void* mapped = size >= kLarge ? AllMappings().Map(size) : nullptr;
  return mapped ? mapped : malloc(size);
}

void* AllocateBlock(size_t size) {
  void* kept = keptBlocks.Take(size);
  return kept ? kept : AskSystem(size);
}

void* AllocateClearedBlock(size_t size) {
  void* mapped = size >= kLarge ? AllMappings().Map(size) : nullptr;
  return mapped ? mapped : calloc(size, 1);
}

void* ResizeBlock(void* block, size_t size) {
  const size_t mapped = AllMappings().RoomOf(block);
  if (mapped && size >= kLarge) return AllMappings().Resize(block, size);
  if (!mapped && size < kLarge) return realloc(block, size);
  void* moved = AskSystem(size);
  if (!moved) return nullptr;
  memcpy(moved, block, std::min(RoomOf(block), size));
  ReturnBlock(block);
  return moved;
}

void FreeBlock(void* block) {
  if (!keptBlocks.Keep(block, RoomOf(block))) ReturnBlock(block);
}

void ReturnBlock(void* block) { AllMappings().RoomOf(block) ? AllMappings().Unmap(block) : free(block); }

size_t RoomOf(void* block) {
  const size_t mapped = AllMappings().RoomOf(block);
  return mapped ? mapped : malloc_usable_size(block);
}

bool FreeKeptBlocks() { return keptBlocks.FreeAll(); }
}  // namespace qz
