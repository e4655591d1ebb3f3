/*
 * Puts a SummedList and a plain vector through the same random changes and compares their sizes,
 * items, sums and searches. A long list of ones then checks sums at places far apart, with updates
 * in between.
 */
#include "text/SummedList.h"

#include <gtest/gtest.h>

#include <random>

namespace qz {
namespace {
struct Item {
  int length;
  int Sums() const { return length; }
};

TEST(SummedList, AgreesWithAPlainList) {
  std::mt19937 random(27);
  auto below = [&](size_t count) { return random() % count; };
  SummedList<Item> list;
  std::vector<int> plain;
  for (int round = 0; round < 60000; ++round) {
    const size_t index = below(plain.size() + 1);
    // Lengths of 0 are wanted too, since Find has to pass over items that add nothing.
    const int length = static_cast<int>(below(4));
    const auto place = plain.begin() + static_cast<ptrdiff_t>(index);
    const size_t action = below(10);
    if (action < 6) {
      list.Insert(index, {length});
      plain.insert(place, length);
    } else if (index == plain.size()) {
      list.Append({length});
      plain.push_back(length);
    } else if (action < 8) {
      list.Update(index, [&](Item& item) { item.length = length; });
      *place = length;
    } else if (action == 8 && round % 100 == 0) {
      // Up to 999 items, so that both ways of InsertAll get used: one by one for a few, whole
      // blocks for many.
      const std::vector<int> added(below(1000), length);
      list.InsertAll(index, added.size(), [&] { return Item{length}; });
      plain.insert(place, added.begin(), added.end());
    } else {
      const size_t count = std::min(below(round % 1000 ? 3 : 3000), plain.size() - index);
      list.Remove(index, count);
      plain.erase(place, place + static_cast<ptrdiff_t>(count));
    }
    ASSERT_EQ(list.size(), plain.size());
    if (round % 50 || plain.empty()) continue;
    size_t asked = below(plain.size());
    // The last step, taken modulo the size, goes back by one.
    for (const size_t step : {size_t{0}, size_t{1}, size_t{5}, plain.size() - 1}) {  // on, and back
      asked = (asked + step) % plain.size();
      int before = 0;
      for (size_t i = 0; i < asked; ++i) before += plain[i];
      ASSERT_EQ(list[asked].length, plain[asked]);
      ASSERT_EQ(list.Before(asked), before);
      const auto found = list.Find([&](int upTo) { return upTo > before; });
      // With lengths 2, 0, 0, 3 and asked = 1, the sum before is 2, and the first item to exceed
      // it is number 3.
      size_t wanted = asked;
      while (wanted < plain.size() && !plain[wanted]) ++wanted;
      ASSERT_EQ(found.index, wanted);
      ASSERT_EQ(found.before, before);
    }
  }
  const size_t most = 100'000;
  list.InsertAll(0, most, [] { return Item{1}; });
  for (int round = 0; round < 1000; ++round) {
    if (round % 20 == 0) list.Update(round, [](Item& item) { item.length += 2; });
    const size_t asked = below(most - 1000) + 1000;
    // Updates touch only items below 1000, all in front of asked. In round 45 there have been
    // three, at 0, 20 and 40, which add 6.
    ASSERT_EQ(list.Before(asked), asked + 2 * (round / 20 + 1));
  }
  list.Clear();
  EXPECT_EQ(list.total(), 0);
  list.Append({3});
  EXPECT_EQ(list[0].length, 3);
}
}  // namespace
}  // namespace qz
