// Language threads: coroutines of which exactly one runs, chosen by their priorities.
//
// A thread gives way only in DispatchRuntimeThreads and in what calls it. The main thread runs the event loop; no other
// one handles events. A killed thread gets a ThreadEndException each time that it goes on, until it has ended; one that
// catches them all is left where it gives way, for good, and what it holds stays.
#pragma once
#include <cstdint>

#include "platform/clock.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* ThreadClass();

void DispatchRuntimeThreads();                  // lets the next thread run; returns when this one is chosen again
void ThreadSleepCurrent(int32_t milliseconds);  // lets others run meanwhile
bool CurrentThreadHandlesEvents();              // it is the main thread
void KillAllRunningThreadsExceptMain();         // Quit does it

// For the event pump, while the main thread runs.
bool CanOtherThreadsRun();       // now
Clock::Span NextThreadWakeUp();  // when the first sleeper wakes; kForever (platform/wait.h) when none sleeps

// For locks. The thread that waits stands in a list of the lock, which takes it off before it wakes it.
struct RuntimeThreadImp;  // a running thread
RuntimeThreadImp* GetCurrentRuntimeThread();
int32_t ThreadNumber(const RuntimeThreadImp* thread);  // no other thread ever has it; 0: the main thread
int32_t LastThreadNumber();                            // those that begin from now on have higher ones
bool IsThreadAlive(int32_t number);
void AbandonThreadThatStays();  // to be called before it joins the list: a killed one may end here
void WaitForLock();             // until it is woken or killed, or no thread can run
// For a lock of which nobody tells when it is free. It is in no list, and asks again after that time.
void WaitForLock(int32_t milliseconds);
void WakeFromLock(RuntimeThreadImp* waiting);
bool IsKilled(const RuntimeThreadImp* thread);  // it has an exception to leave by, and must take nothing any more

// What calls the application and mustn't begin again meanwhile. It ends with its thread: one that was left for good in
// a handler doesn't come back. As zeros, nothing is.
class UnderWay {
 public:
  bool Begin();  // false: it is under way
  void End() { thread_ = 0; }

 private:
  int32_t thread_ = 0;  // its number, plus 1
};

// The running code of that number, on whichever thread it runs or waits; null: it has ended.
struct RunningCode;
const RunningCode* FindRunningCode(uint64_t number);

void DebuggerSuspendThreadDispatcher();
void DebuggerResumeThreadDispatcher();

// Bounds the running thread's stack, for RuntimeStackCheck: `size` bytes below `top`; null: below here.
void InitStackChecker(int32_t size, const void* top);
void InitStackChecker();  // by the room that there really is
const void* CurrentStackLimit();
}  // namespace qz
