#include "platform/wait.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace qz {
namespace {
using namespace std::chrono_literals;

TEST(Wait, EndsWhenSomethingHappens) {
  WaitUntil(Clock::Now());  // for what an earlier test has woken
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  {
    Watched reading(ends[0]);
    auto start = Clock::Now();
    EXPECT_EQ(write(ends[1], "x", 1), 1);
    EXPECT_FALSE(WaitUntil(start + 2ms)) << "nobody wants to read";
    EXPECT_GE(Clock::Now(), start + 2ms);
    reading.Want(true, false);
    EXPECT_TRUE(WaitUntil(kForever));
    EXPECT_TRUE(reading.CanRead());

    char byte;
    EXPECT_EQ(read(ends[0], &byte, 1), 1);
    EXPECT_FALSE(WaitUntil(Clock::Now()));
    EXPECT_FALSE(reading.CanRead());
    close(ends[1]);
    EXPECT_TRUE(WaitUntil(kForever));
    EXPECT_TRUE(reading.CanRead()) << "it hung up";
    EXPECT_FALSE(WaitUntil(Clock::Now() + 1ms)) << "what hung up ends no further wait";
  }
  close(ends[0]);
  Wake();
  EXPECT_TRUE(WaitUntil(kForever));
  EXPECT_FALSE(WaitUntil(Clock::Now()));
}

TEST(Wait, JumpsUnderATestClock) {
  Clock::Test clock(10s);
  WaitUntil(Clock::Now());  // takes what other tests left
  EXPECT_FALSE(WaitUntil(1h));
  EXPECT_EQ(Clock::Now(), 1h);
  SleepUntil(2h);
  EXPECT_EQ(Clock::Now(), 2h);
  Wake();
  EXPECT_TRUE(WaitUntil(3h));
  EXPECT_EQ(Clock::Now(), 2h);
  EXPECT_DEATH(WaitUntil(kForever), "Nothing can end this wait");
}
}  // namespace
}  // namespace qz
