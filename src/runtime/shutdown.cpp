#include "runtime/shutdown.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "platform/process.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/RunningCode.h"

namespace qz {
namespace {
Ending ending = Ending::kNotInSight;
enum { kRunning, kShuttingDown, kShutDown } process;
void (*stopServices)() = [] {};
int32_t exitStatus;

std::vector<runShutdownTask*>& Tasks() {
  static auto& tasks = *new std::vector<runShutdownTask*>;
  return tasks;
}
}  // namespace

Ending HowFarItEnds() { return ending; }
void GoOnTo(Ending step) { ending = std::max(ending, step); }

runShutdownTask::runShutdownTask() { Tasks().push_back(this); }
runShutdownTask::~runShutdownTask() { std::erase(Tasks(), this); }

void runShutdownAll() {
  while (!Tasks().empty()) {
    runShutdownTask* task = Tasks().back();
    Tasks().pop_back();  // first: one that ends the process must not run again
    delete task;
  }
}

void StopAtShutdown(void (*services)()) { stopServices = services; }

void Shutdown() {
  static int32_t worker;
  if (process == kRunning) {
    process = kShuttingDown;
    worker = ThreadNumber(GetCurrentRuntimeThread());
    stopServices();
    runShutdownAll();
    process = kShutDown;
  }
  const int32_t here = ThreadNumber(GetCurrentRuntimeThread());
  const bool exits = worker != 0;  // only exit() shuts down on another thread than the main one, and never returns
  while (worker != here && IsThreadAlive(worker) && (exits || process == kShuttingDown)) ThreadSleepCurrent(1);
}

// Unlike exit(), which is the running code's own wish.
static void ShutDownAroundCode() {
  running.isAbandoned = true;
  Shutdown();
}

void ShutDownAtExit() {
  closeAll = ShutDownAroundCode;
  atexit(runShutdownAll);  // for what is left when a task itself ends the process, and for later tasks
  atexit(Shutdown);        // runs before those
}

bool HasShutdownBegun() { return process != kRunning; }

void ExitToShell() {
  if (process == kShuttingDown) return;
  ShutDownAroundCode();
  exit(exitStatus);
}

void SetExitStatus(int32_t status) { exitStatus = status; }
int32_t ExitStatus() { return exitStatus; }
}  // namespace qz
