/*
 * Lets threads, processes and users compete for the three locks and checks who got in, in what
 * order and with which error number. Visitors are threads that note their coming and going in
 * locals of the test, while LetThreadsRun gives them their turns. A lock is tried once more at the
 * end of several tests, to show that kills, deadlocks and misuse left it usable. The mutex tests
 * work with real files and mostly put the process number into the name, so that runs side by side
 * don't meet.
 */
#include "runtime/ClassLib/locks.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include "platform/LockFile.h"
#include "platform/clock.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/runtime/ClassLib/locks.h"
#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "support/Caught.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/Threads.h"

namespace qz {
namespace {
Object New(ObjectDefinition* definition) { return Object::Adopt(CreateInstance(definition)); }

// 0 can't stand for success, because it is the number of a Release too many.
int ErrorNumber(auto run) {  // -1: nothing was raised
  Object exception = CatchException(run);
  return exception ? Instance<RuntimeException>(exception.get())->errorNumber : -1;
}

TEST(Semaphore, LetsSoManyIn) {
  auto semaphore = New(SemaphoreClass());
  EXPECT_EQ(ErrorNumber([&] { Semaphore_Constructor(semaphore.get(), 0); }), 1);
  Semaphore_Constructor(semaphore.get(), 2);
  std::string order;
  // Notes a capital on entering and its small letter before leaving ('A' is 65, 'a' is 97).
  // "ABaCbc" is a good order, as C comes after the first small letter; "ABCabc" would mean three
  // were inside at once.
  auto visitor = [&](char name) {
    return NewThread([&, name] {
      Semaphore_Signal(semaphore.get());
      order += name;
      LetThreadsRun(2);
      order += static_cast<char>(name + 32);
      semaphore_release(semaphore.get());
    });
  };
  auto a = visitor('A'), b = visitor('B'), c = visitor('C');
  for (auto* each : {&a, &b, &c}) threadRun(each->get());
  LetThreadsRun(60);
  EXPECT_EQ(order.size(), 6u);
  EXPECT_GT(order.find_last_of("ABC"), order.find_first_of("abc"))
      << order << ": the third waits for the first to leave";
  // All three have left, so the count is back at 2: two tries succeed and the third doesn't.
  EXPECT_TRUE(Semaphore_TrySignal(semaphore.get()));
  EXPECT_TRUE(Semaphore_TrySignal(semaphore.get()));
  EXPECT_FALSE(Semaphore_TrySignal(semaphore.get()));
  semaphore_release(semaphore.get());
  semaphore_release(semaphore.get());
  EXPECT_EQ(ErrorNumber([&] { semaphore_release(semaphore.get()); }), 0);
}

// The owner leaves while two wait, the first of which was resumed or killed meanwhile.
TEST(CriticalSection, HasOneOwner) {
  auto section = New(CriticalSectionClass());
  int inside = 0, most = 0, visits = 0;
  auto visitor = [&] {
    return NewThread([&] {
      // criticalsection_enter returns to a killed thread too, with the exception in record.caught.
      // Without this check that thread would count as a visitor and leave a section it doesn't
      // own.
      RuntimeHandler record;
      RuntimeOpenHandler(&record);
      criticalsection_enter(section.get());
      if (!record.caught) {
        // A second thread inside at the same time would make this 2.
        most = std::max(most, ++inside);
        LetThreadsRun(3);
        --inside, ++visits;
        criticalsection_leave(section.get());
      }
      RuntimeCloseHandler(&record);
      RuntimeUnlockObject(record.caught);
    });
  };
  auto first = visitor(), second = visitor(), third = visitor();
  criticalsection_enter(section.get());
  criticalsection_enter(section.get());
  for (auto* each : {&first, &second, &third}) threadRun(each->get());
  LetThreadsRun(3);
  EXPECT_EQ(ThreadGetState(first.get(), 0), kThreadWaiting);
  // The thread waits for the lock and isn't suspended, so resuming it must neither let it in nor
  // cost it its place.
  ThreadResume(first.get());
  LetThreadsRun(3);
  criticalsection_leave(section.get());
  EXPECT_EQ(visits + inside, 0) << "entered twice, left once";
  // Takes second out of the middle of the list. The last Leave then serves first, and first serves
  // third, which makes two visits.
  ThreadKill(second.get());
  criticalsection_leave(section.get());
  LetThreadsRun(60);
  EXPECT_EQ(visits, 2);
  EXPECT_EQ(most, 1);
  EXPECT_EQ(ErrorNumber([&] { criticalsection_leave(section.get()); }), 2);
  EXPECT_TRUE(CriticalSection_TryEnter(section.get()));
}

TEST(CriticalSection, GivesNothingToTheKilled) {
  auto section = New(CriticalSectionClass());
  std::string left;
  auto thread = NewThread([&] {
    Caught([] { ThreadSleepCurrent(1000000); });
    // The thread has been killed already when it asks for a section that the test holds. It must
    // get the exception again instead of waiting.
    left = Caught([&] { criticalsection_enter(section.get()); });  // while it cleans up
  });
  criticalsection_enter(section.get());
  threadRun(thread.get());
  LetThreadsRun(3);
  ThreadKill(thread.get());
  EXPECT_EQ(left, "ThreadEndException");
  // Had the killed thread left a place in the list, the section would go to it here and TryEnter
  // would fail.
  criticalsection_leave(section.get());
  EXPECT_TRUE(CriticalSection_TryEnter(section.get()));
}

// The one that would wait for ever goes on, and the lock stays usable.
TEST(Locks, EndADeadlock) {
  Ended ended = InChild([] {
    auto semaphore = New(SemaphoreClass()), section = New(CriticalSectionClass());
    Semaphore_Signal(semaphore.get());
    // Nobody is left to release it, so this is a deadlock: the count goes from 0 to -1, the two
    // releases make it 1, and the try below finds one free.
    Semaphore_Signal(semaphore.get());
    semaphore_release(semaphore.get());
    semaphore_release(semaphore.get());
    EXPECT_TRUE(Semaphore_TrySignal(semaphore.get()));

    // Ends without leaving, so the section keeps an owner that will never free it. The test's
    // Enter has to take it over, and its Leave must then be accepted.
    auto forgetful = NewThread([&] { criticalsection_enter(section.get()); });
    threadRun(forgetful.get());
    LetThreadsRun(5);
    criticalsection_enter(section.get());
    EXPECT_EQ(ErrorNumber([&] { criticalsection_leave(section.get()); }), -1);
    EXPECT_TRUE(CriticalSection_TryEnter(section.get()));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST(Mutex, LetsEachThreadIn) {
  auto mutex = New(MutexClass());
  MutexContructor(mutex.get(), nullptr);
  int visits[2] = {};
  bool stop = false;
  auto visitor = [&](int& count) {
    return NewThread([&] {
      while (!stop) {
        MutexLock(mutex.get());
        // Both threads ask again as soon as they have unlocked. Because unlocking hands the mutex
        // to the one that waits, neither can keep it for itself.
        ++count;
        LetThreadsRun(1);
        MutexUnlock(mutex.get());
      }
    });
  };
  auto first = visitor(visits[0]), second = visitor(visits[1]);
  threadRun(first.get()), threadRun(second.get());
  LetThreadsRun(1000);
  EXPECT_GT(visits[0], 100);
  EXPECT_GT(visits[1], 100);
  stop = true;
  LetThreadsRun(10);
}

TEST(Mutex, DeletesNobodysFile) {
  std::string name = "qzruntime-test-" + std::to_string(getpid());
  std::filesystem::path notes = "/tmp/" + name;
  std::ofstream(notes) << "mine";
  {
    auto mutex = New(MutexClass());
    MutexContructor(mutex.get(), string(name.c_str()).storage());
    // Left locked on purpose: the mutex goes at the end of the block while it still has an owner,
    // and its file has to go with it.
    MutexLock(mutex.get());
  }
  // remove returns true only if the file was still there, so the mutex of the same name has left
  // it alone.
  EXPECT_TRUE(std::filesystem::remove(notes));
  for (auto& each : std::filesystem::directory_iterator("/tmp"))
    EXPECT_EQ(each.path().string().find(name), std::string::npos) << "its own file has gone";
}

TEST(Mutex, ExcludesOtherProcesses) {
  auto mutex = New(MutexClass());
  for (const char* name : {"../mutex", "a/b", ".."})
    EXPECT_EQ(ErrorNumber([&] { MutexContructor(mutex.get(), string(name).storage()); }), 4) << name;
  std::string name = "qzruntime-test-" + std::to_string(getpid());
  MutexContructor(mutex.get(), string(name.c_str()).storage());

  // Two signals between the processes: by ready the child tells that it has the file, by seen the
  // parent tells that it has checked this.
  int ready[2], seen[2];
  ASSERT_TRUE(pipe(ready) == 0 && pipe(seen) == 0);
  pid_t child = fork();
  if (!child) {
    // The child must arrive at the same file as the parent though these variables differ.
    for (const char* place : {"XDG_RUNTIME_DIR", "TMPDIR", "HOME"})
      setenv(place, "/var/tmp", 1);  // as cron may have it
    LockFile other(name);
    bool locked = other.TryLock() == LockFile::kLocked;
    (void)!write(ready[1], &locked, 1);
    (void)!read(seen[0], &locked, 1);
    // Keeps the file for 50 ms more, about five retries of 10 ms, so that the parent's MutexLock
    // really has to wait.
    usleep(50000);
    other.Unlock();
    // Leaves without the clean-up of the test program, of which the child is a copy.
    _exit(0);
  }
  bool locked = false;
  ASSERT_EQ(read(ready[0], &locked, 1), 1);
  close(ready[0]), close(ready[1]);
  EXPECT_TRUE(locked);
  EXPECT_FALSE(MutexTryLock(mutex.get()));
  const Object visitor = NewThread([&] { MutexLock(mutex.get()), MutexUnlock(mutex.get()); });
  threadRun(visitor.get());
  LetThreadsRun(3);
  EXPECT_EQ(ThreadGetState(visitor.get(), 0), kThreadWaiting);
  EXPECT_EQ(write(seen[1], "", 1), 1);
  close(seen[0]), close(seen[1]);
  MutexLock(mutex.get());
  EXPECT_TRUE(MutexTryLock(mutex.get())) << "its owner may enter again";
  // A second object has a section of its own, which is free, so only the file can keep it out,
  // even within one process.
  auto second = New(MutexClass());
  MutexContructor(second.get(), string(name.c_str()).storage());
  EXPECT_FALSE(MutexTryLock(second.get()));
  MutexUnlock(mutex.get());
  MutexUnlock(mutex.get());
  EXPECT_TRUE(MutexTryLock(second.get()));
  EXPECT_EQ(ErrorNumber([&] { MutexUnlock(mutex.get()); }), 3);
  // The visitor may still be trying for the file and can't end before it is free.
  MutexUnlock(second.get());
  while (ThreadGetState(visitor.get(), 0) != kThreadNotRunning) LetThreadsRun(1);
  waitpid(child, nullptr, 0);
}

TEST(Mutex, TakesNoFileOfAnotherUser) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  const std::string name = "qzruntime-test-" + std::to_string(getpid());
  const std::string path = "/tmp/qzruntime-" + std::to_string(kUser) + "-mutex-" + name;
  const std::string notes = "/tmp/" + name;
  // fchmod sets the mode exactly, since the one given to open is cut by the umask. The descriptor
  // stays open for the lock or lease put on it.
  auto make = [](const std::string& file, mode_t mode) {
    const int made = open(file.c_str(), O_RDWR | O_CREAT, 0600);
    fchmod(made, mode);
    return made;
  };
  struct {
    const char* what;
    std::function<void()> work;
    std::string told = " belongs to 54322";
  } cases[] = {{"open to all", [&] { flock(make(path, 0666), LOCK_EX); }},
               {"closed", [&] { flock(make(path, 0600), LOCK_EX); }},
               {"whoever opens it has to wait",
                [&] {
                  // The system sends SIGIO to the holder when somebody opens the file, which would
                  // end the process and its lease with it. Ignored, it leaves the opener waiting
                  // for the full time.
                  signal(SIGIO, SIG_IGN);
                  fcntl(make(path, 0666), F_SETLEASE, F_WRLCK);
                }},
               {"one of this user's own files",
                [&] { (void)!link(notes.c_str(), path.c_str()), flock(open(path.c_str(), O_RDWR), LOCK_EX); },
                " may have been put there by others"}};
  int64_t seconds = 0;  // so long the system holds up who opens a file that somebody has a lease on
  std::ifstream("/proc/sys/fs/lease-break-time") >> seconds;
  close(make(notes, 0666));
  ASSERT_EQ(chown(notes.c_str(), kUser, kUser), 0);
  for (auto& each : cases) {
    // Lives until the end of the pass, so the other user's lock or lease lasts while the child
    // tries.
    UserProcess other(kOther, each.work);
    const Clock::Span begun = Clock::Now();
    const Ended ended = InChild([&] {
      Become(kUser);
      Object mutex = New(MutexClass());
      MutexContructor(mutex.get(), string(name.c_str()).storage());
      EXPECT_FALSE(MutexTryLock(mutex.get()));
      EXPECT_EQ(ErrorNumber([&] { MutexLock(mutex.get()); }), 5);
    });
    // Opening the leased file and waiting for it would take at least this long.
    EXPECT_LT(Clock::Now() - begun, std::chrono::seconds(seconds)) << each.what;
    EXPECT_EQ(ended.status, 0) << ended.errors;
    // This is the child's whole error output: two attempts, but a single message.
    EXPECT_EQ(ended.errors, path + each.told + ", so it isn't used.\n") << each.what;
    // Clears the path, so that the next case can put its own file there.
    std::filesystem::remove(path);
  }
  std::filesystem::remove(notes);
}
}  // namespace
}  // namespace qz
