/*
 * Pins down both sorts, including where ties end up, since that order is visible to users. For
 * sorter, a delegate over a text logs each comparison and exchange, and the log is compared with a
 * fixed one. For orderSorter, a slow but simple model of the same algorithm supplies the expected
 * order. The random generators start from fixed seeds, so a failure can be repeated.
 */
#include "runtime/sorter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <string>
#include <utility>
#include <vector>

namespace qz {
namespace {
// Sorts the letters of a text and notes each call: c01 compares the items at 0 and 1, s01 exchanges them. The case of a
// letter doesn't count, and so shows the order of ties.
class Letters final : public sorterDelegate {
 public:
  explicit Letters(std::string letters) : letters(std::move(letters)) {}

  // The checked access of at() throws for a position outside the text, so a sort that strays fails
  // the test.
  int Order(int a, int b) {
    Note('c', a, b);
    return (letters.at(a) | 0x20) - (letters.at(b) | 0x20);
  }
  bool Compare(int a, int b) override { return Order(a, b) < 0; }
  void Swap(int a, int b) override {
    Note('s', a, b);
    std::swap(letters.at(a), letters.at(b));
  }

  void Sort() { sorter(static_cast<int>(letters.size()), this); }

  std::string letters;
  std::string calls;

 private:
  void Note(char call, int a, int b) { calls += call + std::to_string(a) + std::to_string(b) + ' '; }
};

struct Case {
  const char *letters, *sorted, *calls;
};

TEST(Sorter, MakesTheSameCallsEachTime) {
  // Up to five items are sorted by selection alone: "cab" finds its largest at 0, exchanges 0 and
  // 2 to get "bac", then 0 and 1. Six items are partitioned first: s02 fetches the middle item as
  // pivot, and the second s02 puts it in its place, leaving 0 to 1 and 3 to 5 for selection.
  Case cases[] = {
      {"", "", ""},
      {"a", "a", ""},
      {"aA", "Aa", "c01 s01 "},
      {"cab", "abc", "c01 c02 s02 c01 s01 "},
      {"aecdbf", "abcdef", "s02 c10 c20 s21 c30 c40 s42 c50 s02 c01 s01 c34 c45 s55 c34 s44 "},
  };
  for (auto& c : cases) {
    Letters items(c.letters);
    items.Sort();
    EXPECT_EQ(items.letters, c.sorted);
    EXPECT_EQ(items.calls, c.calls) << c.letters;
  }
}

// What orderSorter does, by exchanging neighbours: a list that was sorted once shows its ties in this order.
void SortByExchanging(std::vector<int32_t>& items, int low, int high,
                      const std::function<int(int32_t, int32_t)>& compare) {
  if (high - low < 2) return;
  int pivot = low + (high - low) / 2;
  int i = low, j = pivot + 1;
  for (;;) {
    while (i < pivot && compare(items[i], items[pivot]) <= 0) ++i;
    while (j < high && compare(items[j], items[pivot]) >= 0) ++j;
    if (i < pivot && j < high) {
      std::swap(items[i++], items[j++]);
    } else if (i < pivot) {
      // Nothing behind the pivot is left to move, so the item at i travels to the end and the
      // pivot slips one to the left: 3 1 2 becomes 1 2 3. Another item now stands at i, so i
      // stays.
      for (int k = i; k < high - 1; ++k) std::swap(items[k], items[k + 1]);
      --pivot;
    } else if (j < high) {
      // The mirror case: the item at j travels to right in front of the pivot, which moves one to
      // the right.
      for (int k = j; k > pivot; --k) std::swap(items[k], items[k - 1]);
      ++pivot, ++j;
    } else {
      break;
    }
  }
  SortByExchanging(items, low, pivot, compare);
  SortByExchanging(items, pivot + 1, high, compare);
}

TEST(OrderSorter, PutsTiesWhereTheyBelong) {
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    const int keys = 1 + static_cast<int>(random() % 20);
    std::vector<int32_t> items(random() % 60);
    for (int32_t& item : items) item = static_cast<int32_t>(random() % 1000);
    // Items with the same remainder tie but differ in value, so a misplaced tie shows. With one
    // key, all of them tie.
    auto compare = [&](int32_t a, int32_t b) { return a % keys - b % keys; };
    std::vector<int32_t> expected = items;
    SortByExchanging(expected, 0, static_cast<int>(expected.size()), compare);
    orderSorter(items, compare);
    ASSERT_EQ(items, expected) << round;
  }
}

TEST(OrderSorter, SortsManyItems) {
  std::mt19937 random(1);
  // The lists are random, rising, falling, and rising to the middle and then falling.
  for (int kind = 0; kind < 4; ++kind) {
    std::vector<int32_t> items(100000);
    for (int32_t i = 0; i < 100000; ++i)
      items[i] = kind == 0 ? static_cast<int32_t>(random()) : kind == 1 ? i : kind == 2 ? -i : std::min(i, 100000 - i);
    int compared = 0;
    orderSorter(items, [&](int32_t a, int32_t b) { return ++compared, a < b ? -1 : a > b; });
    EXPECT_TRUE(std::is_sorted(items.begin(), items.end()));
    // For 100000 items the quicksort gives up after 64 * 100000 = 6.4 million comparisons. Merging
    // then takes at most 17 passes, below 1.7 million more, which is why the last kind gets a
    // higher bound.
    EXPECT_LT(compared, kind < 3 ? 5000000 : 10000000) << kind;
  }
}

TEST(Sorter, SortsAnything) {
  std::mt19937 random(1);
  for (int length = 0; length < 60; ++length) {
    std::string letters(length, ' ');
    // The alphabet grows with the length and starts over at 26: length 3 draws from a to d, length
    // 26 from a alone, so there are many ties.
    for (char& letter : letters) letter = static_cast<char>('a' + random() % (1 + length % 26));
    Letters items(letters);
    items.Sort();
    std::sort(letters.begin(), letters.end());
    EXPECT_EQ(items.letters, letters);
  }
}

TEST(Sorters, EndWhenComparisonsContradictThemselves) {
  std::mt19937 random(1);
  std::string letters(100, 'x');
  // Answers at random and moves nothing; Swap only checks that the positions lie within the 100
  // items. No order can be expected, so the test is that both sorts return.
  struct Liar final : sorterDelegate {
    std::mt19937& random;
    explicit Liar(std::mt19937& random) : random(random) {}
    bool Compare(int a, int b) override { return Swap(a, b), random() % 2; }
    void Swap(int a, int b) override { EXPECT_TRUE(std::min(a, b) >= 0 && std::max(a, b) < 100); }
  } liar(random);
  for (int i = 0; i < 100; ++i) {
    sorter(100, &liar);
    std::vector<int32_t> items(100);
    orderSorter(items, [&](int32_t, int32_t) { return static_cast<int>(random() % 3) - 1; });
  }
}
}  // namespace
}  // namespace qz
