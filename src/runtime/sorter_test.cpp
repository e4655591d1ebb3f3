#include "runtime/sorter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <utility>

namespace qz {
namespace {
// Sorts the letters of a text and notes each call: c01 compares the items at 0 and 1, s01 exchanges them. The case of a
// letter doesn't count, and so shows the order of ties.
class Letters final : public sorterDelegate {
 public:
  explicit Letters(std::string letters) : letters(std::move(letters)) {}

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
  void OrderSort(sortDirection direction = sortDirection{1}) {
    orderSorter(
        0, static_cast<int>(letters.size()), [this](int a, int b, sortDirection) { return Order(a, b); },
        [this](int a, int b, sortDirection) { Swap(a, b); }, direction);
  }

  std::string letters;
  std::string calls;

 private:
  void Note(char call, int a, int b) { calls += call + std::to_string(a) + std::to_string(b) + ' '; }
};

struct Case {
  const char *letters, *sorted, *calls;
};

TEST(Sorter, MakesTheSameCallsEachTime) {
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

TEST(OrderSorter, MakesTheSameCallsEachTime) {
  Case cases[] = {
      {"", "", ""},
      {"abc", "abc", "c01 c21 "},
      {"cba", "abc", "c01 c21 s02 "},
      {"bca", "abc", "c01 c21 s21 c12 c01 s01 "},
      {"baB", "aBb", "c01 c21 s01 s12 c12 "},
  };
  for (auto& c : cases) {
    Letters items(c.letters);
    items.OrderSort();
    EXPECT_EQ(items.letters, c.sorted);
    EXPECT_EQ(items.calls, c.calls) << c.letters;
  }
  Letters items("cba");
  items.OrderSort(sortDirection::kNone);
  EXPECT_EQ(items.calls, "");
}

TEST(Sorters, SortAnything) {
  std::mt19937 random(1);
  for (int length = 0; length < 60; ++length) {
    std::string letters(length, ' ');
    for (char& letter : letters) letter = static_cast<char>('a' + random() % (1 + length % 26));
    Letters one(letters), other(letters);
    one.Sort();
    other.OrderSort();
    std::sort(letters.begin(), letters.end());
    EXPECT_EQ(one.letters, letters);
    EXPECT_EQ(other.letters, letters);
  }
}

TEST(Sorters, EndWhenComparisonsContradictThemselves) {
  std::mt19937 random(1);
  std::string letters(100, 'x');
  struct Liar final : sorterDelegate {
    std::mt19937& random;
    explicit Liar(std::mt19937& random) : random(random) {}
    bool Compare(int a, int b) override { return Swap(a, b), random() % 2; }
    void Swap(int a, int b) override { EXPECT_TRUE(std::min(a, b) >= 0 && std::max(a, b) < 100); }
  } liar(random);
  for (int i = 0; i < 100; ++i) {
    sorter(100, &liar);
    orderSorter(
        0, 100, [&](int a, int b, sortDirection) { return liar.Compare(a, b) ? -1 : static_cast<int>(random() % 2); },
        [&](int a, int b, sortDirection) { liar.Swap(a, b); }, sortDirection{1});
  }
}
}  // namespace
}  // namespace qz
