// The heart of a running application. One pass handles one system event, with all that it leads to, and follows the
// mouse. Then the rest has its turn: drawing, tasks, threads, timers, sockets. While more input waits, it only has that
// sixty times a second.
#pragma once
#include <cstdint>

#include "platform/clock.h"
#include "qzruntime/abi.h"

namespace qz {
void mainloop();  // passes until the shutdown is signalled; then the windows' Close events, and the application goes

// One pass for a loop inside an event: a modal window or a dialog. On another thread than the main one it only lets the
// others run. False: the loop must end, because the application does, or the thread was killed. Code that goes on with
// events nevertheless gets EndExceptions after two seconds; the process ends around what stays even then.
//   while (window->IsWanted() && ModalEvents(true)) {
//   }
bool ModalEvents(bool mayWait);

// For DoEvents: such passes until no input waits, for a sixtieth of a second at most. Then the others have their turn.
void TakeWaitingInput();

// What goes on while the user is in a menu or holds a control: everything but his events. Answers until when there is
// nothing to do.
Clock::Span WorkBehindMenus();

// A drop that its window or control hears of in the next pass. All three are held until then.
void AddDeferredDrop(RuntimeObject* window, RuntimeObject* control, RuntimeObject* item);
}  // namespace qz
