#include "platform/locking.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "platform/wait.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

bool Lock(int descriptor, int lock, Clock::Span& patience) {  // false: others have it locked
  constexpr Clock::Span kStep = 200us;
  while (flock(descriptor, lock | LOCK_NB) != 0) {
    if (errno == EINTR) continue;
    if (errno != EWOULDBLOCK) return true;
    if (patience <= 0us) return false;
    Clock::Span before = Clock::Now();
    SleepUntil(before + kStep);
    patience -= Clock::Now() - before;  // it sleeps longer than that
  }
  return true;
}
}  // namespace

bool IsSameFile(const struct stat& a, const struct stat& b) { return a.st_ino == b.st_ino && a.st_dev == b.st_dev; }

bool IsInside(const std::string& folder, const struct stat& outer) {
  struct stat below {
  }, here;
  for (std::string path = folder; stat(path.c_str(), &here) == 0 && !IsSameFile(here, below); path += "/..") {
    if (IsSameFile(here, outer)) return true;
    below = here;
  }
  return false;
}

bool Names(const std::string& path, int descriptor) {
  struct stat named, opened;
  return stat(path.c_str(), &named) == 0 && fstat(descriptor, &opened) == 0 && IsSameFile(named, opened);
}

int OpenLocked(const std::string& path, int flags, int lock, Clock::Span patience, mode_t mode) {
  for (;;) {
    int descriptor = open(path.c_str(), flags | O_CLOEXEC, mode);
    if (descriptor < 0) return -1;
    bool isLocked = Lock(descriptor, lock, patience);
    if (isLocked && Names(path, descriptor)) return descriptor;
    close(descriptor);
    if (!isLocked) return errno = EWOULDBLOCK, -1;
  }
}
}  // namespace qz
