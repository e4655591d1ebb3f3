/* Threads of the language. Exactly one runs at a time, and gives way only where it sleeps, waits or asks for events,
 * and in its loops, where it calls RuntimeBackgroundTask. */
#pragma once
#include "qzruntime/abi.h"

/* What a Thread's State answers. */
enum { kThreadRunning = 0, kThreadWaiting = 1, kThreadSuspended = 2, kThreadSleeping = 3, kThreadNotRunning = 4 };

QZ_EXPORT void threadRun(RuntimeObject* thread); /* starts its Run event */
QZ_EXPORT void ThreadSuspend(RuntimeObject* thread);
QZ_EXPORT void ThreadResume(RuntimeObject* thread);
QZ_EXPORT void ThreadSleep(RuntimeObject* thread, int32_t milliseconds, uint8_t wakeEarly);
QZ_EXPORT void ThreadKill(RuntimeObject* thread); /* returns when it has ended, or left behind if it never leaves */

QZ_EXPORT int32_t ThreadGetStackSize(RuntimeObject* thread, intptr_t parameter);
QZ_EXPORT void ThreadSetStackSize(RuntimeObject* thread, intptr_t parameter, int32_t size);
/* How often it runs, compared with the others: 10 is twice as often as 5, which new threads and the main one have. */
QZ_EXPORT int32_t ThreadGetPriority(RuntimeObject* thread, intptr_t parameter);
QZ_EXPORT void ThreadSetPriority(RuntimeObject* thread, intptr_t parameter, int32_t priority);
QZ_EXPORT int32_t ThreadGetID(RuntimeObject* thread, intptr_t parameter); /* 0: it isn't running */
QZ_EXPORT int32_t ThreadGetState(RuntimeObject* thread, intptr_t parameter);
QZ_EXPORT void ThreadInitializer(RuntimeObject* thread);

QZ_EXPORT void YieldToNextThread(void);
QZ_EXPORT RuntimeObject* KOVAGetCurrentThread(void); /* with a reference for the caller; null: the main thread */

/* The running threads that have a Thread object, for the debugger. */
QZ_EXPORT int32_t DebuggerThreadCount(void);
QZ_EXPORT RuntimeObject* DebuggerThreadLookup(int32_t index); /* with a reference for the caller */

QZ_EXPORT void RuntimeStackCheck(void); /* StackOverflowException when the running thread's stack is nearly used up */
