#include "values/Dictionary.h"

#include <algorithm>
#include <array>
#include <bit>
#include <memory>
#include <optional>
#include <utility>

#include "qzruntime/runtime/numbers.h"
#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/memory.h"
#include "strings/textkey.h"
#include "values/DateImp/DateCommon.h"
#include "values/RuntimeArrayFoundation.h"
#include "values/VariantBoxes.h"
#include "values/VariantConversions.h"
#include "values/variant.h"

namespace qz {
namespace {
// What an entry keeps of its key, so that few look-ups open a box. Keys that are no texts use the same fields.
using Mark = TextKey;
constexpr uint32_t kInteger = ~0u, kOther = ~1u;  // instead of a length

// What all numbers that are one key have in common, whatever their types: the lower half of the integer, and what is
// behind the point. Of any other object it is the address.
uint64_t CommonPart(RuntimeObject* key) {
  auto ofReal = [](double value) {
    int64_t whole = RuntimeCvtReal64ToSInt64(value);
    return static_cast<uint32_t>(whole) + std::bit_cast<uint64_t>(value - static_cast<double>(whole));
  };
  switch (VarType(key)) {
    case kVariantInteger:
    case kVariantLong:
    case kVariantBoolean:
    case kVariantColor:
      return static_cast<uint32_t>(VariantToInt64(key));
    case kVariantSingle:
    case kVariantDouble:
    case kVariantCurrency:
      return ofReal(VariantToDouble(key));
    case kVariantDate:
      return ofReal(dateTotalSecondsGetter(key, 0));
  }
  return reinterpret_cast<uintptr_t>(key);
}

bool IsText(RuntimeObject* key) { return key && Holds<stringStorage*>(key); }
bool IsInteger(RuntimeObject* key) { return key && Holds<int32_t>(key); }

void SetMark(Mark& mark, uint32_t hash, uint64_t common, uint32_t kind) {
  mark.hash = SeededHash(hash, common);
  mark.length = kind;
  mark.letters[0] = hash, mark.letters[1] = common, mark.letters[2] = mark.letters[3] = 0;
}

// The entries stand side by side in the order of their places. Behind them lies a table of slots, at most half full,
// that leads from a hash to a place; an entry whose slot is taken has the next free one. The bits of a slot that its
// place doesn't need are those of the hash: they mostly spare a look at an entry that isn't the wanted one.
class Table {
 public:
  struct Entry {
    RuntimeObject *key, *value;  // with a reference to each
    Mark mark;
  };

  Table() = default;
  ~Table() { Clear(); }
  Table(const Table&) = delete;
  Table& operator=(const Table&) = delete;

  int32_t Count() const { return static_cast<int32_t>(count_); }
  Entry* At(int32_t place) { return place >= 0 && place < Count() ? &entries_[place] : nullptr; }

  Entry* Find(RuntimeObject* key, const Mark& mark) {
    if (!slotCount_) return nullptr;
    for (uint32_t slot = First(mark.hash); slots_[slot] != kFree; slot = Next(slot))
      if (Entry* entry = EntryAt(slot, mark.hash))
        return IsSurely(entry->mark, mark) ? entry : FindByComparing(key, mark);
    return nullptr;
  }

  // One that isn't there. False without memory.
  bool Add(RuntimeObject* key, RuntimeObject* value, const Mark& mark) {
    if (count_ == Room() && !Resize(std::max(2 * slotCount_, kFewestSlots))) return false;
    ++changes_;
    Entry& added = entries_[count_];
    added.key = RuntimeLockObject(key), added.value = RuntimeLockObject(value);
    added.mark.hash = mark.hash, added.mark.length = mark.length;
    std::copy_n(mark.letters, std::size(mark.letters), added.mark.letters);
    Put(count_++);
    return true;
  }

  void Remove(Entry* entry) {
    ++changes_;
    auto key = Object::Adopt(entry->key), value = Object::Adopt(entry->value);  // go when all is in order again
    auto place = static_cast<uint32_t>(entry - entries_), last = count_ - 1;
    Free(SlotOf(place));
    if (place != last) slots_[SlotOf(last)] ^= last ^ place;
    *entry = entries_[last];
    count_ = last;
    if (count_ < Room() / 8) Resize(std::max(slotCount_ / 4, kFewestSlots));
  }

  void Clear() {
    ++changes_;
    Entry* removed = std::exchange(entries_, nullptr);
    uint32_t count = std::exchange(count_, 0), slotCount = std::exchange(slotCount_, 0);
    for (uint32_t i = 0; i < count; ++i) RuntimeUnlockObject(removed[i].key), RuntimeUnlockObject(removed[i].value);
    OSfreelen(removed, SizeFor(slotCount));
  }

 private:
  static constexpr uint32_t kFree = ~0u, kFewestSlots = 16, kMostSlots = 1u << 31;

  static size_t SizeFor(uint32_t slotCount) { return slotCount * (sizeof(Entry) / 2 + sizeof(uint32_t)); }
  uint32_t Room() const { return slotCount_ / 2; }
  uint32_t First(uint64_t hash) const { return static_cast<uint32_t>(hash >> shift_); }
  uint32_t Next(uint32_t slot) const { return (slot + 1) & PlaceBits(); }
  uint32_t PlaceBits() const { return slotCount_ - 1; }
  uint32_t SlotFor(uint64_t hash, uint32_t place) const { return (static_cast<uint32_t>(hash) & ~PlaceBits()) | place; }

  Entry* EntryAt(uint32_t slot, uint64_t hash) const {  // of a slot in use; null when it has another hash
    uint32_t place = slots_[slot] ^ SlotFor(hash, 0);
    return place <= PlaceBits() && entries_[place].mark.hash == hash ? &entries_[place] : nullptr;
  }

  static bool IsSurely(const Mark& a, const Mark& b) {
    return a.length == b.length && (b.HoldsAll() || b.length == kInteger) && a.HasSameLetters(b);
  }

  // Comparing keys can run application code. When that has changed this table, the search begins again; a key for which
  // it always does is not found.
  [[gnu::noinline]] Entry* FindByComparing(RuntimeObject* key, const Mark& mark) {
    for (int attempt = 0; slotCount_ && attempt < 100; ++attempt)
      if (std::optional<Entry*> found = Compare(key, mark)) return *found;
    return nullptr;
  }
  // Nothing: the table has changed meanwhile. The last one counts where several are equal to the key but not to each
  // other, as False and a Currency of 0 are to the Integer 0.
  std::optional<Entry*> Compare(RuntimeObject* key, const Mark& mark) {
    uint32_t changes = changes_;
    Entry* last = nullptr;
    for (uint32_t slot = First(mark.hash); slots_[slot] != kFree; slot = Next(slot)) {
      Entry* entry = EntryAt(slot, mark.hash);
      if (!entry || !entry->mark.HasSameLetters(mark)) continue;
      bool found = AreOneKey(key, entry->key);
      if (changes != changes_) return std::nullopt;
      if (found) last = std::max(last, entry);
    }
    return last;
  }
  static bool AreOneKey(RuntimeObject* a, RuntimeObject* b) {
    if (a == b || !a || !b) return a == b;
    if (IsText(a) && IsText(b)) return HaveSameLetters(ValueIn<stringStorage*>(a), ValueIn<stringStorage*>(b));
    if (IsText(a) || IsText(b)) return false;
    Object held(b);
    return VariantEqual(a, b);
  }

  uint32_t SlotOf(uint32_t place) const {
    uint64_t hash = entries_[place].mark.hash;
    uint32_t slot = First(hash);
    while (slots_[slot] != SlotFor(hash, place)) slot = Next(slot);
    return slot;
  }
  void Put(uint32_t place) {
    uint64_t hash = entries_[place].mark.hash;
    uint32_t slot = First(hash);
    while (slots_[slot] != kFree) slot = Next(slot);
    slots_[slot] = SlotFor(hash, place);
  }
  void Free(uint32_t slot) {  // and moves up those that stand behind it only because it was taken
    for (uint32_t next = Next(slot); slots_[next] != kFree; next = Next(next)) {
      uint32_t wanted = First(entries_[slots_[next] & PlaceBits()].mark.hash);
      if (((next - wanted) & PlaceBits()) < ((next - slot) & PlaceBits())) continue;
      slots_[slot] = slots_[next];
      slot = next;
    }
    slots_[slot] = kFree;
  }
  bool Resize(uint32_t slotCount) {
    auto* entries = slotCount < kMostSlots ? static_cast<Entry*>(OSalloclen(SizeFor(slotCount))) : nullptr;
    if (!entries) return false;
    std::copy_n(entries_, count_, entries);
    OSfreelen(std::exchange(entries_, entries), SizeFor(slotCount_));
    slotCount_ = slotCount;
    shift_ = 64 - std::countr_zero(slotCount);
    slots_ = reinterpret_cast<uint32_t*>(entries + Room());
    std::fill_n(slots_, slotCount, kFree);
    ++changes_;
    for (uint32_t place = 0; place < count_; ++place) Put(place);
    return true;
  }

  Entry* entries_ = nullptr;  // and the slots, in one block
  uint32_t* slots_ = nullptr;
  uint32_t count_ = 0;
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

// Uses the key's entry, or null where there is none. A key of an application's class hashes itself: that code may let
// go of whatever the caller was given.
template <class Use>
auto WithEntry(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* other, Use use) {
  std::optional<std::array<Object, 3>> held;
  Mark mark;
  if (IsText(key)) {
    mark.Set(ValueIn<stringStorage*>(key));
  } else if (IsInteger(key)) {
    auto number = static_cast<uint32_t>(ValueIn<int32_t>(key));
    SetMark(mark, HashWords(number), number, kInteger);
  } else {
    held = {Object(dictionary), Object(key), Object(other)};
    SetMark(mark, VariantHash(key), CommonPart(key), kOther);
  }
  return use(TableOf(dictionary).Find(key, mark), mark);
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

QZ_EXPORT RuntimeObject* dictionaryValueGetter(RuntimeObject* dictionary, RuntimeObject* key) {
  return WithEntry(dictionary, key, nullptr, [](Table::Entry* found, const Mark&) -> RuntimeObject* {
    return found ? RuntimeLockObject(found->value) : RaiseKeyNotFound();
  });
}
QZ_EXPORT void dictionaryValueSetter(RuntimeObject* object, RuntimeObject* key, RuntimeObject* value) {
  Watch watch;
  WithEntry(object, key, value, [&](Table::Entry* found, const Mark& mark) {
    if (watch.raised()) return;
    if (found) return RuntimeUnlockObject(std::exchange(found->value, RuntimeLockObject(value)));
    auto* dictionary = Instance<Dictionary>(object);
    if (!dictionary->table.Add(key, value, mark)) return void(RaiseOutOfMemory());
    int32_t count = dictionary->table.Count();
    if (!dictionary->binsFixed && count > int64_t{dictionary->bins} * 3 / 4) dictionary->bins = AutomaticBins(count);
  });
}
QZ_EXPORT RuntimeObject* DictionaryLookup(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* defaultValue) {
  Watch watch;
  return WithEntry(dictionary, key, defaultValue, [&](Table::Entry* found, const Mark&) {
    return watch.raised() ? nullptr : RuntimeLockObject(found ? found->value : defaultValue);
  });
}
QZ_EXPORT uint8_t dictionaryHasKey(RuntimeObject* dictionary, RuntimeObject* key) {
  return WithEntry(dictionary, key, nullptr, [](Table::Entry* found, const Mark&) { return found != nullptr; });
}
QZ_EXPORT void dictionaryRemove(RuntimeObject* dictionary, RuntimeObject* key) {
  WithEntry(dictionary, key, nullptr, [&](Table::Entry* found, const Mark&) {
    if (found)
      TableOf(dictionary).Remove(found);
    else
      (void)RaiseKeyNotFound();
  });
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
