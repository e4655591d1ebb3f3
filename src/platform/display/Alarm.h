// Ends a wait after a while, so that somebody can look at something again.
#pragma once
#include <sys/timerfd.h>
#include <unistd.h>

#include "platform/wait.h"

namespace qz {
class Alarm {
 public:
  Alarm() { watched_.Want(true, false); }

  void Set(std::chrono::milliseconds after) {  // in place of the time before
    const itimerspec time{{}, {after.count() / 1000, after.count() % 1000 * 1'000'000}};
    timerfd_settime(timer_.descriptor, 0, &time, nullptr);
  }
  bool HasRung() {  // as of the last wait; tells it once
    uint64_t times;
    return watched_.CanRead() && read(timer_.descriptor, &times, sizeof times) > 0;
  }

 private:
  struct Timer {
    const int descriptor = timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC);
    ~Timer() { close(descriptor); }
  };
  const Timer timer_;
  Watched watched_{timer_.descriptor};
};
}  // namespace qz
