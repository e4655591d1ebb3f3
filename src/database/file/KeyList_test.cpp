/*
 * Runs random insertions and erasures on a KeyList and a sorted vector of strings side by side,
 * and checks at each step that both give the same place for a key.
 */
#include "database/file/KeyList.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace qz::database {
// Beside plain strings, with keys that differ early, late, or only in their length.
TEST(KeyList, OrdersKeysByteByByte) {
  std::mt19937 random(1);
  std::vector<std::string> beginnings{"",         std::string(1, '\0'), "\xFF",
                                      "customer", "customer 1",         std::string(300, 'k')};
  auto anyKey = [&] {
    std::string key = beginnings[random() % beginnings.size()];
    // Bytes 0, 127 and 254: zeros look like the padding, and 254 is negative where char is signed.
    for (size_t i = random() % 10; i > 0; --i) key += static_cast<char>(random() % 3 * 127);
    return key;
  };
  KeyList keys;
  std::vector<std::string> expected;
  for (int step = 0; step < 20'000; ++step) {
    std::string key = anyKey();
    auto place = std::lower_bound(expected.begin(), expected.end(), key);
    size_t i = keys.Find(key, 0);
    ASSERT_EQ(i, static_cast<size_t>(place - expected.begin())) << testing::PrintToString(key);
    // Erases with a chance of size / 300, so the list hovers around 150 keys, and never erases
    // from an empty one.
    if (expected.size() > random() % 300) {
      i = random() % expected.size();
      ASSERT_EQ(keys[i], expected[i]);
      int order = keys.Compare(i, key);
      // Compare() promises just a sign, so both sides are cut down to -1, 0 or 1.
      ASSERT_EQ((order > 0) - (order < 0), (expected[i] > key) - (expected[i] < key));
      ASSERT_EQ(keys.IsBehindAll(i, key), expected[i].substr(0, key.size()) > key);
      keys.Erase(i);
      expected.erase(expected.begin() + static_cast<std::ptrdiff_t>(i));
    } else {
      keys.Insert(i, key);
      expected.insert(place, key);
    }
  }
  keys.Clear();
  EXPECT_EQ(keys.Find("", 0), 0u);
}
}  // namespace qz::database
