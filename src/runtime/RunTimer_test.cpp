/*
 * Drives the timers by hand: a test sets a Clock::Test to one hour, makes timers, advances the
 * clock and calls RunFireTimers. NewTimer gives them a class whose Action looks up a function in a
 * shared map, and these functions note what fired and in which order. A tick is a sixtieth of a
 * second, about 16.7 ms, so advancing by 17 ms reaches a new one. The tests empty the map at their
 * end, since most functions in it refer to locals of the test.
 */
#include "runtime/RunTimer.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/wait.h"
#include "qzruntime/runtime/RunTimer.h"
#include "support/Subclass.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

std::map<RuntimeObject*, std::function<void()>> actions;

RuntimeObject* NewTimer(int32_t mode, int32_t period, std::function<void()> action) {
  static RuntimeClass* const itsClass =
      Subclass("TestTimer", TimerClass(), {On(Event<void()>("Action()"), [](RuntimeObject* timer) {
                 // Runs a copy, which lives on if the map's entry is replaced meanwhile.
                 auto action = actions[timer];
                 action();
               })});
  RuntimeObject* timer = RuntimeNewObject(itsClass);
  actions[timer] = std::move(action);
  timerPeriodSetter(timer, 0, period);
  // The mode comes last: setting it begins the count anew, with the period already in place.
  timerModeSetter(timer, 0, mode);
  return timer;
}

int32_t ModeOf(RuntimeObject* timer) {
  // Counts on Mode being the first property that TimerClass defines.
  const RuntimePropertyEntry& mode = timer->runtimeClass->properties[0];
  return reinterpret_cast<int32_t (*)(RuntimeObject*, intptr_t)>(mode.getter)(timer, mode.parameter);
}

constexpr Clock::Span Ticks(int count) {
  return std::chrono::ceil<Clock::Span>(std::chrono::duration<int, std::ratio<1, 60>>(count));
}

TEST(Timers, FireInTheFirstTickAfterTheirPeriod) {
  Clock::Test clock(1h);
  std::string fired;
  Object often = Object::Adopt(NewTimer(kTimerMultiple, 100, [&] { fired += "o"; }));
  Object once = Object::Adopt(NewTimer(kTimerSingle, 250, [&] { fired += "s" + std::to_string(ModeOf(once.get())); }));
  // Due at 100 ms, which is exactly where tick 6 begins. A timer fires in a tick that begins later
  // than that, so in tick 7, at 116.7 ms.
  EXPECT_EQ(NextTimerTime(), 1h + Ticks(7));
  clock.Advance(100ms);
  RunFireTimers();
  EXPECT_EQ(fired, "");
  clock.Advance(17ms);
  RunFireTimers();
  RunFireTimers();
  EXPECT_EQ(fired, "o");
  // It counts from the beginning of tick 7, not from 117 ms: 116.7 + 100 is where tick 13 begins,
  // so it fires in tick 14.
  EXPECT_EQ(NextTimerTime(), 1h + Ticks(14));
  clock.Advance(400ms);  // what was missed is not made up for, and the newer timer comes first
  RunFireTimers();
  // The 0 is the mode that the single timer reads in its own Action: it is switched off before
  // that runs.
  EXPECT_EQ(fired, "os0o");
  TimerEnabledSetter(often.get(), 0, 0);
  EXPECT_EQ(NextTimerTime(), kForever);
  // Periods below 1 become 1.
  timerPeriodSetter(often.get(), 0, -5);
  TimerEnabledSetter(often.get(), 0, 1);
  fired.clear();
  WaitUntil(NextTimerTime());
  Clock::Span start = Clock::Now();
  for (; Clock::Now() < start + 1s; WaitUntil(NextTimerTime())) RunFireTimers();
  EXPECT_EQ(fired, std::string(60, 'o')) << "every millisecond, but at most once a tick";
  actions.clear();
}

// While an action runs, it starts, stops and releases timers, its own too.
TEST(Timers, MayChangeWhileTheyFire) {
  Clock::Test clock(1h);
  std::string fired;
  RuntimeObject *stopped, *released, *own = nullptr, *started = nullptr;
  auto say = [&](const char* what) { return [&, what] { fired += what; }; };
  // Passes go from the newest to the oldest, so these are made in reverse: first, released,
  // stopped, own, last.
  Object last = Object::Adopt(NewTimer(kTimerMultiple, 10, say("l")));
  own = NewTimer(kTimerMultiple, 10, [&] {
    fired += "x";
    // Gives up the only reference but the one the pass holds. The pass sees that and fires nothing
    // more.
    RuntimeUnlockObject(own);
  });
  stopped = NewTimer(kTimerMultiple, 10, say("never"));
  released = NewTimer(kTimerMultiple, 10, say("never"));
  Object first = Object::Adopt(NewTimer(kTimerMultiple, 10, [&] {
    fired += "f";
    if (started) return;
    timerModeSetter(stopped, 0, kTimerOff);
    RuntimeUnlockObject(released);
    // Its millisecond counts from the current tick, so it isn't due before the next one, even in a
    // second pass.
    started = NewTimer(kTimerMultiple, 1, say("s"));
  }));
  clock.Advance(17ms);
  RunFireTimers();
  EXPECT_EQ(fired, "fx") << "the others wait for the next pass";
  RunFireTimers();
  EXPECT_EQ(fired, "fxl");
  clock.Advance(17ms);
  RunFireTimers();
  // started is the newest and so comes before first and last.
  EXPECT_EQ(fired, "fxlsfl");
  RuntimeUnlockObject(started);
  RuntimeUnlockObject(stopped);
  actions.clear();
}

TEST(Timers, NeverFireOnceReleased) {
  Clock::Test clock(1h);
  std::string fired;
  Object last = Object::Adopt(NewTimer(kTimerMultiple, 10, [&] { fired += "l"; }));
  RuntimeObject* released = NewTimer(kTimerMultiple, 10, [&] { fired += "never"; });
  Object first = Object::Adopt(NewTimer(kTimerMultiple, 10, [&] {
    fired += "f";
    RuntimeUnlockObject(released);
    // The inner pass takes last over from the outer one, which then finds its place in the turn
    // empty. Otherwise "l" would come twice.
    RunFireTimers();  // as when it shows a dialog
    fired += "e";
  }));
  clock.Advance(17ms);
  RunFireTimers();
  EXPECT_EQ(fired, "fle");
  actions.clear();
}

// As a field, a timer is finalized once its owner is gone. Meanwhile the destructor of another field shows a dialog.
TEST(Timers, OfAnObjectThatIsBeingFinalizedDoNotFire) {
  Clock::Test clock(1h);
  static RuntimeObject *timer, *field;
  static RuntimeClass* const fields = NewClass({});
  fields->destructor = [](RuntimeObject*) { RunFireTimers(); };
  static RuntimeClass* const owners = NewClass({});
  // The timer's finalizer has to wait for this one, so the timer is dead but still in the queue
  // when releasing the field runs a pass. That pass must drop it without firing.
  owners->finalizer = [](RuntimeObject*) { RuntimeUnlockObject(timer), RuntimeUnlockObject(field); };
  timer = NewTimer(kTimerMultiple, 10, [] { ADD_FAILURE(); });
  field = RuntimeNewObject(fields);
  clock.Advance(17ms);
  RuntimeUnlockObject(RuntimeNewObject(owners));
  actions.clear();
}

TEST(Timers, DoNotFireInsideTheirOwnAction) {
  Clock::Test clock(1h);
  std::string fired;
  Object other = Object::Adopt(NewTimer(kTimerMultiple, 10, [&] { fired += "o"; }));
  Object dialog = Object::Adopt(NewTimer(kTimerMultiple, 10, [&] {
    fired += "(";
    // Both inner passes find other due again, but not dialog, which is out of the queue while its
    // Action runs.
    for (int pass = 0; pass < 2; ++pass) clock.Advance(17ms), RunFireTimers();
    timerModeSetter(other.get(), 0, kTimerOff);
    // Were dialog still in the queue, its due time would already have passed.
    EXPECT_EQ(NextTimerTime(), kForever) << "the event pump would never wait";
    fired += ")";
  }));
  clock.Advance(17ms);
  RunFireTimers();
  EXPECT_EQ(fired, "(oo)");
  timerModeSetter(other.get(), 0, kTimerMultiple);
  clock.Advance(17ms);
  RunFireTimers();
  EXPECT_EQ(fired, "(oo)(oo)");
  actions.clear();
}

TEST(Timers, AreFoundInOrderAmongMany) {
  Clock::Test clock(1h);
  std::vector<Object> timers;
  std::vector<int> fired;
  for (int i = 0; i < 200; ++i) {
    // 199 is prime, so the periods run through 1 to 199 in scattered order; only 1 comes twice,
    // for i = 0 and i = 199.
    int period = 1 + i * 7919 % 199;
    // Notes the tick in which the period ends, such as 1 for 17 ms. Timers of one pass share that
    // number, so their order among themselves doesn't matter.
    auto fire = [&fired, period] { fired.push_back(period * 60 / 1000); };
    timers.push_back(Object::Adopt(NewTimer(kTimerSingle, period, fire)));
  }
  // Takes 67 timers out from anywhere in the heap, which leaves 133 to fire.
  for (int i = 0; i < 200; i += 3) timerModeSetter(timers[i].get(), 0, kTimerOff);
  while (NextTimerTime() != kForever) {
    WaitUntil(NextTimerTime());
    RunFireTimers();
  }
  EXPECT_EQ(fired.size(), 133u);
  EXPECT_TRUE(std::is_sorted(fired.begin(), fired.end()));
  actions.clear();
}
}  // namespace
}  // namespace qz
