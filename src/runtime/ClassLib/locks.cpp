#include "runtime/ClassLib/locks.h"

#include <algorithm>
#include <memory>

#include "platform/LockFile.h"
#include "qzruntime/runtime/ClassLib/locks.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/SimpleVector.h"
#include "runtime/alert.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeThread";

// The threads that wait for a lock, in the order of their arrival. Whoever frees the lock takes the first one off and
// so gives it the lock: a thread that goes on while it still stands here was woken for another reason.
class WaitList {
 public:
  // A killed thread must take nothing: it gives on what it was given.
  enum Outcome { kGiven, kGivenButKilled, kKilled };
  Outcome Wait() {
    RuntimeThreadImp* self = GetCurrentRuntimeThread();
    threads_.Append(self);
    while (Contains(self) && !IsKilled(self)) WaitForLock();
    if (Remove(self)) return kKilled;
    return IsKilled(self) ? kGivenButKilled : kGiven;
  }
  RuntimeThreadImp* TakeFirst() {  // null: none waits
    if (threads_.empty()) return nullptr;
    RuntimeThreadImp* first = threads_[0];
    threads_.RemoveAt(0);
    WakeFromLock(first);
    return first;
  }

 private:
  bool Contains(RuntimeThreadImp* thread) const { return std::count(threads_.begin(), threads_.end(), thread) > 0; }
  bool Remove(RuntimeThreadImp* thread) {
    auto found = std::find(threads_.begin(), threads_.end(), thread);
    if (found == threads_.end()) return false;
    threads_.RemoveAt(static_cast<uint32_t>(found - threads_.begin()));
    return true;
  }
  SimpleVector<RuntimeThreadImp*> threads_;
};

struct Semaphore {
  RuntimeObject object;
  int32_t maximum;
  int32_t count;  // below 0: so many wait
  WaitList waiting;
};
struct CriticalSection {
  RuntimeObject object;
  int32_t entries;
  int32_t owner;  // its number, while there are entries
  WaitList waiting;

  bool IsMine() const { return entries > 0 && owner == ThreadNumber(GetCurrentRuntimeThread()); }
  bool IsTaken() const { return entries > 0 && !IsMine(); }
  void Own() {
    owner = ThreadNumber(GetCurrentRuntimeThread());
    ++entries;
  }
};
struct Mutex {
  CriticalSection section;
  LockFile* file;  // null until the constructor
};
constexpr int32_t kRetry = 10;  // milliseconds: nobody tells when another program frees a lock

QZ_RAISES Raised RaiseIllegalLocking(const char* message, int32_t number) {
  return RaiseExceptionClassWMessage(IllegalLockingException(), message, number);
}

void FreeOne(Semaphore* semaphore) {
  ++semaphore->count;
  semaphore->waiting.TakeFirst();
}

void PassOn(CriticalSection* section) {
  RuntimeThreadImp* next = section->waiting.TakeFirst();
  section->entries = next != nullptr;
  if (next) section->owner = ThreadNumber(next);
}

bool HasFile(Mutex* mutex) {
  if (!mutex->file) FailedAssertion(kFile, 2429, "file");
  return mutex->file;
}

LockFile::Answer TryOwn(Mutex* mutex) {
  LockFile::Answer answer = mutex->section.IsMine() ? LockFile::kLocked : mutex->file->TryLock();
  if (answer == LockFile::kLocked) mutex->section.Own();
  return answer;
}
}  // namespace

// ---- Semaphore ----

ObjectDefinition* SemaphoreClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Semaphore",
              .objectSize = sizeof(Semaphore),
              .initializer = Code<SemaphoreInitializer>(),
              .finalizer = Code<SemaphoreFinalizer>(),
              .methods = {Method<Semaphore_Constructor>("Constructor(initialCount As Integer)"),
                          Method<Semaphore_Signal>("Signal()"), Method<Semaphore_TrySignal>("TrySignal() As Boolean"),
                          Method<semaphore_release>("Release()")}});
  return definition;
}

QZ_EXPORT void SemaphoreInitializer(RuntimeObject* object) {
  auto* semaphore = Instance<Semaphore>(object);
  semaphore->maximum = semaphore->count = 1;
  new (&semaphore->waiting) WaitList;
}
QZ_EXPORT void SemaphoreFinalizer(RuntimeObject* object) { std::destroy_at(&Instance<Semaphore>(object)->waiting); }

QZ_EXPORT void Semaphore_Constructor(RuntimeObject* object, int32_t initialCount) {
  if (initialCount <= 0) return void(RaiseIllegalLocking("Illegal initialCount for the Semaphore.", 1));
  auto* semaphore = Instance<Semaphore>(object);
  semaphore->maximum = semaphore->count = initialCount;
}

QZ_EXPORT void Semaphore_Signal(RuntimeObject* object) {
  Object held(object);
  auto* semaphore = Instance<Semaphore>(object);
  if (--semaphore->count >= 0) return;
  switch (semaphore->waiting.Wait()) {
    case WaitList::kGiven:
      break;
    case WaitList::kGivenButKilled:
      FreeOne(semaphore);
      break;
    case WaitList::kKilled:
      ++semaphore->count;
  }
}
QZ_EXPORT uint8_t Semaphore_TrySignal(RuntimeObject* object) {
  auto* semaphore = Instance<Semaphore>(object);
  if (semaphore->count <= 0) return 0;
  --semaphore->count;
  return 1;
}
QZ_EXPORT void semaphore_release(RuntimeObject* object) {
  Object held(object);
  auto* semaphore = Instance<Semaphore>(object);
  if (semaphore->count >= semaphore->maximum)
    return void(RaiseIllegalLocking("Called Semaphore.Release too many times.", 0));
  bool hasWaiting = semaphore->count < 0;
  FreeOne(semaphore);
  if (hasWaiting) DispatchRuntimeThreads();
}

// ---- CriticalSection ----

ObjectDefinition* CriticalSectionClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "CriticalSection",
       .objectSize = sizeof(CriticalSection),
       .initializer = Code<CriticalSectionInitializer>(),
       .finalizer = Code<CriticalSectionFinalizer>(),
       .methods = {Method<criticalsection_enter>("Enter()"), Method<CriticalSection_TryEnter>("TryEnter() As Boolean"),
                   Method<criticalsection_leave>("Leave()")}});
  return definition;
}

QZ_EXPORT void CriticalSectionInitializer(RuntimeObject* object) {
  new (&Instance<CriticalSection>(object)->waiting) WaitList;
}
QZ_EXPORT void CriticalSectionFinalizer(RuntimeObject* object) {
  std::destroy_at(&Instance<CriticalSection>(object)->waiting);
}

QZ_EXPORT void criticalsection_enter(RuntimeObject* object) {
  Object held(object);
  auto* section = Instance<CriticalSection>(object);
  if (!section->IsTaken()) return section->Own();
  if (section->waiting.Wait() == WaitList::kGivenButKilled) PassOn(section);  // whoever left made this thread the owner
}
QZ_EXPORT uint8_t CriticalSection_TryEnter(RuntimeObject* object) {
  auto* section = Instance<CriticalSection>(object);
  if (section->IsTaken()) return 0;
  section->Own();
  return 1;
}
QZ_EXPORT void criticalsection_leave(RuntimeObject* object) {
  Object held(object);
  auto* section = Instance<CriticalSection>(object);
  if (!section->IsMine())
    return void(RaiseIllegalLocking(
        "The thread which Entered the CriticalSection must be the thread to Leave the CriticalSection", 2));
  if (--section->entries) return;
  PassOn(section);
  if (section->entries) DispatchRuntimeThreads();
}

// ---- Mutex ----

ObjectDefinition* MutexClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Mutex",
              .super = CriticalSectionClass(),
              .objectSize = sizeof(Mutex),
              .initializer = Code<MutexInitializer>(),
              .finalizer = Code<MutexFinalizer>(),
              .methods = {Method<MutexContructor>("Constructor(name As String)"), Method<MutexLock>("Enter()"),
                          Method<MutexTryLock>("TryEnter() As Boolean"), Method<MutexUnlock>("Leave()")}});
  return definition;
}

QZ_EXPORT void MutexInitializer(RuntimeObject*) {}
QZ_EXPORT void MutexFinalizer(RuntimeObject* object) { delete Instance<Mutex>(object)->file; }

QZ_EXPORT void MutexContructor(RuntimeObject* object, stringStorage* name) {
  std::string_view wanted = Bytes(name);
  if (!LockFile::IsName(wanted)) return void(RaiseIllegalLocking("The name of a Mutex must be a file name.", 4));
  delete std::exchange(Instance<Mutex>(object)->file, new LockFile(wanted));
}

QZ_EXPORT void MutexLock(RuntimeObject* object) {
  Object held(object);
  auto* mutex = Instance<Mutex>(object);
  if (!HasFile(mutex)) return;
  for (;;) {
    if (mutex->section.IsTaken()) {
      if (mutex->section.waiting.Wait() == WaitList::kGivenButKilled) mutex->section.waiting.TakeFirst();
    } else {
      LockFile::Answer answer = TryOwn(mutex);
      if (answer == LockFile::kLocked) return;
      if (answer == LockFile::kFailed)
        return void(RaiseIllegalLocking("The lock file of the Mutex can't be opened.", 5));
      ThreadSleepCurrent(kRetry);
    }
    if (IsKilled(GetCurrentRuntimeThread())) return;
  }
}
QZ_EXPORT uint8_t MutexTryLock(RuntimeObject* object) {
  auto* mutex = Instance<Mutex>(object);
  return HasFile(mutex) && !mutex->section.IsTaken() && TryOwn(mutex) == LockFile::kLocked;
}
QZ_EXPORT void MutexUnlock(RuntimeObject* object) {
  Object held(object);
  auto* mutex = Instance<Mutex>(object);
  if (!mutex->section.IsMine())
    return void(RaiseIllegalLocking("The thread which Signaled the Mutex must be the thread to Release the Mutex", 3));
  if (--mutex->section.entries) return;
  mutex->file->Unlock();
  if (mutex->section.waiting.TakeFirst()) DispatchRuntimeThreads();
}
}  // namespace qz
