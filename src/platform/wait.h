// The one place where the process sleeps: for the event pump, for threads that all sleep, and for every retry.
//
//   Watched socket(descriptor);
//   socket.Want(true, false);        to read, not to write
//   WaitUntil(Clock::Now() + 250ms);
//   if (socket.CanRead()) ...
//
// Files that the application still writes are seen by others meanwhile, if they are logs: see LookAt in
// platform/saving.h.
//
// Under a test clock nothing sleeps: when nothing is ready, the clock jumps to the end of the wait. A wait that nothing
// could ever end fails there.
#pragma once
#include <cstdint>
#include <functional>
#include <span>

#include "platform/clock.h"

struct pollfd;

namespace qz {
constexpr Clock::Span kForever = Clock::Span::max();

// Until that time, or until a watched descriptor has what its owner wants, or Wake. Answers whether it was woken.
bool WaitUntil(Clock::Span time);
void SleepUntil(Clock::Span time);  // whatever happens: while no input could be taken
// For this descriptor alone, which nobody needs to watch: what others have to say waits. False: the time has passed.
bool WaitFor(int descriptor, bool toRead, bool toWrite, Clock::Span time);
bool WaitFor(std::span<pollfd> any, Clock::Span time);  // for one of these

// The desktop still has questions while the process waits for one of these and takes no input: whether it lives, what
// its windows show, what was copied from it. `answer` is called whenever there may be one, and runs nothing of the
// application; false: nobody will ask any more. The one made last counts, as long as it lives.
class Answering {
 public:
  Answering(int descriptor, std::function<bool()> answer);
  ~Answering();
  Answering(const Answering&) = delete;
  Answering& operator=(const Answering&) = delete;
};

// What is left to be sent, and what the next attempt waits for.
struct Unsent {
  size_t bytes = 0;  // also those that the system has taken and the other side hasn't, where that counts
  int descriptor = -1;
  bool toRead = false, toWrite = false;
};
// Until all is sent. `send` sends what it can without waiting, and reads where something may have come. False: it is
// given up, since nothing has left within that time.
bool SendAll(Clock::Span patience, const std::function<Unsent(bool mayRead)>& send);

void Wake();  // ends the running wait, or the next one; from any thread, and from a signal handler

// A descriptor that can end a wait. While its owner wants nothing, it doesn't; once it has hung up, neither. It has one
// owner, who lets this go before the descriptor is closed. A socket that isn't connected yet counts as hung up.
class Watched {
 public:
  explicit Watched(int descriptor);
  virtual ~Watched();
  Watched(const Watched&) = delete;
  Watched& operator=(const Watched&) = delete;

  void Want(bool toRead, bool toWrite);
  bool CanRead() const;  // as of the last wait; a hang-up can be read
  bool CanWrite() const;
  bool HasHungUp() const { return hungUp_; }  // and may have something left to read

 protected:
  virtual void BecomeReady() {}  // a wait has found what it wants; only for a note of that

 private:
  friend bool WaitUntil(Clock::Span);
  static void BeginInChild();
  static const bool begun_;
  void Change();
  bool Announce();
  void Note(uint32_t events);

  int descriptor_;
  bool hungUp_ = false, hasChanged_ = false;
  uint32_t wanted_ = 0, announced_ = 0, ready_ = 0;
};
}  // namespace qz
