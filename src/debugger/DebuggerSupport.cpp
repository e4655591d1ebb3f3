#include "debugger/DebuggerSupport.h"

#include <cstdint>
#include <utility>
#include <vector>

#include "debugger/DebuggerConnection.h"
#include "network/network.h"
#include "network/serial.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/ownmemory.h"
#include "platform/saving.h"
#include "platform/toolbox/AppleEvents.h"
#include "platform/toolbox/Events.h"
#include "platform/wait.h"
#include "qzruntime/application/RuntimeMain.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/CallStack.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/RunTimer.h"
#include "runtime/alert.h"
#include "runtime/backgroundTask.h"
#include "runtime/shutdown.h"
#include "runtime/stringmap.h"
#include "strings/comparison.h"

namespace qz {
namespace {
using Connection = DebuggerConnection;
constexpr char kFile[] = "DebuggerSupport";
constexpr int32_t kMostLines = 10'000'000;
constexpr uint32_t kPatience = 300;                                      // ticks
constexpr Clock::Span kSignalsAreSeen = std::chrono::milliseconds(250);  // while it is stopped, none ends a wait

// ---- Frames ----

// Of compiled code, which keeps its frame pointer: there lies its caller's, with the return address above it.
using FramePointer = const uintptr_t*;
FramePointer CallerOf(void* frame) { return *static_cast<FramePointer*>(frame); }
const void* BaseOf(FramePointer frame) { return frame + 2; }
FramePointer WithBase(const void* base) { return static_cast<FramePointer>(base) - 2; }

// Tells how deep the function's caller is: callers lie higher. The system calls the outermost function, and leaves
// anything for a frame pointer; nothing lies above that one.
uintptr_t DepthOf(FramePointer frame) { return *frame > reinterpret_cast<uintptr_t>(frame) ? *frame : UINTPTR_MAX; }

// ---- State ----

enum StepMode { kNone, kInto, kOver, kOut };
constexpr int32_t kAnyThread = -1;

struct Step {
  StepMode mode = kNone;
  uintptr_t depth = 0;  // where it began
  int32_t thread = kAnyThread;
};

struct Delegate : DebuggerConnectionDelegate {
  void DebuggerConnectionMessage(const std::string& command, const std::string& argument) override;
  void DebuggerConnectionOpened() override { isConnected = true; }
  void DebuggerConnectionClosed() override;
  bool resumes = false, isConnected = false;
};

struct BreakPoller : Pollable {  // listed while a break is asked for
  void Poll() override { RuntimeDebuggerBreak(); }
};

struct Stub {
  std::string host;  // empty: this machine
  SmartRef<Connection> connection;
  Delegate delegate;
  BreakPoller breakPoller;
  bool breaksAsap = false;
  bool breaksOnExceptions = false;
  AddressWindows addresses;
  const void* stoppedFrame = nullptr;
  uintptr_t stoppedDepth = 0;
};
Stub& stub = *new Stub;  // the end of the process still asks it

// A line that doesn't stop looks at these alone.
std::vector<uint8_t>& breakpoints = *new std::vector<uint8_t>;  // one for each line
Step step;
bool runsFreely;  // with a debugger, and without a step

void SetStep(Step next) {
  step = next;
  runsFreely = stub.connection && step.mode == kNone;
}

bool HasBreakpoint(int32_t line) {
  auto place = static_cast<uint32_t>(line);
  return place < breakpoints.size() && breakpoints[place];
}

// ---- Stopping ----

void ForgetBreak() {
  if (std::exchange(stub.breaksAsap, false)) RemoveFromPollableList(&stub.breakPoller);
}

// Not deleted: it may be the one that told of this.
void LetGoOfDebugger() {
  static SmartRef<Connection>& last = *new SmartRef<Connection>;
  if (!stub.connection) return;
  last = std::exchange(stub.connection, {});
  last->RemoveDelegate(&stub.delegate);
  last->Close();
  stub.delegate.isConnected = false;
  ForgetBreak();
  SetStep({});
}

// Without any Close event: the developer wants it to end, or can't say any more.
void DebuggerQuitApplication() {
  LetGoOfDebugger();
  ExitToShell();
}

void DebuggerPollOnce(Clock::Span until) {
  SettleFiles(LookAt::kTree);  // the developer may look at them
  stub.connection->WaitForNews(until);
  PollPollableList();
  NetIdle(true);
  TriggerBackgroundTasks();
}

Clock::Span InOneTick() { return Clock::Now() + std::chrono::nanoseconds(1'000'000'000 / 60); }

void DebuggerWaitForResume() {
  ForgetBreak();
  DebuggerSuspendThreadDispatcher();
  DebuggerSuspendTimerDispatcher();
  DebuggerSuspendSerialDispatcher();
  DebuggerSuspendSocketDispatcher();
  PauseInput(true);
  stub.delegate.resumes = false;
  TakeTerminationSignals();  // it may have stopped before it did so, or while one is being answered
  auto isStopped = [] { return !stub.delegate.resumes && stub.connection && stub.connection->IsOpen(); };
  while (isStopped()) {
    stub.connection->SendWaiting();
    if (isStopped()) DebuggerPollOnce(HasBackgroundTask() ? InOneTick() : Clock::Now() + kSignalsAreSeen);
    if (IsTerminated()) break;
  }
  PauseInput(false);
  DebuggerResumeThreadDispatcher();
  DebuggerResumeTimerDispatcher();
  DebuggerResumeSerialDispatcher();
  DebuggerResumeSocketDispatcher();
  if (IsTerminated()) DebuggerQuitApplication();
}

void Stop(FramePointer frame, std::string_view command, std::string_view argument) {
  stub.stoppedFrame = BaseOf(frame);
  stub.stoppedDepth = DepthOf(frame);
  SetStep({});
  DebuggerSend(command, argument);
  DebuggerWaitForResume();
}

// ---- The beginning ----

void DebuggerConnect() {
  stub.connection = Connection::New(stub.host.empty() ? "127.0.0.1" : stub.host);
  stub.connection->AddDelegate(&stub.delegate);
  stub.connection->Connect();
  for (uint32_t begin = Clock::Ticks(); !stub.delegate.isConnected; DebuggerPollOnce(InOneTick())) {
    if (Clock::Ticks() - begin <= kPatience) continue;
    SetExitStatus(1);
    DisplayRuntimeErrorAlert(131, kCannotConnectToDebugger, kFile, 0, "Could not locate the target IDE for debugging.",
                             "Since we could not locate the target IDE to start a debug session, this application will "
                             "now exit.");
    return DebuggerQuitApplication();
  }
}

QZ_RAISES void StopForException(const string& name) {
  const void* frame = nullptr;
  auto takeFirst = [](const StackFrame& each, void* found) {
    *static_cast<const void**>(found) = each.base;
    return false;
  };
  CrawlStack(nullptr, takeFirst, &frame);
  if (!frame) frame = BaseOf(CallerOf(__builtin_frame_address(0)));  // of code that can't be walked through
  Stop(WithBase(frame), "TRAP", name.GetUTF8String().Bytes());
}

QZ_RAISES void DebugNotifyException(RuntimeObject* exception) {
  if (!stub.breaksOnExceptions || !stub.connection) return;
  RuntimeClass* raised = exception ? exception->runtimeClass : nullptr;
  for (ObjectDefinition* end : {EndExceptionClass(), ThreadEndExceptionClass()})
    if (raised && CompareNames(string(raised->name), string(LookupObjectDefinition(end)->name)) == 0) return;
  StackFrameSentry sentry;
  if (sentry.TookLock()) StopForException(raised ? string(raised->name) : string());
}

void InitDebuggerSession() {
  stub.addresses = {};
  DebuggerConnect();
  WatchDestruction();
  SetExceptionMonitor(DebugNotifyException);
  SetStep({});
}

// ---- Commands ----

void StartStep(StepMode mode) { SetStep({mode, stub.stoppedDepth, ThreadNumber(GetCurrentRuntimeThread())}); }

void SetBreakpoint(const std::string& argument, bool isSet) {
  auto line = Connection::NumberIn<int32_t>(argument);
  if (line < 0 || line >= std::ssize(breakpoints))
    return FailedAssertion(kFile, 0, "breakline >= 0 && breakline < sBreakpointsLen");
  breakpoints[static_cast<size_t>(line)] = isSet;
}

struct Command {
  void (*run)(const std::string& argument);
  bool resumes;
};

const StringMap<Command>* MakeCommands() {
  auto* made = new StringMap<Command>;
  made->Add(command::kRun, {[](auto&) { SetStep({}), ForgetBreak(); }, true});
  made->Add(command::kQuit, {[](auto&) { DebuggerQuitApplication(); }, false});
  made->Add(command::kBreakpoint, {[](auto& argument) { SetBreakpoint(argument, true); }, false});
  made->Add(command::kClearBreakpoint, {[](auto& argument) { SetBreakpoint(argument, false); }, false});
  made->Add(command::kAllocateLines, {[](auto& argument) {
                                        auto count = Connection::NumberIn<int32_t>(argument);
                                        if (count >= 0 && count <= kMostLines)
                                          breakpoints.assign(static_cast<size_t>(count), 0);
                                      },
                                      false});
  made->Add(command::kStepInto, {[](auto&) { StartStep(kInto); }, true});
  made->Add(command::kStepOver, {[](auto&) { StartStep(kOver); }, true});
  made->Add(command::kStepOut, {[](auto&) { StartStep(kOut); }, true});
  made->Add(command::kPause, {[](auto&) { DebugBreakASAP(); }, true});
  made->Add(command::kTrap,
            {[](auto& argument) { stub.breaksOnExceptions = Connection::NumberIn<uint8_t>(argument); }, false});
  return made;
}

const StringMap<Command>& Commands() {
  static const auto& commands = *MakeCommands();
  return commands;
}

void Delegate::DebuggerConnectionMessage(const std::string& word, const std::string& argument) {
  StackFrameSentry sentry;
  Command found;
  if (Commands().Lookup(std::string_view(word), found)) {
    found.run(argument);
    resumes |= found.resumes;  // whatever else has come along with it
  } else if (DebuggerQuery query = FindDebuggerQuery(word)) {
    query(argument);
  }
}

void Delegate::DebuggerConnectionClosed() { DebuggerQuitApplication(); }

// ---- Lines ----

bool StepEnds(uintptr_t depth) {
  int32_t thread = ThreadNumber(GetCurrentRuntimeThread());
  if (step.thread != kAnyThread && step.thread != thread) return !IsThreadAlive(step.thread);
  switch (step.mode) {
    case kNone:
      return false;
    case kInto:
      return true;
    case kOver:
      return depth >= step.depth;
    case kOut:
      return depth > step.depth;
  }
  return false;
}

void EnterLine(int32_t line, FramePointer frame) {
  StackFrameSentry sentry;
  if (!sentry.TookLock()) return;
  bool isFirst = !stub.connection;
  if (isFirst && HasShutdownBegun()) return;
  if (isFirst) InitDebuggerSession();
  if (isFirst || StepEnds(DepthOf(frame)) || HasBreakpoint(line))
    Stop(frame, "BREAK", Connection::Digits<int32_t>(line));
}
}  // namespace

void DebuggerSend(std::string_view command, std::string_view argument) {
  if (stub.connection) stub.connection->SendMessage(command, argument);
}
AddressWindows& DebuggerAddresses() { return stub.addresses; }
const void* GetStoppedFrame() { return stub.stoppedFrame; }

QZ_EXPORT void RemoteDebuggerStartup(stringStorage* host) { stub.host = string(host).GetUTF8String().Bytes(); }

QZ_EXPORT void RuntimeDebuggerEntry(int32_t line) {
  if (runsFreely && !HasBreakpoint(line)) [[likely]]
    return;
  EnterLine(line, CallerOf(__builtin_frame_address(0)));
}

QZ_EXPORT void RuntimeDebuggerBreak() {
  StackFrameSentry sentry;
  if (!sentry.TookLock() || !stub.connection) return;
  Stop(CallerOf(__builtin_frame_address(0)), "BREAK", "");
}

QZ_EXPORT void DebugBreakASAP() {
  SetStep({kInto, 0, kAnyThread});
  if (stub.connection && !std::exchange(stub.breaksAsap, true)) AddToPollableList(&stub.breakPoller);
  Wake();
}

QZ_EXPORT int32_t RuntimeDebuggerShutdown() {
  LetGoOfDebugger();
  return RuntimeExit();
}
}  // namespace qz
