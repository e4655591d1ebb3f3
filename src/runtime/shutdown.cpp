#include "runtime/shutdown.h"

#include <cstdlib>
#include <vector>

namespace qz {
namespace {
Ending ending = Ending::kNotInSight;
int32_t exitStatus;

std::vector<runShutdownTask*>& Tasks() {
  static auto& tasks = *new std::vector<runShutdownTask*>;
  return tasks;
}
}  // namespace

Ending HowFarItEnds() { return ending; }
bool GoOnTo(Ending step) {
  if (step <= ending) return false;
  ending = step;
  return true;
}

runShutdownTask::runShutdownTask() { Tasks().push_back(this); }
runShutdownTask::~runShutdownTask() { std::erase(Tasks(), this); }

void runShutdownAll() {
  while (!Tasks().empty()) {
    runShutdownTask* task = Tasks().back();
    Tasks().pop_back();  // first: one that ends the process must not run again
    delete task;
  }
}

void ExitToShell() {
  if (ending != Ending::kShutdown) exit(exitStatus);
}

void SetExitStatus(int32_t status) { exitStatus = status; }
int32_t ExitStatus() { return exitStatus; }
}  // namespace qz
