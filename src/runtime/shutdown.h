// How the application ends. Whichever way it comes, each step is taken once.
#pragma once
#include <cstdint>

namespace qz {
enum class Ending : uint8_t {
  kNotInSight,
  kAgreed,    // the application and its windows let it quit, and aren't asked again
  kLastPass,  // the main loop ends after this pass; running code that goes on with events is told to leave
  kClosing,   // the passes are over: what is left of the windows closes, then the application object goes
  kShutdown,  // the services stop; databases and files are closed
  kOver
};
Ending HowFarItEnds();
bool GoOnTo(Ending step);  // false: the end is there already, or further; it never goes back

inline void SignalShutdown() { GoOnTo(Ending::kLastPass); }
inline bool IsAppShuttingDown() { return HowFarItEnds() >= Ending::kLastPass; }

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

// Ends the process in order. During the shutdown it returns, so that the rest of it still runs.
void ExitToShell();

void SetExitStatus(int32_t status);  // what the process answers in the end, 0 until this is called
int32_t ExitStatus();
}  // namespace qz
