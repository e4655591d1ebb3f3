// The end. An application ends step by step, by Quit; the process may end at any of these steps, by exit() or by an
// exception that nobody caught, also on a thread while the main loop still runs. Either way it shuts down once.
#pragma once
#include <cstdint>

namespace qz {
enum class Ending : uint8_t {
  kNotInSight,
  kLastPass,  // the main loop ends after this pass; running code that goes on with events is told to leave
  kClosing    // the passes are over: what is left of the windows closes, then the application object goes
};
Ending HowFarItEnds();
void GoOnTo(Ending step);  // never back

inline void SignalShutdown() { GoOnTo(Ending::kLastPass); }
inline bool IsAppShuttingDown() { return HowFarItEnds() >= Ending::kLastPass; }

// Stops the services, then runs the shutdown tasks, once: after the main loop, or in exit(). It fires no Close events.
// Who comes while another thread is at it, or in exit(), waits for that one: otherwise the process would end around it.
void Shutdown();
void StopAtShutdown(void (*services)());
void ShutDownAtExit();  // before whatever has been loaded so far is taken down
bool HasShutdownBegun();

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

// Ends the process in order: plug-ins are asked to save while they are still whole, which exit() doesn't wait for.
// During the shutdown it returns, so that the rest of it still runs.
void ExitToShell();

void SetExitStatus(int32_t status);  // what the process answers in the end, 0 until this is called
int32_t ExitStatus();
}  // namespace qz
