/* The functions behind Semaphore, CriticalSection and Mutex, by which threads share things. Whoever has to wait lets
 * the others run. Misuse raises IllegalLockingException. */
#pragma once
#include "qzruntime/abi.h"

/* As many threads as the initial count may hold it at once; without the constructor one. */
QZ_EXPORT void Semaphore_Constructor(RuntimeObject* semaphore, int32_t initialCount);
QZ_EXPORT void Semaphore_Signal(RuntimeObject* semaphore); /* takes it */
QZ_EXPORT uint8_t Semaphore_TrySignal(RuntimeObject* semaphore);
QZ_EXPORT void semaphore_release(RuntimeObject* semaphore);
QZ_EXPORT void SemaphoreInitializer(RuntimeObject* semaphore);
QZ_EXPORT void SemaphoreFinalizer(RuntimeObject* semaphore);

/* One thread owns it, and may enter again as often as it leaves. */
QZ_EXPORT void criticalsection_enter(RuntimeObject* section);
QZ_EXPORT uint8_t CriticalSection_TryEnter(RuntimeObject* section);
QZ_EXPORT void criticalsection_leave(RuntimeObject* section);
QZ_EXPORT void CriticalSectionInitializer(RuntimeObject* section);
QZ_EXPORT void CriticalSectionFinalizer(RuntimeObject* section);

/* The same among all programs of the user that give the same name. The name is one of a file: it has no "/". Where the
 * file can't be opened, because another user has one there, Enter raises and TryEnter answers False. */
QZ_EXPORT void MutexContructor(RuntimeObject* mutex, stringStorage* name);
QZ_EXPORT void MutexLock(RuntimeObject* mutex);
QZ_EXPORT uint8_t MutexTryLock(RuntimeObject* mutex);
QZ_EXPORT void MutexUnlock(RuntimeObject* mutex);
QZ_EXPORT void MutexInitializer(RuntimeObject* mutex);
QZ_EXPORT void MutexFinalizer(RuntimeObject* mutex);
