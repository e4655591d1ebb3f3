#include "platform/LockFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "platform/locking.h"
#include "platform/ownership.h"

namespace qz {
bool LockFile::IsName(std::string_view name) {
  return name.size() <= 200 && name != "." && name != ".." && name.find('/') == name.npos &&
         name.find('\0') == name.npos;
}

// The folder has other programs' files too, and may have other users'. No variable of the environment chooses it: those
// of a program that cron or ssh started are other ones.
LockFile::LockFile(std::string_view name) {
  if (!name.empty()) path_ = "/tmp/qzruntime-" + std::to_string(geteuid()) + "-mutex-" + std::string(name);
}

LockFile::~LockFile() {
  if (path_.empty() || (descriptor_ < 0 && TryLock() != kLocked)) return;
  if (!IsPassedOver(descriptor_)) unlink(path_.c_str());  // another program may have it since FreeLocks
  Unlock();
}

// Another user can have linked one of this user's files there, to lock that.
static bool IsLockFile(const struct stat& file) {
  return IsOwn(file) && file.st_nlink <= 1 && !(file.st_mode & (S_IRWXG | S_IRWXO));
}

LockFile::Answer LockFile::TryLock() {
  if (path_.empty()) return kLocked;
  // Whoever has a lease on his file could keep others waiting while they open it.
  int descriptor = OpenLocked(path_, O_RDWR | O_CREAT | O_NOFOLLOW | O_NONBLOCK, LOCK_EX);
  const bool isHeld = descriptor < 0 && errno == EWOULDBLOCK;
  struct stat file;
  if (lstat(path_.c_str(), &file) == 0 && !IsLockFile(file)) {
    TellRefused(path_, file.st_uid);
    if (descriptor >= 0) close(descriptor);
    return kFailed;
  }
  if (descriptor < 0) return isHeld ? kHeldByAnother : kFailed;
  descriptor_ = descriptor;
  return kLocked;
}

void LockFile::Unlock() {
  if (descriptor_ >= 0) close(std::exchange(descriptor_, -1));
}
}  // namespace qz
