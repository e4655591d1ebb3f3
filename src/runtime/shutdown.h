// The end of the process. Whichever way it comes, the shutdown runs once: the services stop in a fixed order, and the
// shutdown tasks come last.
#pragma once
#include <cstdint>

namespace qz {
// Final work, done by the destructor: closing a database, deleting temporary files. One that isn't deleted before is
// deleted by the shutdown, the newest first.
class runShutdownTask {
 public:
  runShutdownTask();
  virtual ~runShutdownTask();
  runShutdownTask(const runShutdownTask&) = delete;
  runShutdownTask& operator=(const runShutdownTask&) = delete;
};
void runShutdownAll();  // also those that are made meanwhile

void Shutdown();  // follows the main loop; where that never ran, exit() calls it
bool HasShutdownBegun();

// Ends the process in order. During the shutdown it returns, so that the rest of it still runs.
void ExitToShell();

void SetExitStatus(int32_t status);  // what the process answers in the end, 0 until this is called
int32_t ExitStatus();
}  // namespace qz
