#include "values/Dictionary.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>
#include <vector>

#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "support/Memory.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
Object Number(int32_t value) { return Object::Adopt(Int32ToVariant(value)); }
Object Text(const char* text) { return Object::Adopt(StringToVariant(string(text).storage())); }

class Dictionaries : public testing::Test {
 protected:
  void Set(const Object& key, const Object& value) { dictionaryValueSetter(d, key.get(), value.get()); }
  Object Get(const Object& key) { return Object::Adopt(DictionaryLookup(d, key.get(), nullptr)); }
  Object KeyAt(int32_t index) { return Object::Adopt(dictionaryKey(d, index)); }
  Object dictionary = Object::Adopt(CreateInstance(DictionaryClass()));
  RuntimeObject* d = dictionary.get();
};

TEST_F(Dictionaries, FindKeysByTheirValues) {
  Object a = Text("a"), one = Number(1);
  Set(a, Number(10));
  Set(Text("A"), Number(11));
  Set(one, Number(20));
  Set(Object::Adopt(DoubleToVariant(1)), Number(21));
  Set(Object(), Number(30));
  EXPECT_EQ(dictionaryCount(d, 0), 4);
  EXPECT_EQ(VariantToInt32(Get(a).get()), 11);
  EXPECT_EQ(VariantToInt32(Get(Number(1)).get()), 20);
  EXPECT_EQ(VariantToInt32(Get(Object()).get()), 30);
  EXPECT_EQ(KeyAt(0).get(), a.get()) << "the first key stays";
  EXPECT_FALSE(Get(Text("b")));
  EXPECT_EQ(Caught([&] { dictionaryValueGetter(d, Text("b").get()); }), "KeyNotFoundException");
  EXPECT_EQ(Caught([&] { dictionaryRemove(d, Text("b").get()); }), "KeyNotFoundException");
}

TEST_F(Dictionaries, KeepPlacesUntilOneIsRemoved) {
  Object a = Text("a"), b = Text("b"), c = Text("c");
  for (const Object& each : {a, b, c}) Set(each, each);
  dictionaryRemove(d, a.get());
  EXPECT_EQ(KeyAt(0).get(), c.get());
  EXPECT_EQ(KeyAt(1).get(), b.get());
  for (int32_t index : {-1, 2}) EXPECT_EQ(Caught([&] { dictionaryKey(d, index); }), "OutOfBoundsException");
  auto keys = ArrayReference::Adopt(dictionaryKeys(d));
  ASSERT_EQ(CountElements(keys.get()), 2);
  EXPECT_EQ(Elements<RuntimeObject*>(keys.get())[0], c.get());
  dictionaryRemoveAll(d);
  EXPECT_EQ(RuntimeUBound(ArrayReference::Adopt(dictionaryValues(d)).get()), -1);
}

TEST_F(Dictionaries, TellBinCounts) {
  auto fill = [&](int32_t to) {
    for (int32_t i = dictionaryCount(d, 0); i < to; ++i) Set(Number(i), Object());
    return dictionaryGetBins(d, 0);
  };
  EXPECT_EQ(fill(46), 61);
  EXPECT_EQ(fill(47), 127);
  dictionarySetBins(d, 0, 10);
  EXPECT_EQ(fill(200), 10);
  dictionarySetBins(d, 0, 0);
  EXPECT_EQ(dictionaryGetBins(d, 0), 509);
  dictionaryRemoveAll(d);
  EXPECT_EQ(dictionaryGetBins(d, 0), 61);
}

TEST_F(Dictionaries, AgreeWithAMapThroughManyChanges) {
  std::map<int32_t, int32_t> model;
  std::minstd_rand random(1);
  for (int step = 0; step < 30000; ++step) {
    int32_t key = static_cast<int32_t>(random() % 300) << (random() % 3 * 8);
    if (random() % 2) {
      Set(Number(key), Number(step));
      model[key] = step;
    } else if (model.erase(key)) {
      dictionaryRemove(d, Number(key).get());
    } else {
      ASSERT_FALSE(dictionaryHasKey(d, Number(key).get()));
    }
  }
  ASSERT_EQ(dictionaryCount(d, 0), static_cast<int32_t>(model.size()));
  for (auto [key, value] : model) ASSERT_EQ(VariantToInt32(Get(Number(key)).get()), value) << key;
}

// An Integer, a text and an object of the application with one hash, of which no two can be compared.
TEST_F(Dictionaries, HoldKeysOfAnyTypesWithOneHash) {
  static bool raises;
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 1, 0, 0, 0, 0);
    made->name = string("Hashing").Detach();
    auto hash = +[](RuntimeObject*) -> int32_t {
      if (raises) RuntimeRaiseException(Object::Adopt(CreateInstance(ObjectClass())).get());
      return 'A';
    };
    made->methods[0] = {reinterpret_cast<RuntimeFunction>(hash), string("Operator_Hash%i4%o<Hashing>").Detach()};
    return made;
  }();
  raises = false;
  auto make = [] { return Object::Adopt(RuntimeNewObject(itsClass)); };
  Object first = make(), second = make();
  const Object keys[] = {Number('A' << 16), Text("A"), first, second};
  EXPECT_EQ(Caught([&] {
              for (const Object& key : keys) Set(key, key);
            }),
            "");
  EXPECT_EQ(dictionaryCount(d, 0), 4);
  for (const Object& key : keys) EXPECT_EQ(Get(key).get(), key.get());
  raises = true;
  EXPECT_EQ(Caught([&] { Set(make(), Object()); }), "Object");
  EXPECT_EQ(dictionaryCount(d, 0), 4) << "a key without a hash is not stored";
  EXPECT_EQ(Caught([&] { EXPECT_FALSE(DictionaryLookup(d, first.get(), second.get())); }), "Object");
}

TEST_F(Dictionaries, StayWholeWithoutMemory) {
  std::vector<Object> keys;
  for (int32_t i = 0; i < 3000; ++i) keys.push_back(Number(i));
  for (int n = 1;; ++n) {
    dictionaryRemoveAll(d);
    FailingMemory memory(n);
    int32_t failures = 0;
    for (const Object& key : keys) failures += !Caught([&] { Set(key, key); }).empty();
    if (!memory.failed()) break;
    EXPECT_EQ(dictionaryCount(d, 0), 3000 - failures);
    EXPECT_GT(failures, 0);
    for (const Object& key : keys) failures -= !dictionaryHasKey(d, key.get());
    EXPECT_EQ(failures, 0);
  }
}

// A value's destructor uses the dictionary that is dropping it.
TEST_F(Dictionaries, MayBeUsedByWhatTheyRelease) {
  static RuntimeObject* watched;
  static std::string seen;
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 0, 0, 0, 0, 0);
    made->name = string("Curious").Detach();
    made->destructor = [](RuntimeObject*) {
      seen += std::to_string(dictionaryCount(watched, 0));
      dictionaryValueSetter(watched, Text("left").get(), nullptr);
    };
    return made;
  }();
  watched = d;
  seen.clear();
  auto add = [&](const char* key) { Set(Text(key), Object::Adopt(RuntimeNewObject(itsClass))); };
  add("a"), add("b");
  Set(Text("a"), Object());
  dictionaryRemove(d, Text("b").get());
  add("c");
  dictionaryRemoveAll(d);
  EXPECT_EQ(seen, "220");
  EXPECT_EQ(dictionaryCount(d, 0), 1);
}
}  // namespace
}  // namespace qz
