#include "values/Dictionary.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <optional>
#include <utility>

#include "qzruntime/strings/comparison.h"
#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/SimpleVector.h"
#include "runtime/relocentry.h"
#include "values/RuntimeArrayFoundation.h"
#include "values/VariantBoxes.h"
#include "values/VariantConversions.h"

namespace qz {
namespace {
// Entries lie in slots: each at the one that its hash names, or behind it where that is taken. Beside them stand the
// slots in the order of the entries' places. An entry knows what is in the box of its key, where that spares a look
// into it: two Integers with one hash are the same.
class Table {
 public:
  struct Entry {
    RuntimeObject *key, *value;  // a reference to each
    stringStorage* text;         // the key's; null for others
    uint32_t hash;
    uint32_t place : 31, isInteger : 1;  // kFree: there is no entry
  };

  Table() = default;
  ~Table() { Clear(); }
  Table(const Table&) = delete;
  Table& operator=(const Table&) = delete;

  int32_t Count() const { return static_cast<int32_t>(places_.mQtyItems); }
  Entry* At(int32_t place) {
    return place >= 0 && place < Count() ? &slots_[places_[static_cast<size_t>(place)]] : nullptr;
  }

  // Comparing keys can run application code. When that has changed this table, the search begins again; a key for which
  // it always does is not found.
  Entry* Find(RuntimeObject* key, uint32_t hash) {
    for (int attempt = 0; slotCount_ && attempt < 100; ++attempt)
      if (std::optional<Entry*> found = Search(EntryFor(key, hash))) return *found;
    return nullptr;
  }

  void Set(RuntimeObject* key, RuntimeObject* value) {
    Watch watch;
    uint32_t hash = VariantHash(key);
    Entry* known = watch.raised() ? nullptr : Find(key, hash);
    if (watch.raised()) return;
    if (known) return RuntimeUnlockObject(std::exchange(known->value, RuntimeLockObject(value)));
    if (places_.mQtyItems >= slotCount_ / 4 * 3 && !Grow()) return void(RaiseOutOfMemory());
    Entry added = EntryFor(key, hash);
    added.place = places_.mQtyItems;
    places_.Append(0);
    if (places_.mQtyItems == added.place) return;  // there was no memory, which has been raised
    RuntimeLockObject(key);
    added.value = RuntimeLockObject(value);
    ++changes_;
    Put(added);
  }

  void Remove(Entry* entry) {
    ++changes_;
    auto key = Object::Adopt(entry->key), value = Object::Adopt(entry->value);  // go when all is in order again
    uint32_t last = places_.mQtyItems - 1;
    places_[entry->place] = places_[last];
    slots_[places_[last]].place = entry->place;
    places_.RemoveAt(last);
    Free(static_cast<uint32_t>(entry - slots_));
  }

  void Clear() {
    ++changes_;
    SimpleVector<uint32_t> places = std::move(places_);
    Entry* slots = std::exchange(slots_, nullptr);
    size_t size = std::exchange(slotCount_, 0) * sizeof(Entry);
    for (uint32_t slot : places) RuntimeUnlockObject(slots[slot].key), RuntimeUnlockObject(slots[slot].value);
    OSfreelen(slots, size);
  }

 private:
  static constexpr uint32_t kFree = INT32_MAX, kFewestSlots = 16, kMostSlots = 1u << 31;

  static Entry EntryFor(RuntimeObject* key, uint32_t hash) {
    bool isText = key && Holds<stringStorage*>(key), isInteger = key && Holds<int32_t>(key);
    return {key, nullptr, isText ? ValueIn<stringStorage*>(key) : nullptr, hash, kFree, isInteger};
  }

  uint32_t First(uint32_t hash) const {  // spreads hashes that differ in few bits
    return static_cast<uint32_t>((hash * 0x9E3779B97F4A7C15u) >> shift_);
  }
  uint32_t Next(uint32_t slot) const { return (slot + 1) & (slotCount_ - 1); }

  std::optional<Entry*> Search(const Entry& wanted) {  // nothing: the table has changed meanwhile
    uint32_t changes = changes_;
    for (uint32_t slot = First(wanted.hash); slots_[slot].place != kFree; slot = Next(slot)) {
      Entry* entry = &slots_[slot];
      if (entry->hash != wanted.hash) continue;
      if (entry->key == wanted.key || (entry->isInteger && wanted.isInteger)) return entry;
      if (entry->text && wanted.text) {
        if (RuntimeStringCompare(entry->text, wanted.text) == 0) return entry;
        continue;
      }
      Object held(entry->key);
      bool equal = VariantEqual(wanted.key, held.get());
      if (changes != changes_) return std::nullopt;
      if (equal) return entry;
    }
    return nullptr;
  }

  void Put(const Entry& entry) {
    uint32_t slot = First(entry.hash);
    while (slots_[slot].place != kFree) slot = Next(slot);
    slots_[slot] = entry;
    places_[entry.place] = slot;
  }
  void Free(uint32_t slot) {  // and moves up those that stand behind it only because it was taken
    for (uint32_t next = Next(slot); slots_[next].place != kFree; next = Next(next)) {
      uint32_t wanted = First(slots_[next].hash);
      if (((next - wanted) & (slotCount_ - 1)) < ((next - slot) & (slotCount_ - 1))) continue;
      slots_[slot] = slots_[next];
      places_[slots_[slot].place] = slot;
      slot = next;
    }
    slots_[slot].place = kFree;
  }
  bool Grow() {
    uint32_t oldCount = slotCount_, count = std::max(2 * oldCount, kFewestSlots);
    auto* slots = oldCount < kMostSlots ? static_cast<Entry*>(OSalloclen(count * sizeof(Entry))) : nullptr;
    if (!slots) return false;
    std::fill_n(slots, count, Entry{nullptr, nullptr, nullptr, 0, kFree, 0});
    Entry* old = std::exchange(slots_, slots);
    slotCount_ = count;
    shift_ = 64 - std::countr_zero(count);
    ++changes_;
    for (uint32_t slot = 0; slot < oldCount; ++slot)
      if (old[slot].place != kFree) Put(old[slot]);
    OSfreelen(old, oldCount * sizeof(Entry));
    return true;
  }

  Entry* slots_ = nullptr;
  uint32_t slotCount_ = 0;  // a power of two; a quarter at least is free
  int shift_ = 0;
  uint32_t changes_ = 0;
  SimpleVector<uint32_t> places_;
};

struct Dictionary {
  RuntimeObject object;
  int32_t bins;  // an estimate for the application's eyes: the table has a size of its own
  uint8_t binsFixed;
  Table table;
};
constexpr int32_t kBinCounts[] = {61, 127, 251, 509, 1021, 2039, 4093, 8191, 16381, 32749, 65521};

Table& TableOf(RuntimeObject* dictionary) { return Instance<Dictionary>(dictionary)->table; }
Table::Entry* Find(RuntimeObject* dictionary, RuntimeObject* key) {
  return TableOf(dictionary).Find(key, VariantHash(key));
}

int32_t AutomaticBins(int32_t count) {
  int64_t wanted = int64_t{count} * 4 / 3;
  for (int32_t each : kBinCounts)
    if (each >= wanted) return each;
  return kBinCounts[std::size(kBinCounts) - 1];
}

RuntimeArray* ToArray(RuntimeObject* dictionary, RuntimeObject* Table::Entry::*part) {
  Table& table = TableOf(dictionary);
  ArrayReference made = NewArray(kElementObject, table.Count());
  auto elements = Elements<RuntimeObject*>(made.get());
  for (size_t i = 0; i < elements.size(); ++i)
    elements[i] = RuntimeLockObject(table.At(static_cast<int32_t>(i))->*part);
  return made.Detach();
}

Raised RaiseKeyNotFound() { return RaiseExceptionClass(KeyNotFoundExceptionClass()); }
}  // namespace

ObjectDefinition* DictionaryClass() {
  static ObjectDefinition* const definition = [] {
    AddRelocEntry("dictionaryValueByIndex", reinterpret_cast<RuntimeFunction>(dictionaryValueByIndex));
    return Define({.name = "Dictionary",
                   .objectSize = sizeof(Dictionary),
                   .initializer = Code<dictionaryConstructor>(),
                   .finalizer = Code<dictionaryDestructor>(),
                   .properties = {Property<dictionaryCount>("Count As Integer"),
                                  Property<dictionaryGetBins, dictionarySetBins>("BinCount As Integer")},
                   .methods = {Method<dictionaryRemoveAll>("Clear()"),
                               Method<dictionaryHasKey>("HasKey(key As Variant) As Boolean"),
                               Method<dictionaryKey>("Key(index As Integer) As Variant"),
                               Method<dictionaryRemove>("Remove(key As Variant)"),
                               Method<dictionaryValueGetter, dictionaryValueSetter>("Value(key As Variant) As Variant"),
                               Method<DictionaryLookup>("Lookup(key As Variant, defaultValue As Variant) As Variant"),
                               Method<dictionaryValues>("Values() As Variant()"),
                               Method<dictionaryKeys>("Keys() As Variant()")}});
  }();
  return definition;
}
QZ_EXPORT RuntimeClass* RuntimeLookupDictionaryClass() { return LookupObjectDefinition(DictionaryClass()); }

QZ_EXPORT void dictionaryConstructor(RuntimeObject* object) {
  auto* dictionary = Instance<Dictionary>(object);
  new (&dictionary->table) Table;
  dictionary->bins = kBinCounts[0];
}
QZ_EXPORT void dictionaryDestructor(RuntimeObject* dictionary) {
  std::destroy_at(&Instance<Dictionary>(dictionary)->table);
}
QZ_EXPORT void dictionaryRemoveAll(RuntimeObject* object) {
  Object held(object);  // what goes may hold the last other reference
  auto* dictionary = Instance<Dictionary>(object);
  dictionary->bins = kBinCounts[0];
  dictionary->binsFixed = 0;
  dictionary->table.Clear();
}

QZ_EXPORT int32_t dictionaryCount(RuntimeObject* dictionary, intptr_t) { return TableOf(dictionary).Count(); }

QZ_EXPORT int32_t dictionaryGetBins(RuntimeObject* dictionary, intptr_t) {
  return Instance<Dictionary>(dictionary)->bins;
}
QZ_EXPORT void dictionarySetBins(RuntimeObject* object, intptr_t, int32_t bins) {
  auto* dictionary = Instance<Dictionary>(object);
  dictionary->binsFixed = bins > 0;
  dictionary->bins = bins > 0 ? bins : AutomaticBins(dictionary->table.Count());
}

QZ_EXPORT RuntimeObject* dictionaryValueGetter(RuntimeObject* dictionary, RuntimeObject* key) {
  Object held(dictionary);
  Table::Entry* found = Find(dictionary, key);
  return found ? RuntimeLockObject(found->value) : RaiseKeyNotFound();
}
QZ_EXPORT void dictionaryValueSetter(RuntimeObject* object, RuntimeObject* key, RuntimeObject* value) {
  Object held(object);
  TableOf(object).Set(key, value);
  auto* dictionary = Instance<Dictionary>(object);
  int32_t count = dictionary->table.Count();
  if (!dictionary->binsFixed && count > int64_t{dictionary->bins} * 3 / 4) dictionary->bins = AutomaticBins(count);
}
QZ_EXPORT RuntimeObject* DictionaryLookup(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* defaultValue) {
  Object held(dictionary);
  Table::Entry* found = Find(dictionary, key);
  return RuntimeLockObject(found ? found->value : defaultValue);
}
QZ_EXPORT uint8_t dictionaryHasKey(RuntimeObject* dictionary, RuntimeObject* key) {
  Object held(dictionary);
  return Find(dictionary, key) != nullptr;
}
QZ_EXPORT void dictionaryRemove(RuntimeObject* dictionary, RuntimeObject* key) {
  Object held(dictionary);
  if (Table::Entry* found = Find(dictionary, key))
    TableOf(dictionary).Remove(found);
  else
    (void)RaiseKeyNotFound();
}

QZ_EXPORT RuntimeObject* dictionaryKey(RuntimeObject* dictionary, int32_t index) {
  Table::Entry* entry = TableOf(dictionary).At(index);
  return entry ? RuntimeLockObject(entry->key) : RaiseOutOfBounds();
}
QZ_EXPORT RuntimeObject* dictionaryValueByIndex(RuntimeObject* dictionary, int32_t index) {
  Table::Entry* entry = TableOf(dictionary).At(index);
  return entry ? RuntimeLockObject(entry->value) : RaiseOutOfBounds();
}
QZ_EXPORT RuntimeArray* dictionaryKeys(RuntimeObject* dictionary) { return ToArray(dictionary, &Table::Entry::key); }
QZ_EXPORT RuntimeArray* dictionaryValues(RuntimeObject* dictionary) {
  return ToArray(dictionary, &Table::Entry::value);
}
}  // namespace qz
