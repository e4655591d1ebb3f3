/* Two timers and three threads of different priorities take turns. After two seconds the program ends itself and tells
 * how often each ran. */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/application.h"

/* Measures how the library shares out time between threads and timers. Each thread counts a turn
   and yields, over and over, while the timers count their own ticks. The slow timer's fourth tick
   quits, which ends the threads' loops, and AppClose prints the counts. A thread has the same
   index in kPriorities, threads and turns. The counters need no lock, since only one thread runs
   at a time. */
static const int32_t kPriorities[] = {1, 5, 10};
static RuntimeObject* threads[3];
static int turns[3], fast, slow;

static void ThreadRun(RuntimeObject* self) {
  int which = self == threads[0] ? 0 : self == threads[1] ? 1 : 2;
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  while (!h.caught) { /* Quit ends it by an exception */
    ++turns[which];
    /* Yielding after every count makes turns tell how often the thread was chosen, not how fast
       its loop is. */
    AppYieldToNextThread(gApplicationObject);
  }
  Leave(&h);
}

static void FastAction(RuntimeObject* self) { (void)self, ++fast; }
static void SlowAction(RuntimeObject* self) {
  (void)self;
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  /* The fourth tick comes after 4 times 500 milliseconds, which makes the two seconds. */
  if (++slow == 4) MT_ApplicationQuit(0);
  Leave(&h);
}

static void AppClose(RuntimeObject* self) {
  (void)self;
  printf("every 0.1 seconds: %d times\nevery 0.5 seconds: %d times\n", fast, slow);
  /* The first thread is the measure, so the loop starts at 1. Dividing as double matters: 1990
     turns against 200 give 9.95, printed as 10, where whole numbers would give 9. */
  for (int i = 1; i < 3; ++i)
    printf("priority %d ran %.0f times as often as priority 1\n", kPriorities[i], (double)turns[i] / turns[0]);
}

/* The handler belongs to the class, not to the object, so each timer gets a subclass of its own.
   The caller owns the timer that is returned. */
static RuntimeObject* NewTimer(const char* name, RuntimeEventHandler action, int32_t period) {
  RuntimeClass* itsClass = Subclass(name, "Timer", 0);
  Answer(itsClass, "Action", (RuntimeFunction)action);
  RuntimeObject* timer = RuntimeNewObject(itsClass);
  timerPeriodSetter(timer, 0, period);
  timerModeSetter(timer, 0, kTimerMultiple);
  return timer;
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  Answer(appClass, "Close", (RuntimeFunction)AppClose);
  RegisterApplication(appClass);

  RuntimeObject* fastTimer = NewTimer("FastTimer", FastAction, 100);
  RuntimeObject* slowTimer = NewTimer("SlowTimer", SlowAction, 500);
  RuntimeClass* threadClass = Subclass("Counter", "Thread", 0);
  Answer(threadClass, "Run", (RuntimeFunction)ThreadRun);
  for (int i = 0; i < 3; ++i) {
    /* The thread must be in the array before it is started, because ThreadRun finds its index by
       comparing itself with these entries. */
    threads[i] = RuntimeNewObject(threadClass);
    ThreadSetPriority(threads[i], 0, kPriorities[i]);
    threadRun(threads[i]);
  }
  RuntimeRun();
  RuntimeUnlockObject(fastTimer);
  RuntimeUnlockObject(slowTimer);
  for (int i = 0; i < 3; ++i) RuntimeUnlockObject(threads[i]);
  return RuntimeExit();
}
