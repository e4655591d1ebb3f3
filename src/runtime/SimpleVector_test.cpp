/*
 * Checks how the list manages its room and what it holds, and what it does with wrong positions or
 * without memory. Letters and Joined turn text into a list and back, so that contents compare as
 * strings. Failures are read back too: reports through TakeAlerts, exceptions through Caught.
 */
#include "runtime/SimpleVector.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"
#include "support/Alerts.h"
#include "support/Caught.h"

namespace qz {
namespace {
SimpleVector<string> Letters(std::string_view letters) {
  SimpleVector<string> made;
  for (char letter : letters) made.Append(string({&letter, 1}, kASCII));
  return made;
}
std::string Joined(const SimpleVector<string>& list) {
  std::string joined;
  for (const string& each : list) joined += each.Bytes();
  return joined;
}

TEST(SimpleVector, GrowsAndShrinksBySteps) {
  // Step 5 still grows by 16, the least there is; step 20 is taken as it stands.
  struct {
    uint32_t step, appended, capacity;
  } growing[] = {{0, 0, 0}, {0, 1, 16}, {0, 17, 32}, {0, 33, 64}, {5, 1, 16}, {5, 17, 32}, {20, 1, 20}, {20, 21, 40}};
  for (auto& c : growing) {
    SimpleVector<int> list(c.step);
    for (uint32_t i = 0; i < c.appended; ++i) list.Append(1);
    EXPECT_EQ(list.mBufItems, c.capacity) << c.step << ", " << c.appended;
  }

  // Room is given back once more than twice the step is spare, where step 0 stands for the count
  // that is left. Of 64, 21 elements leave 43 spare, more than 42, so 32 remain; 22 leave 42, not
  // more than 44, so nothing changes.
  struct {
    uint32_t step, capacity, count, after;  // one element was removed
  } shrinking[] = {{0, 64, 11, 16}, {0, 64, 22, 32}, {0, 64, 23, 64}, {5, 64, 11, 15}, {5, 20, 11, 20}};
  for (auto& c : shrinking) {
    SimpleVector<int> list(c.step);
    list.SetCapacity(c.capacity);
    // Setting the last position brings the count there at once.
    list.Set(c.count - 1, 1);
    list.RemoveAt(0);
    EXPECT_EQ(list.mBufItems, c.after) << c.step << ", " << c.capacity << ", " << c.count;
  }
}

TEST(SimpleVector, HoldsOwners) {
  auto list = Letters("bdf");
  list.Insert("a", 0);
  list.Insert("c", 2);
  // An index equal to the count appends.
  list.Insert("g", 5);
  EXPECT_EQ(Joined(list), "abcdfg");
  list.RemoveAt(5);
  list.RemoveAt(0);
  EXPECT_EQ(list.Pop().Bytes(), "f");
  EXPECT_EQ(list.Last().Bytes(), "d");
  EXPECT_EQ(Joined(list), "bcd");

  SimpleVector<string> copy(list);
  // Skips position 3, which becomes an element too and holds an empty string.
  copy.Set(4, "z");
  EXPECT_EQ(copy.mQtyItems, 5u);
  EXPECT_TRUE(copy[3].empty());
  list = copy;
  copy.SetCapacity(1);
  EXPECT_EQ(Joined(copy), "b");
  EXPECT_EQ(Joined(list), "bcdz");
  copy = std::move(list);
  EXPECT_TRUE(list.empty());
  EXPECT_EQ(Joined(copy), "bcdz");
}

TEST(SimpleVector, TakesItsOwnElements) {
  auto list = Letters("abcdefghijklmnop");
  ASSERT_EQ(list.mQtyItems, list.mBufItems);
  // The list is full, so this moves the elements while one of them is being added. The parameter
  // is a copy made before that.
  list.Append(list[0]);
  list.Insert(list[1], 0);
  EXPECT_EQ(Joined(list), "babcdefghijklmnopa");
}

// What goes may run application code, which finds the list without it.
TEST(SimpleVector, ReleasesLast) {
  struct Watcher {
    SimpleVector<std::unique_ptr<Watcher>>& list;
    std::string& log;
    ~Watcher() { log += std::to_string(list.mQtyItems); }
  };
  // Stands before the list, because the last Watcher still writes to it when the list is
  // destroyed.
  std::string log;
  SimpleVector<std::unique_ptr<Watcher>> list;
  for (int i = 0; i < 5; ++i) list.Append(std::unique_ptr<Watcher>(new Watcher{list, log}));
  list.RemoveAt(1);
  list.Pop();
  list.SetCapacity(1);
  // Each sees the new count: 4 after RemoveAt, 3 after Pop, and 1 twice as SetCapacity drops two.
  EXPECT_EQ(log, "4311");
}

TEST(SimpleVector, ReportsWrongPositions) {
  auto list = Letters("ab");
  auto expectReport = [](const std::string& condition) {
    auto alerts = TakeAlerts();
    ASSERT_EQ(alerts.size(), 1u);
    std::string want = "Location: Universal/SimpleVector\rFailure Condition: " + condition + "\r";
    EXPECT_NE(alerts[0].find(want), std::string::npos) << alerts[0];
  };
  // Behind the two elements but within the room for 16, so nothing is reported.
  EXPECT_TRUE(list.At(15)->empty());
  EXPECT_FALSE(list.At(16));
  expectReport("0");
  list.Set(16, "x");
  expectReport("0");
  list.Insert("x", 3);
  expectReport("0");
  list.RemoveAt(2);
  expectReport("0");
  EXPECT_EQ(Joined(list), "ab");
  list.SetCapacity(0);
  EXPECT_TRUE(list.Pop().empty());
  expectReport("0");
  // An empty list hands out a blank element that isn't part of it.
  EXPECT_TRUE(list.Last().empty());
  expectReport("mQtyItems <= mBufItems and mQtyItems > 0");
}

TEST(SimpleVector, WithoutMemoryStaysAsItWas) {
  SimpleVector<string> list(UINT32_MAX);
  // With room for 1, the step leads to 2^32 elements, one more than the count can hold, so growing
  // fails before the heap is asked.
  list.SetCapacity(1);
  list.Append("a");
  EXPECT_EQ(Caught([&] { list.Append("b"); }), "OutOfMemoryException");
  EXPECT_EQ(Joined(list), "a");
}
}  // namespace
}  // namespace qz
