#include "runtime/shutdown.h"

#include <cstdlib>
#include <vector>

#include "graphics/printing.h"
#include "network/network.h"
#include "platform/toolbox/AEConnections.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/tempresources.h"
#include "system/sound.h"
#include "text/editControl.h"
#include "ui/windows.h"

namespace qz {
namespace {
enum { kRunning, kShuttingDown, kShutDown } stage;
int32_t exitStatus;

std::vector<runShutdownTask*>& Tasks() {
  static auto& tasks = *new std::vector<runShutdownTask*>;
  return tasks;
}
}  // namespace

runShutdownTask::runShutdownTask() { Tasks().push_back(this); }
runShutdownTask::~runShutdownTask() { std::erase(Tasks(), this); }

void runShutdownAll() {
  while (!Tasks().empty()) {
    runShutdownTask* task = Tasks().back();
    Tasks().pop_back();  // first: one that ends the process must not run again
    delete task;
  }
}

void Shutdown() {
  if (stage != kRunning) return;
  stage = kShuttingDown;
  EndReceiving();
  FinishReleases();
  NetTerm();
  DestroyFloaters();
  SerialShutdown();
  StopAllSounds();
  ShutdownPrinter();
  editControlShellShutdown();
  ShutdownTemporaryResources();
  runShutdownAll();
  stage = kShutDown;
}

bool HasShutdownBegun() { return stage != kRunning; }

void ExitToShell() {
  if (stage != kShuttingDown) exit(exitStatus);
}

void SetExitStatus(int32_t status) { exitStatus = status; }
int32_t ExitStatus() { return exitStatus; }
}  // namespace qz
