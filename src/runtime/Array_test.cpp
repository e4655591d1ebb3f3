#include "runtime/Array.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "support/Alerts.h"

namespace qz {
namespace {
void Fill(Array& array, const std::string& letters) {
  for (char letter : letters) array.AppendItem(reinterpret_cast<void*>(intptr_t{letter}));
}
std::string Letters(const Array& array) {
  std::string letters;
  for (int32_t i = 0; i < array.GetCount(); ++i)
    letters += static_cast<char>(reinterpret_cast<intptr_t>(array.GetElement(i)));
  return letters;
}

TEST(Array, GrowsInSteps) {
  Array array;
  for (int32_t capacity : {16, 48, 112, 240, 496}) {
    while (array.GetCount() < capacity) {
      array.AppendItem(&array);
      ASSERT_EQ(array.capacity(), capacity);
    }
  }
  while (array.GetCount() <= 20'000) array.AppendItem(&array);
  EXPECT_EQ(array.capacity(), 8176 + 3 * 4096);  // the steps end at 4096

  array.RemoveElement(0);  // and begin again at 16
  while (array.GetCount() <= 8176 + 3 * 4096) array.AppendItem(&array);
  EXPECT_EQ(array.capacity(), 8176 + 3 * 4096 + 16);
}

TEST(Array, SetCountAddsNulls) {
  Array array;
  Fill(array, "ab");
  array.SetCount(1);
  array.SetCount(5);
  EXPECT_EQ(Letters(array), std::string("a\0\0\0\0", 5));
  EXPECT_EQ(array.capacity(), 5);
  array.AppendItem(nullptr);
  EXPECT_EQ(array.capacity(), 5 + 32);  // a step was taken before
}

TEST(Array, InsertsAndRemoves) {
  Array array;
  Fill(array, "bd");
  for (auto [i, letter] : {std::pair(0, 'a'), {2, 'c'}, {4, 'e'}})
    array.InsertItem(i, reinterpret_cast<void*>(intptr_t{letter}));
  EXPECT_EQ(Letters(array), "abcde");
  for (int32_t i : {4, 0, 1}) array.RemoveElement(i);
  EXPECT_EQ(Letters(array), "bd");
}

TEST(Array, SwapsRuns) {
  struct {
    int32_t start1, count1, start2, count2;
    const char* want;
  } cases[] = {{0, 1, 3, 2, "STQRP"}, {3, 2, 0, 1, "STQRP"}, {0, 2, 4, 1, "TRSPQ"}, {0, 2, 3, 2, "STRPQ"},
               {1, 1, 2, 3, "PRSTQ"}, {1, 0, 3, 1, "PSQRT"}, {2, 1, 3, 1, "PQSRT"}};
  for (auto& c : cases) {
    Array array;
    Fill(array, "PQRST");
    array.SwapElements(c.start1, c.count1, c.start2, c.count2);
    EXPECT_EQ(Letters(array), c.want) << c.start1 << ' ' << c.count1 << ' ' << c.start2 << ' ' << c.count2;
  }
}

TEST(Array, HoldsDoubles) {
  Array array;
  array.AppendDoubleElement(2.5);
  array.InsertDoubleElement(0, -0.0);
  array.SetDoubleElement(1, 1e300);
  EXPECT_TRUE(std::signbit(array.GetDoubleElement(0)));
  EXPECT_EQ(array.GetDoubleElement(1), 1e300);
}

TEST(Array, ReportsPositionsOutsideAndChangesNothing) {
  Array array;
  Fill(array, "abc");
  EXPECT_EQ(array.GetElement(-1), nullptr);
  EXPECT_EQ(array.GetDoubleElement(3), 0.0);
  array.SetElement(3, &array);
  array.InsertItem(4, &array);
  array.InsertItem(-1, &array);
  array.SwapElements(0, 2, 1, 1);  // they overlap
  array.SwapElements(0, 1, 2, 2);
  array.SwapElements(0, INT32_MAX, 2, 1);
  array.RemoveElement(3);
  std::vector<std::string> alerts = TakeAlerts();
  EXPECT_EQ(alerts.size(), 9u);
  EXPECT_NE(alerts.back().find("not (idx < 0 || idx >= lCount)"), std::string::npos);
  EXPECT_EQ(Letters(array), "abc");
}
}  // namespace
}  // namespace qz
