// Values by integer or address: encodings, menu commands, classes.
//
//   IntegerMap<RuntimeClass*> converted;
//   converted.Insert(reinterpret_cast<uintptr_t>(definition), made);
//
// For some hundreds of entries: the map has 1024 buckets, 8 KB, and never gets more. A negative int32_t is another key
// than the uint32_t of the same bits. Values are released in the order in which their keys were added, each when its
// key is gone already, since that can run application code.
//
// A map that serves the whole process is never destroyed, because what runs at the end may ask it:
//   static auto& converted = *new IntegerMap<RuntimeClass*>;
#pragma once
#include <cstdint>
#include <new>
#include <utility>

#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/memory.h"

namespace qz {
template <class T>
class IntegerMap {
 public:
  IntegerMap() = default;
  IntegerMap(const IntegerMap&) = delete;
  IntegerMap& operator=(const IntegerMap&) = delete;
  ~IntegerMap() { Clear(); }

  bool Lookup(uintptr_t key, T& value) const {
    Entry* found = Find(key);
    if (found) value = found->value;
    return found;
  }

  void Insert(uintptr_t key, T value) {  // or replaces the value of a known key
    if (Entry* known = Find(key)) return std::swap(known->value, value);
    void* block = OSalloclen(sizeof(Entry));
    if (!block) return void(RaiseOutOfMemory());
    Entry*& bucket = buckets_[Bucket(key)];
    bucket = new (block) Entry{bucket, last_, nullptr, key, std::move(value)};
    (last_ ? last_->next : first_) = bucket;
    last_ = bucket;
  }

  void Remove(uintptr_t key) {
    Entry** link = &buckets_[Bucket(key)];
    while (*link && (*link)->key != key) link = &(*link)->nextInBucket;
    Entry* entry = *link;
    if (!entry) return;
    *link = entry->nextInBucket;
    (entry->previous ? entry->previous->next : first_) = entry->next;
    (entry->next ? entry->next->previous : last_) = entry->previous;
    entry->~Entry();
    OSfreelen(entry, sizeof(Entry));
  }

  void Clear() {
    while (first_) Remove(first_->key);
  }

 private:
  struct Entry {
    Entry* nextInBucket;
    Entry* previous;
    Entry* next;
    uintptr_t key;
    T value;
  };
  static_assert(alignof(Entry) <= 8, "blocks of the heap begin at multiples of 8");

  static uint32_t Bucket(uintptr_t key) {
    if (key > UINT32_MAX) key = key * 0x9E3779B97F4A7C15 >> 32;  // addresses of like things differ in few bits
    return static_cast<uint32_t>(key) * 13 % 1024;
  }
  Entry* Find(uintptr_t key) const {
    Entry* entry = buckets_[Bucket(key)];
    while (entry && entry->key != key) entry = entry->nextInBucket;
    return entry;
  }

  Entry* buckets_[1024] = {};
  Entry* first_ = nullptr;
  Entry* last_ = nullptr;
};
}  // namespace qz
