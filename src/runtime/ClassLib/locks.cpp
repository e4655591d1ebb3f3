/*
 * Implements the semaphore, critical section and mutex for threads that take turns. A thread that
 * finds a lock taken puts a place into its WaitList and gives way; whoever frees the lock hands it
 * to the first in the list before that thread runs again, so no newcomer gets in between. A Mutex
 * adds a lock file to a critical section: the section sorts out the threads of this process, the
 * file keeps other processes out and stays locked while the section goes from thread to thread.
 * Nothing guards the fields themselves, so they may be changed only between points where threads
 * give way.
 */
#include "runtime/ClassLib/locks.h"

#include <utility>

#include "platform/LockFile.h"
#include "qzruntime/runtime/ClassLib/locks.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/alert.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeThread";

// The threads that wait for a lock, in the order of their arrival. Whoever frees the lock takes the first one off and
// so gives it the lock.
class WaitList {
 public:
  // Joins two facts: whether the place had left the list, which means the lock was handed over,
  // and whether the thread was killed meanwhile. After kKilled there is nothing to undo.
  enum Outcome {
    kGiven,
    kGivenButKilled,  // a killed thread must keep nothing: it passes on what it was given
    kKilled,
    kDeadlock  // which was reported: no thread can run, so this one goes on as though it had been given the lock
  };
  // The return of WaitForLock doesn't tell why the thread goes on, but the list does: a place that
  // has gone was taken off by TakeFirst, along with the lock.
  Outcome Wait() {
    // Has to come before the place is in the list: a thread given up at this point would leave a
    // place there that nobody removes.
    AbandonThreadThatStays();
    Place own = {GetCurrentRuntimeThread(), nullptr};
    *FindLink(nullptr) = &own;
    WaitForLock();
    // Looked for only now, because places ahead may have gone with their stacks during the wait.
    // If the own place is still linked, it must come out before this stack frame ends.
    Place** link = FindLink(&own);
    if (!*link) return IsKilled(own.thread) ? kGivenButKilled : kGiven;
    *link = own.next;
    return IsKilled(own.thread) ? kKilled : kDeadlock;
  }
  RuntimeThreadImp* TakeFirst() {  // null: none waits
    if (!first_) return nullptr;
    // Unlinked and read before the thread is woken, since the place lies on that thread's stack
    // and is gone once its Wait returns.
    RuntimeThreadImp* thread = std::exchange(first_, first_->next)->thread;
    WakeFromLock(thread);
    return thread;
  }

 private:
  struct Place {  // on the stack of the thread that waits
    RuntimeThreadImp* thread;
    Place* next;
  };
  // With a and b waiting, FindLink(&b) gives the address of a.next, and FindLink(nullptr) that of
  // b.next, where a newcomer is added. As first_ is a link like the others, the first place needs
  // no case of its own.
  Place** FindLink(Place* place) {  // what points to it; for one that isn't there, the end of the list
    Place** link = &first_;
    while (*link && *link != place) link = &(*link)->next;
    return link;
  }
  Place* first_;  // a new object's memory is zero
};

struct Semaphore {
  RuntimeObject object;
  int32_t maximum;
  int32_t count;  // how many more may take it; below 0 after a deadlock
  WaitList waiting;
};
// The owner may enter again and must leave as often as it entered. At 0 entries the owner field is
// stale, so entries is tested first.
struct CriticalSection {
  RuntimeObject object;
  int32_t entries;
  int32_t owner;  // its number, while there are entries
  WaitList waiting;

  bool IsMine() const { return entries > 0 && owner == ThreadNumber(GetCurrentRuntimeThread()); }
  bool IsTaken() const { return entries > 0 && !IsMine(); }
  // Doesn't check anything: the section must be free or belong to this thread already.
  void Own() {
    owner = ThreadNumber(GetCurrentRuntimeThread());
    ++entries;
  }
  // The next thread owns the section with one entry from this moment, though it hasn't run yet.
  // Without one, entries becomes 0 and the section is free.
  bool PassOn() {  // to the first that waits
    RuntimeThreadImp* next = waiting.TakeFirst();
    entries = next != nullptr;
    if (next) owner = ThreadNumber(next);
    return next;
  }
  // Also true for a killed thread that was given nothing, as it has nothing to pass on.
  bool WaitUntilMine() {  // false: the thread was killed after it was given the section, and must pass it on
    WaitList::Outcome outcome = waiting.Wait();
    // The former owner loses the section whatever its count: 3 entries become 0 and then 1 for
    // this thread. A later Leave by the former owner is refused.
    if (outcome == WaitList::kDeadlock) {
      entries = 0;
      Own();
    }
    return outcome != WaitList::kGivenButKilled;
  }
};
// Begins with a whole CriticalSection, because MutexClass names that class as its super.
struct Mutex {
  CriticalSection section;
  LockFile* file;  // null until the constructor; locked while the section has an owner
};
constexpr int32_t kRetry = 10;  // milliseconds: nobody tells when another program frees a lock

QZ_RAISES Raised RaiseIllegalLocking(const char* message, int32_t number) {
  return RaiseExceptionClassWMessage(IllegalLockingException(), message, number);
}

// A waiting thread gets what is released directly and the count stays as it is; raising it too
// would let in one more.
bool PassOn(Semaphore* semaphore) {  // false: nobody waits
  if (semaphore->waiting.TakeFirst()) return true;
  ++semaphore->count;
  return false;
}

// The file is unlocked only when no thread here waits. Otherwise the next owner takes over the
// section with the file still locked.
bool PassOn(Mutex* mutex) {
  if (mutex->section.PassOn()) return true;
  if (mutex->file) mutex->file->Unlock();
  return false;
}

bool HasFile(Mutex* mutex) {
  if (!mutex->file) FailedAssertion(kFile, 2429, "file");
  return mutex->file;
}

// Needs a file and a section that no other thread has. An owner that enters again only adds an
// entry, as its file is locked already. The file comes first, so a refusal leaves the section
// untouched.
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

// A semaphore lets one in until its constructor says otherwise, also after the constructor has
// refused a count.
QZ_EXPORT void SemaphoreInitializer(RuntimeObject* object) {
  auto* semaphore = Instance<Semaphore>(object);
  semaphore->maximum = semaphore->count = 1;
}
QZ_EXPORT void SemaphoreFinalizer(RuntimeObject*) {}

QZ_EXPORT void Semaphore_Constructor(RuntimeObject* object, int32_t initialCount) {
  if (initialCount <= 0) return void(RaiseIllegalLocking("Illegal initialCount for the Semaphore.", 1));
  auto* semaphore = Instance<Semaphore>(object);
  semaphore->maximum = semaphore->count = initialCount;
}

QZ_EXPORT void Semaphore_Signal(RuntimeObject* object) {
  // Others may drop their references while this thread waits, and the list and count it comes back
  // to are part of the object.
  Object held(object);
  auto* semaphore = Instance<Semaphore>(object);
  if (semaphore->count > 0) {
    --semaphore->count;
    return;
  }
  WaitList::Outcome outcome = semaphore->waiting.Wait();
  // Counts as taken though nothing was free. From 1, two Signals by one thread give 0 and then -1,
  // and two Releases bring it back to 1.
  if (outcome == WaitList::kDeadlock) --semaphore->count;
  if (outcome == WaitList::kGivenButKilled) PassOn(semaphore);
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
  // With an initial count of 2 and nobody inside, count is 2 and one more Release is an error;
  // otherwise it would let in a third.
  if (semaphore->count >= semaphore->maximum)
    return void(RaiseIllegalLocking("Called Semaphore.Release too many times.", 0));
  if (PassOn(semaphore)) DispatchRuntimeThreads();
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

QZ_EXPORT void CriticalSectionInitializer(RuntimeObject*) {}
QZ_EXPORT void CriticalSectionFinalizer(RuntimeObject*) {}

QZ_EXPORT void criticalsection_enter(RuntimeObject* object) {
  Object held(object);
  auto* section = Instance<CriticalSection>(object);
  if (!section->IsTaken()) return section->Own();
  // Killed after the section was handed to it: its single entry goes to the next in the list or is
  // cleared.
  if (!section->WaitUntilMine()) section->PassOn();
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
  // Only the last Leave frees the section: after two Enters the first one just brings entries from
  // 2 to 1. Giving way is worth it only if somebody was woken.
  if (--section->entries == 0 && section->PassOn()) DispatchRuntimeThreads();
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
// The file is null if no constructor succeeded, which delete allows. Nobody can be waiting, since
// MutexLock holds a reference while it does.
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
  // Two ways to wait: as long as another process has the file, try again every 10 ms; once another
  // thread here has the section, leave the loop and queue for it. The section is tested anew each
  // time, because a thread may have got the file during the pause.
  while (!mutex->section.IsTaken()) {
    LockFile::Answer answer = TryOwn(mutex);
    if (answer == LockFile::kLocked) return;
    if (answer == LockFile::kFailed) return void(RaiseIllegalLocking("The lock file of the Mutex can't be opened.", 5));
    WaitForLock(kRetry);
    // Nothing is owned and no place is in the list, so a killed thread can simply leave.
    if (IsKilled(GetCurrentRuntimeThread())) return;
  }
  // The file needn't be locked here, since it comes along with the section. A killed thread uses
  // the mutex's PassOn, so that the file is unlocked if nobody else waits.
  if (!mutex->section.WaitUntilMine()) PassOn(mutex);
}
QZ_EXPORT uint8_t MutexTryLock(RuntimeObject* object) {
  auto* mutex = Instance<Mutex>(object);
  // The order matters: TryOwn uses the file and relies on no other thread having the section. A
  // file that can't be opened counts as not locked, without an exception.
  return HasFile(mutex) && !mutex->section.IsTaken() && TryOwn(mutex) == LockFile::kLocked;
}
QZ_EXPORT void MutexUnlock(RuntimeObject* object) {
  Object held(object);
  auto* mutex = Instance<Mutex>(object);
  if (!mutex->section.IsMine())
    return void(RaiseIllegalLocking("The thread which Signaled the Mutex must be the thread to Release the Mutex", 3));
  if (--mutex->section.entries == 0 && PassOn(mutex)) DispatchRuntimeThreads();
}
}  // namespace qz
