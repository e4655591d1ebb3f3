/*
 * Checks a dictionary through its exported functions: which keys count as one, the order of the
 * entries, the bin counts, and how it holds out when hashes collide, memory fails or the
 * application's code changes it in the middle of a call. Every test gets a new dictionary from its
 * fixture. Most compare single results, while two random ones carry out the same changes on the
 * dictionary and on a plain list, then compare the entries place by place. For one of these the
 * keys and values call back into the dictionary, so that changes nest.
 */
#include "values/Dictionary.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <ctime>
#include <functional>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "qzruntime/strings/StringConversions.h"
#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/numbertext.h"
#include "support/Caught.h"
#include "support/Memory.h"
#include "support/Subclass.h"
#include "values/DateImp/DateCommon.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
Object Number(int32_t value) { return Object::Adopt(Int32ToVariant(value)); }
Object Text(const char* text) { return Object::Adopt(StringToVariant(string(text).storage())); }

class Dictionaries : public testing::Test {
 protected:
  void Set(const Object& key, const Object& value) { dictionaryValueSetter(d, key.get(), value.get()); }
  // A missing key gives an empty Object, and so does a key whose value is Nil; dictionaryHasKey
  // tells the two apart.
  Object Get(const Object& key) { return Object::Adopt(DictionaryLookup(d, key.get(), nullptr)); }
  Object KeyAt(int32_t index) { return Object::Adopt(dictionaryKey(d, index)); }
  Object dictionary = Object::Adopt(CreateInstance(DictionaryClass()));
  // Borrowed from the member above, which must stay declared first, since members are initialised
  // in the order of their declaration.
  RuntimeObject* d = dictionary.get();
};

TEST_F(Dictionaries, FindKeysByTheirValues) {
  Object a = Text("a"), one = Number(1);
  Set(a, Number(10));
  Set(Text("A"), Number(11));
  Set(one, Number(20));
  Set(Object::Adopt(DoubleToVariant(1)), Number(21));
  Set(Object(), Number(30));
  // Five calls leave four keys: "a" and "A" are one, but Integer 1 and Double 1 are two, so 21
  // does not replace 20.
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
  // The last entry moves into the gap: a, b, c without a becomes c, b.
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
  // 0 gives the choice back to the dictionary, which changes at once to a count that goes with its
  // 200 keys.
  dictionarySetBins(d, 0, 0);
  EXPECT_EQ(dictionaryGetBins(d, 0), 509);
  dictionaryRemoveAll(d);
  EXPECT_EQ(dictionaryGetBins(d, 0), 61);
}

TEST_F(Dictionaries, FindTextsInAnyEncoding) {
  auto text = [](std::string_view bytes, uint32_t encoding) {
    return Object::Adopt(StringToVariant(string(bytes, encoding).storage()));
  };
  using namespace std::string_view_literals;
  // The sv suffix keeps the zero bytes, at the first of which a plain literal would end.
  Set(text("\0n\0a\0m\0e"sv, kUTF16), Number(1));
  Set(text("M\x9Fller", kMacRoman), Number(2));
  Set(text("\0\0\0\7"sv, kUnknownEncoding), Number(3));
  EXPECT_EQ(VariantToInt32(Get(text("NAME", kUTF8)).get()), 1);
  EXPECT_EQ(VariantToInt32(Get(text("M\xC3\x9CLLER", kUTF8)).get()), 2);
  EXPECT_FALSE(dictionaryHasKey(d, Number(7).get())) << "a text is no number";
}

// As a plug-in does that makes its keys in one text.
TEST_F(Dictionaries, SeeWhatATextHoldsNow) {
  for (const char* start : {"key 1", "a key that is too long to be kept whole 1"}) {
    Set(Text(start), Number(1));
    string text(start);
    auto find = [&] { return Get(Object::Adopt(StringToVariant(text.storage()))); };
    EXPECT_TRUE(find());
    // With one reference left, neither the dictionary nor the variants of find hold this storage,
    // so the write below changes this text alone.
    ASSERT_EQ(text.storage()->refCount, 1u);
    // One byte precedes the characters in this array, so the last one is at Length(); through
    // StringToCString below it is at Length() - 1. A lookup that relied on a hash remembered from
    // the first find would still succeed here.
    text.storage()->text[text.Length()] = '2';
    EXPECT_FALSE(find()) << text.CString();
    const_cast<char*>(StringToCString(text.storage()))[text.Length() - 1] = '1';
    EXPECT_TRUE(find()) << text.CString();
  }
}

// Some places for hashes are crowded then, and what didn't find room there must be found all the same.
TEST_F(Dictionaries, FindAllKeysOfAFullTable) {
  std::minstd_rand random(1);
  std::vector<int32_t> numbers(4096);
  std::iota(numbers.begin(), numbers.end(), 0);
  for (int32_t number : numbers) Set(Number(number), Number(number));
  for (int step = 0; step < 20'000; ++step) {
    int32_t& number = numbers[random() % numbers.size()];
    dictionaryRemove(d, Number(number).get());
    ASSERT_FALSE(dictionaryHasKey(d, Number(number).get()));
    // Numbers from 4096 up have not been used yet, so a step swaps one key for a new one and the
    // count stays 4096.
    number = 4096 + step;
    Set(Number(number), Number(number));
    if (step % 1000) continue;
    for (int32_t each : numbers) ASSERT_EQ(VariantToInt32(Get(Number(each)).get()), each) << step;
  }
  EXPECT_EQ(dictionaryCount(d, 0), 4096);
}

// A slow dictionary, to which the fast one is compared: its entries in their order. It needs no references, since the
// test holds all keys and values.
class Model {
 public:
  // Pointers are compared, not the values behind them: the dictionary has to give back the very
  // objects it was given.
  struct Entry {
    RuntimeObject *key, *value;
    bool operator==(const Entry&) const = default;
  };
  std::vector<Entry> entries;

  Entry* Find(RuntimeObject* key) {
    for (size_t i = entries.size(); i--;)
      if (AreOneKey(entries[i].key, key)) return &entries[i];
    return nullptr;
  }
  void Set(RuntimeObject* key, RuntimeObject* value) {
    if (Entry* found = Find(key))
      found->value = value;
    else
      entries.push_back({key, value});
  }
  bool Remove(RuntimeObject* key) {
    Entry* found = Find(key);
    if (!found) return false;
    *found = entries.back();
    entries.pop_back();
    return true;
  }

 private:
  // Objects are one key only if they are the same object, and a text is not the same key as a
  // number. Two texts are left to VariantEqual; two numbers must have equal hashes besides.
  static bool AreOneKey(RuntimeObject* a, RuntimeObject* b) {
    int32_t type = VarType(a), other = VarType(b);
    bool isObject = type == kVariantObject || other == kVariantObject;
    bool isText = type == kVariantString, isOtherText = other == kVariantString;
    if (a == b || isObject || isText != isOtherText) return a == b;
    return (isText || VariantHash(a) == VariantHash(b)) && VariantEqual(a, b);
  }
};

// Numbers of all types, many of which are one key, and others that share a hash.
std::vector<Object> MakeKeys() {
  std::vector<Object> keys(1);
  auto add = [&](RuntimeObject* key) { keys.push_back(Object::Adopt(key)); };
  // Cut to 32 bits, 0x100000000 becomes 0 and 0xFFFFFFFF becomes -1, so they meet the keys made
  // from 0 and -1, while their Int64 forms stay apart. The last two numbers, taken as seconds, are
  // one minute apart.
  const int64_t numbers[] = {0,  1,     2,          3,          7,           -1,         65537,      65537 * 40000LL,
                             -2, 65535, 0x7FFFFFFF, 0xFFFFFFFF, 0x100000000, 0x8000FFFF, 3500000040, 3500000100};
  for (int64_t number : numbers) {
    add(Int32ToVariant(static_cast<int32_t>(number)));
    add(UInt32ToVariant(static_cast<uint32_t>(number)));
    add(Int64ToVariant(number));
    add(UInt64ToVariant(static_cast<uint64_t>(number)));
    for (double part : {0.0, 0.25}) {
      double value = static_cast<double>(number) + part;
      add(SingleToVariant(value)), add(DoubleToVariant(value)), add(DoubleToVariant(-value));
      add(CurrencyToVariant(static_cast<int64_t>(value * 10000)));
    }
    add(BooleanToVariant(number & 1));
    add(ColorToVariant(static_cast<uint32_t>(number) & 0xFFFFFF));
    add(CreateInstance(DateClass()));
    dateTotalSecondsSetter(keys.back().get(), 0, static_cast<double>(number));
    add(CreateInstance(DictionaryClass()));
    add(StringToVariant(ultoa(static_cast<int32_t>(number)).storage()));
    // Between 0 and 59 letters go before the endings, so short and long texts occur. -1 is
    // converted to the largest size_t, which leaves 15 with 64 bits.
    std::string name(static_cast<size_t>(number) % 60, 'x');
    for (const char* end : {"a", "A", "b", "\xC3\xA4", "\xC3\x84"})
      add(StringToVariant(string(name + end, kUTF8).storage()));
  }
  return keys;
}

TEST_F(Dictionaries, AgreeWithASlowOneThroughManyChanges) {
  // Both lists hold equal values in different objects. A number or text from others finds the one
  // stored from keys, but a dictionary used as a key does not.
  const std::vector<Object> keys = MakeKeys(), others = MakeKeys();
  Model model;
  std::minstd_rand random(1);
  for (int step = 0; step < 60'000; ++step) {
    RuntimeObject* key = (random() % 2 ? keys : others)[random() % keys.size()].get();
    RuntimeObject* value = keys[random() % keys.size()].get();
    bool fills = step / 3000 % 2;  // by turns the table grows and shrinks
    switch (random() % 8) {
      case 0:
      case 1:
        ASSERT_EQ(dictionaryHasKey(d, key), model.Find(key) != nullptr) << step;
        break;
      case 2:
      case 3:
      case 4:
        if (fills) {
          dictionaryValueSetter(d, key, value);
          model.Set(key, value);
          break;
        }
        // While the table shrinks, these three cases remove a key as well, so six of eight draws
        // are removals. The first 3000 steps shrink and thus start on an empty dictionary.
        [[fallthrough]];
      default:
        if (fills) {
          auto found = model.Find(key);
          // d is not among the values, so as the default it shows that the key is missing, even
          // where a stored value is Nil.
          auto read = Object::Adopt(DictionaryLookup(d, key, d));
          ASSERT_EQ(read.get(), found ? found->value : d) << step;
        } else {
          ASSERT_EQ(Caught([&] { dictionaryRemove(d, key); }).empty(), model.Remove(key)) << step;
        }
    }
    if (step % 100) continue;
    ASSERT_EQ(dictionaryCount(d, 0), static_cast<int32_t>(model.entries.size())) << step;
    for (size_t i = 0; i < model.entries.size(); ++i) {
      auto place = static_cast<int32_t>(i);
      auto value = Object::Adopt(dictionaryValueByIndex(d, place));
      ASSERT_EQ((Model::Entry{KeyAt(place).get(), value.get()}), model.entries[i]) << step << ", " << i;
    }
  }
}

// Numbers that share a hash must not make a dictionary slow; nor do dates that lie minutes apart.
TEST_F(Dictionaries, SpreadKeysWithOneHash) {
  auto secondsFor = [&](auto make) {
    dictionaryRemoveAll(d);
    clock_t start = clock();
    for (uint32_t i = 0; i < 20'000; ++i) Set(Object::Adopt(make(i)), Object());
    EXPECT_EQ(dictionaryCount(d, 0), 20'000);
    return static_cast<double>(clock() - start) / CLOCKS_PER_SEC;
  };
  double usual = secondsFor([](uint32_t i) { return Int64ToVariant(i); });
  double crowded = secondsFor([](uint32_t i) {
    // For i = 1 this is 0x100010000, with the 16-bit parts 0, 1, 1, 0: both halves of i occur
    // twice and cancel out under XOR. Different i still give different keys, because the upper 32
    // bits are i itself.
    RuntimeObject* made = Int64ToVariant(int64_t{i} << 32 | std::rotl(i, 16));
    EXPECT_EQ(VariantHash(made), 0u);
    return made;
  });
  // Comparing every new key with all earlier ones would take about 200 million comparisons. The
  // 0.05 seconds allow for a usual time so short that the clock shows almost nothing.
  EXPECT_LT(crowded, 0.05 + 20 * usual);
}

// An Integer, a text and an object of the application with one hash, of which no two can be compared.
TEST_F(Dictionaries, HoldKeysOfAnyTypesWithOneHash) {
  // The functions of the class are plain pointers and cannot capture, so what they need is static.
  static bool raises;
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 1, 0, 0, 0, 0);
    made->name = string("Hashing").Detach();
    auto hash = +[](RuntimeObject*) -> int32_t {
      if (raises) RuntimeRaiseException(Object::Adopt(CreateInstance(ObjectClass())).get());
      return 'A';
    };
    made->methods[0] = CompiledMethod("operator_hash%i4%o<Hashing>", hash);
    return made;
  }();
  raises = false;
  auto make = [] { return Object::Adopt(RuntimeNewObject(itsClass)); };
  Object first = make(), second = make();
  // 'A' << 16 is 0x410000, whose two 16-bit halves give 0x41 under XOR, the number that the class
  // returns as its hash.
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
  // When the hash raises, the lookup has to give null and not the default it was handed.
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
    // Takes off one for each key that is missing, so 0 means that as many are missing as calls
    // have raised.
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
  // The value of a is replaced while there are two entries, and its destructor adds left. When b's
  // destructor runs, b is gone, and a and left make two again. After c is added, emptying shows 0,
  // since the entries go before their values are dropped; left is then stored anew and is the one
  // entry at the end.
  EXPECT_EQ(seen, "220");
  EXPECT_EQ(dictionaryCount(d, 0), 1);
}

// The variable that held the only reference is set to Nil by what the dictionary releases.
TEST_F(Dictionaries, MayGoWithWhatTheyRelease) {
  static Object variable;
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 0, 0, 0, 0, 0);
    made->name = string("Last").Detach();
    made->destructor = [](RuntimeObject*) { variable = Object(); };
    return made;
  }();
  void (*const releases[])(RuntimeObject*) = {
      [](RuntimeObject* last) { dictionaryRemove(last, Text("a").get()); },
      [](RuntimeObject* last) { dictionaryRemoveAll(last); },
      [](RuntimeObject* last) { dictionaryValueSetter(last, Text("a").get(), nullptr); }};
  for (auto release : releases) {
    variable = Object::Adopt(CreateInstance(DictionaryClass()));
    dictionaryValueSetter(variable.get(), Text("a").get(), Object::Adopt(RuntimeNewObject(itsClass)).get());
    // The pointer is borrowed, so the test holds no second reference and the dictionary loses its
    // last one in the middle of the call.
    release(variable.get());
    EXPECT_FALSE(variable);
  }
}

// Keys whose Operator_Hash, and values whose destructor, change the dictionary that is just working with them.
class Meddling : public Dictionaries {
 protected:
  void SetUp() override {
    running = this;
    for (int32_t i = 0; i < 20; ++i) keys.push_back(i % 2 ? Number(i) : NewMeddler());
  }
  static Object NewMeddler() {
    static RuntimeClass* const itsClass = [] {
      RuntimeClass* made = RuntimeNewClass(nullptr, 1, 0, 0, 0, 0);
      made->name = string("Meddler").Detach();
      auto hash = +[](RuntimeObject*) -> int32_t {
        running->Meddle();
        return 7;
      };
      made->methods[0] = CompiledMethod("Operator_Hash%i4%o<Meddler>", hash);
      made->destructor = [](RuntimeObject*) {
        if (running->underWay.empty()) return;
        // The dictionary has already changed when a destructor runs, so the model has to catch up
        // before Meddle starts the next change; otherwise the two would apply them in a different
        // order.
        running->Settle();
        running->Meddle();
      };
      return made;
    }();
    return Object::Adopt(RuntimeNewObject(itsClass));
  }

  // The slow dictionary follows when the fast one has changed: before a destructor runs, or at the end.
  void Change(std::function<void()> follow, std::function<void()> change) {
    // A stack, because change can start further changes through a hash or a destructor, and these
    // settle and leave before it goes on.
    underWay.push_back(std::move(follow));
    change();
    Settle();
    underWay.pop_back();
  }
  void Settle() {
    // Taken out before it is called, follow runs once, whether a destructor or the end of Change
    // gets here first.
    if (auto follow = std::exchange(underWay.back(), nullptr)) follow();
  }
  void Meddle() {
    // At most four changes nest. Without a limit, a hash could change the dictionary, which asks
    // for a hash again, and so on without end.
    if (underWay.size() < 4 && random() % 2) ChangeSomething();
  }
  void ChangeSomething() {
    RuntimeObject* key = keys[random() % keys.size()].get();
    switch (random() % 16) {
      case 0:
        return Change([this] { model.entries.clear(); }, [this] { dictionaryRemoveAll(d); });
      case 1:
      case 2:
      case 3:
      case 4:
        return Change([=, this] { model.Remove(key); }, [=, this] { Caught([&] { dictionaryRemove(d, key); }); });
      case 5:
        return Change([] {},
                      [=, this] {
                        // Asked before the model is, since the hash may change both on the way.
                        bool found = dictionaryHasKey(d, key);
                        EXPECT_EQ(found, model.Find(key) != nullptr);
                      });
    }
    RuntimeObject* value = NewMeddler().Detach();
    Change([=, this] { model.Set(key, value); },
           [=, this] {
             dictionaryValueSetter(d, key, value);
             // From here on the dictionary holds the last reference, unless a nested change has
             // dropped the value already; then its destructor runs here.
             RuntimeUnlockObject(value);
           });
  }

  static inline Meddling* running;
  std::vector<Object> keys;
  Model model;
  std::vector<std::function<void()>> underWay;
  std::minstd_rand random{1};
};

TEST_F(Meddling, LeavesTheDictionaryWhole) {
  for (int step = 0; step < 20'000; ++step) {
    ChangeSomething();
    ASSERT_EQ(dictionaryCount(d, 0), static_cast<int32_t>(model.entries.size())) << step;
    for (size_t i = 0; i < model.entries.size(); ++i) {
      auto value = Object::Adopt(dictionaryValueByIndex(d, static_cast<int32_t>(i)));
      ASSERT_EQ((Model::Entry{KeyAt(static_cast<int32_t>(i)).get(), value.get()}), model.entries[i]) << step;
    }
  }
}
}  // namespace
}  // namespace qz
