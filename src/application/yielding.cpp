#include "qzruntime/application/yielding.h"

#include <tuple>

#include "application/mainloop.h"
#include "network/network.h"
#include "platform/clock.h"
#include "platform/toolbox/Events.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/debugger/DebuggerSupport.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/backgroundTask.h"
#include "ui/application.h"

namespace qz {
QZ_EXPORT void RuntimeBackgroundTask() {
  static Clock::Span tickBegin, tickEnd;  // of the sixtieth of a second that has had its turn
  Clock::Span time = Clock::Coarse();
  if (time < tickEnd && time >= tickBegin) [[likely]]
    return;
  auto end = [&] { std::tie(tickBegin, tickEnd) = Clock::TickAround(Clock::Coarse()); };
  end();
  TriggerBackgroundTasks();
  static uint32_t lastStopCheck;
  uint32_t now = Clock::Ticks();
  if (now - lastStopCheck > 60) {  // also when the ticks have started over
    CheckCommandStop();
    lastStopCheck = now;
  }
  if (gDebugBuild) {
    PollPollableList();
    NetIdle(true);  // the debugger may ask for a stop: the application's next line has the first chance
    if (TakeBreakKey()) DebugBreakASAP();
  }
  end();  // the work may have taken longer
}

QZ_EXPORT void RuntimeDoEvents(RuntimeObject*, int32_t milliseconds) {
  TakeWaitingInput();
  if (milliseconds >= 0) ThreadSleepCurrent(milliseconds);
  QuitLoopWithoutWindows();
}
}  // namespace qz
