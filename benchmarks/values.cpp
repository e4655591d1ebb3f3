// A Dictionary beside Abseil's map with keys and values of any type, and CPython's dict; MemoryBlocks beside plain
// loads and stores; Blowfish beside OpenSSL's.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <Python.h>
#include <absl/container/flat_hash_map.h>
#include <openssl/blowfish.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <string>
#include <variant>
#include <vector>

#include "bench.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/runtime/RuntimeMain.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/values/BlowFish.h"
#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/MemoryBlock.h"
#include "qzruntime/values/variant.h"

namespace {
using Value = std::variant<int, double, std::string>;

stringStorage* MakeText(const std::string& text) { return NewText(text, kEncodingUTF8); }

// Each of these makes a key from what the program has at hand, as its code does at every access.
struct Ours {
  RuntimeObject* map = RuntimeNewObject(RuntimeLookupDictionaryClass());
  RuntimeObject* seven = Int32ToVariant(7);
  Ours() = default;
  Ours(const Ours&) = delete;
  ~Ours() { RuntimeUnlockObject(map), RuntimeUnlockObject(seven); }

  static RuntimeObject* Key(int key) { return Int32ToVariant(key); }
  static RuntimeObject* Key(stringStorage* key) { return StringToVariant(key); }
  void Set(auto from) {
    RuntimeObject* key = Key(from);
    dictionaryValueSetter(map, key, seven);
    RuntimeUnlockObject(key);
  }
  void Get(auto from) {
    RuntimeObject* key = Key(from);
    RuntimeUnlockObject(dictionaryValueGetter(map, key));
    RuntimeUnlockObject(key);
  }
};
struct Abseils {
  absl::flat_hash_map<Value, Value> map;
  void Set(const auto& key) { map.insert_or_assign(Value(key), Value(7)); }
  void Get(const auto& key) { Keep(map.find(Value(key))->second); }
};
struct Pythons {
  PyObject* map = PyDict_New();
  PyObject* seven = PyLong_FromLong(7);
  Pythons() = default;
  Pythons(const Pythons&) = delete;
  ~Pythons() { Py_DECREF(map), Py_DECREF(seven); }

  static PyObject* Key(int key) { return PyLong_FromLong(key); }
  static PyObject* Key(PyObject* key) { return Py_NewRef(key); }
  void Set(auto from) {
    PyObject* key = Key(from);
    PyDict_SetItem(map, key, seven);
    Py_DECREF(key);
  }
  void Get(auto from) {
    PyObject* key = Key(from);
    Py_DECREF(Py_NewRef(PyDict_GetItem(map, key)));
    Py_DECREF(key);
  }
};

struct Times {
  double set, get;
};
template <class Map, class Key>
Times Run(const std::vector<Key>& keys, const std::vector<Key>& wanted) {
  auto count = static_cast<double>(keys.size());
  auto repetitions = static_cast<int64_t>(1e6 / count);
  auto fill = [&](Map& map) {
    for (const Key& key : keys) map.Set(key);
  };
  double set = Measure(
      [&] {
        Map map;
        fill(map);
      },
      repetitions);
  Map map;
  fill(map);
  auto get = [&] {
    for (const Key& key : wanted) map.Get(key);
  };
  return {set / count, Measure(get, repetitions) / count};
}
void Compare(const std::string& kinds, Times ours, Times abseils, Times pythons) {
  std::string set = "store one of " + kinds, get = "look up one of " + kinds;
  Report(set.c_str(), ours.set, "absl::flat_hash_map", abseils.set);
  Report(set.c_str(), ours.set, "CPython", pythons.set);
  Report(get.c_str(), ours.get, "absl::flat_hash_map", abseils.get);
  Report(get.c_str(), ours.get, "CPython", pythons.get);
}

template <class From, class Make>
auto MakeAll(const std::vector<From>& from, Make make) {
  std::vector<decltype(make(from[0]))> made;
  for (const From& each : from) made.push_back(make(each));
  return made;
}

void CompareDictionaries(size_t count) {
  std::mt19937 random(1);
  std::vector<int> numbers(count);
  for (int& number : numbers) number = static_cast<int>(random());
  auto wanted = numbers;
  std::shuffle(wanted.begin(), wanted.end(), random);
  Compare(std::to_string(count) + " Integers", Run<Ours>(numbers, wanted), Run<Abseils>(numbers, wanted),
          Run<Pythons>(numbers, wanted));

  std::vector<std::string> names(numbers.size());
  for (std::string& name : names) {
    name.resize(8 + random() % 17);
    for (char& letter : name) letter = static_cast<char>('a' + random() % 26);
  }
  auto wantedNames = names;
  std::shuffle(wantedNames.begin(), wantedNames.end(), random);
  auto toPython = [](const std::string& name) { return PyUnicode_FromStringAndSize(name.data(), name.size()); };
  auto texts = MakeAll(names, MakeText), wantedTexts = MakeAll(wantedNames, MakeText);
  auto objects = MakeAll(names, toPython), wantedObjects = MakeAll(wantedNames, toPython);
  Compare(std::to_string(count) + " texts", Run<Ours>(texts, wantedTexts), Run<Abseils>(names, wantedNames),
          Run<Pythons>(objects, wantedObjects));
  for (auto* list : {&texts, &wantedTexts}) std::for_each(list->begin(), list->end(), RuntimeUnlockString);
  for (auto* list : {&objects, &wantedObjects})
    for (PyObject* each : *list) Py_DECREF(each);
}

void CompareMemory() {
  constexpr int32_t kSize = 4096;
  RuntimeObject* block = newMemoryBlock(kSize);
  std::vector<char> plain(kSize);
  auto each = [](auto work) {
    return Measure(
               [&] {
                 for (int32_t at = 0; at < kSize; at += 4) work(at);
               },
               10'000) /
           (kSize / 4);
  };
  Report("read a number of a MemoryBlock", each([&](int32_t at) { Keep(memoryGetLong(block, at)); }), "a plain load",
         each([&](int32_t at) {
           uint32_t bits;
           memcpy(&bits, &plain[at], 4);
           Keep(__builtin_bswap32(bits));
         }));
  Report("write a number to a MemoryBlock", each([&](int32_t at) { memorySetLong(block, at, at); }), "a plain store",
         each([&](int32_t at) {
           uint32_t bits = __builtin_bswap32(at);
           memcpy(&plain[at], &bits, 4);
           Keep(plain[at]);
         }));
  RuntimeUnlockObject(block);
}

void CompareCiphers() {
  constexpr int32_t kSize = 65536;
  const std::string key = "a key of some length";
  stringStorage *className = MakeText("_Blowfish"), *keyText = MakeText(key);
  RuntimeObject *cipher = RuntimeNewObject(RuntimeLookupClass(className)), *block = newMemoryBlock(kSize);
  double keying = Measure([&] { BlowfishInitialize(cipher, keyText); }, 1000);
  double ours = Measure([&] { BlowfishEncipherByBlock(cipher, block); }, 100);

  BF_KEY schedule;
  auto* bytes = reinterpret_cast<const unsigned char*>(key.data());
  Report("set a key of Blowfish", keying, "OpenSSL",
         Measure([&] { BF_set_key(&schedule, static_cast<int>(key.size()), bytes); }, 1000));
  std::vector<unsigned char> data(kSize);
  auto encipher = [&] {
    for (int32_t at = 0; at < kSize; at += 8) BF_ecb_encrypt(&data[at], &data[at], &schedule, BF_ENCRYPT);
  };
  Report("encipher 64 KB with Blowfish", ours, "OpenSSL", Measure(encipher, 100));
  if (memcmp(data.data(), memoryBlockGetPtr(block), kSize) != 0) puts("They differ.");
  RuntimeUnlockObject(cipher), RuntimeUnlockObject(block);
  RuntimeUnlockString(className), RuntimeUnlockString(keyText);
}
}  // namespace

void BenchValues() {
  Py_InitializeEx(0);
  if (!gInRuntime) RuntimeInit(), RuntimeInitExternalClasses();
  CompareDictionaries(1'000);
  CompareDictionaries(1'000'000);
  CompareMemory();
  CompareCiphers();
}
