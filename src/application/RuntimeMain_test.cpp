/*
 * Tests how a program starts, ends and reports an exception that nobody caught. Nearly all of it
 * runs through InChild, because start-up sets globals of the whole process and the end calls
 * exit(); the test then compares the child's status, output and errors. Task prints a word when it
 * is destroyed, so the order of the words shows the order of the shutdown. Raise and
 * ExceptionClass supply exceptions by name, made up on the spot where the library has none.
 */
#include "application/RuntimeMain.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "application/ConsoleApplication.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "network/TCPSocket.h"
#include "platform/LockFile.h"
#include "platform/files.h"
#include "platform/locking.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/globals.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "runtime/shutdown.h"
#include "strings/KOVAstring.h"
#include "support/Alerts.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "support/XServer.h"
#include "ui/application.h"

namespace qz {
namespace {
TEST(StartUp, IsSilentAndSetsTheGlobals) {
  Ended ended = InChild([] {
    DebugRuntimeInit();
    RuntimeInitExternalClasses();
    EXPECT_TRUE(gDebugBuild && gInRuntime && gMacOSXAndUp && gAquaMenus);
    EXPECT_FALSE(gBackgroundApp || gTSMInstalled || gUseCarbonFocusHandling);
    EXPECT_GE(gArgc, 1);
    EXPECT_NE(strstr(gArgv[0], "tests"), nullptr);
    // The argument list must end with a null after gArgc entries, as that of main() does.
    EXPECT_EQ(gArgv[gArgc], nullptr);
    EXPECT_EQ(Bytes(gEllipsis), "\u2026");
    EXPECT_EQ(Bytes(gSmallDialogFont.name), "System");
    exit(RuntimeExit());
  });
  EXPECT_EQ(ended.status, 0);
  // Joined, so that a word on either stream fails the test.
  EXPECT_EQ(ended.output + ended.errors, "");
}

TEST(StartUp, TakesAnotherPathForTheApplication) {
  const TestFolder folder;
  std::filesystem::create_directory(folder / "app.folder");
  for (const char* form : {"system", "language"}) {
    const Ended ended = InChild([&] {
      const FolderItemRef item = FolderItemImp::NewFromSystemPath(folder / "app.folder/program");
      // Set before RuntimeInit, which would otherwise take the path of the test program. Only the
      // folder has been created, not the program in it, so the path need not lead to a file.
      RuntimeSetApplicationPath(
          (form == std::string("system") ? string(*item->SystemPath(), kUTF8) : item->GetAbsolutePath()).storage());
      RuntimeInit();
      // A bare name is looked up beside the application. With app.folder/program set, "beside"
      // must become app.folder/beside, whichever form the path had.
      puts(FolderItemImp::New(string("beside"))->SystemPath()->c_str());
    });
    EXPECT_EQ(ended.output, folder / "app.folder/beside\n") << form;
  }
}

TEST(StartUp, LeavesOpenNoLaunchToHandOn) {
  const Ended ended = InChild([] {
    setenv("DESKTOP_STARTUP_ID", "17-host_TIME1234", 1);
    RuntimeInit();
    RuntimeInitExternalClasses();
    // The handler looks at the environment while Open runs: LaunchID must have taken the variable
    // out by then, or a program started in Open would inherit it.
    RuntimeClass* itsClass = Subclass(
        "App", ApplicationClass(),
        {On(ApplicationHooks.Open, [](RuntimeObject*) { puts(getenv("DESKTOP_STARTUP_ID") ? "left" : "taken"); })});
    RuntimeRegisterAppObject(Object::Adopt(RuntimeNewObject(itsClass)).get());
    exit(0);
  });
  EXPECT_EQ(ended.output, "taken\n") << "programs that are started there would answer it, too";
}

TEST(StartUp, GivesConsoleProgramsNoMenuBar) {
  const Ended ended = InChild([] {
    RuntimeInit();
    RuntimeInitExternalClasses();
    const Object application = Object::Adopt(RuntimeNewObject(Subclass("App", ConsoleApplicationClass())));
    // Goes in through the general function on purpose, to check that it recognizes the class and
    // passes the object on to the console's registration.
    RuntimeRegisterAppObject(application.get());
    EXPECT_EQ(GetConsoleApplicationObject(), application.get());
    exit(0);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

class Task : public runShutdownTask {
 public:
  explicit Task(const char* says) : says_(says) {}
  // Printing here and not in a method means that a word appears exactly when the object is
  // destroyed, by the shutdown or by delete.
  ~Task() override { printf("%s ", says_); }

 private:
  const char* says_;
};

// The library's, or else one of the application's.
RuntimeClass* ExceptionClass(const char* name) {
  if (RuntimeClass* known = FindClass(name)) return known;
  RuntimeClass* root = LookupObjectDefinition(RuntimeExceptionClass());
  // The property count is that of the root, because Raise writes the message and the number
  // through a RuntimeException pointer and the object needs room for them.
  RuntimeClass* made = NewClass({.super = root, .propertyCount = root->propertyCount});
  made->name = string(name).Detach();
  return made;
}

void Raise(const char* className, const char* message = "", int32_t number = 0) {
  Object object = Object::Adopt(RuntimeNewObject(ExceptionClass(className)));
  auto* exception = reinterpret_cast<RuntimeException*>(object.get());
  exception->message = string(message).Detach();
  exception->errorNumber = number;
  RuntimeRaiseException(object.get());
}

TEST(TheEnd, RunsTheShutdownOnceHoweverItComes) {
  struct {
    const char* way;
    void (*end)();
    int status;
  } cases[] = {
      {"return", [] {}, 0},
      {"exit", [] { exit(3); }, 3},
      {"after the main loop", [] { SetExitStatus(4), Shutdown(), exit(RuntimeExit()); }, 4},
      {"Quit", [] { SetExitStatus(5), ExitToShell(); }, 5},
      {"Quit in an alert", [] { AnswerAlerts(2), FailedAssertion("test", 0, "0"); }, 0},
      {"an exception", [] { Raise("EndException"); }, 0},
  };
  for (auto& c : cases) {
    Ended ended = InChild([&] {
      RuntimeInit();
      new Task("older");
      // Deleted at once, so it prints "gone" before the end begins and must not be destroyed a
      // second time. The remaining two go latest first, which gives "gone newer older ".
      delete new Task("gone");
      new Task("newer");
      c.end();
    });
    EXPECT_EQ(ended.status, c.status) << c.way;
    EXPECT_EQ(ended.output, "gone newer older ") << c.way;
    EXPECT_EQ(ended.errors, "") << c.way;
  }
}

TEST(TheEnd, GoesOnWhenATaskFails) {
  class FailingTask : public Task {
   public:
    FailingTask() : Task("failed") {}
    ~FailingTask() override {
      // Made while the shutdown is already going through the tasks. It must still get its turn,
      // and before "older", as it is the newer of the two.
      new Task("late");
      AnswerAlerts(2);
      FailedAssertion("test", 0, "0");
      Raise("SomeException");
    }
  };
  Ended ended = InChild([] {
    RuntimeInit();
    new Task("older");
    new FailingTask;
  });
  // "failed" comes first because ~Task prints it, after the body of the derived destructor has
  // ended; the failures in that body must not keep it from running.
  EXPECT_EQ(ended.output, "failed late older ");
  EXPECT_EQ(ended.status, 0);
}

TEST(TheEnd, InAFinalizerOrATaskLeavesNothingOut) {
  Ended ended = InChild([] {
    RuntimeInit();
    class Leaving : public Task {
     public:
      Leaving() : Task("never reached") {}
      // Leaves before ~Task can print "never reached". The shutdown must go on with "older" all
      // the same, and the status of this later exit, 6, replaces the 3 of the finalizer.
      ~Leaving() override { exit(6); }
    };
    new Task("older");
    new Leaving;
    static RuntimeObject* file;
    RuntimeClass* files = NewClass({});
    files->finalizer = [](RuntimeObject*) { printf("closed "); };
    RuntimeClass* nodes = NewClass({});
    // The file loses its last reference inside another object's finalizer, which then never
    // returns. "closed" must be printed nevertheless, and before the tasks.
    nodes->finalizer = [](RuntimeObject*) {
      RuntimeUnlockObject(file);
      exit(3);
    };
    file = RuntimeNewObject(files);
    RuntimeUnlockObject(RuntimeNewObject(nodes));
  });
  EXPECT_EQ(ended.output, "closed older ");
  EXPECT_EQ(ended.status, 6);
}

// Its last words can take seconds, in which it may be started again.
TEST(TheEnd, FreesWhatIsLockedBeforeItWaitsForAPeer) {
  const TestFolder folder;
  const std::string path = folder.Write("data", "");
  const Ended ended = InChild([&] {  // the peer, who reads slowly until both are free
    // 20 << 20 is 20,971,520 bytes, so that much is still unsent when the program calls exit().
    constexpr size_t kAll = 20 << 20;
    const std::string name = "test" + std::to_string(getpid());
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    // Without a bind() the system picks a free port, which getsockname() then tells.
    ASSERT_EQ(listen(listener, 1), 0);
    sockaddr_in bound;
    socklen_t size = sizeof bound;
    getsockname(listener, reinterpret_cast<sockaddr*>(&bound), &size);
    const std::string given = folder.Write("given", "");
    // Locked before the fork, so the program inherits the open file and with it the lock. If the
    // program unlocked it at its end, the lock would be gone for this process too.
    ASSERT_EQ(flock(open(given.c_str(), O_RDWR), LOCK_EX), 0);
    const pid_t program = fork();
    if (program == 0) {
      RuntimeInit();
      // Never deleted, so that no destructor frees the lock; only the runtime's own end can do it.
      static LockFile& mutex = *new LockFile(name);
      int32_t error;
      EXPECT_EQ(mutex.TryLock(), LockFile::kLocked);
      EXPECT_NE(OpenFork(path, Access::kReadWrite, Sharing::kAlone, error), 0);
      SocketOwner<TCPSocket> socket = CreateTCPSocket(nullptr, nullptr);
      socket->Connect("127.0.0.1", ntohs(bound.sin_port));
      while (!socket->IsConnected()) socket->Poll();
      socket->SendData(std::string(kAll, 'x'));
      socket->Close();
      // exit() does not destroy local objects, so the socket is still there with its unsent data.
      exit(0);
    }
    const int peer = accept(listener, nullptr, nullptr);
    static char bytes[1 << 16];
    size_t heard = 0, heardWhileLocked = 0;
    for (ssize_t count; (count = recv(peer, bytes, sizeof bytes, 0)) > 0;) {
      heard += static_cast<size_t>(count);
      // Once both locks have been seen free, the rest is read without pauses.
      if (heardWhileLocked) continue;
      usleep(2000);
      const int file = OpenLocked(path, O_RDWR, LOCK_EX);
      // The count is noted only when file and mutex are free at the same moment.
      if (file >= 0 && LockFile(name).TryLock() == LockFile::kLocked) heardWhileLocked = heard;
      if (file >= 0) close(file);
    }
    EXPECT_LT(OpenLocked(given, O_RDWR, LOCK_EX), 0) << "which is the lock of whoever started the program";
    EXPECT_GT(heardWhileLocked, 0u);
    // At most 10,485,760 bytes may have arrived by then. Locks that were kept until everything was
    // sent would show a count near the whole.
    EXPECT_LT(heardWhileLocked, kAll / 2);
    EXPECT_EQ(heard, kAll);
    int status;
    waitpid(program, &status, 0);
    EXPECT_EQ(status, 0);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST(UnhandledExceptions, AreToldBeforeTheEnd) {
  struct {
    const char* message;
    int32_t number;
    // Only what follows the first line. An empty message and the number 0 each leave out their
    // line.
    std::string want;
  } cases[] = {{"", 0, ""},
               {"Too hot", 0, "Exception Message: Too hot\n"},
               {"Too hot", -7, "Exception Message: Too hot\nException Error Number: -7\n"}};
  for (auto& c : cases) {
    Ended ended = InChild([&] {
      RuntimeInit();
      Raise("HeatException", c.message, c.number);
      puts("never reached");
    });
    EXPECT_EQ(ended.errors,
              "The application ends, because nothing caught an exception of the class HeatException.\n" + c.want);
    EXPECT_EQ(ended.output, "");
  }
}

TEST(UnhandledExceptions, AreShownBeforeThereIsAWindow) {
  XServer server;
  server.StartWindowManager("openbox");  // which also keeps the server alive
  // Presses Return again and again, since a shown alert would otherwise wait for a user.
  server.RunBeside("sh -c 'while sleep 0.1 && xdotool key Return; do continue; done'");
  for (bool isConsole : {false, true}) {
    const Ended ended = InChild([&] {
      // Takes away the answers that the tests give to alerts, so that the alert really has to
      // appear.
      answerAlerts = nullptr;
      RuntimeInit();
      RuntimeInitExternalClasses();
      isConsole ? RuntimeRegisterConsoleAppObject(nullptr, 0) : RuntimeRegisterAppObject(nullptr);
      Raise("HeatException");
    });
    // The two must agree: a console program names the exception among its errors, while one with
    // windows shows it on the display and leaves the name out there.
    EXPECT_EQ(ended.errors.find("HeatException") != std::string::npos, isConsole) << ended.errors;
    EXPECT_EQ(ended.status, 1);
  }
}

TEST(ProjectObjects, AreHandedOut) {
  static RuntimeClass* const itsClass = NewClass({});
  auto item = Object::Adopt(NewObject(itsClass));
  RuntimeObject* items[] = {nullptr, item.get()};
  projectObjects = items;
  EXPECT_FALSE(RuntimeProjectObject(0));
  EXPECT_EQ(Object::Adopt(RuntimePictureReference(1)).get(), item.get());
  // The array is on the stack, so the global must not point to it after the test.
  projectObjects = nullptr;
}
}  // namespace
}  // namespace qz
