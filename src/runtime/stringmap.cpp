/*
 * Keeps values by name in a hash table with open addressing, whose entries are also linked in the
 * order they were added, and exports such a map of plain words to running code. A lookup hashes
 * the name without regard to ASCII case, probes the slots and compares whole names only where part
 * of the hash agrees. Iterators are registered with their table, so that removing an entry or
 * destroying the table can correct them. Values are released only after the table is consistent
 * again, because a release may come back to it.
 */
#include "runtime/stringmap.h"

#include <new>

#include "platform/ByteOrder.h"
#include "qzruntime/runtime/stringmap.h"
#include "runtime/alert.h"
#include "runtime/memory.h"
#include "strings/eightbytes.h"

namespace qz {
namespace {
// Names are read in words of 8 bytes, the last of which may overlap the one before. A shorter name is one word, in
// which some bytes stand twice.
uint64_t ShortWord(const char* name, size_t length) {
  // For 4 to 7 bytes the first four and the last four are joined: "abcde" gives abcd and bcde.
  // Below that, "ab" gives a, b, b, the same as "abb", so a word identifies a name only together
  // with its length.
  if (length >= 4) return LoadLittle<uint32_t>(name) | uint64_t{LoadLittle<uint32_t>(name + length - 4)} << 32;
  auto byte = [&](size_t i) { return static_cast<uint8_t>(name[i]); };
  return length ? byte(0) | byte(length / 2) << 8 | byte(length - 1) << 16 : 0;
}

char SmallLetter(char byte) { return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte | 0x20) : byte; }

// Both names must have the same length, which the caller checks first. With 13 bytes the words
// begin at 0 and 5.
bool Matches(const char* smallLetters, std::string_view name) {
  if (name.size() < 8) return ShortWord(smallLetters, name.size()) == SmallLetters(ShortWord(name.data(), name.size()));
  auto matches = [&](size_t i) {
    return LoadLittle<uint64_t>(smallLetters + i) == SmallLetters(LoadLittle<uint64_t>(name.data() + i));
  };
  size_t last = name.size() - 8;
  for (size_t i = 0; i < last; i += 8)
    if (!matches(i)) return false;
  return matches(last);
}

// Leaves out the bit that tells small letters from capitals. That other characters differ in it too does no harm.
uint32_t Hash(std::string_view name) {
  uint64_t hash = name.size();
  auto add = [&](uint64_t word) {
    // '@' and '`' become alike here, which costs at most a comparison, since Matches still tells
    // them apart. Folding the upper half down lets it affect the bits that choose the slot.
    hash = (hash ^ (word | EachByte(0x20))) * 0x9E3779B97F4A7C15;
    hash ^= hash >> 32;
  };
  if (name.size() < 8) {
    add(ShortWord(name.data(), name.size()));
  } else {
    size_t last = name.size() - 8;
    for (size_t i = 0; i < last; i += 8) add(LoadLittle<uint64_t>(name.data() + i));
    add(LoadLittle<uint64_t>(name.data() + last));
  }
  return static_cast<uint32_t>(hash);
}

string InUTF8(const string& name) {
  if (name.Encoding() == kUTF8) return name;  // also where it isn't: names are compared by their labels
  string converted = name.GetUTF8String();
  return converted.empty() ? name : converted;  // what can't be converted is compared as it is
}
}  // namespace

void MapKey::Convert(stringStorage* name) {
  // The key has to hold the converted string, because bytes_ only points into it.
  converted_ = InUTF8(string(name));
  bytes_ = converted_.Bytes();
}

NameTable::~NameTable() {
  // Iterators may outlive the table: without it they find no entry and don't unlink themselves.
  // Emptying the list first also keeps Clear from complaining about them.
  for (NameIterator* each = std::exchange(iterators_, nullptr); each; each = each->other_) {
    each->table_ = nullptr;
    each->entry_ = nullptr;
  }
  Clear();
  OSfreelen(slots_, slotCount_ * sizeof(uint64_t));
}

NameTable::Entry* NameTable::Find(const MapKey& key) const {
  // Before the first insertion there are no slots to probe. Later the loop ends because half of
  // the slots stay free.
  if (!count_) return nullptr;
  std::string_view name = key.Bytes();
  uint32_t hash = Hash(name);
  for (size_t i = hash; uint64_t slot = SlotAt(i); ++i) {
    if (slot >> 48 != hash >> 16) continue;
    Entry* entry = EntryIn(slot);
    if (entry->length == name.size() && Matches(entry->SmallLetters(), name)) return entry;
  }
  return nullptr;
}

// The name must not be in the table yet; Add looks it up before.
void* NameTable::Insert(const string& key) {
  string name = InUTF8(key);
  std::string_view bytes = name.Bytes();
  void* block = MakeRoom() ? OSalloclen(Entry::ValueOffset(bytes.size()) + valueSize_) : nullptr;
  if (!block) return RaiseOutOfMemory();
  auto* entry = new (block) Entry{last_, nullptr, std::move(name), static_cast<uint32_t>(bytes.size()), Hash(bytes)};
  std::transform(bytes.begin(), bytes.end(), entry->SmallLetters(), SmallLetter);
  (last_ ? last_->next : first_) = entry;
  last_ = entry;
  Place(entry);
  // With 256 buckets the 193rd name doubles them. This count only serves the order of iterate, and
  // it never shrinks.
  if (++count_ > bucketCount_ * 3 / 4) bucketCount_ *= 2;
  return entry->Value();
}

void NameTable::Place(Entry* entry) {
  size_t i = entry->hash;
  while (SlotAt(i)) ++i;
  // A taken slot is never 0, even if the upper half of the hash is, because the address isn't.
  SlotAt(i) = uint64_t{entry->hash >> 16} << 48 | reinterpret_cast<uintptr_t>(entry);
}

bool NameTable::MakeRoom() {
  // With 16 slots, the ninth name makes the table grow to 32.
  if (count_ < slotCount_ / 2) return true;
  size_t slotCount = std::max<size_t>(slotCount_ * 2, 16);
  auto* slots = static_cast<uint64_t*>(OSalloclen(slotCount * sizeof(uint64_t)));
  // The old slots are untouched so far, so the map stays usable when memory runs out.
  if (!slots) return false;
  std::fill_n(slots, slotCount, 0);
  OSfreelen(std::exchange(slots_, slots), std::exchange(slotCount_, slotCount) * sizeof(uint64_t));
  // SlotAt already works with the new size here, and the stored hashes spare reading the names
  // again.
  for (Entry* entry = first_; entry; entry = entry->next) Place(entry);
  return true;
}

void NameTable::Delete(const MapKey& key) {
  if (Entry* entry = Find(key)) Remove(entry);
}

void NameTable::Remove(Entry* entry) {
  size_t gap = entry->hash;
  while (EntryIn(SlotAt(gap)) != entry) ++gap;
  // Entries behind the gap move into it where it would part them from their own slot.
  for (size_t i = gap + 1; uint64_t slot = SlotAt(i); ++i) {
    // How far the entry stands from its own slot, also across the end of the table. If A and B
    // both belong to slot 3 and stand in 3 and 4, removing A moves B: its distance 1 reaches back
    // to the gap. An entry in its own slot 5 has distance 0 and stays.
    size_t distance = (i - EntryIn(slot)->hash) & (slotCount_ - 1);
    if (distance < i - gap) continue;
    SlotAt(gap) = slot;
    gap = i;
  }
  SlotAt(gap) = 0;

  (entry->previous ? entry->previous->next : first_) = entry->next;
  (entry->next ? entry->next->previous : last_) = entry->previous;
  --count_;
  for (NameIterator* each = iterators_; each; each = each->other_) {
    if (each->entry_ != entry) continue;
    // The iterator now waits in front of the following entry, so that Next goes to it instead of
    // skipping it.
    each->entry_ = entry->next;
    each->started_ = false;
  }
  Destroy(entry);
}

void NameTable::Clear() {
  if (!slots_) return;
  if (iterators_) FailedAssertion("Universal/stringmap", 0, "NULL == mIterators");
  for (NameIterator* each = iterators_; each; each = each->other_) each->entry_ = nullptr;
  std::fill_n(slots_, slotCount_, 0);
  count_ = 0;
  last_ = nullptr;
  // The entries are detached from the table before any value is released. The next one is read
  // before its predecessor is freed.
  for (Entry* entry = std::exchange(first_, nullptr); entry;) Destroy(std::exchange(entry, entry->next));
}

void NameTable::Destroy(Entry* entry) {
  destroyValue_(entry->Value());
  // The length stands in the entry itself, so the size must be worked out before the entry is
  // destroyed.
  size_t size = Entry::ValueOffset(entry->length) + valueSize_;
  std::destroy_at(entry);
  OSfreelen(entry, size);
}

// The order of iterate, which callers see, is that of a table of buckets, each with its newest entry first; the table
// doubles when it is more than three quarters full.
SimpleVector<string> NameTable::KeysByBucket() const {
  auto bucket = [&](const string& key) {
    uint32_t hash = 0;
    // Callers see the order that comes from this, signed bytes included, so it can't change
    // freely. "ab" counts as "AB": 65 * 31 + 66 = 2081, which is bucket 33 of 256.
    for (char byte : key.Bytes())
      hash = hash * 31 + static_cast<int8_t>(byte >= 'a' && byte <= 'z' ? byte - 0x20 : byte);
    return hash % bucketCount_;
  };
  SimpleVector<string> keys;
  for (Entry* entry = last_; entry; entry = entry->previous) keys.Append(entry->key);
  // Stable, so that each bucket keeps its newest name first.
  std::stable_sort(keys.begin(), keys.end(), [&](auto& a, auto& b) { return bucket(a) < bucket(b); });
  return keys;
}

NameIterator::NameIterator(NameTable* table)
    : table_(table), other_(std::exchange(table->iterators_, this)), entry_(table->first_) {}

NameIterator::~NameIterator() {
  if (!table_) return;
  NameIterator** link = &table_->iterators_;
  while (*link != this) link = &(*link)->other_;
  *link = other_;
}

bool NameIterator::Next() {
  // No entry is current before the first step or after a removal, so entry_ itself is the next one
  // then.
  if (Current()) entry_ = entry_->next;
  started_ = true;
  return entry_;
}

string NameIterator::Key() const { return Current() ? Current()->key : string(); }

void NameIterator::DeleteCurrent() {
  if (Current()) table_->Remove(Current());
}
}  // namespace qz

struct RuntimeStringMapIterator : qz::StringMapIterator<uintptr_t> {
  using StringMapIterator::StringMapIterator;
};

struct RuntimeStringMap : qz::StringMap<uintptr_t> {
  // Each deletion takes the iterator off the list, which ends the loop. The cast holds as long as
  // iterators of this map come from getStringMapIterator alone. None of them may be disposed after
  // the map.
  ~RuntimeStringMap() {
    while (iterators_) delete static_cast<RuntimeStringMapIterator*>(iterators_);
  }
};

namespace qz {
QZ_EXPORT RuntimeStringMap* newStringMap() {
  auto* map = new (std::nothrow) RuntimeStringMap;
  if (!map) return RaiseOutOfMemory();
  return map;
}

QZ_EXPORT void disposeStringMap(RuntimeStringMap* map) { delete map; }

QZ_EXPORT void addStringMapEntry(RuntimeStringMap* map, stringStorage* key, uintptr_t value) {
  map->Add(string(key), value);
}

// Answers 0 for an unknown name, which looks the same as a stored 0.
QZ_EXPORT uintptr_t getStringMapEntry(RuntimeStringMap* map, stringStorage* key) {
  uintptr_t value = 0;
  map->Lookup(key, value);
  return value;
}

QZ_EXPORT void deleteStringMapEntry(RuntimeStringMap* map, stringStorage* key) { map->Delete(key); }

QZ_EXPORT uint8_t iterateStringMap(RuntimeStringMap* map, RuntimeStringMapCallback callback, uintptr_t refCon) {
  // The key is only lent to the callback, from the copied list of names, so it stays valid even if
  // the callback deletes the entry.
  return map->iterate([&](const string& key, uintptr_t value) { return callback(key.storage(), value, refCon); });
}

QZ_EXPORT RuntimeStringMapIterator* getStringMapIterator(RuntimeStringMap* map) {
  auto* iterator = new (std::nothrow) RuntimeStringMapIterator(map);
  if (!iterator) return RaiseOutOfMemory();
  return iterator;
}

QZ_EXPORT uint8_t smIteratorNext(RuntimeStringMapIterator* iterator) { return iterator->Next(); }

QZ_EXPORT uintptr_t smIteratorValue(RuntimeStringMapIterator* iterator) {
  uintptr_t value = 0;
  iterator->Value(value);
  return value;
}

// The caller receives a reference of its own to the key and has to release it.
QZ_EXPORT stringStorage* smIteratorKey(RuntimeStringMapIterator* iterator) { return iterator->Key().Detach(); }

// Until the next step the iterator then has an empty key and the value 0.
QZ_EXPORT void smIteratorDelete(RuntimeStringMapIterator* iterator) { iterator->DeleteCurrent(); }

QZ_EXPORT void smDisposeIterator(RuntimeStringMapIterator* iterator) { delete iterator; }
}  // namespace qz
