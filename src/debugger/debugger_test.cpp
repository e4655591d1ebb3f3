/*
 * Runs small programs under a scripted debugger and checks what the two tell each other over a
 * socket. Debug starts both in processes of their own: the application stops at its first LINE,
 * while the session steers it through the Send methods and reads its replies with Next. Questions
 * go through Ask, which leaves out the echoed argument, and Global turns the address of a static
 * variable into the number by which the application knows it. A session has to call Next before it
 * sends, since that accepts the connection. The later tests take parts such as the link or
 * SmartRef by themselves.
 */
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "debugger/AddressWindows.h"
#include "debugger/DebuggerConnection.h"
#include "debugger/UnitTest.h"
#include "network/network.h"
#include "platform/display/Display.h"
#include "platform/display/ThemeDrawing.h"
#include "platform/ownmemory.h"
#include "platform/wait.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/debugger/DebuggerSupport.h"
#include "qzruntime/debugger/UnitTest.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/runtime/backgroundTask.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/shutdown.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/TestFolder.h"
#include "support/Threads.h"
#include "support/XServer.h"
#include "values/Dictionary.h"
#include "values/RuntimeArrayFoundation.h"

// A line of compiled code is more than the call at its beginning.
#define LINE(number)               \
  do {                             \
    RuntimeDebuggerEntry(number);  \
    asm volatile("" ::: "memory"); \
  } while (0)

namespace qz {
namespace {

// ---- The debugger's end ----

class Debugger : public DebuggerConnection, DebuggerConnectionDelegate {
 public:
  Debugger() {
    AddDelegate(this);
    // Listening begins in the constructor, so an application forked afterwards finds the port open
    // even though nobody has accepted yet.
    Listen();
  }
  ~Debugger() override { Close(); }

  // One at which no other test listens.
  const std::string address = "127." + std::to_string(1 + (getpid() >> 16 & 63)) + '.' +
                              std::to_string(getpid() >> 8 & 255) + '.' + std::to_string(getpid() & 255);

  void Connect() override {}
  void Listen() override {
    sockaddr_in place = {};
    place.sin_family = AF_INET;
    place.sin_port = htons(kPort);
    // The process number is spread over the lower three bytes of a loopback address, so tests that
    // run side by side can share kPort.
    inet_pton(AF_INET, address.c_str(), &place.sin_addr);
    listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int yes = 1;
    // Lets the address be bound again while connections of an earlier run are still fading out.
    setsockopt(listener_, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    ASSERT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&place), sizeof place), 0) << strerror(errno);
    listen(listener_, 1);
  }
  void Close() override {
    // Close can run twice, once from Debug and again from the destructor. Each descriptor becomes
    // -1 before it is closed, so the second call can't close a number that something else has
    // taken since.
    for (int* each : {&wire_, &listener_})
      if (*each >= 0) close(std::exchange(*each, -1));
  }
  bool IsOpen() const override { return wire_ >= 0; }
  // Nothing waits to be sent, because SendLine writes straight to the socket.
  void SendWaiting() override {}
  void WaitForNews(Clock::Span) override {}

  // The next line that the application says; "closed" when it has gone, "nothing" after ten seconds of silence.
  std::string Next() {
    // One read may bring part of a line or several lines, so this goes on until Receive has queued
    // at least one through DebuggerConnectionMessage. Queued lines are handed out before the end
    // of the connection is noticed.
    while (lines_.empty()) {
      // Until the application has been accepted the listener is polled, afterwards the wire. The
      // first call therefore also takes the connection, and wire_ is -1 before it.
      pollfd polled = {wire_ >= 0 ? wire_ : listener_, POLLIN, 0};
      if (poll(&polled, 1, 10'000) <= 0) return "nothing";
      if (wire_ < 0) {
        wire_ = accept(listener_, nullptr, nullptr);
        continue;
      }
      char bytes[4096];
      ssize_t count = read(wire_, bytes, sizeof bytes);
      // A failed read, such as a reset connection, counts as closed like an orderly end.
      if (count <= 0) return "closed";
      Receive({bytes, static_cast<size_t>(count)});
    }
    std::string line = lines_.front();
    lines_.pop_front();
    return line;
  }
  // What it answers to the question that was sent last; "" when it has no answer.
  std::string Answer() {
    // This marks the end of the answer. If the PID comes first, the question before it had no
    // answer, and that is known without waiting ten seconds. Otherwise the PID is read as well, so
    // that it isn't taken for the next answer. It works only while no other line, such as a BREAK,
    // is still to come.
    SendGetPID();  // has one at any time
    std::string answer = Next();
    if (answer.starts_with("PID ")) return "";
    EXPECT_TRUE(Next().starts_with("PID "));
    return answer;
  }
  std::string Ask(std::string_view command, const std::string& argument) {  // without the echo
    SendMessage(command, argument);
    std::string answer = Answer();
    // With the argument 00001000, the answer "VAL8 00001000 07" becomes "VAL8 07": the first piece
    // ends before the space in front of the echo, and the second begins with the space behind it.
    size_t echo = answer.find(' ' + argument + ' ');
    return echo == answer.npos ? answer : answer.substr(0, echo) + answer.substr(echo + argument.size() + 1);
  }
  std::string Ask(std::string_view command, uint32_t number) { return Ask(command, Digits<uint32_t>(number)); }

  uint32_t Global(const void* variable) {  // as a debugger finds it by its symbol
    // The application is a fork of this process, so a variable lies equally far from the
    // executable's base in both. Only the base has to be asked for: if it is 0x10000 and the
    // variable lies 0x4A20 beyond ExecutableBase(), the number is 0x14A20. This reads a line with
    // Next, so no other may be waiting.
    SendGetGlobalBase();
    auto base = NumberIn<uint32_t>(Next().substr(4));
    return base + static_cast<uint32_t>(reinterpret_cast<uintptr_t>(variable) - ExecutableBase());
  }

  void SendLine(std::string_view line) override { (void)!write(wire_, line.data(), line.size()); }

 private:
  void DebuggerConnectionMessage(const std::string& command, const std::string& argument) override {
    // Puts together again what Receive took apart, so that tests compare whole lines: "BREAK
    // 00000001" with an argument, but just "SC" without one.
    lines_.push_back(argument.empty() ? command : command + ' ' + argument);
  }

  int listener_ = -1, wire_ = -1;
  std::deque<std::string> lines_;
};

// Runs the application under a debugger. Both are processes of their own.
Ended Debug(const std::function<void()>& application, const std::function<void(Debugger&)>& session) {
  return InChild([&] {
    // Must exist before the fork, so that the port is open when the application looks for it.
    Debugger debugger;
    pid_t child = fork();
    if (child == 0) {
      // Gives up the application's copies of the descriptors. Otherwise it would hold the
      // debugger's listening socket open itself.
      debugger.Close();
      RemoteDebuggerStartup(string(debugger.address, kASCII).storage());
      DebugRuntimeInit();
      RuntimeInitExternalClasses();
      application();
      // Uses exit and not _exit, so that buffered output is written and the tests can compare it.
      exit(RuntimeDebuggerShutdown());
    }
    session(debugger);
    // Comes before waitpid because the application may still be stopped at a line. Losing the
    // debugger makes it end, whereas waiting first would leave both sides waiting for each other.
    // This also covers a session that an ASSERT has cut short.
    debugger.Close();
    int status = 0;
    waitpid(child, &status, 0);
    // Returns to InChild when a check has failed, since passing on the application's status 0
    // would hide it.
    if (testing::Test::HasFailure()) return;
    // A signal shows as 128 plus its number, as in a shell: SIGSEGV, 11, gives 139.
    _exit(WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status));
  });
}

std::string Line(int32_t number) { return "BREAK " + DebuggerConnection::Digits<int32_t>(number); }

// ---- Stopping and stepping ----

[[gnu::noinline]] void Inner() {
  // Inner and Outer are kept out of line so that they have stack frames of their own, on which
  // stepping over and out and the names in TellsTheStack depend.
  LINE(20);
  LINE(21);
}
[[gnu::noinline]] void Outer() {
  LINE(10);
  Inner();
  LINE(11);
  Inner();
  LINE(12);
}
void TwoRounds() {
  // The lines run in the order 1, 10, 20, 21, 11, 20, 21, 12, 2, then from 10 to 12 once more, and
  // 3. The expected stops in the tests are taken from this order.
  LINE(1);
  Outer();
  LINE(2);
  Outer();
  LINE(3);
}

TEST(Debugger, StopsWhereItIsTold) {
  using Session = void (Debugger::*)();
  constexpr Session kInto = &Debugger::SendStepInto, kOver = &Debugger::SendStepOver, kOut = &Debugger::SendStepOut,
                    kRun = &Debugger::SendRun;
  // A breakpoint cuts a step short. In the last case, stepping over from 2 would reach 3, but
  // Outer comes to the breakpoint at 21 first. Stepping out from there leads to 11, in the caller,
  // and the next run meets 21 in the second call of Inner.
  struct {
    const char* name;
    std::vector<int32_t> breakpoints;
    std::vector<std::pair<Session, int32_t>> steps;  // and the line at which it stops then; 0: it ends
  } cases[] = {
      {"into every line", {}, {{kInto, 10}, {kInto, 20}, {kInto, 21}, {kInto, 11}, {kOver, 12}, {kInto, 2}, {kRun, 0}}},
      {"over a call", {}, {{kOver, 2}, {kOver, 3}, {kOver, 0}}},
      {"out of a function", {}, {{kInto, 10}, {kInto, 20}, {kOut, 11}, {kOut, 2}, {kOut, 0}}},
      {"breakpoints, also within a step",
       {21},
       {{kRun, 21}, {kRun, 21}, {kOut, 12}, {kOver, 2}, {kOver, 21}, {kOut, 11}, {kRun, 21}, {kRun, 0}}},
  };
  for (auto& each : cases) {
    Ended ended = Debug(TwoRounds, [&](Debugger& debugger) {
      ASSERT_EQ(debugger.Next(), Line(1)) << "the first line always stops";
      debugger.SendBreakLineAllocate(30);
      for (int32_t line : each.breakpoints) debugger.SendSetBreakpoint(line);
      for (auto [step, line] : each.steps) {
        (debugger.*step)();
        ASSERT_EQ(debugger.Next(), line ? Line(line) : "closed") << each.name;
      }
    });
    EXPECT_EQ(ended.status, 0) << each.name << ended.errors;
  }
}

TEST(Debugger, TakesOnlyBreakpointsThatItHasRoomFor) {
  Ended ended = Debug(TwoRounds, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendBreakLineAllocate(10);
    debugger.SendSetBreakpoint(10);
    debugger.SendSetBreakpoint(-1);
    // As signed numbers these are -1 and 2147483647. The breakpoint at 2 still works afterwards,
    // so neither request has cost the application the room it had.
    for (const char* tooMany : {"FFFFFFFF", "7FFFFFFF"}) debugger.SendMessage("BRLA", tooMany);
    debugger.SendMessage("br", "2");  // in small letters, and short
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), Line(2));
    debugger.SendClearBreakpoint(2);
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "closed");
  });
  std::string report = "breakline >= 0 && breakline < sBreakpointsLen";
  size_t first = ended.errors.find(report);
  ASSERT_NE(first, ended.errors.npos);
  EXPECT_NE(ended.errors.find(report, first + 1), ended.errors.npos);
}

TEST(Debugger, LetsASignalEndWhatHasStopped) {
  auto application = [] {
    RuntimeRegisterConsoleAppObject(nullptr, 0);
    TwoRounds();
  };
  Ended ended = Debug(application, [](Debugger& debugger) {
    debugger.Next();
    // The session isn't given the process number by Debug, so it asks for it. A stopped
    // application answers that too.
    debugger.SendGetPID();
    kill(static_cast<pid_t>(Debugger::NumberIn<uint64_t>(debugger.Next().substr(4))), SIGTERM);
    EXPECT_EQ(debugger.Next(), "closed");
  });
  // Had SIGTERM killed the process, Debug would return 128 + 15 = 143. A 0 means that the
  // application took the signal and exited by itself.
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

// Its windows are seen and its copies can be pasted, but what the user does waits until it goes on.
TEST(Debugger, LetsWhatHasStoppedAnswerTheDesktop) {
  constexpr uint32_t kRed = 0xFF0000;
  constexpr size_t kCopied = 1'000'000;  // more than travels at once
  constexpr Box kPlace{100, 100, 300, 200}, kCover{120, 120, 50, 50};
  constexpr Clock::Span kPatience = std::chrono::seconds(10), kMoment = std::chrono::milliseconds(10);
  XServer server;
  const TestFolder folder;
  auto application = [&] {
    SetDisplay(NewX11Display());
    const auto frame = TheDisplay().MakeFrame({.bounds = kPlace});
    frame->Show(true);
    theme::Fill(frame->Pixels(), kRed);
    frame->AwaitSight();
    frame->Present(nullptr);
    TheDisplay().SetClipboard({{"text/plain", std::string(kCopied, 'x')}});
    LINE(1);
    Input input;
    for (const Clock::Span end = Clock::Now() + kPatience; Clock::Now() < end; WaitUntil(end))
      while (TheDisplay().Next(input))
        if (input.kind == Input::kDown) return void(printf("clicked at %d", input.x));
  };
  const Ended ended = Debug(application, [&](Debugger& debugger) {
    ASSERT_EQ(debugger.Next(), Line(1));
    server.Run("timeout 10 xclip -o -selection clipboard >" + folder / "pasted");
    EXPECT_EQ(folder.Read("pasted").size(), kCopied);

    const auto display = NewX11Display();
    const auto cover = display->MakeFrame({.kind = FrameKind::kPopup, .bounds = kCover});
    // Looks at the point (129, 129), which lies in both the frame and the cover, every 10
    // milliseconds for up to ten seconds. Pixels of another process change at a time of their own,
    // so a single look would prove nothing.
    auto isSeen = [&](uint32_t color) {
      const Clock::Span end = Clock::Now() + kPatience;
      while (display->ColorAt(kCover.x + 9, kCover.y + 9) != color && Clock::Now() < end)
        SleepUntil(Clock::Now() + kMoment);
      return Clock::Now() < end;
    };
    EXPECT_TRUE(isSeen(kRed));
    cover->Show(true);
    EXPECT_TRUE(isSeen(theme::kWindow));
    // Taking the cover away exposes the frame, and red has to return there although the
    // application's own code stands still.
    cover->Show(false);
    EXPECT_TRUE(isSeen(kRed));

    // Clicks while the application is still stopped. The click has to be kept until SendRun and
    // then reach the loop that calls TheDisplay().Next.
    server.Run("xdotool mousemove 222 150 click 1");
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "closed");
  });
  // Counted from the edge of the screen: within the frame, which begins at 100, it would be 122.
  EXPECT_EQ(ended.output, "clicked at 222");
}

// A question that comes along with RUN doesn't take it back.
TEST(Debugger, ResumesWhateverElseIsAsked) {
  Debug(TwoRounds, [](Debugger& debugger) {
    debugger.Next();
    // A carriage return ends each command. Sending both in one write lets them arrive together,
    // which two calls of Send methods wouldn't ensure.
    debugger.SendLine("RUN\rPID\r");
    EXPECT_TRUE(debugger.Next().starts_with("PID 00000000"));
    EXPECT_EQ(debugger.Next(), "closed");
  });
}

TEST(Debugger, BreaksIntoWhatRuns) {
  static volatile bool goesOn = true;
  auto busy = [] {
    LINE(1);
    while (goesOn) RuntimeBackgroundTask();
    LINE(2);
    // The debugger has set goesOn to 0 to end the loop above, so it must be true again here.
    // Nothing clears it a second time, and SendQuit is what ends this loop.
    for (goesOn = true; goesOn; RuntimeBackgroundTask()) LINE(3);
  };
  Debug(busy, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendRun();
    // The first loop has no LINE in it, so the pause is noticed within RuntimeBackgroundTask and
    // reported without a number.
    debugger.SendPause();
    EXPECT_EQ(debugger.Next(), "BREAK") << "no line is running";
    // Writes into the application's copy of the variable. Changing goesOn in this process would
    // have no effect there, as the fork has separated their memory.
    debugger.SendSetMemoryByte(static_cast<int32_t>(debugger.Global(const_cast<bool*>(&goesOn))), 0);
    debugger.SendPause();  // while it has stopped: at the very next line
    EXPECT_EQ(debugger.Next(), Line(2));
    debugger.SendRun();
    debugger.SendPause();
    EXPECT_EQ(debugger.Next(), Line(3));
    debugger.SendQuit();
    EXPECT_EQ(debugger.Next(), "closed");
  });
}

TEST(Debugger, EndsTheApplicationWithIt) {
  struct Task : runShutdownTask {
    ~Task() override { puts("closed files"); }
  };
  auto application = [] {
    // No pointer is kept here. The text from its destructor shows that the shutdown tasks were
    // run.
    new Task;
    TwoRounds();
    puts("came to its end");
  };
  // In the second round the session just returns and Debug closes the connection. Losing the
  // debugger must end the application as cleanly as QUIT does: the task runs, the status is 0, and
  // the rest of TwoRounds is left out.
  for (bool quits : {true, false}) {
    Ended ended = Debug(application, [&](Debugger& debugger) {
      debugger.Next();
      if (quits) debugger.SendQuit();
    });
    EXPECT_EQ(ended.output, "closed files\n");
    EXPECT_EQ(ended.status, 0);
  }
  // Nobody listens at this address. The application must then give up with status 1 before it
  // prints anything, and not run on without a debugger.
  Ended alone = InChild([] {
    RemoteDebuggerStartup(string("127.0.0.77").storage());
    DebugRuntimeInit();
    TwoRounds();
    puts("came to its end");
  });
  EXPECT_EQ(alone.status, 1);
  EXPECT_EQ(alone.output, "");
  EXPECT_NE(alone.errors.find("Could not locate the target IDE for debugging."), std::string::npos);
}

TEST(Debugger, IsNobodyElses) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  const Ended ended = InChild([] {
    // Changes only the effective user, so that the listening socket belongs to kOther while the
    // process can still become root again. It needs root once more to turn into kUser for good.
    ASSERT_EQ(seteuid(kOther), 0);
    Debugger debugger;  // whose port is the other user's from now on
    ASSERT_EQ(seteuid(0), 0);
    Become(kUser);
    // Next isn't called in this test, so the debugger's side accepts nothing and says nothing. The
    // refusal comes from the application, which looks at the owner of the port.
    RemoteDebuggerStartup(string(debugger.address, kASCII).storage());
    DebugRuntimeInit();
    TwoRounds();
    puts("came to its end");
  });
  EXPECT_EQ(ended.status, 1);
  EXPECT_EQ(ended.output, "");
  EXPECT_NE(ended.errors.find("Port 13897 belongs to 54322, so it isn't used."), std::string::npos) << ended.errors;
}

// Their stacks have nothing to do with each other.
TEST(Debugger, StepsInOneThread) {
  auto application = [] {
    Object other = NewThread([] {
      for (int i = 0; i < 3; ++i) {
        LINE(30);
        LetThreadsRun(1);
      }
    });
    Object stepped = NewThread([] {
      LINE(40);
      LetThreadsRun(1);
      LINE(41);
    });
    LINE(1);
    threadRun(other.get());
    threadRun(stepped.get());
    LetThreadsRun(20);
    LINE(2);
  };
  Debug(application, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendBreakLineAllocate(50);
    debugger.SendSetBreakpoint(40);
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), Line(40));
    debugger.SendStepOver();
    EXPECT_EQ(debugger.Next(), Line(41));
    debugger.SendStepOut();  // of the thread itself: whatever runs next
    std::string next = debugger.Next();
    // Which one comes first depends on how far the other thread's three rounds have got by then.
    EXPECT_TRUE(next == Line(30) || next == Line(2)) << next;
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "closed");
  });
}

// Other threads run meanwhile, which never give way by themselves.
TEST(Debugger, HearsFromGettersThatGiveWay) {
  // Static, so that its address lies within the executable and Global can work it out.
  static RuntimeObject* object;
  static auto giveWay = [](RuntimeObject*, intptr_t) -> int32_t { return LetThreadsRun(1), 7; };
  auto application = [] {
    RuntimeClass* itsClass = RuntimeNewClass(nullptr, 0, 0, 0, 0, 1);
    itsClass->name = string("Thing").Detach();
    itsClass->properties[0] = {string("Slow%i4%").Detach(), 0, reinterpret_cast<RuntimeFunction>(+giveWay), nullptr};
    object = RuntimeNewObject(itsClass);
    bool hasBegun = false, isOver = false;
    const Object thread = NewThread([&] {
      LINE(40);
      // Keeps a second thread busy while the getter gives way. The debugger asks once with this
      // thread stopped at 40 and once with the main one at 2, and both times the answer has to
      // find its way back.
      for (hasBegun = true; !isOver;) RuntimeBackgroundTask();
    });
    LINE(1);
    threadRun(thread.get());
    while (!hasBegun) RuntimeBackgroundTask();
    LINE(2);
    isOver = true;
  };
  Debug(application, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendBreakLineAllocate(50);
    // "VALO " takes five characters and the object's number the next eight. The object lives
    // through the whole session, so one question serves for both stops.
    const std::string question = debugger.Ask("DO", debugger.Global(&object)).substr(5, 8) + " Slow.Get%i4% 00000000";
    for (int32_t line : {40, 2}) {
      debugger.SendSetBreakpoint(line);
      debugger.SendRun();
      ASSERT_EQ(debugger.Next(), Line(line));
      // Sent without Ask, whose question for the PID would follow while the getter is still giving
      // way. Here the value itself has to be the next line.
      debugger.SendMessage("DPVI", question);
      ASSERT_EQ(debugger.Next(), "VALPVI " + question + " 00000007") << line;
    }
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "closed");
  });
}

TEST(Debugger, StopsAtExceptions) {
  auto application = [] {
    LINE(1);
    // The first two are raised with the trap flag set as well, but pass without a stop, so the
    // first line that the debugger hears is about the third. Caught takes each exception, which
    // lets the loop go on.
    for (ObjectDefinition* each : {EndExceptionClass(), ThreadEndExceptionClass(), OutOfBoundsExceptionClass()})
      Caught([&] { (void)RaiseExceptionClass(each); });
    LINE(2);
  };
  Debug(application, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendSetTrapFlag(1);
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "TRAP OutOfBoundsException");
    debugger.SendSetTrapFlag(0);
    debugger.SendStepOver();
    EXPECT_EQ(debugger.Next(), Line(2));
  });
}

// ---- Values ----

struct Variables {
  uint8_t byte = 7;
  uint16_t half = 0x1234;
  int32_t word = -2;
  int64_t wide = 0x0102030405060708;
  double real = 1.0;
  stringStorage *text, *noText = nullptr;
  RuntimeObject *object, *noObject = nullptr, *variant;
  RuntimeArray *array, *structures, *view;
  void* wild = reinterpret_cast<void*>(0x10);
} variables;

void WithVariables() {
  // Detach hands the reference to the plain pointer, so the text outlives this temporary string.
  // The Adopt at the end takes back whatever text is there by then, which may be one that the
  // debugger has put in its place.
  variables.text = string("\xC3\xA9t\xC3\xA9", kUTF8).Detach();
  variables.object = CreateInstance(DictionaryClass());
  variables.variant = Int32ToVariant(42);
  variables.array = CreateArray(2, kElementInt32, 3, 5);
  variables.structures = RuntimeCreateStructureArray(1, 12, 7);
  RuntimeArray* objects = CreateArray(1, kElementObject, 4);
  variables.view = RuntimeCreateArrayCastWrapper(objects, variables.object->runtimeClass);
  RuntimeUnlockArray(objects);
  LINE(1);
  // The order matters: KnowsObjectsAndArraysAndTheirEnd expects to hear of the object's end first,
  // then of array, structures and view.
  for (RuntimeObject* each : {variables.object, variables.variant}) RuntimeUnlockObject(each);
  for (RuntimeArray* each : {variables.array, variables.structures, variables.view}) RuntimeUnlockArray(each);
  LINE(2);
  printf("%d %s\n", variables.word, CString(variables.text));
  string::Adopt(variables.text);
}

TEST(Debugger, ReadsAndChangesVariables) {
  Ended ended = Debug(WithVariables, [](Debugger& debugger) {
    debugger.Next();
    auto ask = [&](const char* word, const void* variable) { return debugger.Ask(word, debugger.Global(variable)); };
    EXPECT_EQ(ask("DB", &variables.byte), "VAL8 07");
    EXPECT_EQ(ask("DH", &variables.half), "VAL16 1234");
    // Numbers travel as the bits of their type, two digits to a byte: -2 in four bytes is
    // FFFFFFFE, and the double 1.0 is 3FF0000000000000.
    EXPECT_EQ(ask("DW", &variables.word), "VAL32 FFFFFFFE");
    EXPECT_EQ(ask("DL", &variables.wide), "VAL64 0102030405060708");
    EXPECT_EQ(ask("DL", &variables.real), "VAL64 3FF0000000000000");
    // The encoding comes before the colon and the bytes after it: three characters, but five bytes
    // in UTF-8. A null string reads as an empty one in ASCII, not as a missing answer.
    EXPECT_EQ(ask("DS", &variables.text), "VALS 08000100:C3A974C3A9");
    EXPECT_EQ(ask("DS", &variables.noText), "VALS 00000600:");
    EXPECT_EQ(ask("DO", &variables.noObject), "VALO 00000000");
    EXPECT_EQ(ask("DV", &variables.noObject), "VALV 00000000");
    // A variant answers with its type, here 2, and its value as text: 34 32 are the characters of
    // 42. An object in it has type 9 and is told as DO tells it.
    EXPECT_EQ(ask("DV", &variables.variant), "VALV 00000002 00000600:3432");

    std::string object = ask("DO", &variables.object).substr(5);
    EXPECT_EQ(object.substr(8), " Dictionary");
    EXPECT_EQ(ask("DV", &variables.object), "VALV 00000009 " + object);
    EXPECT_EQ(debugger.Ask("DOC", object.substr(0, 8)), "VALOC Dictionary");

    // Nothing is there.
    for (const char* word : {"DB", "DH", "DW", "DL", "DS", "DO", "DV", "DOC", "DABB"})
      for (uint32_t address : {0u, 1u, 0xFFFFFFFFu}) EXPECT_EQ(debugger.Ask(word, address), "") << word;
    // The variable itself can be read, but it holds 0x10, where nothing is. The application must
    // notice this while following the pointer and stay alive.
    for (const char* word : {"DS", "DO", "DV"}) EXPECT_EQ(ask(word, &variables.wild), "") << word;
    EXPECT_EQ(debugger.Ask("DSS", "00000000 00000003"), "");

    auto at = [&](const void* variable) { return static_cast<int32_t>(debugger.Global(variable)); };
    debugger.SendSetMemoryWord(at(&variables.word), 1234);
    debugger.SendSetMemoryString(at(&variables.text), string("new"));
    // What wild holds isn't a string that could be released. The status 0 at the end shows that
    // the application came through this.
    debugger.SendSetMemoryString(at(&variables.wild), string("nowhere"));
    EXPECT_EQ(ask("DS", &variables.text), "VALS 00000600:6E6577");
    debugger.SendRun();
  });
  EXPECT_EQ(ended.output, "1234 new\n");
  EXPECT_EQ(ended.status, 0);
}

TEST(Debugger, KnowsObjectsAndArraysAndTheirEnd) {
  Debug(WithVariables, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendBreakLineAllocate(3);
    debugger.SendSetBreakpoint(2);
    auto numberIn = [&](const void* variable) { return debugger.Ask("DO", debugger.Global(variable)).substr(5, 8); };
    // The notices of an end leave out leading zeros, unlike the answers: 0001A2B0 is told as
    // 1A2B0.
    auto digits = [](const std::string& number) { return number.substr(number.find_first_not_of('0')); };
    struct {
      const void* variable;
      const char* bounds;
    } cases[] = {
        {&variables.array, " 00000003 00000005"}, {&variables.structures, " 00000007"}, {&variables.view, " 00000004"}};
    std::string ends;
    for (auto& each : cases) {
      // After "VALABB " come eight digits for the address of the first element, and from position
      // 15 on the bounds, one for each dimension.
      std::string array = numberIn(each.variable), answer = debugger.Ask("DABB", array);
      ASSERT_EQ(answer.substr(0, 7), "VALABB ");
      EXPECT_EQ(answer.substr(15), each.bounds);
      EXPECT_EQ(debugger.Ask("DW", answer.substr(7, 8)), "VAL32 00000000") << "the first element";
      debugger.SendMessage("AWLS", array);
      ends += "ADN " + digits(array) + "\n";
    }
    std::string object = numberIn(&variables.object);
    // Watching the object twice must still give one notice: the lines after ODN have to be the
    // three of the arrays.
    for (int i = 0; i < 2; ++i) debugger.SendMessage("OWLS", object);

    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "ODN " + digits(object));
    std::string told;
    for (int i = 0; i < 3; ++i) told += debugger.Next() + "\n";
    EXPECT_EQ(told, ends);
    EXPECT_EQ(debugger.Next(), Line(2));
    EXPECT_EQ(debugger.Ask("DOC", object), "") << "it has ended";
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "closed");
  });
}

TEST(Debugger, AsksGettersWithoutHarm) {
  static RuntimeObject* object;
  // Has two reasons to stop, the breakpoint at 50 and the trap for exceptions. Neither may do so
  // when the debugger itself has asked for the value, as the application has stopped already.
  static auto raise = [](RuntimeObject*, intptr_t) -> int32_t {
    LINE(50);
    return RaiseOutOfBounds();
  };
  static auto give = [](RuntimeObject*, intptr_t parameter) -> int32_t { return static_cast<int32_t>(parameter) + 1; };
  auto application = [] {
    RuntimeClass* base = RuntimeNewClass(nullptr, 0, 0, 0, 0, 1);
    base->name = string("Base").Detach();
    base->properties[0] = {string("Next%i4%").Detach(), 0, reinterpret_cast<RuntimeFunction>(+raise), nullptr};
    // The 4 counts the inherited property too. Slot 0 belongs to Base, which is why the three
    // entries are copied to properties + 1.
    RuntimeClass* itsClass = RuntimeNewClass(base, 0, 0, 0, 0, 4);
    itsClass->name = string("Thing").Detach();
    RuntimePropertyEntry entries[] = {
        {string("Next%i4%").Detach(), 0, reinterpret_cast<RuntimeFunction>(+give), nullptr},
        {string("Bad%i4%").Detach(), 0, reinterpret_cast<RuntimeFunction>(+raise), nullptr},
        {string("Field%i4%").Detach(), 0, reinterpret_cast<RuntimeFunction>(1), nullptr}};
    std::copy_n(entries, 3, itsClass->properties + 1);
    object = RuntimeNewObject(itsClass);
    LINE(1);
    // The getters are asked while the application stands inside this call. An exception left over
    // from Bad would surface here and be printed, whereas now the text is empty and puts writes
    // just the newline.
    std::string caught = Caught([] { LINE(2); });
    puts(caught.c_str());
    RuntimeUnlockObject(object);
  };
  Ended ended = Debug(application, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendSetTrapFlag(1);
    debugger.SendBreakLineAllocate(60);
    for (int32_t line : {2, 50}) debugger.SendSetBreakpoint(line);
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), Line(2));
    std::string number = debugger.Ask("DO", debugger.Global(&object)).substr(5, 8);
    auto ask = [&](const char* word, const std::string& name, const char* parameter = "00000000") {
      return debugger.Ask(word, number + ' ' + name + ' ' + parameter);
    };
    // Thing's own Next has to win over the one of Base, which raises. It adds 1 to its parameter,
    // so 0x29 gives 0x2A, and the name is found in small letters too.
    EXPECT_EQ(ask("DPVI", "next.Get%i4%", "00000029"), "VALPVI 0000002A");
    EXPECT_EQ(ask("DPVH", "Next.Get%i4%", "00000004"), "VALPVH 0005");
    EXPECT_EQ(ask("DPVI", "Bad.Get%i4%"), "");
    // This entry holds 1 in place of a function's address, so there is nothing to call and no
    // answer.
    EXPECT_EQ(ask("DPVI", "Field.Get%i4%"), "");
    EXPECT_EQ(ask("DPVI", "Unknown.Get%i4%"), "");
    EXPECT_EQ(debugger.Ask("DPVI", "00000000 RuntimeTicks 00000000").substr(0, 7), "VALPVI ") << "an entry point";
    EXPECT_EQ(debugger.Ask("DPVI", "00000001 RuntimeTicks 00000000"), "") << "no object";
    // Next returns the number 0x2A. Taken for an object, a variant or a string it would be a
    // pointer to nowhere, so these questions must stay without an answer.
    for (const char* word : {"DPVO", "DPVV", "DPVS"}) EXPECT_EQ(ask(word, "Next.Get%i4%", "00000029"), "") << word;
    debugger.SendRun();
    EXPECT_EQ(debugger.Next(), "closed");
  });
  EXPECT_EQ(ended.output, "\n") << "what a getter raised is the debugger's own";
  EXPECT_EQ(ended.status, 0);
}

struct Arc {
  RuntimeObject object;
  float angle = 0;
  double radius = 0;
  int64_t area = 0;
  int32_t width = 0;
  uint8_t filled = 0;
};

TEST(Debugger, ReadsPropertiesOfEveryNumericType) {
  static RuntimeObject* object;
  auto application = [] {
    object = CreateInstance(
        Define({.name = "TestArc",
                .objectSize = sizeof(Arc),
                .properties = {
                    Field("Angle As Single", QZ_FIELD(Arc, angle)), Field("Radius As Double", QZ_FIELD(Arc, radius)),
                    Field("Area As Int64", QZ_FIELD(Arc, area)), Field("Width As Integer", QZ_FIELD(Arc, width)),
                    Field("Filled As Boolean", QZ_FIELD(Arc, filled))}}));
    Arc& arc = *Instance<Arc>(object);
    // The bits of these values would give away a wrong width or a conversion. 180.5 is 1.41015625
    // times 2 to the 7th, with the exponent 7 + 127 = 134, which makes 43348000. For -2 the sign
    // and the exponent 1 + 1023 give C00 and then zeros, and INT64_MIN is the sign bit alone.
    arc.angle = 180.5F, arc.radius = -2, arc.area = INT64_MIN, arc.width = -3, arc.filled = 1;
    LINE(1);
  };
  Debug(application, [](Debugger& debugger) {
    debugger.Next();
    std::string number = debugger.Ask("DO", debugger.Global(&object)).substr(5, 8);
    struct {
      const char *question, *getter;
      size_t offset;
      const char* answer;
    } cases[] = {{"DPVF", "Angle.Get%f4%", offsetof(Arc, angle), "VALPVF 43348000"},
                 {"DPVD", "Radius.Get%f8%", offsetof(Arc, radius), "VALPVD C000000000000000"},
                 {"DPVL", "Area.Get%i8%", offsetof(Arc, area), "VALPVL 8000000000000000"},
                 {"DPVI", "Width.Get%i4%", offsetof(Arc, width), "VALPVI FFFFFFFD"},
                 {"DPVB", "Filled.Get%b%", offsetof(Arc, filled), "VALPVB 01"}};
    for (auto& c : cases) {
      // The getters of these fields take the offset as their parameter. It counts from the start
      // of Arc, with the object at its beginning included.
      const std::string parameter = DebuggerConnection::Digits<uint32_t>(static_cast<uint32_t>(c.offset));
      EXPECT_EQ(debugger.Ask(c.question, number + ' ' + c.getter + ' ' + parameter), c.answer) << c.getter;
    }
  });
}

TEST(Debugger, TellsTheStack) {
  Debug(TwoRounds, [](Debugger& debugger) {
    debugger.Next();
    debugger.SendBreakLineAllocate(30);
    debugger.SendSetBreakpoint(20);
    debugger.SendRun();
    debugger.Next();
    debugger.SendStackCrawl();
    std::vector<std::string> names;
    for (std::string line; (line = debugger.Next()) != "SC";) {
      // Also ends the loop at "closed" or "nothing", after which "SC" would not come any more.
      ASSERT_TRUE(line.starts_with("SFR ")) << line;
      // "SFR ", eight digits and a space make 13 characters. The name goes from there to the last
      // space and is written like any transferred string.
      names.emplace_back(DebuggerConnection::TransferDecodeString(line.substr(13, line.rfind(' ') - 13)).Bytes());
    }
    ASSERT_GE(names.size(), 3u);
    EXPECT_EQ(names[0], "Inner");
    EXPECT_EQ(names[1], "Outer");
    EXPECT_EQ(names[2], "TwoRounds");
  });
}

// Each of them would fill a quarter of the numbers.
TEST(AddressWindows, KeepNumbersForWhatComesAfterLargeRegions) {
  constexpr size_t kSize = size_t{1} << 31, kCount = 12;
  const int anything = 0;
  AddressWindows windows;
  auto* all = static_cast<char*>(
      mmap(nullptr, kCount * 2 * kSize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0));
  ASSERT_NE(all, MAP_FAILED);
  // Unmaps every second piece, so that the 48 GiB reserved fall into twelve regions of 2 GiB with
  // gaps between them. Together they hold far more addresses than 32 bits can number. PROT_NONE
  // and MAP_NORESERVE keep this from costing memory.
  for (size_t i = 0; i < kCount; ++i) munmap(all + (2 * i + 1) * kSize, kSize);
  auto expectNumber = [&](const void* address) {
    uint32_t number = windows.NumberOf(address);
    EXPECT_NE(number, 0u);
    // Addresses close to a numbered one must follow from its number by plain addition, as a
    // debugger computes them for fields and elements.
    EXPECT_EQ(windows.AddressOf(number + 8), reinterpret_cast<uintptr_t>(address) + 8);
    EXPECT_EQ(windows.KnownNumberOf(address), number);
  };
  for (size_t i = 0; i < kCount; ++i) expectNumber(all + 2 * i * kSize + kSize / 2);
  // After the large regions, a variable on the stack must still get a number.
  expectNumber(&anything);
  for (size_t i = 0; i < kCount; ++i) munmap(all + 2 * i * kSize, kSize);
}

// ---- The link by itself ----

TEST(DebuggerConnection, WritesAndReadsValues) {
  using Connection = DebuggerConnection;
  EXPECT_EQ(Connection::Digits<int32_t>(1234), "000004D2");
  EXPECT_EQ(Connection::Digits<double>(1.0), "3FF0000000000000");
  EXPECT_EQ(Connection::NumberIn<int32_t>("A"), 10);
  EXPECT_EQ(Connection::NumberIn<uint8_t>("00000001"), 1);
  EXPECT_EQ(Connection::NumberIn<int32_t>(""), 0);
  // In the third case 6F gives an o, the single 6 counts as the upper digit and gives 0x60, and
  // the second colon ends the text, so 99 is left out. The fourth shows that an empty text comes
  // out as ASCII whatever encoding was written.
  struct {
    const char* transferred;
    const char* bytes;
    uint32_t encoding;
  } cases[] = {{"00000600:6F6B", "ok", kASCII},
               {"08000100:C3A9  ", "\xC3\xA9", kUTF8},
               {"0:6F6:99", "o`", kMacRoman},
               {"08000100:", "", kASCII},
               {"", "", kASCII}};
  for (auto& each : cases) {
    string text = Connection::TransferDecodeString(each.transferred);
    EXPECT_EQ(text.Bytes(), each.bytes) << each.transferred;
    EXPECT_EQ(text.Encoding(), each.encoding) << each.transferred;
    EXPECT_EQ(Connection::TransferDecodeString(Connection::TransferEncodeString(text)).Bytes(), each.bytes);
  }
}

struct Ear : DebuggerConnectionDelegate {
  void DebuggerConnectionMessage(const std::string& command, const std::string& argument) override {
    // Everything goes into one string, so a single comparison checks the content and the order of
    // what was heard.
    heard += command + '(' + argument + ')';
  }
  void DebuggerConnectionOpened() override { heard += "open "; }
  void DebuggerConnectionClosed() override { heard += "closed"; }
  std::string heard;
};

template <class Done>
void PassUntil(Done done) {
  // Both ends live in this process, so NetIdle has to be called for anything to move. After ten
  // seconds this gives up silently and leaves it to the checks that follow to fail.
  for (Clock::Span end = Clock::Now() + std::chrono::seconds(10); !done() && Clock::Now() < end; NetIdle(true))
    WaitUntil(Clock::Now() + std::chrono::milliseconds(5));
}

// Both ends are those of the library.
TEST(DebuggerConnection, CarriesLinesBetweenProcessesOfOneUser) {
  TestFolder folder;
  Ear debugger, application;
  IPCSocketConnection listening(folder / "debug"), connecting(folder / "debug");
  // The delegates are added before either end starts, so that they hear of the opening too.
  listening.AddDelegate(&debugger);
  connecting.AddDelegate(&application);
  listening.Listen();
  connecting.Connect();
  PassUntil([&] { return listening.IsOpen() && connecting.IsOpen(); });
  listening.SendMessage("SC", "");
  listening.SendSetBreakpoint(10);
  connecting.SendMessage("TRAP", "Pen\xC3\xA9 x");
  // The application's text has 21 characters when both messages are in, and the debugger's has 18
  // bytes with its one. The limits therefore wait for whole messages, not just for "open ".
  PassUntil([&] { return application.heard.size() > 20 && debugger.heard.size() > 14; });
  EXPECT_EQ(application.heard, "open SC()BR(0000000A)");
  connecting.Close();
  PassUntil([&] { return debugger.heard.ends_with("closed") && !SocketsTryAgain(); });
  EXPECT_EQ(debugger.heard, "open TRAP(Pen\xC3\xA9 x)closed");
}

TEST(SmartRef, DeletesOneAfterTheOther) {
  static std::string log;
  struct Link {
    explicit Link(char name) : name(name) {}
    ~Link() {
      // Lets go of the next link before logging its own name. Deleting b on the spot would log
      // "ba", so "ab" proves that b is put off until a's destructor is through.
      next.Release();
      log += name;
    }
    char name;
    SmartRef<Link> next;
  };
  auto make = [](char name) { return SmartRef<Link>(std::make_unique<Link>(name)); };
  SmartRef<Link> first = make('a'), again = first;
  first->next = make('b');
  // again still refers to a, so nothing is deleted until it is given c.
  first.Release();
  EXPECT_EQ(log, "");
  again = make('c');
  EXPECT_EQ(log, "ab") << "b was kept until a had ended";
  again = {};
  EXPECT_EQ(log, "abc");
}

TEST(UnitTest, RunsTheNewestFirst) {
  static std::string log;
  struct Case : UnitTest {
    explicit Case(std::string name) : name(std::move(name)) { RegisterTestCase(this); }
    void BeforeRun() override { log += '<'; }
    void Run() override { log += name; }
    void AfterRun() override { log += '>'; }
    std::string name;
  };
  Ended ended = InChild([] {
    Case a("a"), b("b");
    UnitTest::RunAllTests();
    // The list doesn't own its cases, and a and b end with this block, so it must forget them
    // first. The run after it adds nothing to the log.
    UnitTest::DeleteAllTests();
    UnitTest::RunAllTests();
    EXPECT_EQ(log, "<b><a>");
    UnitTest::_Error("Sizes", "width == 3", 12);
    // The text is cut to 254 bytes, so the part in parentheses is lost behind the 300 letters.
    UnitTest::_Error(std::string(300, 'x').c_str(), "", 1);
    DebugLogAddress(255);
  });
  EXPECT_EQ(ended.errors, "Sizes (width == 3:12)\n" + std::string(254, 'x') + "\n000000FF\n");
}

// It may keep the connection, and the application still ends at once.
TEST(DebuggerConnection, ExpectsNoMoreOnceItIsClosed) {
  Debugger debugger;
  Ear ear;
  const SmartRef<DebuggerConnection> connection = DebuggerConnection::New(debugger.address);
  connection->AddDelegate(&ear);
  connection->Connect();
  PassUntil([&] { return connection->IsOpen(); });
  connection->SendMessage("BREAK");
  // Next blocks without calling NetIdle, so the line must have left the connection before Next is
  // called, or it would wait in vain.
  PassUntil([&] { return !SocketsHavePendingData(); });
  EXPECT_EQ(debugger.Next(), "BREAK");
  debugger.SendQuit();
  PassUntil([&] { return ear.heard == "open QUIT()"; });
  connection->Close();
  // The connection object still exists here, but once closed it must not count as a socket that
  // needs another turn.
  EXPECT_FALSE(SocketsTryAgain());
  EXPECT_EQ(debugger.Next(), "closed");
}
}  // namespace
}  // namespace qz
