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

Mark MarkOf(uint32_t hash, uint64_t common, uint32_t kind) {
  ThirtyTwoBytes both;
  both.halves[0] = _mm_set_epi64x(static_cast<int64_t>(common), hash);
  return {kind, both};
}
Mark MarkOf(int32_t key) {
  const auto word = static_cast<uint32_t>(key);
  return MarkOf(HashWords(word), word, kInteger);
}
Mark MarkOf(RuntimeObject* key) {
  if (IsText(key)) return Mark(ValueIn<stringStorage*>(key));
  if (IsInteger(key)) return MarkOf(ValueIn<int32_t>(key));
  return MarkOf(VariantHash(key), CommonPart(key), kOther);
}

bool HaveSameBytes(RuntimeObject* a, RuntimeObject* b) {
  if (!IsText(a) || !IsText(b)) return false;
  auto *first = ValueIn<stringStorage*>(a), *second = ValueIn<stringStorage*>(b);
  return EncodingOf(first) == EncodingOf(second) && Bytes(first) == Bytes(second);
}

// The entries stand side by side in the order of their places. Behind them lie buckets, which lead from a hash to
// places; an entry whose bucket is full is in the next one that isn't. All hashes of a bucket are compared at once, so
// that a search hardly ever reads a wrong entry, and the processor can guess its way.
class Table {
 public:
  struct alignas(64) Entry {
    RuntimeObject *key, *value;  // with a reference to each
    Mark mark;

    bool Has(const Mark& wanted) const { return mark.length == wanted.length && mark.letters == wanted.letters; }
  };

  Table() = default;
  ~Table() { Clear(); }
  Table(const Table&) = delete;
  Table& operator=(const Table&) = delete;

  int32_t Count() const { return static_cast<int32_t>(count_); }
  Entry* At(int32_t place) { return place >= 0 && place < Count() ? &entries_[place] : nullptr; }

  Entry* FindHash(uint32_t hash) const {  // any entry that has it; hardly ever do two keys
    return Search(hash, [](Entry&) { return true; });
  }
  // Comparing keys can run application code. When that has changed this table, the search begins again; a key for which
  // it always does is not found.
  Entry* Find(RuntimeObject* key, const Mark& mark) {
    for (int attempt = 0; attempt < 100; ++attempt)
      if (std::optional<Entry*> found = Compare(key, mark)) return *found;
    return nullptr;
  }

  // One that isn't there. False without memory.
  [[gnu::noinline]] bool Add(RuntimeObject* key, RuntimeObject* value, Mark mark) {
    if (count_ == room_ && !Grow()) return false;
    ++changes_;
    entries_[count_] = {RuntimeLockObject(key), RuntimeLockObject(value), mark};
    Put(count_++);
    return true;
  }

  void Remove(Entry* entry) {
    ++changes_;
    auto key = Object::Adopt(entry->key), value = Object::Adopt(entry->value);  // go when all is in order again
    auto place = static_cast<uint32_t>(entry - entries_), last = count_ - 1;
    Free(SlotOf(place));
    if (place != last) *SlotOf(last).place = place;
    *entry = entries_[last];
    count_ = last;
    if (count_ < room_ / 8) Resize(std::max(CountBuckets() / 4, 1u));
  }

  void Clear() {
    ++changes_;
    Entry* removed = entries_;
    void* block = std::exchange(block_, nullptr);
    size_t size = SizeFor(CountBuckets());
    buckets_ = &none_;
    lastBucket_ = room_ = 0;
    uint32_t count = std::exchange(count_, 0);
    // The newest first: that one leaves the list of all objects soonest.
    while (count--) RuntimeUnlockObject(removed[count].value), RuntimeUnlockObject(removed[count].key);
    OSfreelen(block, size);
  }

 private:
  struct alignas(64) Bucket {
    static constexpr uint32_t kRoom = 8;
    uint32_t hashes[kRoom];  // 0 where nothing is; what is used comes first
    uint32_t places[kRoom];

    uint32_t With(uint32_t hash) const {  // every second bit stands for one
      __m128i wanted = _mm_set1_epi32(static_cast<int>(hash));
      auto* all = reinterpret_cast<const __m128i*>(hashes);
      __m128i found = _mm_packs_epi32(_mm_cmpeq_epi32(all[0], wanted), _mm_cmpeq_epi32(all[1], wanted));
      return static_cast<uint32_t>(_mm_movemask_epi8(found)) & 0x5555;
    }
    uint32_t Count() const { return IsFull() ? kRoom : std::countr_zero(With(0)) / 2; }
    bool IsFull() const { return hashes[kRoom - 1]; }
    void Add(uint32_t hash, uint32_t place) {
      uint32_t i = Count();
      hashes[i] = hash, places[i] = place;
    }
    void Remove(uint32_t i) {
      uint32_t last = Count() - 1;
      places[i] = places[last], hashes[i] = hashes[last];
      hashes[last] = 0;
    }
  };
  struct Slot {
    uint32_t bucket, i;
    uint32_t* place;
  };
  static constexpr uint32_t kEntries = Bucket::kRoom / 2;  // for each bucket; more would fill too many
  static constexpr uint32_t kMostBuckets = 1u << 28;
  static inline Bucket none_{};

  static size_t SizeFor(uint32_t bucketCount) {  // with what aligning takes
    return sizeof(Entry) + bucketCount * (kEntries * sizeof(Entry) + sizeof(Bucket));
  }
  uint32_t CountBuckets() const { return lastBucket_ + 1; }
  uint32_t First(uint32_t hash) const { return hash & lastBucket_; }
  uint32_t Next(uint32_t bucket) const { return (bucket + 1) & lastBucket_; }

  // The first entry with that hash which `accepts` wants.
  template <class Accepts>
  Entry* Search(uint32_t hash, Accepts accepts) const {
    for (uint32_t bucket = First(hash);; bucket = Next(bucket)) {
      const Bucket& here = buckets_[bucket];
      for (uint32_t found = here.With(hash); found; found &= found - 1) {
        Entry& entry = entries_[here.places[std::countr_zero(found) / 2]];
        if (accepts(entry)) return &entry;
      }
      if (!here.IsFull()) [[likely]]
        return nullptr;
    }
  }

  // Nothing: the table has changed meanwhile. The last one counts where several are equal to the key but not to each
  // other, as False and a Currency of 0 are to the Integer 0.
  std::optional<Entry*> Compare(RuntimeObject* key, const Mark& mark) {
    uint32_t changes = changes_;
    Entry* last = nullptr;
    Search(mark.hash, [&](Entry& entry) {
      if (entry.mark.letters == mark.letters && AreOneKey(key, entry.key)) last = std::max(last, &entry);
      return changes != changes_;
    });
    if (changes != changes_) return std::nullopt;
    return last;
  }
  static bool AreOneKey(RuntimeObject* a, RuntimeObject* b) {
    if (a == b || !a || !b) return a == b;
    if (IsText(a) && IsText(b)) return HaveSameLetters(ValueIn<stringStorage*>(a), ValueIn<stringStorage*>(b));
    if (IsText(a) || IsText(b)) return false;
    Object held(b);
    return VariantEqual(a, b);
  }

  Slot SlotOf(uint32_t place) const {
    uint32_t hash = entries_[place].mark.hash;
    for (uint32_t bucket = First(hash);; bucket = Next(bucket))
      for (uint32_t found = buckets_[bucket].With(hash); found; found &= found - 1) {
        uint32_t i = std::countr_zero(found) / 2;
        if (uint32_t* each = &buckets_[bucket].places[i]; *each == place) return {bucket, i, each};
      }
  }
  void Put(uint32_t place) {
    uint32_t hash = entries_[place].mark.hash;
    uint32_t bucket = First(hash);
    while (buckets_[bucket].IsFull()) bucket = Next(bucket);
    buckets_[bucket].Add(hash, place);
  }
  void Free(Slot slot) {  // and moves up those that stand in later buckets only because this one was full
    uint32_t gap = slot.bucket;
    bool goesOn = buckets_[gap].IsFull();
    buckets_[gap].Remove(slot.i);
    for (uint32_t next = Next(gap); goesOn; next = Next(next)) {
      Bucket& bucket = buckets_[next];
      goesOn = bucket.IsFull();
      auto isOfGap = [&](uint32_t place) {
        return ((next - First(entries_[place].mark.hash)) & lastBucket_) >= ((next - gap) & lastBucket_);
      };
      uint32_t* end = bucket.places + bucket.Count();
      uint32_t* moved = std::find_if(bucket.places, end, isOfGap);
      if (moved == end) continue;
      auto i = static_cast<uint32_t>(moved - bucket.places);
      buckets_[gap].Add(bucket.hashes[i], *moved);
      bucket.Remove(i);
      gap = next;
    }
  }
  bool Grow() {  // small tables by much at once, since all entries are put again each time
    return Resize(!room_ ? 1 : CountBuckets() < 4096 ? 4 * CountBuckets() : 2 * CountBuckets());
  }
  bool Resize(uint32_t bucketCount) {
    void* block = bucketCount <= kMostBuckets ? OSalloclen(SizeFor(bucketCount)) : nullptr;
    if (!block) return false;
    auto* entries = reinterpret_cast<Entry*>((reinterpret_cast<uintptr_t>(block) | (sizeof(Entry) - 1)) + 1);
    std::copy_n(std::exchange(entries_, entries), count_, entries);
    OSfreelen(std::exchange(block_, block), SizeFor(CountBuckets()));
    room_ = bucketCount * kEntries;
    lastBucket_ = bucketCount - 1;
    buckets_ = reinterpret_cast<Bucket*>(entries + room_);
    std::fill_n(buckets_, bucketCount, Bucket{});
    ++changes_;
    for (uint32_t place = 0; place < count_; ++place) Put(place);
    return true;
  }

  Bucket* buckets_ = &none_;
  Entry* entries_ = nullptr;
  uint32_t lastBucket_ = 0;  // their number is a power of two
  uint32_t count_ = 0, room_ = 0;
  uint32_t changes_ = 0;
  void* block_ = nullptr;  // of entries and buckets
};

struct Dictionary {
  RuntimeObject object;
  int32_t bins;  // an estimate for the application's eyes: the table has a size of its own
  uint8_t binsFixed;
  Table table;
};
constexpr int32_t kBinCounts[] = {61, 127, 251, 509, 1021, 2039, 4093, 8191, 16381, 32749, 65521};

RuntimeObject* Lock(RuntimeObject* object) {  // as RuntimeLockObject, without a call
  if (object && object->referenceCount) ++object->referenceCount;
  return object;
}

Table& TableOf(RuntimeObject* dictionary) { return Instance<Dictionary>(dictionary)->table; }

// WithEntry answers use(entry, mark, dictionary, key, other), where the entry is the key's, or null. A key of an
// application's class hashes and compares itself: that code may raise, and let go of whatever the caller was given.
template <auto use>
[[gnu::noinline]] auto WithAnyEntry(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* other) {
  const Object held[] = {Object(dictionary), Object(key), Object(other)};
  std::optional<Mark> mark;
  Table::Entry* found;
  {
    Watch watch;
    mark = MarkOf(key);
    found = TableOf(dictionary).Find(key, *mark);
    if (watch.raised()) return decltype(use(found, *mark, dictionary, key, other))();
  }
  return use(found, *mark, dictionary, key, other);
}
// By a mark for which nobody had to be asked. That of a long text doesn't hold all of it.
template <auto use, bool holdsAll = true>
[[gnu::always_inline]] inline auto WithMarkedEntry(const Mark& mark, RuntimeObject* dictionary, RuntimeObject* key,
                                                   RuntimeObject* other) {
  Table::Entry* found = TableOf(dictionary).FindHash(mark.hash);
  if (!found || (found->Has(mark) && (holdsAll || mark.HoldsAll() || HaveSameBytes(found->key, key)))) [[likely]]
    return use(found, mark, dictionary, key, other);
  return WithAnyEntry<use>(dictionary, key, other);
}
template <auto use>
[[gnu::noinline]] auto WithOtherEntry(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* other) {
  if (IsInteger(key)) return WithMarkedEntry<use>(MarkOf(ValueIn<int32_t>(key)), dictionary, key, other);
  if (IsText(key))
    if (auto mark = QuickKey(ValueIn<stringStorage*>(key)))
      return WithMarkedEntry<use, false>(*mark, dictionary, key, other);
  return WithAnyEntry<use>(dictionary, key, other);
}
template <auto use>
auto WithEntry(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* other = nullptr) {
  if (IsText(key))
    if (auto mark = ShortKey(ValueIn<stringStorage*>(key))) [[likely]]
      return WithMarkedEntry<use>(*mark, dictionary, key, other);
  return WithOtherEntry<use>(dictionary, key, other);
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

[[gnu::noinline]] RuntimeObject* RaiseKeyNotFound() { return RaiseExceptionClass(KeyNotFoundExceptionClass()); }

// ---- What WithEntry does with an entry ----

bool IsThere(Table::Entry* found, const Mark&, RuntimeObject*, RuntimeObject*, RuntimeObject*) { return found; }

RuntimeObject* GetValue(Table::Entry* found, const Mark&, RuntimeObject*, RuntimeObject*, RuntimeObject*) {
  return found ? Lock(found->value) : RaiseKeyNotFound();
}

RuntimeObject* GetValueOr(Table::Entry* found, const Mark&, RuntimeObject*, RuntimeObject*, RuntimeObject* other) {
  return Lock(found ? found->value : other);
}

[[gnu::noinline]] void Add(Mark mark, RuntimeObject* object, RuntimeObject* key, RuntimeObject* value) {
  auto* dictionary = Instance<Dictionary>(object);
  if (!dictionary->table.Add(key, value, mark)) return void(RaiseOutOfMemory());
  int32_t count = dictionary->table.Count();
  if (!dictionary->binsFixed && count > int64_t{dictionary->bins} * 3 / 4) dictionary->bins = AutomaticBins(count);
}
void SetValue(Table::Entry* found, const Mark& mark, RuntimeObject* dictionary, RuntimeObject* key,
              RuntimeObject* value) {
  if (!found) return Add(mark, dictionary, key, value);
  RuntimeUnlockObject(std::exchange(found->value, Lock(value)));
}

void Remove(Table::Entry* found, const Mark&, RuntimeObject* dictionary, RuntimeObject*, RuntimeObject*) {
  if (!found) return void(RaiseKeyNotFound());
  TableOf(dictionary).Remove(found);
}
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
  return WithEntry<GetValue>(dictionary, key);
}
QZ_EXPORT void dictionaryValueSetter(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* value) {
  WithEntry<SetValue>(dictionary, key, value);
}
QZ_EXPORT RuntimeObject* DictionaryLookup(RuntimeObject* dictionary, RuntimeObject* key, RuntimeObject* defaultValue) {
  return WithEntry<GetValueOr>(dictionary, key, defaultValue);
}
QZ_EXPORT uint8_t dictionaryHasKey(RuntimeObject* dictionary, RuntimeObject* key) {
  return WithEntry<IsThere>(dictionary, key);
}
QZ_EXPORT void dictionaryRemove(RuntimeObject* dictionary, RuntimeObject* key) { WithEntry<Remove>(dictionary, key); }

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
