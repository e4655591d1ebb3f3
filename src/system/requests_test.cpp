// Applications that ask each other, each in a process of its own.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>

#include "application/RuntimeMain.h"
#include "files/FolderItemImp/NativeItem.h"
#include "platform/clock.h"
#include "platform/toolbox/AEConnections.h"
#include "platform/toolbox/Resources.h"
#include "platform/wait.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/system/AppleEventObject.h"
#include "qzruntime/ui/application.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "support/Alerts.h"
#include "support/ControlWindow.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "support/XServer.h"
#include "system/AppleEventObject.h"
#include "ui/application.h"

namespace qz {
namespace {
using namespace std::chrono_literals;
using Handler = std::function<bool(RuntimeObject* event, std::string_view id)>;
// Both are set in the child after the fork. The hooks in Run capture nothing, so they find the
// handler and the pipe here.
Handler handle;
int ready;

// An application with a code, until this goes.
class Application {
 public:
  // Returns once the child's NewDocument hook has written its byte, so a test can send events at
  // once. The handler runs in the child's copy of memory: what it changes there the test never
  // sees, so it has to answer by reply or by file.
  explicit Application(Handler handler, std::string_view code = "Test") {
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    process_ = fork();
    if (process_ == 0) {
      handle = std::move(handler);
      ready = ends[1];
      // Ends the child by SIGALRM after a minute, should nobody be left to kill it.
      alarm(60);
      Run(code);
    }
    // With this end still open here, the read below would wait forever if the child died early.
    // Closed, it returns 0 and the expectation fails.
    close(ends[1]);
    char byte;
    EXPECT_EQ(read(ends[0], &byte, 1), 1);
    close(ends[0]);
  }
  ~Application() { End(SIGKILL); }
  void End(int signal) {
    // After Wait the number is 0, and kill with 0 would signal the whole process group, the test
    // included.
    if (!process_) return;
    kill(process_, signal);
    Wait();
  }
  // Gives the raw status of waitpid, 0 for a normal exit(0). The number is cleared first, so the
  // destructor can't kill a process that took it over later.
  int Wait() {
    int status = 0;
    waitpid(std::exchange(process_, 0), &status, 0);
    return status;
  }
  int process() const { return process_; }

 private:
  [[noreturn]] static void Run(std::string_view code) {
    AnswerAlerts(0);
    int nothing = open("/dev/null", O_WRONLY);
    dup2(nothing, STDERR_FILENO);
    // The code goes into the resources before the runtime starts. Events name the same four
    // characters to reach this application.
    ApplicationResources().Put("BNDL"_type, 128, 0, "", code);
    RuntimeInit();
    RuntimeInitExternalClasses();
    RuntimeClass* itsClass =
        Subclass("App", ApplicationClass(),
                 {On(ApplicationHooks.NewDocument, [](RuntimeObject*) { (void)!write(ready, "", 1); }),
                  On(ApplicationHooks.HandleAppleEvent,
                     [](RuntimeObject*, RuntimeObject* event, stringStorage*, stringStorage* id) -> uint8_t {
                       return handle(event, Bytes(id));
                     })});
    RuntimeRegisterAppObject(Object::Adopt(RuntimeNewObject(itsClass)).get());
    RuntimeRun();
    // The child must not return into the test, or it would go on to run the rest of the tests as
    // well.
    exit(0);
  }
  pid_t process_;
};

class Requests : public testing::Test {
 protected:
  static Object NewEvent(const char* id, int32_t timeout = 20, const char* code = "Test") {
    auto event =
        Object::Adopt(newAppleEventObject(string("Test").storage(), string(id).storage(), string(code).storage()));
    timeoutOf(event.get(), timeout);
    return event;
  }
  // Looks the setter up in the class's table of properties and calls it as the table describes,
  // with the entry's own parameter. If no key matches, the event keeps the timeout it had.
  static void timeoutOf(RuntimeObject* event, int32_t seconds) {
    for (int32_t i = 0; i < event->runtimeClass->propertyCount; ++i) {
      const RuntimePropertyEntry& each = event->runtimeClass->properties[i];
      if (Bytes(each.key).starts_with("Timeout%"))
        reinterpret_cast<void (*)(RuntimeObject*, intptr_t, int32_t)>(each.setter)(event, each.parameter, seconds);
    }
  }
  bool Ask(const char* id, int32_t timeout = 20) { return appleEventSend(NewEvent(id, timeout).get()); }
  // The socket files below the folder. A running application has one, and a killed one leaves its
  // own behind.
  std::vector<std::string> Places() const {
    std::vector<std::string> found;
    for (const auto& each : std::filesystem::recursive_directory_iterator(folder.path()))
      if (each.is_socket()) found.push_back(each.path().string());
    return found;
  }
  // Connects without sending anything, to write raw bytes or keep silent. It takes the first place
  // found, in no certain order, so it suits tests with a single application. Without any place,
  // at() throws.
  int ConnectRaw() const {
    int made = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    strncpy(address.sun_path, Places().at(0).c_str(), sizeof address.sun_path - 1);
    EXPECT_EQ(connect(made, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    return made;
  }

  // Comes before the variable that needs its path, and outlives it, since members are destroyed in
  // reverse order.
  TestFolder folder;
  Environment runtime{"XDG_RUNTIME_DIR", folder.path().c_str()};
};

// Hands the direct parameter back as the reply. For any other ID it returns false, which the
// sender sees as a failed send.
bool Echo(RuntimeObject* event, std::string_view id) {
  if (id != "echo") return false;
  Object value = Object::Adopt(appleEventGetDescListParam(event, string("----").storage()));
  appleEventReplyObjSpecSetter(event, 0, value.get());
  return true;
}

TEST_F(Requests, GetTheirReply) {
  Application application(Echo);
  Object event = NewEvent("echo");
  // Three million characters are more than a socket's usual buffer holds, so neither the request
  // nor the reply passes in one piece.
  appleEventSetStringParam(event.get(), string("----").storage(),
                           string(std::string(3'000'000, 'x'), kASCII).storage());
  ASSERT_TRUE(appleEventSend(event.get()));
  EXPECT_EQ(string::Adopt(appleEventReplyStringGetter(event.get(), 0)).Length(), 3'000'000u);
  EXPECT_GT(appleEventPtrGetter(event.get(), 1), 0);
  EXPECT_FALSE(Ask("what")) << "nobody handled it";
}

TEST_F(Requests, BringDocumentsToTheirApplication) {
  // As the only folder in PATH, this leaves no working opener to fall back on, so a document whose
  // application isn't found can't be launched.
  folder.Write("xdg-open", "");  // which can't be executed
  const Environment path("PATH", folder.path().c_str());
  const std::string document = folder.Write("document", "text"), log = folder / "log";
  // The log is a file because the handler runs in another process. The opening event isn't logged,
  // so the log holds only what Launch caused.
  Application application([&](RuntimeObject*, std::string_view id) {
    if (id == "oapp") return false;
    std::ofstream(log, std::ios::app) << id << "\n";
    return true;
  });
  for (auto [code, activate, told] :
       {std::tuple("Test"_type, true, "odoc\nactv\n"), {"Test"_type, false, "odoc\n"}, {"????"_type, true, ""}}) {
    NativeItem item(document);
    ASSERT_TRUE(item.SetCreator(code)) << "no extended attributes";
    EXPECT_EQ(item.Launch(activate), *told != 0);
    // Waits up to 500 times 10 ms, five seconds, for the other process to write. Where nothing is
    // expected the length is 0 and it doesn't wait.
    for (int tries = 0; tries < 500 && folder.Read("log").size() < strlen(told); ++tries) usleep(10000);
    EXPECT_EQ(folder.Read("log"), told);
    // Lets the next case start without the lines of this one.
    unlink(log.c_str());
  }
}

TEST_F(Requests, FindTheOldestThatLives) {
  auto named = [](int32_t number) {
    return [number](RuntimeObject* event, std::string_view id) {
      appleEventReplyIntegerSetter(event, 0, number);
      return id == "name";
    };
  };
  auto name = [&] {
    Object event = NewEvent("name");
    return appleEventSend(event.get()) ? appleEventReplyIntegerGetter(event.get(), 0) : 0;
  };
  EXPECT_EQ(name(), 0);
  // Each constructor waits for its application to be up, so their ages are certain: first, second,
  // third.
  Application first(named(1)), second(named(2)), third(named(3));
  EXPECT_EQ(name(), 1);
  // SIGKILL leaves no chance to clean up, so three places remain. Asking for a name then passes
  // over the dead one and removes its place.
  first.End(SIGKILL);
  EXPECT_EQ(Places().size(), 3u);
  EXPECT_EQ(name(), 2);
  EXPECT_EQ(Places().size(), 2u) << "nothing is left of the crashed one";
  // On SIGTERM the application removes its own place: the count is down to one before anybody asks
  // again.
  second.End(SIGTERM);
  EXPECT_EQ(Places().size(), 1u);
  EXPECT_EQ(name(), 3);
}

TEST_F(Requests, AreNotSentByWayOfAnotherUser) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  // The folder in TMPDIR that kUser would use, made beforehand and given to kOther.
  const std::string place = folder / "qzruntime-" + std::to_string(kUser);
  const Environment temporary("TMPDIR", folder.path().c_str());
  std::filesystem::create_directory(place);
  // Everybody may write to both folders, so it is the owner and not a lack of permission that
  // rules the place out. The results are joined with |, and are 0 only if all three calls succeed.
  ASSERT_EQ(chmod(folder.path().c_str(), 01777) | chown(place.c_str(), kOther, kOther) | chmod(place.c_str(), 0777), 0);
  const Ended ended = InChild([&] {
    Become(kUser);
    // The first send fails, so the second is tried too. The message is still expected just once.
    EXPECT_FALSE(Ask("echo") || Ask("again"));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.errors, place + " belongs to 54322, so it isn't used.\n");
}

TEST_F(Requests, EndInTime) {
  Application application([](RuntimeObject*, std::string_view id) {
    if (id == "slow") SleepUntil(Clock::Now() + 2s);
    return id != "oapp";
  });
  Clock::Span start = Clock::Now();
  // The handler needs two seconds and the sender waits one. The limit of 1800 ms tells giving up
  // in time from waiting for the handler.
  EXPECT_FALSE(Ask("slow", 1));
  EXPECT_LT(Clock::Now() - start, 1800ms);
  // The application still sleeps for about another second over the request that was given up. This
  // one has 20 seconds, enough to get its turn.
  EXPECT_TRUE(Ask("next")) << "which waits for its turn";
  // A timeout of 0 doesn't mean waiting without end, or this would succeed after two seconds.
  EXPECT_FALSE(Ask("slow", 0));
}

TEST_F(Requests, SurviveTheirHandler) {
  auto handler = [](RuntimeObject* event, std::string_view id) {
    // Keeps an event beyond the call that handled it, for a later call to use.
    static Object kept;
    if (id == "keep") kept = Object(event);
    if (id == "read") {
      // Once its request is over, the kept event has no reply. Setting one has no effect and
      // reading gives 0, so the test receives 0 + 2 = 2.
      EXPECT_FALSE(ReplyOf(kept.get()));
      appleEventReplyIntegerSetter(kept.get(), 0, 1);
      appleEventReplyIntegerSetter(event, 0, appleEventReplyIntegerGetter(kept.get(), 0) + 2);
    }
    // The application sends an event to itself while it is handling one, and reports in the reply
    // whether that worked.
    if (id == "self")
      appleEventReplyBooleanSetter(
          event, 0,
          appleEventSend(Object::Adopt(newAppleEventObject(nullptr, string("keep").storage(), nullptr)).get()));
    // The comma keeps both calls under the if. Quitting comes right after a reply too large to
    // leave at once, so the end has to wait for it.
    if (id == "quit")
      appleEventReplyStringSetter(event, 0, string(std::string(3'000'000, 'x'), kASCII).storage()),
          ApplicationQuit(nullptr, 0);
    // Ends the process in the middle of a request, without any reply.
    if (id == "exit") exit(0);
    return id != "oapp";
  };
  Application application(handler);
  EXPECT_TRUE(Ask("keep"));
  Object event = NewEvent("read");
  ASSERT_TRUE(appleEventSend(event.get()));
  EXPECT_EQ(appleEventReplyIntegerGetter(event.get(), 0), 2);
  event = NewEvent("self");
  ASSERT_TRUE(appleEventSend(event.get()));
  EXPECT_TRUE(appleEventReplyBooleanGetter(event.get(), 0));
  event = NewEvent("quit");
  ASSERT_TRUE(appleEventSend(event.get())) << "the whole reply arrives before the end";
  EXPECT_EQ(string::Adopt(appleEventReplyStringGetter(event.get(), 0)).Length(), 3'000'000u);
  EXPECT_EQ(application.Wait(), 0);
  EXPECT_TRUE(Places().empty());

  Application second(handler);
  Clock::Span start = Clock::Now();
  EXPECT_FALSE(Ask("exit"));
  // Less than the 20 seconds of the timeout, so the sender must have noticed the end of the
  // process.
  EXPECT_LT(Clock::Now() - start, 10s);
}

TEST_F(Requests, AreAnsweredByWhoWaitsForTheirSender) {
  // The test asks One, which asks Two, which asks One again with "name". One is then still waiting
  // for Two, and has to answer during that wait.
  auto asks = [](const char* other) {
    return [other](RuntimeObject*, std::string_view id) {
      if (id == "ask ") return appleEventSend(NewEvent("back", 20, other).get()) != 0;
      if (id == "back") return appleEventSend(NewEvent("name", 20, other).get()) != 0;
      return id == "name";
    };
  };
  Application one(asks("Two "), "One "), two(asks("One "), "Two ");
  Clock::Span start = Clock::Now();
  EXPECT_TRUE(appleEventSend(NewEvent("ask ", 20, "One ").get()));
  EXPECT_LT(Clock::Now() - start, 10s) << "neither waits until its time is up";
}

TEST_F(Requests, FailWhereTheirHandlerRaises) {
  Application application([](RuntimeObject*, std::string_view id) {
    if (id != "fail") return id == "good";
    // Catches the exception and raises it again, as a function does that cleans up on its way out.
    // It then returns as usual, so only the pending exception can make the send fail.
    RuntimeHandler record;  // as every compiled function has one
    RuntimeOpenHandler(&record);
    (void)!RaiseExceptionClass(EndExceptionClass());
    RuntimeCloseHandler(&record);
    RuntimeReraiseException(record.caught);
    RuntimeUnlockObject(record.caught);
    return true;  // means nothing
  });
  EXPECT_TRUE(Ask("good"));
  EXPECT_FALSE(Ask("fail"));
}

TEST_F(Requests, ArriveBesideBrokenOnes) {
  Application application([](RuntimeObject*, std::string_view id) { return id == "good"; });
  // Lengths are given where a piece contains zero bytes, at which a plain literal would end. The
  // first four might still be continued, so the application may go on waiting. The last four can't
  // become a request.
  const std::string_view pieces[] = {"",
                                     "QZ",
                                     "QZAE",
                                     {"QZAE\0\0\0\x20half", 12},
                                     {"QZAE\xff\xff\xff\xff", 8},
                                     "GET / HTTP/1.1\r\n",
                                     {"QZAE\0\0\0\4\0\0\0\1", 12},
                                     {"QZAE\0\0\0\0", 8}};
  std::vector<int> open;
  for (std::string_view piece : pieces) {
    open.push_back(ConnectRaw());
    // If the application has hung up already, MSG_NOSIGNAL turns the signal that would end the
    // test into an error.
    EXPECT_EQ(send(open.back(), piece.data(), piece.size(), MSG_NOSIGNAL), static_cast<ssize_t>(piece.size()));
    EXPECT_TRUE(Ask("good"));
  }
  // recv returns 0 at the end of the stream, and blocks until the application closes its side.
  for (size_t i = 4; i < open.size(); ++i) {
    char byte;
    EXPECT_EQ(recv(open[i], &byte, 1, 0), 0) << i << ": the application hangs up";
  }
  for (int each : open) close(each);
  EXPECT_TRUE(Ask("good"));
}

TEST_F(Requests, AreTurnedAwayWhileNoDescriptorIsFree) {
  Application application([](RuntimeObject*, std::string_view id) {
    if (id == "oapp") {
      // dup returns the lowest free descriptor, which shows how many are in use. If it is 10, the
      // limit becomes 30 and descriptors 10 to 29 remain. This happens in the child, so the test
      // itself can still open its 60.
      const auto next = static_cast<rlim_t>(dup(STDIN_FILENO));
      const rlimit few = {next + 20, next + 20};
      close(static_cast<int>(next));
      setrlimit(RLIMIT_NOFILE, &few);
    }
    return id == "good";
  });
  EXPECT_TRUE(Ask("good"));
  std::vector<int> silent;
  // Sixty silent connections are far more than the 20 or so descriptors left. The next request
  // fails, and closing them makes room again.
  for (int i = 0; i < 60; ++i) silent.push_back(ConnectRaw());
  EXPECT_FALSE(Ask("good"));
  for (int each : silent) close(each);
  EXPECT_TRUE(Ask("good"));
}

// Another program has opened a document with it, and wants it to be seen.
class ApplicationsOnADesktop : public ControlWindow {
  // Both are empty because the X server has to run before a window opens, and the window has to go
  // before the server does. The test does both steps itself.
  void SetUp() override {}
  void TearDown() override {}
};
TEST_F(ApplicationsOnADesktop, ComeForwardWhenSomebodyAsks) {
  XServer server;
  server.StartWindowManager("openbox");
  Open(NewX11Display());
  // Runs the event loop until the window has the keys, or has lost them, as asked. It gives up
  // after ten seconds and returns whether the state was reached.
  auto awaitKeys = [&](bool has) {
    for (const Clock::Span end = Clock::Now() + 10s; View(window)->window->HasKeys() != has && Clock::Now() < end;)
      RuntimeDoEvents(nullptr, 10);
    return View(window)->window->HasKeys() == has;
  };
  ASSERT_TRUE(awaitKeys(true));
  xcb_connection_t* other = xcb_connect(nullptr, nullptr);  // whose window gets the keys, being new
  const xcb_window_t theirs = xcb_generate_id(other);
  xcb_create_window(other, 0, theirs, xcb_setup_roots_iterator(xcb_get_setup(other)).data->root, 600, 400, 100, 100, 0,
                    XCB_WINDOW_CLASS_INPUT_OUTPUT, 0, 0, nullptr);
  xcb_map_window(other, theirs);
  // xcb only queues requests, so without this the window might never appear.
  xcb_flush(other);
  // Makes sure the keys are really gone, or the last check would pass without the event doing
  // anything.
  ASSERT_TRUE(awaitKeys(false));
  AppleEvent reply;
  EXPECT_EQ(HandleAppleEventDefault(AECreateAppleEvent("misc"_type, "actv"_type), reply), 0);
  EXPECT_TRUE(awaitKeys(true));
  xcb_disconnect(other);
  // Called here while the server still lives. It is a local variable and ends with this function.
  ControlWindow::TearDown();
}
}  // namespace
}  // namespace qz
