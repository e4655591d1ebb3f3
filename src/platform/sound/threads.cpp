/*
 * Starts detached threads with all signals blocked: a new thread inherits the mask of its creator,
 * so that is changed before and put back afterwards, even on failure.
 */
#include "platform/sound/threads.h"

#include <pthread.h>
#include <signal.h>

#include <system_error>
#include <thread>
#include <utility>

namespace qz {
bool StartThread(std::function<void()> run) {
  sigset_t all, before;  // those are for the application's thread
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  bool isStarted = true;
  try {
    std::thread(std::move(run)).detach();
  } catch (const std::system_error&) {
    isStarted = false;
  }
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  return isStarted;
}
}  // namespace qz
