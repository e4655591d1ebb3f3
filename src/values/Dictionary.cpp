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
#include "values/RuntimeArrayFoundation.h"
#include "values/VariantBoxes.h"
#include "values/VariantConversions.h"

namespace qz {
namespace {
// The entries stand side by side in the order of their places. Beside them lies a table of slots, at most three
// quarters full, that leads from a hash to a place; an entry whose slot is taken has the next free one. The bits of a
// slot that its place doesn't need are those of the hash: they mostly spare a look at an entry that isn't the wanted
// one.
class Table {
 public:
  struct Entry {
    RuntimeObject *key = nullptr, *value = nullptr;  // with a reference to each
    stringStorage* text = nullptr;                   // in the key's box, which needn't be opened then
    uint32_t hash = 0;
    bool isInteger = false;  // the key is one
  };

  Table() = default;
  ~Table() { Clear(); }
  Table(const Table&) = delete;
  Table& operator=(const Table&) = delete;

  int32_t Count() const { return static_cast<int32_t>(entries_.mQtyItems); }
  Entry* At(int32_t place) { return place >= 0 && place < Count() ? &entries_[static_cast<size_t>(place)] : nullptr; }

  // Comparing keys can run application code. When that has changed this table, the search begins again; a key for which
  // it always does is not found.
  Entry* Find(RuntimeObject* key, uint32_t hash) {
    for (int attempt = 0; slotCount_ && attempt < 100; ++attempt)
      if (std::optional<Entry*> found = Search(EntryFor(key, hash))) return *found;
    return nullptr;
  }

  void Set(Object key, Object value) {
    Watch watch;
    uint32_t hash = VariantHash(key.get());
    Entry* known = watch.raised() ? nullptr : Find(key.get(), hash);
    if (watch.raised()) return;
    if (known) return RuntimeUnlockObject(std::exchange(known->value, value.Detach()));
    uint32_t place = entries_.mQtyItems;
    if (place >= slotCount_ / 4 * 3 && !Grow()) return void(RaiseOutOfMemory());
    entries_.Append(EntryFor(key.get(), hash));
    if (entries_.mQtyItems == place) return;  // there was no memory, which has been raised
    ++changes_;
    entries_[place].key = key.Detach(), entries_[place].value = value.Detach();
    Put(place);
  }

  void Remove(Entry* entry) {
    ++changes_;
    auto key = Object::Adopt(entry->key), value = Object::Adopt(entry->value);  // go when all is in order again
    auto place = static_cast<uint32_t>(entry - entries_.begin()), last = entries_.mQtyItems - 1;
    Free(SlotOf(place));
    if (place != last) slots_[SlotOf(last)] ^= last ^ place;
    *entry = entries_[last];
    entries_.RemoveAt(last);
  }

  void Clear() {
    ++changes_;
    SimpleVector<Entry> removed = std::move(entries_);
    OSfreelen(std::exchange(slots_, nullptr), std::exchange(slotCount_, 0) * sizeof *slots_);
    for (const Entry& each : removed) RuntimeUnlockObject(each.key), RuntimeUnlockObject(each.value);
  }

 private:
  static constexpr uint32_t kFree = ~0u, kFewestSlots = 16, kMostSlots = 1u << 31;

  static Entry EntryFor(RuntimeObject* key, uint32_t hash) {
    bool isText = key && Holds<stringStorage*>(key), isInteger = key && Holds<int32_t>(key);
    return {key, nullptr, isText ? ValueIn<stringStorage*>(key) : nullptr, hash, isInteger};
  }

  static uint64_t Spread(uint32_t hash) { return hash * 0x9E3779B97F4A7C15; }  // those that differ in few bits
  uint32_t First(uint32_t hash) const { return static_cast<uint32_t>(Spread(hash) >> shift_); }
  uint32_t Next(uint32_t slot) const { return (slot + 1) & PlaceBits(); }
  uint32_t PlaceBits() const { return slotCount_ - 1; }
  uint32_t SlotFor(uint32_t hash, uint32_t place) const {
    return (static_cast<uint32_t>(Spread(hash)) & ~PlaceBits()) | place;
  }

  std::optional<Entry*> Search(const Entry& wanted) {  // nothing: the table has changed meanwhile
    uint32_t changes = changes_, likely = SlotFor(wanted.hash, 0);
    for (uint32_t slot = First(wanted.hash); slots_[slot] != kFree; slot = Next(slot)) {
      uint32_t place = slots_[slot] ^ likely;
      if (place > PlaceBits()) continue;
      Entry* entry = &entries_[place];
      if (entry->hash != wanted.hash) continue;
      if (entry->key == wanted.key) return entry;
      if (entry->isInteger && wanted.isInteger) return entry;  // no two of them have one hash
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

  uint32_t SlotOf(uint32_t place) const {
    uint32_t hash = entries_[place].hash, slot = First(hash);
    while (slots_[slot] != SlotFor(hash, place)) slot = Next(slot);
    return slot;
  }
  void Put(uint32_t place) {
    uint32_t hash = entries_[place].hash, slot = First(hash);
    while (slots_[slot] != kFree) slot = Next(slot);
    slots_[slot] = SlotFor(hash, place);
  }
  void Free(uint32_t slot) {  // and moves up those that stand behind it only because it was taken
    for (uint32_t next = Next(slot); slots_[next] != kFree; next = Next(next)) {
      uint32_t wanted = First(entries_[slots_[next] & PlaceBits()].hash);
      if (((next - wanted) & PlaceBits()) < ((next - slot) & PlaceBits())) continue;
      slots_[slot] = slots_[next];
      slot = next;
    }
    slots_[slot] = kFree;
  }
  bool Grow() {
    uint32_t count = std::max(2 * slotCount_, kFewestSlots);
    auto* slots = slotCount_ < kMostSlots ? static_cast<uint32_t*>(OSalloclen(count * sizeof *slots_)) : nullptr;
    if (!slots) return false;
    std::fill_n(slots, count, kFree);
    OSfreelen(std::exchange(slots_, slots), slotCount_ * sizeof *slots_);
    slotCount_ = count;
    shift_ = 64 - std::countr_zero(count);
    ++changes_;
    for (uint32_t place = 0; place < entries_.mQtyItems; ++place) Put(place);
    return true;
  }

  SimpleVector<Entry> entries_;
  uint32_t* slots_ = nullptr;
  uint32_t slotCount_ = 0;  // a power of two
  int shift_ = 0;
  uint32_t changes_ = 0;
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
  static ObjectDefinition* const definition = Define(
      {.name = "Dictionary",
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
                   Method<dictionaryValues>("Values() As Variant()"), Method<dictionaryKeys>("Keys() As Variant()")},
       .entryPoints = {Code<dictionaryValueByIndex>()}});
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

// A key of an application's class hashes itself: that code may let go of whatever these were given.
QZ_EXPORT RuntimeObject* dictionaryValueGetter(RuntimeObject* dictionary, RuntimeObject* key) {
  Object held(dictionary), heldKey(key);
  Table::Entry* found = Find(dictionary, key);
  return found ? RuntimeLockObject(found->value) : RaiseKeyNotFound();
}
QZ_EXPORT void dictionaryValueSetter(RuntimeObject* object, RuntimeObject* key, RuntimeObject* value) {
  Object held(object);
  TableOf(object).Set(Object(key), Object(value));
  auto* dictionary = Instance<Dictionary>(object);
  int32_t count = dictionary->table.Count();
  if (!dictionary->binsFixed && count > int64_t{dictionary->bins} * 3 / 4) dictionary->bins = AutomaticBins(count);
}
QZ_EXPORT RuntimeObject* DictionaryLookup(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* defaultValue) {
  Object held(dictionary), heldKey(key), heldDefault(defaultValue);
  Watch watch;
  Table::Entry* found = Find(dictionary, key);
  if (watch.raised()) return nullptr;
  return RuntimeLockObject(found ? found->value : defaultValue);
}
QZ_EXPORT uint8_t dictionaryHasKey(RuntimeObject* dictionary, RuntimeObject* key) {
  Object held(dictionary), heldKey(key);
  return Find(dictionary, key) != nullptr;
}
QZ_EXPORT void dictionaryRemove(RuntimeObject* dictionary, RuntimeObject* key) {
  Object held(dictionary), heldKey(key);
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
