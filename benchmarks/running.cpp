// What a running application does all the time: loops that give others a chance, threads that take turns, timers.
#include <glib.h>
#include <pth.h>
#include <uv.h>

#include <vector>

#include "bench.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/application.h"

namespace {
// Measures three things a running application repeats: a background call in a busy loop, a switch
// between threads, and work with 100,000 timers, beside GLib, the system's clock, GNU Pth and
// libuv. BenchRunning starts the runtime first, since the classes are looked up by name
// afterwards. The thread loops share one flag that ends them, which must be cleared before the
// second begins.
RuntimeClass* ClassNamed(const char* name) { return RuntimeLookupClass(NewText(name)); }

void BenchLoops() {
  double ours = Measure([] { RuntimeBackgroundTask(); }, 20'000'000);
  Report("a turn of a busy loop", ours, "g_main_context_pending",
         Measure([] { Keep(g_main_context_pending(nullptr)); }, 1'000'000));
  timespec time;
  Report("a turn of a busy loop", ours, "reading the coarse clock",
         Measure([&] { clock_gettime(CLOCK_MONOTONIC_COARSE, &time), Keep(time); }, 20'000'000));
}

bool stop;
void TakeTurns(RuntimeObject*) {
  while (!stop) AppYieldToNextThread(nullptr);
}
void* TakePthTurns(void*) {
  while (!stop) pth_yield(nullptr);
  return nullptr;
}

void BenchThreads() {
  RuntimeClass* super = ClassNamed("Thread");
  // The subclass has as many events and properties as Thread, and only its event 0 gets other
  // code.
  RuntimeClass* itsClass = RuntimeNewClass(super, 0, 0, super->eventCount, 0, super->propertyCount);
  itsClass->events[0].code = reinterpret_cast<RuntimeFunction>(TakeTurns);
  RuntimeObject* thread = RuntimeNewObject(itsClass);
  threadRun(thread);
  double ours = Measure([] { AppYieldToNextThread(nullptr); }, 1'000'000) / 2;  // there and back
  stop = true;
  // With the flag set, the other thread still needs turns to see it and leave its loop before the
  // object is released.
  for (int i = 0; i < 10; ++i) AppYieldToNextThread(nullptr);
  RuntimeUnlockObject(thread);

  stop = false;
  pth_init();
  pth_t peer = pth_spawn(PTH_ATTR_DEFAULT, TakePthTurns, nullptr);
  double peers = Measure([] { pth_yield(nullptr); }, 200'000) / 2;
  stop = true;
  pth_join(peer, nullptr);
  Report("switch to another thread", ours, "GNU Pth", peers);
}

constexpr int kTimers = 100'000;
void BenchTimers() {
  std::vector<RuntimeObject*> timers(kTimers);
  RuntimeClass* itsClass = ClassNamed("Timer");
  for (int i = 0; i < kTimers; ++i) {
    timers[i] = RuntimeNewObject(itsClass);
    // 7919 has no factor in common with 100,000, so all periods differ and come in scattered
    // order: timer 13 gets 1,002,947. The largest product, about 792 million, still fits an int.
    timerPeriodSetter(timers[i], 0, 1'000'000 + i * 7919 % kTimers);
    timerModeSetter(timers[i], 0, kTimerMultiple);
  }
  int next = 0;
  double ours = Measure([&] { RuntimeTimerReset(timers[next++ % kTimers]); }, 1'000'000);

  // Static, so that the lambda without captures below can reach it.
  static uv_loop_t loop;
  uv_loop_init(&loop);
  // Made in full size at once, because libuv keeps the addresses of its handles and they must not
  // move.
  std::vector<uv_timer_t> peers(kTimers);
  for (int i = 0; i < kTimers; ++i) {
    uv_timer_init(&loop, &peers[i]);
    int64_t period = 1'000'000 + i * 7919 % kTimers;
    // The period is also given as the repeat, since uv_timer_again restarts a timer from its
    // repeat value.
    uv_timer_start(
        &peers[i], [](uv_timer_t*) {}, period, period);
  }
  double theirs = Measure(
      [&] {
        // Libuv counts from a cached time; without this the timers would begin again from an old
        // one.
        uv_update_time(&loop);
        uv_timer_again(&peers[next++ % kTimers]);
      },
      1'000'000);
  Report("begin one of 100,000 timers again", ours, "libuv", theirs);

  ours = Measure([] { RuntimeDoEvents(nullptr, -1); }, 100'000);
  // NOWAIT returns after one pass, while the default mode would wait for timers that are over 16
  // minutes away.
  theirs = Measure([] { uv_run(&loop, UV_RUN_NOWAIT); }, 100'000);
  Report("a pass of the main loop among 100,000 timers", ours, "libuv", theirs);
  for (RuntimeObject* timer : timers) RuntimeUnlockObject(timer);
}
}  // namespace

void BenchRunning() {
  RuntimeInit();
  RuntimeInitExternalClasses();
  BenchLoops();
  BenchThreads();
  BenchTimers();
}
