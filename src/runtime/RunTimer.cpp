#include "runtime/RunTimer.h"

#include <algorithm>
#include <utility>

#include "platform/wait.h"
#include "qzruntime/runtime/RunTimer.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/SimpleVector.h"
#include "runtime/alert.h"
#include "runtime/notifiers.h"

namespace qz {
namespace {
constexpr char kFile[] = "RunTimer";

struct Timer {
  RuntimeObject object;
  int32_t mode;
  int32_t period;  // milliseconds
  uint8_t enabled;
  uint8_t fires;      // its Action is running: it doesn't fire inside of that
  uint32_t place;     // in the queue, from 1; 0: not there
  Timer** turn;       // where it stands among those that fire in this pass; null: not there
  uint64_t serial;    // grows with each timer that is made
  Clock::Span begun;  // when it last fired or was set
  Clock::Span due;    // it fires in the first tick that begins after this
  ActionNotifierHandler receivers;
};
struct TimerEvents {
  Event<void()> Action{"Action()"};
};
TimerEvents TimerHooks;

// The timers that are on, as a heap: the one due first stands at the top, so that nothing walks them all.
class Queue {
 public:
  Clock::Span FirstDue() const { return timers_.empty() ? kForever : timers_[0]->due; }
  SimpleVector<Timer*> DueBefore(Clock::Span time) const {
    SimpleVector<Timer*> due;
    CollectDue(0, time, due);
    return due;
  }

  void Remove(Timer* timer) {
    if (!timer->place) return;
    uint32_t at = std::exchange(timer->place, 0) - 1;
    Timer* last = timers_.Pop();
    if (last == timer) return;
    Place(last, at);
    Rise(at);
    Sink(last->place - 1);
  }
  void Add(Timer* timer) {
    timers_.Append(timer);
    if (timers_.empty() || timers_.Last() != timer) return;  // there was no memory, which has been raised
    timer->place = timers_.mQtyItems;
    Rise(timer->place - 1);
  }

 private:
  void CollectDue(uint32_t at, Clock::Span time, SimpleVector<Timer*>& due) const {
    if (at >= timers_.mQtyItems || timers_[at]->due >= time) return;
    due.Append(timers_[at]);
    CollectDue(2 * at + 1, time, due);
    CollectDue(2 * at + 2, time, due);
  }
  void Place(Timer* timer, uint32_t at) {
    timers_[at] = timer;
    timer->place = at + 1;
  }
  void Rise(uint32_t at) {
    Timer* timer = timers_[at];
    for (; at && timers_[(at - 1) / 2]->due > timer->due; at = (at - 1) / 2) Place(timers_[(at - 1) / 2], at);
    Place(timer, at);
  }
  void Sink(uint32_t at) {
    Timer* timer = timers_[at];
    for (uint32_t child; (child = 2 * at + 1) < timers_.mQtyItems; at = child) {
      if (child + 1 < timers_.mQtyItems && timers_[child + 1]->due < timers_[child]->due) ++child;
      if (timers_[child]->due >= timer->due) break;
      Place(timers_[child], at);
    }
    Place(timer, at);
  }
  SimpleVector<Timer*> timers_;
};
Queue& On() {
  static auto& queue = *new Queue;
  return queue;
}
bool suspended;

// Timers count in ticks: of what happens within one, they know only when that began.
Clock::Span Now() { return Clock::TickAround(Clock::Now()).first; }

Timer* TimerOf(RuntimeObject* object) { return Instance<Timer>(object); }

void Arrange(Timer* timer) {  // after its settings or its beginning have changed
  On().Remove(timer);
  timer->due = timer->begun + std::chrono::milliseconds(timer->period);
  if (timer->enabled && timer->mode != kTimerOff && !timer->fires) On().Add(timer);
}
void Begin(Timer* timer) {
  timer->begun = Now();
  Arrange(timer);
}

void LeaveTurn(Timer* timer) {
  if (timer->turn) *std::exchange(timer->turn, nullptr) = nullptr;
}

void Fire(Timer* timer, Clock::Span now) {
  if (timer->mode == kTimerSingle) timer->mode = kTimerOff;
  timer->begun = now;
  timer->fires = 1;
  Arrange(timer);
  running.firesTimer = true;
  timer->receivers.PerformAction();
  TimerHooks.Action.Fire(&timer->object);
  running.firesTimer = false;
  timer->fires = 0;
  Arrange(timer);
}
}  // namespace

ObjectDefinition* TimerClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Timer",
              .objectSize = sizeof(Timer),
              .initializer = Code<RuntimeTimerConstructor>(),
              .finalizer = Code<RuntimeTimerDestructor>(),
              .properties = {Field<timerModeSetter>("Mode As Integer", QZ_FIELD(Timer, mode)),
                             Field<timerPeriodSetter>("Period As Integer", QZ_FIELD(Timer, period)),
                             Field<TimerEnabledSetter>("Enabled As Boolean", QZ_FIELD(Timer, enabled))},
              .methods = {Method<RuntimeTimerReset>("Reset()"),
                          Method<TimerAddActionNotificationReceiver>(
                              "addActionNotificationReceiver(receiver As actionNotificationReceiver)"),
                          Method<TimerRemoveActionNotificationReceiver>(
                              "removeActionNotificationReceiver(receiver As actionNotificationReceiver)")},
              .events = Events(TimerHooks),
              .interfaces = {ActionSourceClass()}});
  return definition;
}

// An Action may start, change or release any timer, or run a pass of its own, which takes over those that are due.
// Where it releases its own, the others wait for the next pass.
void RunFireTimers() {
  if (NextTimerTime() == kForever) return;
  Clock::Span now = Now();
  SimpleVector<Timer*> due = On().DueBefore(now);
  std::sort(due.begin(), due.end(), [](const Timer* a, const Timer* b) { return a->serial > b->serial; });
  for (Timer*& each : due) {
    LeaveTurn(each);
    each->turn = &each;
  }
  bool goesOn = true;
  for (Timer* timer : due) {
    if (!timer) continue;
    LeaveTurn(timer);
    if (IsDead(&timer->object)) On().Remove(timer);  // its finalizer still waits
    if (!goesOn || !timer->place || timer->due >= now) continue;
    Object held(&timer->object);
    Fire(timer, now);
    goesOn = timer->object.referenceCount > 1;
  }
}

Clock::Span NextTimerTime() {
  Clock::Span due = On().FirstDue();
  return suspended || due == kForever ? kForever : Clock::TickAround(due).second;
}

void DebuggerSuspendTimerDispatcher() { suspended = true; }
void DebuggerResumeTimerDispatcher() { suspended = false; }

QZ_EXPORT void RuntimeTimerConstructor(RuntimeObject* timer) {
  static uint64_t count;
  TimerOf(timer)->serial = ++count;
  TimerOf(timer)->period = 1000;
  TimerOf(timer)->enabled = 1;
  Begin(TimerOf(timer));
}
QZ_EXPORT void RuntimeTimerDestructor(RuntimeObject* timer) {
  On().Remove(TimerOf(timer));
  LeaveTurn(TimerOf(timer));
  TimerOf(timer)->receivers.Clear();
}

QZ_EXPORT void timerModeSetter(RuntimeObject* timer, intptr_t, int32_t mode) {
  TimerOf(timer)->mode = mode;
  Begin(TimerOf(timer));
}
QZ_EXPORT void TimerEnabledSetter(RuntimeObject* timer, intptr_t, uint8_t enabled) {
  TimerOf(timer)->enabled = enabled;
  Begin(TimerOf(timer));
}
QZ_EXPORT void timerPeriodSetter(RuntimeObject* timer, intptr_t, int32_t milliseconds) {
  TimerOf(timer)->period = std::max(milliseconds, 1);
  Arrange(TimerOf(timer));
}
QZ_EXPORT void RuntimeTimerReset(RuntimeObject* timer) {
  if (!timer) return FailedAssertion(kFile, 370, "obj");
  Begin(TimerOf(timer));
}

QZ_EXPORT void TimerAddActionNotificationReceiver(RuntimeObject* timer, RuntimeObject* receiver) {
  TimerOf(timer)->receivers.AddHandler(receiver);
}
QZ_EXPORT void TimerRemoveActionNotificationReceiver(RuntimeObject* timer, RuntimeObject* receiver) {
  TimerOf(timer)->receivers.RemoveHandler(receiver);
}
}  // namespace qz
