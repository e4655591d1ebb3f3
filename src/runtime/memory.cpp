#include "runtime/memory.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>

#include "platform/blocks.h"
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
}  // namespace

namespace heap {
FreeBlock* freeBlocks[(kLargestSmall + 7) / 8 + 1];

namespace {
constexpr size_t kChunk = 256 << 10;  // never given back
char* chunk;
size_t carved = kChunk;
}  // namespace

void* Carve(size_t words) {
  size_t size = words * 8;
  if (carved + size > kChunk) {
    void* mapped;
    while (!(mapped = MapForGood(kChunk)))
      if (!gGrowStickRD(kChunk)) return nullptr;
    ASAN_POISON_MEMORY_REGION(mapped, kChunk);
    chunk = static_cast<char*>(mapped);
    carved = 0;
  }
  char* block = chunk + carved;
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
  if (FreeKeptBlocks() || hasPurged) return 1;
  if (gLastStandBlock && !gLostLastStand && !gInKnownMemoryAllocator) {
    OSfree(gLastStandBlock);
    FreeKeptBlocks();
    gLastStandBlock = nullptr;
    gLostLastStand = 1;
  }
  return 0;  // also after giving up the reserve: the next request finds its room
}
}  // namespace

void* OSalloc(size_t size) {
  if (!size) return nullptr;
  for (;;) {
    if (void* block = AllocateBlock(size)) {
      ++largeBlocks;
      return block;
    }
    if (!gGrowStickRD(static_cast<int32_t>(size))) return nullptr;
  }
}

void OSfree(void* block) {
  if (!block) return;
  --largeBlocks;
  FreeBlock(block);
}

size_t OSblocksize(void* block) { return RoomOf(block); }

void* OSresize(void* block, size_t size) {
  for (;;) {
    if (void* resized = ResizeBlock(block, size)) return resized;
    if (!gGrowStickRD(static_cast<int32_t>(size))) return nullptr;
  }
}

void* OSshrink(void* block, size_t size) {
  void* shrunk = ResizeBlock(block, size);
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
