// What the running code has under way. Each language thread has its own, which stands in the thread's record while
// others run; and an event handler begins anew, inside the code that waits for it.
#pragma once
#include "qzruntime/abi.h"

namespace qz {
struct Finalizing;

struct RunningCode {
  RuntimeHandler* innermost = nullptr;  // of the open exception records
  Finalizing* finalizing = nullptr;     // where released objects wait; null: no object is being finalized
  bool offersException = false;         // to the application's UnhandledException

  // Of the running event handler.
  RuntimeHandler* around = nullptr;  // the innermost record when it began
  bool wasOccupied = false;          // an exception waited there already
  bool raised = false;               // an exception has left the handler
  bool endsItself = false;           // by Quit, or by Kill for its own thread: it left nothing half done
};
inline RunningCode running;

// Lives while an event handler of the application runs: what that raises doesn't count as a second raise of the code
// that waits for it, and what it releases doesn't wait for that code.
class RunningEvent {
 public:
  RunningEvent() : outer_(running) {
    running.finalizing = nullptr;
    running.around = running.innermost;
    running.wasOccupied = running.around && running.around->caught;
    running.raised = running.endsItself = false;
  }
  ~RunningEvent() { running = outer_; }
  RunningEvent(const RunningEvent&) = delete;
  RunningEvent& operator=(const RunningEvent&) = delete;

 private:
  const RunningCode outer_;
};
}  // namespace qz
