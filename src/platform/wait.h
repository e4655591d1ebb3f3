// The one place where the process sleeps: for the event pump, for threads that all sleep, and for every retry.
//
//   Watched socket(descriptor);
//   socket.Want(true, false);        to read, not to write
//   WaitUntil(Clock::Now() + 250ms);
//   if (socket.CanRead()) ...
//
// Under a test clock nothing sleeps: when nothing is ready, the clock jumps to the end of the wait. A wait that nothing
// could ever end fails there.
#pragma once
#include "platform/clock.h"

namespace qz {
constexpr Clock::Span kForever = Clock::Span::max();

// Until that time, or until a watched descriptor has what its owner wants, or Wake. Answers whether it was woken.
bool WaitUntil(Clock::Span time);
void SleepUntil(Clock::Span time);  // whatever happens: while no event could be answered
void Wake();  // ends the running wait, or the next one; from any thread, and from a signal handler

// A descriptor that can end a wait. While its owner wants nothing, it doesn't; once it has hung up, neither.
class Watched {
 public:
  explicit Watched(int descriptor);
  ~Watched();
  Watched(const Watched&) = delete;
  Watched& operator=(const Watched&) = delete;

  void Want(bool toRead, bool toWrite);
  bool CanRead() const;  // as of the last wait; a hang-up can be read
  bool CanWrite() const;

 private:
  friend bool WaitUntil(Clock::Span);
  int descriptor_;
  bool wantsRead_ = false, wantsWrite_ = false, hungUp_ = false;
  short ready_ = 0;
};
}  // namespace qz
