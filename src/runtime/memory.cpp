#include "runtime/memory.h"

#include <malloc.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>

#include "platform/ownmemory.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"

int32_t gTotalAllocLen;
void* gLastStandBlock;
uint8_t gLostLastStand;
uint8_t gInKnownMemoryAllocator;

namespace qz {
namespace {
int64_t largeBlocks;

// Free blocks that the next requests can have, the last released one first.
class KeptBlocks {
 public:
  void* Take(size_t size) {  // null where none fits well
    for (size_t i = 0; i < count_; ++i) {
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
    std::copy_backward(blocks_, blocks_ + count_, blocks_ + count_ + 1);
    blocks_[0] = {block, room};
    ++count_;
    held_ += room;
    ASAN_POISON_MEMORY_REGION(block, room);
    return true;
  }
  bool FreeAll() {
    bool hasAny = count_ > 0;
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
    auto [block, room] = blocks_[count_ - 1];
    Remove(count_ - 1);
    ASAN_UNPOISON_MEMORY_REGION(block, room);
    free(block);
    CountLargeMemory(room, 0);
  }

  Block blocks_[32];
  size_t count_ = 0, held_ = 0;
} keptBlocks;
}  // namespace

namespace heap {
FreeBlock* freeBlocks[(kLargestSmall + 7) / 8 + 1];

namespace {
// Chunks are never given back. They hang together so that leak checkers see them, and what free blocks hold, in use.
struct Chunk {
  static constexpr size_t kSize = 8192;
  Chunk* older;
  alignas(8) char room[kSize];
};
Chunk* chunks;
size_t carved = Chunk::kSize;
}  // namespace

void* Carve(size_t words) {
  size_t size = words * 8;
  if (carved + size > Chunk::kSize) {
    auto* chunk = static_cast<Chunk*>(OSalloc(sizeof(Chunk)));
    if (!chunk) return nullptr;
    --largeBlocks;  // nobody releases it
    ASAN_POISON_MEMORY_REGION(chunk->room, Chunk::kSize);
    chunk->older = chunks;
    chunks = chunk;
    carved = 0;
  }
  char* block = chunks->room + carved;
  carved += size;
  ASAN_UNPOISON_MEMORY_REGION(block, size);
  return block;
}
}  // namespace heap

namespace {
constexpr size_t kReserve = 150'000;
}  // namespace

class Purger {
 public:
  static void Link(purgableObject* object) {
    object->linked_ = true;
    object->lessRecent_ = newest_;
    (newest_ ? newest_->moreRecent_ : oldest_) = object;
    newest_ = object;
    held_ += object->heldBytes_;
  }
  static void Unlink(purgableObject* object) {
    (object->moreRecent_ ? object->moreRecent_->lessRecent_ : newest_) = object->lessRecent_;
    (object->lessRecent_ ? object->lessRecent_->moreRecent_ : oldest_) = object->moreRecent_;
    object->moreRecent_ = object->lessRecent_ = nullptr;
    object->linked_ = false;
    held_ -= object->heldBytes_;
  }
  static void Hold(purgableObject* object, size_t bytes) {
    if (object->linked_) held_ += bytes - object->heldBytes_;
    object->heldBytes_ = bytes;
  }

  // Purges the least recently used object that agrees. One that purges may delete itself or its neighbours, so the walk
  // ends there.
  static bool PurgeOne(const purgableObject* spared) {
    if (purging_) return false;
    purging_ = true;
    bool freed = false;
    for (purgableObject* object = oldest_; object && !freed;) {
      purgableObject* next = object->moreRecent_;
      freed = object != spared && object->purge();
      object = next;
    }
    purging_ = false;
    return freed;
  }
  static void KeepBudget(const purgableObject* spared) {
    for (size_t before = held_ + 1; held_ > budget_ && held_ < before;) {
      before = held_;
      if (!PurgeOne(spared)) return;
    }
  }

  static inline size_t budget_ = size_t{256} << 20;

 private:
  static inline purgableObject* newest_;
  static inline purgableObject* oldest_;
  static inline size_t held_;
  static inline bool purging_;
};

namespace {
int32_t Grow(int32_t) {
  bool hasPurged = Purger::PurgeOne(nullptr);
  if (keptBlocks.FreeAll() || hasPurged) return 1;
  if (gLastStandBlock && !gLostLastStand && !gInKnownMemoryAllocator) {
    OSfree(gLastStandBlock);
    keptBlocks.FreeAll();
    gLastStandBlock = nullptr;
    gLostLastStand = 1;
  }
  return 0;  // also after giving up the reserve: the next request finds its room
}

void* AskSystem(size_t size) {
  void* block = malloc(size);
  if (!block) return nullptr;
  UseLargePages(block, size);
  CountLargeMemory(0, OSblocksize(block));
  return block;
}
}  // namespace

void* OSalloc(size_t size) {
  if (!size) return nullptr;
  for (;;) {
    void* block = keptBlocks.Take(size);
    if (block || (block = AskSystem(size))) {
      ++largeBlocks;
      return block;
    }
    if (!gGrowStickRD(static_cast<int32_t>(size))) return nullptr;
  }
}

void OSfree(void* block) {
  if (!block) return;
  --largeBlocks;
  const size_t room = OSblocksize(block);
  if (keptBlocks.Keep(block, room)) return;
  free(block);
  CountLargeMemory(room, 0);
}

size_t OSblocksize(void* block) { return malloc_usable_size(block); }

namespace {
void* Resize(void* block, size_t size) {
  const size_t before = OSblocksize(block);
  void* resized = realloc(block, size);
  if (resized) CountLargeMemory(before, OSblocksize(resized));
  return resized;
}
}  // namespace

void* OSresize(void* block, size_t size) {
  for (;;) {
    if (void* resized = Resize(block, size)) return resized;
    if (!gGrowStickRD(static_cast<int32_t>(size))) return nullptr;
  }
}

void* OSshrink(void* block, size_t size) {
  void* shrunk = Resize(block, size);
  return shrunk ? shrunk : block;
}

int64_t CountLargeBlocks() { return largeBlocks; }

purgableObject::~purgableObject() { UnlinkObject(); }

void purgableObject::LinkObject() {
  if (linked_) return;
  Purger::Link(this);
  Purger::KeepBudget(this);
}

void purgableObject::UnlinkObject() {
  if (linked_) Purger::Unlink(this);
}

void purgableObject::MarkUsed() {
  UnlinkObject();
  LinkObject();
}

void purgableObject::SetHeldBytes(size_t bytes) {
  Purger::Hold(this, bytes);
  if (linked_) Purger::KeepBudget(this);
}

void InitPurger() {
  if (!gLastStandBlock && !gLostLastStand) gLastStandBlock = OSalloc(kReserve);
}

void SetPurgeBudget(size_t bytes) {
  Purger::budget_ = bytes;
  Purger::KeepBudget(nullptr);
}

size_t PurgeBudget() { return Purger::budget_; }

QZ_EXPORT void debugDumpObjects(stringStorage* fileName) {
  std::ofstream file{std::string(Bytes(fileName)), std::ios::binary};
  file << std::to_string(gTotalAllocLen) << " used in heap1\r" << std::to_string(CountAllocatedObjects())
       << " objects\r";
  for (RuntimeObject* object = GetActiveObjectListHead(); object; object = object->next)
    file << Bytes(object->runtimeClass->name) << '\r';
}
}  // namespace qz

int32_t (*gGrowStickRD)(int32_t) = qz::Grow;
