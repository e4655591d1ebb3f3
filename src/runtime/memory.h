// The library's heap, and the purger that bounds its caches.
//
// Everything that compiled code can see lives in blocks from here. Blocks of 1 to 252 bytes come from free lists, one
// for each size in words of 8 bytes; larger ones from platform/blocks.h. A block from OSalloclen is released with the
// size that was asked for. Null means that there is no memory, or that 0 bytes were asked for.
#pragma once
#include <sanitizer/asan_interface.h>

#include <cstddef>

#include "qzruntime/runtime/memory.h"

namespace qz {
[[nodiscard]] void* OSalloc(size_t size);
void OSfree(void* block);
[[nodiscard]] void* OSresize(void* block, size_t size);  // it may move; null, and it stays, without memory
void* OSshrink(void* block, size_t size);                // gives back what is behind `size`; the block may move
size_t OSblocksize(void* block);                         // what a block from OSalloc has room for
int64_t CountLargeBlocks();                              // live blocks from OSalloc

namespace heap {
constexpr size_t kLargestSmall = 252;
struct FreeBlock {
  FreeBlock* next;
};
extern FreeBlock* freeBlocks[(kLargestSmall + 7) / 8 + 1];  // by size in words
void* Carve(size_t words);                                  // a new block of that size; null without memory
}  // namespace heap

[[nodiscard]] inline void* OSalloclen(size_t size) {
  if (size - 1 >= heap::kLargestSmall) return OSalloc(size);  // 0 wraps
  size_t words = (size + 7) / 8;
  heap::FreeBlock* block = heap::freeBlocks[words];
  if (block) [[likely]] {
    ASAN_UNPOISON_MEMORY_REGION(block, words * 8);
    heap::freeBlocks[words] = block->next;
  } else if (!(block = static_cast<heap::FreeBlock*>(heap::Carve(words)))) {
    return nullptr;
  }
  gTotalAllocLen = static_cast<int32_t>(gTotalAllocLen + static_cast<uint32_t>(size));  // wraps beyond 2 GB
  return block;
}

inline void OSfreelen(void* block, size_t size) {
  if (size - 1 >= heap::kLargestSmall) return OSfree(block);
  if (!block) return;
  size_t words = (size + 7) / 8;
  gTotalAllocLen = static_cast<int32_t>(gTotalAllocLen - static_cast<uint32_t>(size));
  auto* free = static_cast<heap::FreeBlock*>(block);
  free->next = heap::freeBlocks[words];
  heap::freeBlocks[words] = free;
  ASAN_POISON_MEMORY_REGION(block, words * 8);
}

// What caches may hold. Each budget has a purge list, ordered by use.
enum class Budget : uint8_t {
  kCommon,
  kDatabases,  // their blocks: the system keeps them as well, and a service reads all of them in time
};

// Base of cache objects whose memory can be made anew. When the listed objects hold more than the budget, the least
// recently used are purged, never the one that is being linked or marked. When memory is short all can be purged, also
// in the middle of any `new`.
class purgableObject {
 public:
  explicit purgableObject(Budget budget = Budget::kCommon) : budget_(budget) {}
  virtual ~purgableObject();
  purgableObject(const purgableObject&) = delete;
  purgableObject& operator=(const purgableObject&) = delete;

  // True when it released memory. Then the object has left the list, and may be gone.
  virtual bool purge() = 0;

  void LinkObject();  // to the most recently used end; nothing when it is on the list
  void UnlinkObject();
  void MarkUsed();
  void SetHeldBytes(size_t bytes);  // what purging would release; counts against the budget while linked
  bool linked() const { return linked_; }

 private:
  friend class Purger;
  bool linked_ = false;
  const Budget budget_;
  purgableObject* moreRecent_ = nullptr;
  purgableObject* lessRecent_ = nullptr;
  size_t heldBytes_ = 0;
};

// For the application's thread, the only one that purges: sets the reserve aside, and helps `new`.
void InitPurger();
inline bool isPurgedForNew;         // then a cache refuses that may be at work itself
void SetPurgeBudget(size_t bytes);  // the common one; purges at once what is over it
size_t PurgeBudget();
}  // namespace qz
