/*
 * Drives the thread scheduler through the runtime's own calls: threads made with NewThread are
 * begun with threadRun and get their turns while the test gives way, mostly in LetThreadsRun.
 * Closures and test share plain locals without a lock, so the tests count on control changing
 * hands just where somebody gives way. Loops end by a shared stop flag followed by a few more
 * rounds, because the locals must outlive the threads that use them. Cases that leave threads
 * behind, print a report or use up a stack run in a child process.
 */
#include "runtime/ClassLib/RuntimeThread.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/runtime/ClassLib/locks.h"
#include "runtime/ClassLib/locks.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/Threads.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// One pass of a loop is one turn. In 500 rounds of the test's own thread, priority 5 should bring
// about 500 turns and priority 10 about 1000, each within one percent.
TEST(Threads, RunAsOftenAsTheirPrioritySays) {
  int runs[2] = {};
  bool stop = false;
  auto counting = [&](int i) {
    // i is copied, since counting has returned before the thread reads it; the other captures are
    // locals of the test.
    return [&, i] {
      while (!stop) ++runs[i], DispatchRuntimeThreads();
    };
  };
  auto low = NewThread(counting(0), 5), high = NewThread(counting(1), 10);
  threadRun(low.get());
  threadRun(high.get());
  EXPECT_EQ(ThreadGetState(low.get(), 0), kThreadRunning);
  EXPECT_NE(ThreadGetID(low.get(), 0), ThreadGetID(high.get(), 0));
  EXPECT_EQ(DebuggerThreadCount(), 2);
  runs[0] = runs[1] = 0;
  LetThreadsRun(500);
  EXPECT_NEAR(runs[0], 500, 5);
  EXPECT_NEAR(runs[1], 1000, 10);

  stop = true;
  LetThreadsRun(10);
  EXPECT_EQ(ThreadGetState(low.get(), 0), kThreadNotRunning);
  EXPECT_EQ(ThreadGetID(low.get(), 0), 0);
  EXPECT_EQ(DebuggerThreadCount(), 0);
  threadRun(low.get());  // a thread that has ended can run again
  // stop is still set, so the second run leaves its loop at once.
  LetThreadsRun(2);
  EXPECT_EQ(ThreadGetState(low.get(), 0), kThreadNotRunning);
}

// Looks at the order of the turns, not their number. b has twice the priority and may come twice
// running, but not three times; a and the test's own '.' may not even come twice. So ".abb.abb"
// passes and ".aabbbb" fails.
TEST(Threads, WaitForNobodysTurnsInARow) {
  std::string turns;
  bool stop = false;
  const auto named = [&](char name) {
    return [&, name] {
      while (!stop) turns += name, DispatchRuntimeThreads();
    };
  };
  const auto a = NewThread(named('a')), b = NewThread(named('b'), 10);
  threadRun(a.get()), threadRun(b.get());
  LetThreadsRun(10);
  turns.clear();
  for (int i = 0; i < 20; ++i) turns += '.', DispatchRuntimeThreads();
  stop = true;
  LetThreadsRun(10);
  EXPECT_EQ(turns.find("bbb"), turns.npos) << turns;
  EXPECT_EQ(turns.find("aa"), turns.npos) << turns;
  EXPECT_EQ(turns.find(".."), turns.npos) << turns;
}

// Each thread starts the next one. If a new thread ran ahead of those already waiting, the chain
// would reach 1000 before the test got its turn back.
TEST(Threads, HaveNoMoreTurnsByStartingOthers) {
  int runs = 0, most = 1000;
  std::vector<Object> started;
  const std::function<void()> run = [&] {
    if (++runs >= most) return;
    started.push_back(NewThread(run));
    threadRun(Object(started.back()).get());
  };
  started.push_back(NewThread(run));
  threadRun(Object(started.back()).get());
  LetThreadsRun(20);
  EXPECT_LT(runs, 100);
  // From now on ++runs >= most holds at once, so threads still to run start no others and the
  // chain ends.
  most = 0;
  LetThreadsRun(10);
}

TEST(Threads, SleepSuspendAndResume) {
  // Time moves here just by sleeping, so the sums are exact: the sleeper is due at 1 h + 500 ms,
  // the test sleeps to + 200 ms and then to + 600 ms, and the sleeper wakes on the way.
  Clock::Test clock(1h);
  Clock::Span woke{};
  RuntimeObject* self = nullptr;
  auto sleeper = NewThread([&] {
    ThreadSleep(self, 500, 0);
    woke = Clock::Now();
  });
  // The closure reads self when it runs, so this has to come before threadRun.
  self = sleeper.get();
  threadRun(self);
  LetThreadsRun(2);
  EXPECT_EQ(ThreadGetState(self, 0), kThreadSleeping);
  ThreadSleepCurrent(200);
  EXPECT_EQ(Clock::Now(), 1h + 200ms);
  EXPECT_EQ(woke, 0ms);
  EXPECT_EQ(NextThreadWakeUp(), 1h + 500ms);
  ThreadSleepCurrent(400);  // the process sleeps only until somebody can run
  EXPECT_EQ(woke, 1h + 500ms);
  EXPECT_EQ(Clock::Now(), 1h + 600ms);

  int steps = 0;
  bool stop = false;
  auto worker = NewThread([&] {
    for (; !stop; ++steps) DispatchRuntimeThreads();
  });
  threadRun(worker.get());
  LetThreadsRun(3);
  ThreadSuspend(worker.get());
  ThreadSuspend(worker.get());
  int before = steps;
  LetThreadsRun(3);
  EXPECT_EQ(steps, before);
  EXPECT_EQ(ThreadGetState(worker.get(), 0), kThreadSuspended);
  ThreadResume(worker.get());
  LetThreadsRun(3);
  EXPECT_EQ(steps, before) << "it was suspended twice";
  EXPECT_EQ(ThreadGetState(worker.get(), 0), kThreadSuspended);
  ThreadResume(worker.get());
  LetThreadsRun(3);
  EXPECT_GT(steps, before);
  stop = true;
  LetThreadsRun(3);
}

TEST(Threads, KilledOneLeavesByItsExceptions) {
  std::string left;
  RuntimeObject* self = nullptr;
  auto thread = NewThread([&] {
    left += Caught([&] { ThreadSleep(self, 1000000, 0); });
    left += " " + Caught([] { DispatchRuntimeThreads(); });  // one that stays in its loops still ends
  });
  self = thread.get();
  threadRun(self);
  LetThreadsRun(2);
  ThreadKill(self);
  // No rounds are run between the kill and this check: ThreadKill itself must let the thread go
  // through both exceptions to its end.
  EXPECT_EQ(left, "ThreadEndException ThreadEndException");
  EXPECT_EQ(ThreadGetState(self, 0), kThreadNotRunning);

  auto unborn = NewThread([&] { left = "ran"; });
  ThreadSuspend(unborn.get());  // does nothing before it runs
  ThreadKill(unborn.get());
  EXPECT_NE(left, "ran");
}

// Wherever they give way. Whoever kills them goes on, and so do the locks.
TEST(Threads, ThatNeverLeaveAreAbandoned) {
  Ended ended = InChild([] {
    // Both are static so that the lambdas below need no captures; the unary plus can then turn
    // each into a plain function pointer, which gives the list a single type.
    static const Object section = Object::Adopt(CreateInstance(CriticalSectionClass()));
    static RuntimeObject* self;
    // Held by the test's own thread, so that the last of the four loops really has to wait.
    criticalsection_enter(section.get());
    for (auto wait : {+[] { DispatchRuntimeThreads(); }, +[] { ThreadSleepCurrent(1000000); },
                      +[] { ThreadSuspend(self); }, +[] { criticalsection_enter(section.get()); }}) {
      auto thread = NewThread([=] {
        for (;;) Caught(wait);
      });
      self = thread.get();
      threadRun(self);
      LetThreadsRun(3);
      ThreadKill(self);
      EXPECT_EQ(ThreadGetState(self, 0), kThreadNotRunning);
    }
    EXPECT_FALSE(CanOtherThreadsRun());
    // Were the abandoned thread still in the section's wait list, this would hand the section to
    // it and TryEnter would fail.
    criticalsection_leave(section.get());
    EXPECT_TRUE(CriticalSection_TryEnter(section.get()));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST(Threads, KillEachOther) {
  RuntimeObject *first = nullptr, *second = nullptr;
  auto killing = [](RuntimeObject*& other) {
    // The closure refers to the caller's variable, which is still null here and is filled once
    // both threads exist.
    return NewThread([&] {
      Caught([] { ThreadSleepCurrent(1000000); });
      Caught([&] { ThreadKill(other); });
    });
  };
  auto one = killing(second), two = killing(first);
  first = one.get(), second = two.get();
  threadRun(first), threadRun(second);
  LetThreadsRun(5);
  // Wakes first, which kills second, which kills first in turn while that is still inside its own
  // ThreadKill. Neither may wait for the other for ever.
  ThreadKill(first);
  LetThreadsRun(5);
  EXPECT_EQ(DebuggerThreadCount(), 0);
}

TEST(Threads, LastReleaseMayGiveWay) {
  std::string steps;
  auto thread = NewThread([&] {
    steps += "run ";
    ThreadSleepCurrent(0);
  });
  AtRelease(thread.get(), [&] {
    LetThreadsRun(2);
    steps += "released";
  });
  threadRun(thread.get());
  // The test holds the thread no longer, so its last reference goes when the scheduler is done
  // with it. The handler then gives way in the middle of that release, and must still run once.
  thread = Object();
  LetThreadsRun(10);
  EXPECT_EQ(steps, "run released");
  EXPECT_FALSE(CanOtherThreadsRun()) << "the event pump would never wait";
}

TEST(Threads, KeepTheirOwnExceptions) {
  std::string inThread;
  auto thread = NewThread([&] {
    // Raising returns to the code after it and leaves the exception with the handler. Thread and
    // test both give way with one pending, and each must find its own.
    inThread = Caught([] {
      DispatchRuntimeThreads();
      RaiseOutOfBoundsException();
      DispatchRuntimeThreads();
    });
  });
  std::string here = Caught([&] {
    threadRun(thread.get());
    LetThreadsRun(1);
    RuntimeNilObject();
    LetThreadsRun(3);
  });
  EXPECT_EQ(inThread, "OutOfBoundsException");
  EXPECT_EQ(here, "NilObjectException");
}

TEST(Threads, ReportMisuse) {
  std::string twice, size;
  RuntimeObject* self = nullptr;
  auto thread = NewThread([&] {
    twice = Caught([&] { threadRun(self); });
    size = Caught([&] { ThreadSetStackSize(self, 0, 100000); });
  });
  self = thread.get();
  EXPECT_EQ(ThreadGetStackSize(self, 0), 65536);
  ThreadSetPriority(self, 0, -1);
  EXPECT_EQ(ThreadGetPriority(self, 0), 5);
  threadRun(self);
  LetThreadsRun(2);
  EXPECT_EQ(twice, "ThreadAlreadyRunningException");
  EXPECT_EQ(size, "ThreadAlreadyRunningException");

  // Counts the calls that fit on the stack. If the check first fails at level 601, that level
  // returns 0 and the 600 above it add one each, so the result is 600. Handlers are closed in the
  // reverse order of their opening.
  auto recursing = [](auto& again) -> int {
    RuntimeHandler record;
    RuntimeOpenHandler(&record);
    RuntimeStackCheck();
    int depth = record.caught ? 0 : 1 + again(again);
    RuntimeCloseHandler(&record);
    RuntimeUnlockObject(record.caught);
    return depth;
  };
  int depth = 0;
  auto deep = NewThread([&] { depth = recursing(recursing); });
  threadRun(deep.get());
  LetThreadsRun(2);
  EXPECT_GT(depth, 500);
}

// The first text needs far more room than others.
TEST(Threads, CanDrawWhereTheirStackEnds) {
  Ended ended = InChild([] {
    auto deepest = [](auto& again) -> void {
      std::string caught = Caught([] { RuntimeStackCheck(); });
      if (caught.empty()) return again(again), void(puts(""));  // no tail call
      auto picture = Object::Adopt(newPicture(100, 20, 32));
      auto graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
      RuntimeGraphicsDrawString(graphics.get(), string("deep").storage(), 0, 15, 0);
      puts(caught.c_str());
    };
    auto thread = NewThread([&] { deepest(deepest); });
    threadRun(thread.get());
    LetThreadsRun(3);
  });
  // Levels above the deepest print empty lines on the way back, so the first line is the deepest
  // one's. It is printed after the drawing and so shows that the drawing came to its end.
  EXPECT_EQ(ended.output.substr(0, ended.output.find('\n')), "StackOverflowException") << ended.errors;
  EXPECT_EQ(ended.status, 0);
}

TEST(Threads, DeadlockIsReportedOnce) {
  Ended ended = InChild([] {
    // With no other thread to free anything, both waits are deadlocks, and both have to return for
    // the child to end normally.
    WaitForLock();
    WaitForLock();
  });
  EXPECT_EQ(ended.status, 0);
  size_t report = ended.errors.find("Infinite loop detected in the thread scheduler.");
  EXPECT_NE(report, ended.errors.npos);
  EXPECT_EQ(ended.errors.find("Infinite loop", report + 1), ended.errors.npos) << ended.errors;
}
}  // namespace
}  // namespace qz
