#include "values/ArraySort.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <string>
#include <vector>

#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "qzruntime/strings/comparison.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Memory.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
constexpr RuntimeArray* kEnd = nullptr;

template <class T>
ArrayReference MakeArray(int32_t type, const std::vector<T>& elements) {
  ArrayReference made = NewArray(type, static_cast<int64_t>(elements.size()));
  std::copy(elements.begin(), elements.end(), Elements<T>(made.get()).begin());
  return made;
}
ArrayReference MakeArray(const std::vector<string>& texts) {
  ArrayReference made = NewArray(kElementString);
  for (const string& text : texts) AppendString(made.get(), text.storage());
  return made;
}
template <class T>
std::vector<T> Contents(const ArrayReference& array) {
  auto elements = Elements<T>(array.get());
  return {elements.begin(), elements.end()};
}
void Sort(const ArrayReference& array) { array->table->Sort(array.get()); }

template <class T>
void ExpectSorted(int32_t type) {
  using Limits = std::numeric_limits<T>;
  std::mt19937_64 random(1);
  for (size_t count : {0, 1, 2, 16, 17, 64, 65, 1000}) {
    std::vector<T> numbers = {Limits::max(), T(1), Limits::lowest(), T(-1), T(0), Limits::min()};
    if (Limits::has_infinity) numbers.insert(numbers.begin(), {Limits::infinity(), -Limits::infinity(), T(-1.5)});
    while (numbers.size() < count) numbers.push_back(static_cast<T>(static_cast<int64_t>(random()) >> random() % 64));
    numbers.resize(count);
    ArrayReference array = MakeArray(type, numbers);
    Sort(array);
    std::sort(numbers.begin(), numbers.end());
    EXPECT_EQ(Contents<T>(array), numbers) << count << " of type " << type;
  }
}

TEST(Sort, OrdersNumbersOfEachType) {
  ExpectSorted<int8_t>(kElementInt8);
  ExpectSorted<uint8_t>(kElementUInt8);
  ExpectSorted<int16_t>(kElementInt16);
  ExpectSorted<uint16_t>(kElementUInt16);
  ExpectSorted<int32_t>(kElementInt32);
  ExpectSorted<uint32_t>(kElementUInt32);
  ExpectSorted<int64_t>(kElementInt64);
  ExpectSorted<uint64_t>(kElementUInt64);
  ExpectSorted<float>(kElementSingle);
  ExpectSorted<double>(kElementDouble);
}

TEST(Sort, PutsNaNLast) {
  for (size_t count : {10, 100}) {
    std::vector<double> numbers;
    for (size_t i = 0; i < count; ++i) numbers.push_back(i % 3 ? -static_cast<double>(i) : i % 2 ? NAN : -NAN);
    ArrayReference array = MakeArray(kElementDouble, numbers);
    Sort(array);
    numbers = Contents<double>(array);
    auto firstNaN = std::find_if(numbers.begin(), numbers.end(), [](double x) { return std::isnan(x); });
    EXPECT_TRUE(std::is_sorted(numbers.begin(), firstNaN));
    EXPECT_EQ(numbers.end() - firstNaN, static_cast<ptrdiff_t>((count + 2) / 3));
    EXPECT_TRUE(std::all_of(firstNaN, numbers.end(), [](double x) { return std::isnan(x); }));
  }
}

// What the texts of a list are made of, by label.
struct Letters {
  uint32_t encoding;
  std::vector<std::string_view> letters;
};

std::vector<string> MakeTexts(const std::vector<Letters>& labels, size_t count) {
  std::mt19937 random(1);
  std::vector<string> texts;
  while (texts.size() < count) {
    const Letters& label = labels[random() % labels.size()];
    std::string bytes;
    for (size_t left = random() % 4 * 7 + random() % 3; left > 0; --left)
      bytes += label.letters[random() % 4 ? 0 : random() % label.letters.size()];
    texts.push_back({bytes, label.encoding});
    if (random() % 8 == 0) texts.push_back(texts[random() % texts.size()]);
  }
  texts.resize(count);
  return texts;
}

const std::vector<std::string_view> kLetters = {"a", "A", "b", "Z", "z", "_", "~", "\0"sv, "\x7F"};
std::vector<std::string_view> And(std::vector<std::string_view> more) {
  more.insert(more.begin(), kLetters.begin(), kLetters.end());
  return more;
}

TEST(Sort, OrdersTextsAsTheyCompare) {
  constexpr uint32_t kMacJapanese = 1, kMacCyrillic = 7;
  const Letters ascii{kASCII, kLetters};
  const Letters utf8{kUTF8, And({"\xC3\xA9", "\xC3\x89", "\xC3\xBF", "\xC5\xB8", "\xD1\x8F", "\xC5\xBF", "\xE2\x84\xAA",
                                 "\xE3\x81\x82", "\xE6\xBC\xA2", "\xEF\xBF\xBD", "\xF0\x9F\x98\x80", "\xFF", "\xC3"})};
  const Letters utf16{kUTF16, {"\0a"sv, "\0A"sv, "\0z"sv, "\0\xE9"sv, "\0\xC9"sv, "\xFF\x21", "\xD8\x3D\xDE\0"sv}};
  const Letters roman{kMacRoman, And({"\x8E", "\x83", "\xD8", "\xFF"})};
  const Letters japanese{kMacJapanese, And({"\x82", "\x82\x81", "\x82\x60", "\x82\xA0", "\xB1", "\x83\x61"})};
  struct {
    const char* name;
    std::vector<Letters> labels;
  } lists[] = {
      {"ASCII", {ascii}},
      {"UTF-8", {utf8, ascii}},
      {"Mac Roman", {roman, ascii}},
      {"Mac Japanese", {japanese, ascii}},
      {"GB18030", {{0x632, And({"\x83\x36\x84\x33", "\xD6\xD0", "\x94\x39\xFC\x36"})}, ascii}},
      {"unlabelled", {{kUnknownEncoding, roman.letters}, ascii}},
      {"UTF-16", {utf16}},
      {"UTF-16 and ASCII", {utf16, ascii}},
      {"ASCII by other names", {ascii, {kUTF8, kLetters}, {kMacCyrillic, kLetters}, {kUnknownEncoding, kLetters}}},
      {"long common beginnings", {{kUTF8, {"aaaaaaa", "bbbbbbb", "AAAAAAA", "b"}}}},
      {"UTF-8 in C strings", {{kASCII, And({"\xC3\xA9", "\xC3\x89"})}}},
  };
  for (auto& list : lists) {
    for (size_t count : {16, 1000}) {
      ArrayReference array = MakeArray(MakeTexts(list.labels, count));
      auto want = Contents<stringStorage*>(array);
      std::stable_sort(want.begin(), want.end(), [](auto* a, auto* b) { return RuntimeStringCompare(a, b) < 0; });
      Sort(array);
      EXPECT_EQ(Contents<stringStorage*>(array), want) << count << " texts, " << list.name;
    }
  }

  // Of several encodings none has an order for all texts, so they are sorted as Unicode.
  const Letters unlabelled{kUnknownEncoding, roman.letters};
  for (auto& labels : {std::vector{utf8, roman, ascii}, {utf8, roman, unlabelled, ascii, utf16}, {roman, unlabelled}}) {
    ArrayReference array = MakeArray(MakeTexts(labels, 1000));
    auto want = Contents<stringStorage*>(array);
    auto asUTF8 = [](stringStorage* text) {
      const string given(text);
      return given.Encoding() == kUnknownEncoding ? ConvertText(given, kMacRoman, kUTF8)
                                                  : ConvertEncoding(given, kUTF8);
    };
    std::stable_sort(want.begin(), want.end(), [&](stringStorage* a, stringStorage* b) {
      return UTF8StringCompare(asUTF8(a).Bytes(), asUTF8(b).Bytes(), true) < 0;
    });
    Sort(array);
    EXPECT_EQ(Contents<stringStorage*>(array), want);
  }
}

TEST(SortWith, MovesCompanionsAlong) {
  constexpr int32_t kCount = 200;
  std::vector<double> keys;
  std::vector<int8_t> bytes;
  std::vector<int16_t> shorts;
  std::vector<float> singles;
  std::vector<string> texts;
  for (int i = 0; i < kCount; ++i) {
    keys.push_back(i % 2 ? i % 5 : i % 5 * -0.0);
    bytes.push_back(static_cast<int8_t>(i));
    shorts.push_back(static_cast<int16_t>(i));
    singles.push_back(static_cast<float>(i));
    texts.push_back(string(std::to_string(i), kASCII));
  }
  std::vector<int> order;
  for (int i = 0; i < kCount; ++i) order.push_back(i);
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return keys[a] < keys[b]; });

  ArrayReference sorted = MakeArray(kElementDouble, keys), first = MakeArray(kElementInt8, bytes);
  ArrayReference second = MakeArray(kElementInt16, shorts), third = MakeArray(kElementSingle, singles);
  ArrayReference fourth = MakeArray(texts), behindTheEnd = MakeArray(kElementInt16, shorts);
  sorted->table->SortWith(sorted.get(), first.get(), second.get(), third.get(), fourth.get(), kEnd, behindTheEnd.get(),
                          kEnd);
  for (int i = 0; i < kCount; ++i) {
    SCOPED_TRACE(i);
    int from = order[i];
    ASSERT_EQ(Elements<double>(sorted.get())[i], keys[from]);
    ASSERT_EQ(Elements<int8_t>(first.get())[i], bytes[from]);
    ASSERT_EQ(Elements<int16_t>(second.get())[i], from);
    ASSERT_EQ(Elements<float>(third.get())[i], from);
    ASSERT_EQ(Elements<stringStorage*>(fourth.get())[i], texts[from].storage());
  }
  EXPECT_EQ(Contents<int16_t>(behindTheEnd), shorts);
}

TEST(SortWith, MovesWhatIsBehindAView) {
  static RuntimeClass* const plain = RuntimeNewClass(nullptr, 0, 0, 0, 0, 0);
  plain->instanceSize = sizeof(RuntimeObject);
  ArrayReference objects = NewArray(kElementObject, 2), keys = MakeArray<int32_t>(kElementInt32, {2, 3, 1});
  ArrayReference view = ArrayReference::Adopt(RuntimeCreateArrayCastWrapper(objects.get(), plain));
  auto object = Object::Adopt(RuntimeNewObject(plain));
  AppendObject(objects.get(), object.get());  // the view still knows the buffer from before
  keys->table->SortWith(keys.get(), view.get(), kEnd);
  EXPECT_EQ(Contents<RuntimeObject*>(objects), (std::vector<RuntimeObject*>{object.get(), nullptr, nullptr}));
}

TEST(SortWith, MovesStructuresOfAnySize) {
  for (const int32_t size : {1, 3, 8, 12, 16, 17, 100}) {
    const ArrayReference structures = ArrayReference::Adopt(RuntimeCreateStructureArray(1, size, 3));
    const ArrayReference keys = MakeArray<int32_t>(kElementInt32, {3, 1, 4, 2}),
                         last = MakeArray<int32_t>(kElementInt32, {3, 1, 4, 2});
    auto all = [&](std::initializer_list<char> names) {  // each has its name, and then other bytes
      std::string bytes;
      for (const char name : names)
        for (int32_t i = 0; i < size; ++i) bytes += static_cast<char>(name + i);
      return bytes;
    };
    const std::string before = all({'c', 'a', 'd', 'b'});
    memcpy(structures->data, before.data(), before.size());
    keys->table->SortWith(keys.get(), structures.get(), last.get(), kEnd);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(structures->data), before.size()), all({'a', 'b', 'c', 'd'})) << size;
    EXPECT_EQ(Contents<int32_t>(last), (std::vector<int32_t>{1, 2, 3, 4}));
  }
}

TEST(SortWith, ChangesNothingWhereACompanionDoesNotFit) {
  ArrayReference keys = MakeArray<int32_t>(kElementInt32, {3, 1, 2}),
                 same = MakeArray<int32_t>(kElementInt32, {3, 1, 2});
  ArrayReference shorter = NewArray(kElementInt32, 2), none = NewArray(kElementInt32),
                 noTexts = NewArray(kElementString);
  ArrayReference square = ArrayReference::Adopt(CreateArray(2, kElementInt32, 2, 0));
  auto sort = [&](const ArrayReference& array, const ArrayReference& companion) {
    return Caught([&] { array->table->SortWith(array.get(), same.get(), companion.get(), kEnd); });
  };
  EXPECT_EQ(sort(keys, shorter), "OutOfBoundsException");
  EXPECT_EQ(sort(keys, square), "OutOfBoundsException");
  EXPECT_EQ(sort(none, none), "OutOfBoundsException");
  EXPECT_EQ(sort(noTexts, shorter), "");  // nobody looks at the companions of an empty String array
  EXPECT_EQ(Contents<int32_t>(keys), (std::vector<int32_t>{3, 1, 2}));
  EXPECT_EQ(Contents<int32_t>(same), (std::vector<int32_t>{3, 1, 2}));
}

TEST(Sort, RefusesElementsWithoutAnOrder) {
  const ArrayReference objects = NewArray(kElementObject, 2),
                       structures = ArrayReference::Adopt(RuntimeCreateStructureArray(1, 3, 1)),
                       view = ArrayReference::Adopt(
                           RuntimeCreateArrayCastWrapper(objects.get(), LookupObjectDefinition(ObjectClass())));
  for (const ArrayReference& each : {objects, structures, view}) {
    EXPECT_EQ(Caught([&] { Sort(each); }), "TypeMismatchException");
    EXPECT_EQ(Caught([&] { each->table->SortWith(each.get(), each.get(), kEnd); }), "TypeMismatchException");
  }
  EXPECT_FALSE(ArrayReference::Adopt(CreateArray(2, kElementObject, 1, 1))->table->Sort);
}

TEST(Sort, ChangesNothingWithoutMemory) {
  int requests = 0, raised = 0;
  for (bool hasFailed = true; hasFailed; ++requests) {
    ArrayReference mixed = MakeArray({{std::string(500, 'b') + "\x8E", kMacRoman}, {"é", kUTF8}, {"\0a"sv, kUTF16}});
    const auto before = Contents<stringStorage*>(mixed);
    FailingMemory memory(requests + 1);
    const std::string exception = Caught([&] { Sort(mixed); });
    hasFailed = memory.failed();
    const bool hasRaised = exception == "OutOfMemoryException";  // not where only a cache gets no memory
    EXPECT_TRUE(hasRaised || exception.empty()) << exception;
    EXPECT_LE(hasRaised, hasFailed);
    EXPECT_EQ(Contents<stringStorage*>(mixed) == before, hasRaised) << requests;
    raised += hasRaised;
  }
  EXPECT_GT(raised, 1);

  std::vector<string> texts;
  std::vector<int32_t> numbers;
  for (int i = 100; i > 0; --i) {
    texts.push_back(string(std::to_string(i), kASCII));
    numbers.push_back(i);
  }
  ArrayReference names = MakeArray(texts), keys = MakeArray(kElementInt32, numbers);
  auto namesBefore = Contents<stringStorage*>(names);
  void (*sorts[])(RuntimeArray*, RuntimeArray*) = {
      [](RuntimeArray* names, RuntimeArray*) { names->table->Sort(names); },
      [](RuntimeArray*, RuntimeArray* keys) { keys->table->Sort(keys); },
      [](RuntimeArray* names, RuntimeArray* keys) { names->table->SortWith(names, keys, kEnd); },
      [](RuntimeArray* names, RuntimeArray* keys) { keys->table->SortWith(keys, names, kEnd); },
  };
  for (auto sort : sorts) {
    SCOPED_TRACE(&sort - sorts);
    auto raised = Caught([&] {
      FailingMemory memory(1);
      sort(names.get(), keys.get());
    });
    EXPECT_EQ(raised, "OutOfMemoryException");
    EXPECT_EQ(Contents<stringStorage*>(names), namesBefore);
    EXPECT_EQ(Contents<int32_t>(keys), numbers);
  }
}
}  // namespace
}  // namespace qz
