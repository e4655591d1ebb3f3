#include "platform/wait.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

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

TEST(Wait, AnswersQuestionsUntilNobodyWillAsk) {
  int ends[2];
  ASSERT_EQ(pipe2(ends, O_NONBLOCK), 0);
  int answered = 0, calls = 0;
  {
    const Answering answering(ends[0], [&] {
      ++calls;
      char question;
      ssize_t count;
      while ((count = read(ends[0], &question, 1)) > 0) ++answered;
      return count != 0;
    });
    std::thread asking([&] {
      for (int i = 0; i < 3; ++i, usleep(5000)) EXPECT_EQ(write(ends[1], "?", 1), 1);
      close(ends[1]);
    });
    const Clock::Span end = Clock::Now() + 200ms;
    SleepUntil(end);
    EXPECT_GE(Clock::Now(), end);
    asking.join();
  }
  EXPECT_EQ(answered, 3);
  EXPECT_LE(calls, 10) << "who has gone keeps nobody awake";
  close(ends[0]);
}

TEST(Wait, GivesUpOnWhoTakesNothing) {
  Clock::Test clock(10s);
  auto seconds = [](const std::function<size_t(Clock::Span)>& left) {  // until the end; below 0 where it gave up
    Clock::Span start = Clock::Now();
    bool isSent = SendAll(10s, [&](bool) -> Unsent { return {left(Clock::Now() - start)}; });
    double taken = std::chrono::duration<double>(Clock::Now() - start).count();
    return isSent ? taken : -taken;
  };
  EXPECT_EQ(seconds([](auto) { return 0; }), 0);
  EXPECT_NEAR(seconds([](auto) { return 5; }), -10, 0.1);
  EXPECT_NEAR(seconds([](auto time) { return time < 25s ? 10 - time / 5s : 0; }), 25, 0.1) << "it takes a little";
  EXPECT_NEAR(seconds([](auto time) { return time < 3s ? 9 : 8; }), -13, 0.1);
  EXPECT_NEAR(seconds([](auto time) { return 5 + time / 1s; }), -10, 0.1) << "it only gets more";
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
