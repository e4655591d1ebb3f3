#include "values/Dictionary.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <optional>
#include <utility>

#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/SimpleVector.h"
#include "runtime/relocentry.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
// Whether these are one key. Values of types that can't be compared are not, and nothing is raised.
bool AreEqual(RuntimeObject* a, RuntimeObject* b) {
  if (a == b) return true;
  if (VarType(a) == VarType(b)) return VariantEqual(a, b);
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  bool equal = VariantEqual(a, b);
  RuntimeCloseHandler(&record);
  if (!record.caught) return equal;
  auto caught = Object::Adopt(record.caught);
  if (!ObjectIsa(caught.get(), TypeMismatchExceptionClass())) RuntimeReraiseException(caught.get());
  return false;
}

// The entries stand side by side in the order of their places. Beside them lies a table of slots, at most half full,
// that leads from a hash to a place; a slot that is taken already leaves the entry to the next one.
class Table {
 public:
  struct Entry {
    Object key, value;
    uint32_t hash = 0;
  };

  Table() = default;
  ~Table() { Clear(); }
  Table(const Table&) = delete;
  Table& operator=(const Table&) = delete;

  int32_t Count() const { return static_cast<int32_t>(entries_.mQtyItems); }
  Entry* At(int32_t place) { return place >= 0 && place < Count() ? &entries_[static_cast<size_t>(place)] : nullptr; }

  // Comparing keys can run application code, which may change this table: then the search begins again.
  Entry* Find(RuntimeObject* key, uint32_t hash) {
    while (slotCount_)
      if (std::optional<Entry*> found = Search(key, hash)) return *found;
    return nullptr;
  }

  void Set(RuntimeObject* key, RuntimeObject* value) {
    uint32_t hash = VariantHash(key);
    Object old(value);
    if (Entry* known = Find(key, hash)) return std::swap(known->value, old);
    if (entries_.mQtyItems >= slotCount_ / 2 && !Grow()) return void(RaiseOutOfMemory());
    uint32_t place = entries_.mQtyItems;
    entries_.Append({Object(key), std::move(old), hash});
    if (entries_.mQtyItems == place) return;  // there was no memory, which has been raised
    ++changes_;
    Put(hash, place);
  }

  void Remove(Entry* entry) {
    ++changes_;
    auto place = static_cast<uint32_t>(entry - entries_.begin()), last = entries_.mQtyItems - 1;
    Free(SlotOf(place));
    if (place != last) slots_[SlotOf(last)].place = place;
    std::swap(entries_[place], entries_[last]);
    Entry removed = entries_.Pop();  // released when everything is in order again
  }

  void Clear() {
    ++changes_;
    SimpleVector<Entry> removed = std::move(entries_);
    OSfreelen(std::exchange(slots_, nullptr), SlotBytes(std::exchange(slotCount_, 0)));
  }

 private:
  struct Slot {
    uint32_t hash;
    uint32_t place;  // kNone: free
  };
  static constexpr uint32_t kNone = ~0u, kFewest = 16;
  static size_t SlotBytes(uint32_t count) { return count * sizeof(Slot); }

  uint32_t First(uint32_t hash) const {  // spreads hashes that differ in few bits
    return static_cast<uint32_t>((hash * 0x9E3779B97F4A7C15u) >> shift_);
  }
  uint32_t Next(uint32_t slot) const { return (slot + 1) & (slotCount_ - 1); }

  std::optional<Entry*> Search(RuntimeObject* key, uint32_t hash) {  // nothing: the table has changed meanwhile
    uint32_t changes = changes_;
    for (uint32_t slot = First(hash); slots_[slot].place != kNone; slot = Next(slot)) {
      if (slots_[slot].hash != hash) continue;
      Object candidate = entries_[slots_[slot].place].key;
      bool equal = AreEqual(key, candidate.get());
      if (changes != changes_) return std::nullopt;
      if (equal) return &entries_[slots_[slot].place];
    }
    return nullptr;
  }

  uint32_t SlotOf(uint32_t place) const {
    uint32_t slot = First(entries_[place].hash);
    while (slots_[slot].place != place) slot = Next(slot);
    return slot;
  }
  void Put(uint32_t hash, uint32_t place) {
    uint32_t slot = First(hash);
    while (slots_[slot].place != kNone) slot = Next(slot);
    slots_[slot] = {hash, place};
  }
  void Free(uint32_t slot) {  // and moves up those that stand behind it only because it was taken
    for (uint32_t next = Next(slot); slots_[next].place != kNone; next = Next(next)) {
      uint32_t wanted = First(slots_[next].hash);
      if (((next - wanted) & (slotCount_ - 1)) < ((next - slot) & (slotCount_ - 1))) continue;
      slots_[slot] = slots_[next];
      slot = next;
    }
    slots_[slot].place = kNone;
  }
  bool Grow() {
    uint32_t count = std::max(2 * slotCount_, kFewest);
    auto* slots = count ? static_cast<Slot*>(OSalloclen(SlotBytes(count))) : nullptr;
    if (!slots) return false;
    std::fill_n(slots, count, Slot{0, kNone});
    OSfreelen(std::exchange(slots_, slots), SlotBytes(slotCount_));
    slotCount_ = count;
    shift_ = 64 - std::countr_zero(count);
    ++changes_;
    for (uint32_t place = 0; place < entries_.mQtyItems; ++place) Put(entries_[place].hash, place);
    return true;
  }

  SimpleVector<Entry> entries_;
  Slot* slots_ = nullptr;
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

RuntimeArray* ToArray(RuntimeObject* dictionary, Object Table::Entry::*part) {
  Table& table = TableOf(dictionary);
  ArrayReference made = NewArray(kElementObject, table.Count());
  auto elements = Elements<RuntimeObject*>(made.get());
  for (size_t i = 0; i < elements.size(); ++i)
    elements[i] = RuntimeLockObject((table.At(static_cast<int32_t>(i))->*part).get());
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
  dictionary->table.Clear();
  dictionary->bins = kBinCounts[0];
  dictionary->binsFixed = 0;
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
  return found ? RuntimeLockObject(found->value.get()) : RaiseKeyNotFound();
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
  return RuntimeLockObject(found ? found->value.get() : defaultValue);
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
  return entry ? RuntimeLockObject(entry->key.get()) : RaiseOutOfBounds();
}
QZ_EXPORT RuntimeObject* dictionaryValueByIndex(RuntimeObject* dictionary, int32_t index) {
  Table::Entry* entry = TableOf(dictionary).At(index);
  return entry ? RuntimeLockObject(entry->value.get()) : RaiseOutOfBounds();
}
QZ_EXPORT RuntimeArray* dictionaryKeys(RuntimeObject* dictionary) { return ToArray(dictionary, &Table::Entry::key); }
QZ_EXPORT RuntimeArray* dictionaryValues(RuntimeObject* dictionary) {
  return ToArray(dictionary, &Table::Entry::value);
}
}  // namespace qz
