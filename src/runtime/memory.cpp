#include "runtime/memory.h"

#include <pthread.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <new>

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

struct PurgeList {
  size_t budget;
  size_t held = 0;
  purgableObject *newest = nullptr, *oldest = nullptr;
};
PurgeList purgeLists[] = {{.budget = 256 << 20}, {.budget = 64 << 20}};
PurgeList& ListFor(Budget budget) { return purgeLists[static_cast<size_t>(budget)]; }
}  // namespace

class Purger {
 public:
  static PurgeList& ListOf(const purgableObject* object) { return ListFor(object->budget_); }

  static void Link(purgableObject* object) {
    PurgeList& list = ListOf(object);
    object->linked_ = true;
    object->lessRecent_ = list.newest;
    (list.newest ? list.newest->moreRecent_ : list.oldest) = object;
    list.newest = object;
    list.held += object->heldBytes_;
  }
  static void Unlink(purgableObject* object) {
    PurgeList& list = ListOf(object);
    (object->moreRecent_ ? object->moreRecent_->lessRecent_ : list.newest) = object->lessRecent_;
    (object->lessRecent_ ? object->lessRecent_->moreRecent_ : list.oldest) = object->moreRecent_;
    object->moreRecent_ = object->lessRecent_ = nullptr;
    object->linked_ = false;
    list.held -= object->heldBytes_;
  }
  static void Hold(purgableObject* object, size_t bytes) {
    if (object->linked_) ListOf(object).held += bytes - object->heldBytes_;
    object->heldBytes_ = bytes;
  }

  // Purges the least recently used object that agrees. One that purges may delete itself or its neighbours, so the walk
  // ends there.
  static bool PurgeOne(PurgeList& list, const purgableObject* spared = nullptr) {
    if (purging_) return false;
    purging_ = true;
    bool freed = false;
    for (purgableObject* object = list.oldest; object && !freed;) {
      purgableObject* next = object->moreRecent_;
      freed = object != spared && object->purge();
      object = next;
    }
    purging_ = false;
    return freed;
  }
  static void KeepBudget(PurgeList& list, const purgableObject* spared = nullptr) {
    for (size_t before = list.held + 1; list.held > list.budget && list.held < before;) {
      before = list.held;
      if (!PurgeOne(list, spared)) return;
    }
  }

 private:
  static inline bool purging_;
};

namespace {
int32_t Grow(int32_t) {
  bool hasPurged = std::ranges::any_of(purgeLists, [](auto& list) { return Purger::PurgeOne(list); });
  if (FreeKeptBlocks() || hasPurged) return 1;
  if (gLastStandBlock && !gLostLastStand && !gInKnownMemoryAllocator) {
    OSfree(gLastStandBlock);
    FreeKeptBlocks();
    gLastStandBlock = nullptr;
    gLostLastStand = 1;
  }
  return 0;  // also after giving up the reserve: the next request finds its room
}

pthread_t owner;
void GrowForNew() {
  if (!pthread_equal(owner, pthread_self()) || isPurgedForNew) throw std::bad_alloc();
  isPurgedForNew = true;
  const bool hasGrown = gGrowStickRD(0);
  isPurgedForNew = false;
  if (!hasGrown) throw std::bad_alloc();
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
  Purger::KeepBudget(Purger::ListOf(this), this);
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
  if (linked_) Purger::KeepBudget(Purger::ListOf(this), this);
}

void InitPurger() {
  if (!gLastStandBlock && !gLostLastStand) gLastStandBlock = OSalloc(kReserve);
  owner = pthread_self();
  if (!std::get_new_handler()) std::set_new_handler(GrowForNew);  // the application may have its own
}

void SetPurgeBudget(size_t bytes) {
  ListFor(Budget::kCommon).budget = bytes;
  Purger::KeepBudget(ListFor(Budget::kCommon));
}

size_t PurgeBudget() { return ListFor(Budget::kCommon).budget; }

QZ_EXPORT void umemmove(void* destination, const void* source, int32_t length) {
  if (length > 0) memmove(destination, source, static_cast<size_t>(length));
}
QZ_EXPORT void umemcpy(void* destination, const void* source, int32_t length) { umemmove(destination, source, length); }
QZ_EXPORT void umemset(void* destination, uint8_t byte, int32_t length) {
  if (length > 0) memset(destination, byte, static_cast<size_t>(length));
}
QZ_EXPORT void umemzero(void* destination, int32_t length) { umemset(destination, 0, length); }

QZ_EXPORT void debugDumpObjects(stringStorage* fileName) {
  std::ofstream file{std::string(Bytes(fileName)), std::ios::binary};
  file << std::to_string(gTotalAllocLen) << " used in heap1\r" << std::to_string(CountAllocatedObjects())
       << " objects\r";
  for (RuntimeObject* object = GetActiveObjectListHead(); object; object = object->next)
    file << Bytes(object->runtimeClass->name) << '\r';
}
}  // namespace qz

int32_t (*gGrowStickRD)(int32_t) = qz::Grow;
