#include "runtime/stringmap.h"

#include <gtest/gtest.h>

#include <map>
#include <optional>
#include <random>
#include <string>

#include "qzruntime/runtime/stringmap.h"
#include "support/Alerts.h"

namespace qz {
namespace {
using namespace std::literals;

template <class T>
std::string Keys(StringMap<T>& map) {
  std::string keys;
  for (auto each = map.NewIterator(); each.Next();) keys += each.Key().Bytes();
  return keys;
}

void AddLetters(StringMap<char>& map, std::string_view letters) {
  for (char letter : letters) map.Add(string({&letter, 1}, kASCII), letter);
}

// Two names are one key where the language calls them equal, and no others are.
TEST(StringMap, ComparesAsTheLanguageDoes) {
  constexpr auto kBytes = "aAzZ@`[{09_\x7F\0\x1F\x80\xA0\xC3\xE3\xFF"sv;
  std::mt19937 random(1);
  int equal = 0;
  for (int i = 0; i < 50'000; ++i) {
    std::string bytes(random() % 20, ' ');
    for (char& byte : bytes) byte = kBytes[random() % kBytes.size()];
    string name(bytes, kUTF8);
    for (char& byte : bytes)
      if (random() % 4 == 0) byte ^= 0x20;
    string other(bytes, kUTF8);
    StringMap<int> map;
    map.Add(name, 1);
    bool same = name.Compare(other) == 0;
    equal += same;
    ASSERT_EQ(map.Contains(other), same) << testing::PrintToString(name.Bytes()) << testing::PrintToString(bytes);
  }
  EXPECT_GT(equal, 1000);
}

TEST(StringMap, TakesNamesInAnyEncoding) {
  const string names[] = {{"\xC3\x84pfel", kUTF8}, {"\x80pfel", kMacRoman}, {"\0\xC4\0p\0f\0e\0l"sv, kUTF16}};
  for (const string& name : names) {
    StringMap<int> map;
    map.Add(name, 1);
    for (const string& other : names) EXPECT_TRUE(map.Contains(other)) << name.Encoding() << ", " << other.Encoding();
    EXPECT_EQ(Keys(map), names[0].Bytes());
  }
}

TEST(StringMap, AnswersLikeAnyMap) {
  std::mt19937 random(1);
  StringMap<std::string> map;
  std::map<std::string, std::string> model;
  for (int i = 0; i < 50'000; ++i) {
    std::string key = std::to_string(random() % 300 * 1'000'003);
    if (random() % 2) {
      map.Add(key.c_str(), std::to_string(i));
      model[key] = std::to_string(i);
    } else {
      map.Delete(key.c_str());
      model.erase(key);
    }
    key = std::to_string(random() % 300 * 1'000'003);
    std::string value;
    auto known = model.find(key);
    ASSERT_EQ(map.Lookup(key.c_str(), value), known != model.end());
    ASSERT_EQ(value, known == model.end() ? "" : known->second);
  }
}

TEST(StringMap, KeepsOrderAndSpelling) {
  StringMap<char> map;
  AddLetters(map, "dbacD");
  EXPECT_EQ(Keys(map), "dbac");
  char value = 0;
  EXPECT_TRUE(map.Lookup("d", value));
  EXPECT_EQ(value, 'D');
  map.Delete("A");
  AddLetters(map, "a");
  EXPECT_EQ(Keys(map), "dbca");
}

TEST(StringMapIterator, GoesOnWhenItsEntryGoes) {
  StringMap<char> map;
  AddLetters(map, "abcd");
  auto walker = map.NewIterator(), other = map.NewIterator();
  char value = 0;
  EXPECT_FALSE(walker.Value(value));
  EXPECT_TRUE(walker.Key().empty());

  EXPECT_TRUE(walker.NextValue(value) && value == 'a');
  EXPECT_TRUE(other.NextValue(value) && value == 'a');
  walker.DeleteCurrent();
  EXPECT_FALSE(other.Value(value));
  map.Delete("b");
  EXPECT_TRUE(other.NextValue(value) && value == 'c');
  EXPECT_TRUE(other.NextValue(value) && value == 'd');
  std::string rest;
  while (walker.NextValue(value)) {
    rest += value;
    walker.DeleteCurrent();
  }
  EXPECT_EQ(rest, "cd");
  EXPECT_FALSE(other.Next());
  EXPECT_EQ(Keys(map), "");
}

TEST(StringMapIterator, OutlivesItsMap) {
  std::optional<StringMap<char>> map(std::in_place);
  AddLetters(*map, "ab");
  auto walker = map->NewIterator();
  EXPECT_TRUE(walker.Next());
  map->Clear();
  EXPECT_NE(TakeAlerts().at(0).find("Location: Universal/stringmap\rFailure Condition: NULL == mIterators\r"),
            std::string::npos);
  EXPECT_FALSE(walker.Next());
  AddLetters(*map, "c");
  auto next = map->NewIterator();
  map.reset();
  EXPECT_FALSE(next.Next());
  next.DeleteCurrent();
}

TEST(StringMap, IteratesByBuckets) {
  struct {
    uint32_t bucketCount;
    std::vector<const char*> keys;
    const char* want;
  } cases[] = {
      {4, {"A", "E", "B"}, "EAB"},
      {4, {"A", "E", "B", "D"}, "ABDE"},  // now there are 8
      {4, {"A", "E", "B", "D", "i", "J"}, "iAJBDE"},
      {4, {"A", "E", "B", "D", "i", "J", "Q"}, "QABDEiJ"},  // 16
      {7,
       {"\xC3\xA9", "D"},
       "\xC3\xA9"
       "D"},  // bytes from 0x80 count as negative
      {1, {"", "BA", "A"}, "ABA"},
  };
  for (auto& c : cases) {
    StringMap<int> map(c.bucketCount);
    for (const char* key : c.keys) map.Add(key, 0);
    std::string order;
    EXPECT_TRUE(map.iterate([&](const string& key, int) {
      order += key.Bytes();
      return true;
    }));
    EXPECT_EQ(order, c.want);
  }
}

TEST(StringSet, HoldsEachTextOnce) {
  StringSet set;
  for (const char* member : {"b", "a", "B", "c"}) set.Add(member);
  set.Remove("A");
  EXPECT_TRUE(set.Contains("C") && !set.Contains("a"));
  std::string members;
  {
    auto each = set.NewIterator();
    for (string member; each.Next(member);) members += member.Bytes();
  }
  EXPECT_EQ(members, "bc");
  set.Clear();
  EXPECT_FALSE(set.Contains("b"));
}

// As compiled code and plug-ins use it.
TEST(ExportedStringMap, MapsNamesToPointers) {
  RuntimeStringMap* map = newStringMap();
  string first("First"), second("Second"), third("Third");
  auto address = reinterpret_cast<uintptr_t>(&first);
  addStringMapEntry(map, first.storage(), 1);
  addStringMapEntry(map, second.storage(), 2);
  addStringMapEntry(map, third.storage(), 3);
  addStringMapEntry(map, string("FIRST").storage(), address);
  EXPECT_EQ(getStringMapEntry(map, first.storage()), address);
  EXPECT_EQ(getStringMapEntry(map, nullptr), 0u);

  RuntimeStringMapIterator* iterator = getStringMapIterator(map);
  EXPECT_EQ(smIteratorKey(iterator), nullptr);
  EXPECT_TRUE(smIteratorNext(iterator));
  EXPECT_EQ(smIteratorValue(iterator), address);
  EXPECT_EQ(string::Adopt(smIteratorKey(iterator)).Bytes(), "First");
  smIteratorDelete(iterator);
  EXPECT_EQ(smIteratorValue(iterator), 0u);
  EXPECT_TRUE(smIteratorNext(iterator));
  EXPECT_EQ(smIteratorValue(iterator), 2u);
  smDisposeIterator(iterator);
  getStringMapIterator(map);  // goes with the map
  disposeStringMap(map);
  disposeStringMap(nullptr);
  smDisposeIterator(nullptr);
}

TEST(ExportedStringMap, MayChangeWhileItCallsBack) {
  struct Walk {
    RuntimeStringMap* map = newStringMap();
    std::string visited;
  } walk;
  for (char letter : "abcdef"sv) addStringMapEntry(walk.map, string({&letter, 1}, kUTF8).storage(), letter);
  RuntimeStringMapCallback callback = [](stringStorage* key, uintptr_t value, uintptr_t refCon) -> uint8_t {
    auto& walk = *reinterpret_cast<Walk*>(refCon);
    deleteStringMapEntry(walk.map, key);
    deleteStringMapEntry(walk.map, string("c").storage());
    for (int i = 0; i < 1000; ++i) addStringMapEntry(walk.map, string(std::to_string(i).c_str()).storage(), 1);
    walk.visited += Bytes(key);
    return value != 'e';
  };
  EXPECT_FALSE(iterateStringMap(walk.map, callback, reinterpret_cast<uintptr_t>(&walk)));
  EXPECT_EQ(walk.visited, "abde");
  disposeStringMap(walk.map);
}
}  // namespace
}  // namespace qz
