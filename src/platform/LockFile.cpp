#include "platform/LockFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <utility>

namespace qz {
namespace {
std::string Folder() {
  for (const char* name : {"XDG_RUNTIME_DIR", "TMPDIR"}) {
    const char* folder = getenv(name);
    if (folder && *folder == '/' && access(folder, W_OK) == 0) return folder;
  }
  return "/tmp";
}

// The holder may have deleted the file between our opening and our locking: then others lock a new one of that name.
bool IsStillThere(const std::string& path, int descriptor) {
  struct stat named, opened;
  return lstat(path.c_str(), &named) == 0 && fstat(descriptor, &opened) == 0 && named.st_ino == opened.st_ino &&
         named.st_dev == opened.st_dev;
}
}  // namespace

bool LockFile::IsName(std::string_view name) {
  return name.size() <= 200 && name != "." && name != ".." && name.find('/') == name.npos &&
         name.find('\0') == name.npos;
}

// The folder has other programs' files too, and may have other users'.
LockFile::LockFile(std::string_view name) {
  if (!name.empty()) path_ = Folder() + "/qzruntime-" + std::to_string(getuid()) + "-mutex-" + std::string(name);
}

LockFile::~LockFile() {
  if (path_.empty() || (descriptor_ < 0 && TryLock() != kLocked)) return;
  unlink(path_.c_str());
  Unlock();
}

LockFile::Answer LockFile::TryLock() {
  if (path_.empty()) return kLocked;
  for (;;) {
    int descriptor = open(path_.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (descriptor < 0) return kFailed;
    bool locked = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
    bool isHeld = !locked && errno == EWOULDBLOCK;
    if (locked && IsStillThere(path_, descriptor)) {
      descriptor_ = descriptor;
      return kLocked;
    }
    close(descriptor);
    if (!locked) return isHeld ? kHeldByAnother : kFailed;
  }
}

void LockFile::Unlock() {
  if (descriptor_ >= 0) close(std::exchange(descriptor_, -1));
}
}  // namespace qz
