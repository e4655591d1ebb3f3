// Values by name, whatever the case of its ASCII letters.
//
//   StringMap<int> sizes;
//   sizes.Add("Small", 9);
//   if (int size; sizes.Lookup("SMALL", size)) ...
//   for (auto each = sizes.NewIterator(); each.Next();) Print(each.Key());
//
// Iterators follow the order in which the names were added, and the map may change under them: when the current entry
// goes, the next step leads to the one behind it. A value is released last, since that can run application code.
//
// A map that serves the whole process is never destroyed, because what runs at the end may ask it:
//   static auto& classes = *new StringMap<RuntimeClass*>;
#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#include "runtime/SimpleVector.h"
#include "strings/KOVAstring.h"

namespace qz {
// A name to look up: a string, or bytes in ASCII or UTF-8. Only one in another encoding is copied.
class MapKey {
 public:
  MapKey(std::string_view bytes) : bytes_(bytes) {}
  MapKey(const char* literal) : bytes_(literal) {}
  MapKey(const string& name) : MapKey(name.storage()) {}
  MapKey(stringStorage* name) : bytes_(qz::Bytes(name)) {
    uint32_t encoding = EncodingOf(name);
    if (encoding != kUTF8 && encoding != kASCII) Convert(name);
  }
  std::string_view Bytes() const { return bytes_; }

 private:
  void Convert(stringStorage* name);

  string converted_;
  std::string_view bytes_;
};

class NameIterator;

// What a map does whatever the type of its values.
class NameTable {
 public:
  NameTable(const NameTable&) = delete;
  NameTable& operator=(const NameTable&) = delete;

  size_t Count() const { return count_; }
  bool Contains(const MapKey& key) const { return Find(key); }
  void Delete(const MapKey& key);
  void Clear();  // while no iterator is there

 protected:
  friend NameIterator;
  struct Entry {  // one block: this head, the name in small letters, the value
    Entry* previous;
    Entry* next;
    string key;  // in UTF-8
    uint32_t length;
    uint32_t hash;

    static size_t ValueOffset(size_t length) { return sizeof(Entry) + (length + 7) / 8 * 8; }
    char* SmallLetters() { return reinterpret_cast<char*>(this + 1); }
    void* Value() { return reinterpret_cast<char*>(this) + ValueOffset(length); }
  };

  NameTable(uint32_t bucketCount, size_t valueSize, void (*destroyValue)(void*))
      : bucketCount_(std::max(bucketCount, 1u)), valueSize_(valueSize), destroyValue_(destroyValue) {}
  ~NameTable();

  Entry* Find(const MapKey& key) const;
  void* Insert(const string& key);  // room for the value, which the caller makes at once; null without memory
  SimpleVector<string> KeysByBucket() const;

  NameIterator* iterators_ = nullptr;

 private:
  uint64_t& SlotAt(size_t i) const { return slots_[i & (slotCount_ - 1)]; }
  static Entry* EntryIn(uint64_t slot) { return reinterpret_cast<Entry*>(slot << 16 >> 16); }
  void Place(Entry* entry);
  bool MakeRoom();
  void Remove(Entry* entry);
  void Destroy(Entry* entry);

  // An entry stands in the first free slot from the one that its hash names. A slot holds the entry's address and, in
  // the upper 16 bits, which addresses leave free, the upper half of its hash: so hardly any entry is read in vain.
  uint64_t* slots_ = nullptr;
  size_t slotCount_ = 0;  // a power of two; half of the slots stay free
  size_t count_ = 0;
  Entry* first_ = nullptr;
  Entry* last_ = nullptr;
  uint64_t bucketCount_;
  const size_t valueSize_;
  void (*const destroyValue_)(void*);
};

class NameIterator {
 public:
  NameIterator(const NameIterator&) = delete;
  NameIterator& operator=(const NameIterator&) = delete;

  bool Next();         // begins with the first entry; false behind the last
  string Key() const;  // empty where no entry is current
  void DeleteCurrent();

 protected:
  explicit NameIterator(NameTable* table);
  ~NameIterator();
  NameTable::Entry* Current() const { return started_ ? entry_ : nullptr; }

 private:
  friend NameTable;
  NameTable* table_;     // null once it is gone
  NameIterator* other_;  // of the same table
  NameTable::Entry* entry_;
  bool started_ = false;  // while false, Next goes to `entry_` itself
};

template <class T>
class StringMap;

template <class T>
class StringMapIterator : public NameIterator {
 public:
  explicit StringMapIterator(StringMap<T>* map) : NameIterator(map) {}
  bool Value(T& value) const {  // false where no entry is current
    if (!Current()) return false;
    value = *static_cast<T*>(Current()->Value());
    return true;
  }
  bool NextValue(T& value) { return Next() && Value(value); }
};

template <class T>
class StringMap : public NameTable {
 public:
  explicit StringMap(uint32_t bucketCount)  // for the order of iterate alone
      : NameTable(bucketCount, sizeof(T), [](void* value) { std::destroy_at(static_cast<T*>(value)); }) {}
  StringMap() : StringMap(256) {}

  void Add(const string& key, T value) {  // a known name keeps its spelling and gets the new value
    if (Entry* known = Find(key))
      std::swap(ValueOf(known), value);
    else if (void* room = Insert(key))
      new (room) T(std::move(value));
  }
  bool Lookup(const MapKey& key, T& value) const {
    Entry* found = Find(key);
    if (found) value = ValueOf(found);
    return found;
  }
  StringMapIterator<T> NewIterator() { return StringMapIterator<T>(this); }

  // Calls visit(key, value) for each entry until that answers false, and answers whether it never did. It may change
  // the map; entries that go meanwhile aren't visited.
  template <class Visit>
  bool iterate(Visit visit) const {
    for (const string& key : KeysByBucket()) {
      Entry* entry = Find(key);
      if (entry && !visit(key, T(ValueOf(entry)))) return false;
    }
    return true;
  }

 private:
  static_assert(alignof(T) <= 8, "values begin at multiples of 8");
  static T& ValueOf(Entry* entry) { return *static_cast<T*>(entry->Value()); }
};

class StringSetIterator : private NameIterator {
 public:
  using NameIterator::Next;
  bool Next(string& member) {
    if (!Next()) return false;
    member = Value();
    return true;
  }
  string Value() const { return Key(); }

 private:
  friend class StringSet;
  using NameIterator::NameIterator;
};

class StringSet : private NameTable {
 public:
  StringSet() : NameTable(256, 0, [](void*) {}) {}
  void Add(const string& member) {
    if (!Contains(member)) Insert(member);
  }
  void Remove(const MapKey& member) { Delete(member); }
  using NameTable::Clear;
  using NameTable::Contains;
  using NameTable::Count;
  StringSetIterator NewIterator() { return StringSetIterator(this); }
};
}  // namespace qz
