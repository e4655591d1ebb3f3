// A Dictionary beside CPython's dict and Abseil's map with keys and values of any type.
#include <Python.h>
#include <absl/container/flat_hash_map.h>

#include <algorithm>
#include <random>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "bench.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/strings/comparison.h"
#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/variant.h"

namespace {
// Each of these makes a key from what the program has at hand, as its code does at every access.
struct Ours {
  RuntimeObject* map = RuntimeNewObject(RuntimeLookupDictionaryClass());
  // One value serves for all keys, so making it isn't part of the time for storing.
  RuntimeObject* seven = Int32ToVariant(7);
  Ours() = default;
  // The destructor gives up both references, so a copy would give them up a second time.
  Ours(const Ours&) = delete;
  ~Ours() { RuntimeUnlockObject(map), RuntimeUnlockObject(seven); }

  static RuntimeObject* Key(int key) { return Int32ToVariant(key); }
  static RuntimeObject* Key(stringStorage* key) { return StringToVariant(key); }
  // Stands for a text that has just been read: the string and its variant are made anew at each
  // access. The text is unlocked here because the caller gets only the variant and releases only
  // that.
  static RuntimeObject* Key(const std::string& read) {
    stringStorage* text = NewText(read, kEncodingUTF8);
    RuntimeObject* key = StringToVariant(text);
    RuntimeUnlockString(text);
    return key;
  }
  // Makes the key, works with it and releases it. The cost of the key is therefore part of each
  // access.
  static void With(const auto& from, auto work) {
    RuntimeObject* key = Key(from);
    work(key);
    RuntimeUnlockObject(key);
  }
  void Set(const auto& from) {
    With(from, [&](RuntimeObject* key) { dictionaryValueSetter(map, key, seven); });
  }
  void Get(const auto& from) {
    // The getter hands over a reference, which has to be released even though the value isn't
    // used.
    With(from, [&](RuntimeObject* key) { RuntimeUnlockObject(dictionaryValueGetter(map, key)); });
  }
  void Has(const auto& from) {
    With(from, [&](RuntimeObject* key) { Keep(dictionaryHasKey(map, key)); });
  }
};
struct Abseils {
  using Value = std::variant<int, double, std::string>;
  absl::flat_hash_map<Value, Value> map;
  void Set(const auto& key) { map.insert_or_assign(Value(key), Value(7)); }
  // The result of find isn't compared with end(), so this may be called only with keys that are in
  // the map. Run passes it wanted keys, which equal the stored ones.
  void Get(const auto& key) { Keep(map.find(Value(key))->second); }
  void Has(const auto& key) { Keep(map.contains(Value(key))); }
};
struct Pythons {
  PyObject* map = PyDict_New();
  PyObject* seven = PyLong_FromLong(7);
  Pythons() = default;
  Pythons(const Pythons&) = delete;
  ~Pythons() { Py_DECREF(map), Py_DECREF(seven); }

  static PyObject* Key(int key) { return PyLong_FromLong(key); }
  // Takes a reference of its own, so that the callers can drop the key afterwards no matter which
  // overload made it.
  static PyObject* Key(PyObject* key) { return Py_NewRef(key); }
  static PyObject* Key(const std::string& read) {
    return PyUnicode_FromStringAndSize(read.data(), static_cast<Py_ssize_t>(read.size()));
  }
  void Set(const auto& from) {
    PyObject* key = Key(from);
    // PyDict_SetItem takes its own references to key and value, so the key made here still has to
    // be dropped.
    PyDict_SetItem(map, key, seven);
    Py_DECREF(key);
  }
  void Get(const auto& from) {
    PyObject* key = Key(from);
    // PyDict_GetItem returns a borrowed reference, or null for an absent key, which Py_NewRef
    // doesn't accept; the key must be stored. Taking and dropping a reference matches what the
    // other dictionary does with a value it returns.
    Py_DECREF(Py_NewRef(PyDict_GetItem(map, key)));
    Py_DECREF(key);
  }
  void Has(const auto& from) {
    PyObject* key = Key(from);
    Keep(PyDict_Contains(map, key));
    Py_DECREF(key);
  }
};

// The keys to store, the same once more, and others.
template <class Key>
struct Keys {
  // The same index in stored and wanted means equal keys. MakeAll turns them into separate
  // objects, so finding one can't succeed by comparing pointers alone.
  std::vector<Key> stored, wanted, missing;
};

// Programs ask for keys in an order that the processor can't learn, as it does with one that repeats.
std::vector<uint32_t> MakeOrder(size_t count) {
  std::mt19937 random(1);
  // A small map is asked at least 200,000 times, or the time would be too short to measure. With
  // 1,000 keys each comes up about 200 times; with 1,000,000 there are as many indices, and some
  // keys repeat while others are left out.
  std::vector<uint32_t> order(std::max<size_t>(count, 200'000));
  for (uint32_t& each : order) each = static_cast<uint32_t>(random() % count);
  return order;
}

struct Times {
  double set = 1e300, replace = 1e300, get = 1e300, has = 1e300, miss = 1e300;  // the best of all runs, for one key
};
// Measures one kind of map once and lowers the times in best where this run was faster. Filling is
// measured on fresh maps, the other operations on one map that stays filled; storing again
// replaces values and leaves its size alone.
template <class Map, class Key>
void Run(const Keys<Key>& keys, const std::vector<uint32_t>& order, Times& best) {
  auto measure = [](double& time, size_t count, auto work) {
    auto start = std::chrono::steady_clock::now();
    work();
    std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    time = std::min(time, taken.count() / static_cast<double>(count));
  };
  auto measureEach = [&](double& time, const std::vector<Key>& all, auto work) {
    measure(time, order.size(), [&] {
      for (uint32_t i : order) work(all[i]);
    });
  };
  // 1,000 keys are filled into 200 maps, one after the other, and 1,000,000 into a single one.
  const size_t fillings = order.size() / keys.stored.size();
  measure(best.set, fillings * keys.stored.size(), [&] {
    for (size_t i = 0; i < fillings; ++i) {
      // Made and destroyed inside the measured work, so the time for storing includes growing from
      // empty and freeing everything.
      Map map;
      for (const Key& key : keys.stored) map.Set(key);
    }
  });
  Map map;
  for (const Key& key : keys.stored) map.Set(key);
  measureEach(best.replace, keys.wanted, [&](const Key& key) { map.Set(key); });
  measureEach(best.get, keys.wanted, [&](const Key& key) { map.Get(key); });
  measureEach(best.has, keys.wanted, [&](const Key& key) { map.Has(key); });
  // Has is used because Get requires a key that is there.
  measureEach(best.miss, keys.missing, [&](const Key& key) { map.Has(key); });
}

template <class Key, class Text, class Object>
void Compare(const std::string& kind, const Keys<Key>& ours, const Keys<Text>& abseils, const Keys<Object>& pythons) {
  // One order for all three, so that they get the same keys in the same sequence.
  const auto order = MakeOrder(ours.stored.size());
  Times our, abseil, python;
  for (int run = 0; run < 7; ++run) {  // in turn, so that a busy machine slows all of them
    Run<Ours>(ours, order, our);
    Run<Abseils>(abseils, order, abseil);
    Run<Pythons>(pythons, order, python);
  }
  std::string among = " one of " + std::to_string(ours.stored.size()) + " " + kind;
  // The pointer to a member picks the same operation from all three sets of times.
  auto report = [&](const char* work, double Times::*time) {
    std::string name = work + among;
    Report(name.c_str(), our.*time, "CPython", python.*time);
    Report(name.c_str(), our.*time, "absl::flat_hash_map", abseil.*time);
  };
  report("store", &Times::set);
  report("store again", &Times::replace);
  report("look up", &Times::get);
  report("HasKey of", &Times::has);
  report("miss", &Times::miss);
}

// Makes an object from each key of all three lists, in the same order. Whoever calls this must
// pass the result to ReleaseAll if the objects are counted references.
template <class From, class Make>
auto MakeAll(const Keys<From>& from, Make make) {
  // Inside decltype the call isn't carried out; it serves only to find the type.
  Keys<decltype(make(from.stored[0]))> made;
  auto fill = [&](auto& to, const std::vector<From>& texts) {
    for (const From& each : texts) to.push_back(make(each));
  };
  fill(made.stored, from.stored), fill(made.wanted, from.wanted), fill(made.missing, from.missing);
  return made;
}
template <class Key, class Release>
void ReleaseAll(const Keys<Key>& keys, Release release) {
  for (auto* list : {&keys.stored, &keys.wanted, &keys.missing}) std::for_each(list->begin(), list->end(), release);
}

template <class Make>
auto MakeKeys(size_t count, Make make) {
  Keys<decltype(make())> keys;
  // Stored and missing keys are drawn in turn from the same source, so they are alike in kind and
  // length.
  for (size_t i = 0; i < count; ++i) keys.stored.push_back(make()), keys.missing.push_back(make());
  keys.wanted = keys.stored;
  return keys;
}

// As `=` does, whether they are equal or not.
void CompareTexts(const Keys<stringStorage*>& ours, const Keys<PyObject*>& pythons) {
  const auto order = MakeOrder(ours.stored.size());
  auto report = [&](const char* work, auto others) {
    double our = 1e300, python = 1e300;
    auto measure = [&](double& time, auto compare) {
      for (int run = 0; run < 7; ++run)
        time = std::min(time, MeasurePrepared([] {}, [&] { std::for_each(order.begin(), order.end(), compare); }));
    };
    measure(our, [&](uint32_t i) { Keep(RuntimeStringCompare(ours.stored[i], (ours.*others.first)[i]) == 0); });
    measure(python, [&](uint32_t i) {
      // The comparison returns a new reference to True or False, which has to be dropped.
      Py_DECREF(PyUnicode_RichCompare(pythons.stored[i], (pythons.*others.second)[i], Py_EQ));
    });
    const auto count = static_cast<double>(order.size());
    Report(work, our / count, "CPython", python / count);
  };
  // Wanted texts have the same letters in another object, so both sides have to read them and
  // can't stop at equal pointers.
  report("compare two equal texts", std::pair(&Keys<stringStorage*>::wanted, &Keys<PyObject*>::wanted));
  report("compare two different texts", std::pair(&Keys<stringStorage*>::missing, &Keys<PyObject*>::missing));
}

void CompareDictionaries(size_t count) {
  std::mt19937 random(1);
  auto numbers = MakeKeys(count, [&] { return static_cast<int>(random()); });
  Compare("Integers", numbers, numbers, numbers);

  auto names = MakeKeys(count, [&] {
    // 8 to 24 letters, since the remainder is 0 to 16.
    std::string name(8 + random() % 17, ' ');
    for (char& letter : name) letter = static_cast<char>('a' + random() % 26);
    return name;
  });
  auto texts = MakeAll(names, [](const std::string& name) { return NewText(name, kEncodingUTF8); });
  auto objects = MakeAll(names, [](const std::string& name) { return Pythons::Key(name); });
  Compare("texts", texts, names, objects);  // CPython hashes each text only once
  // Here all three start from a std::string, so each access also pays for making the key, and
  // CPython has no remembered hash to use.
  Compare("texts just read", names, names, names);
  if (count == 1'000) CompareTexts(texts, objects);
  ReleaseAll(texts, RuntimeUnlockString);
  ReleaseAll(objects, [](PyObject* each) { Py_DECREF(each); });
}
}  // namespace

void BenchDictionaries() {
  // With 0, Python installs no signal handlers, and Ctrl-C still ends the program.
  Py_InitializeEx(0);
  // Another benchmark may have started the runtime already, and then this is skipped.
  if (!gInRuntime) RuntimeInit(), RuntimeInitExternalClasses();
  CompareDictionaries(1'000);
  CompareDictionaries(1'000'000);
}
