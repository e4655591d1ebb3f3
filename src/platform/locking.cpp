#include "platform/locking.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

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

// ---- Who holds a lock ----

// A disk with several trees has one number for its locks, and others for the files in each: its mounts tell the first.
dev_t DiskOf(int descriptor, const struct stat& file) {
  struct statx about;
  if (statx(descriptor, "", AT_EMPTY_PATH, STATX_MNT_ID, &about) != 0 || !(about.stx_mask & STATX_MNT_ID))
    return file.st_dev;
  std::ifstream mounts("/proc/self/mountinfo");
  for (std::string line; std::getline(mounts, line);) {
    unsigned long long mount;
    unsigned major, minor;
    if (sscanf(line.c_str(), "%llu %*u %u:%u", &mount, &major, &minor) == 3 && mount == about.stx_mnt_id)
      return makedev(major, minor);
  }
  return file.st_dev;
}

// Also when the system doesn't tell of it.
bool MayWrite(int process, int descriptor, const struct stat& file) {
  std::ifstream status("/proc/" + std::to_string(process) + "/status");
  unsigned user = 0;
  bool isInGroup = false;
  for (std::string line; std::getline(status, line);) {
    sscanf(line.c_str(), "Uid: %*u %u", &user);
    const bool isGroup = line.starts_with("Gid:"), areGroups = line.starts_with("Groups:");
    std::istringstream groups(line.substr(isGroup || areGroups ? line.find(':') + 1 : line.size()));
    for (gid_t group; groups >> group;) isInGroup |= group == file.st_gid;
  }
  const bool hasList =
      fgetxattr(descriptor, "system.posix_acl_access", nullptr, 0) > 0;  // which the group's bits limit
  return user == 0 || user == file.st_uid || (file.st_mode & (isInGroup ? S_IWGRP : S_IWOTH)) ||
         (hasList && (file.st_mode & S_IWGRP));
}

bool IsLockedByReaders(int descriptor) {  // by nobody else
  struct stat file;
  if (fstat(descriptor, &file) != 0) return false;
  const dev_t disk = DiskOf(descriptor, file);
  bool isFound = false;
  std::ifstream locks("/proc/locks");
  for (std::string line; std::getline(locks, line);) {
    int process;
    unsigned major, minor;
    unsigned long inode;
    if (sscanf(line.c_str(), "%*d: FLOCK %*s %*s %d %x:%x:%lu", &process, &major, &minor, &inode) != 4) continue;
    if (inode != file.st_ino || makedev(major, minor) != disk) continue;
    if (MayWrite(process, descriptor, file)) return false;
    isFound = true;
  }
  return isFound;
}
}  // namespace

bool IsLockedAlone(int descriptor) {
  return flock(descriptor, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK && !IsLockedByReaders(descriptor);
}
bool IsPassedOver(int descriptor) { return flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; }

// A lock that came from whoever started it isn't its own. Such a descriptor has outlived an exec(), so it lacks the
// flag.
void FreeLocks() {
  std::error_code error;
  for (const auto& each : std::filesystem::directory_iterator("/proc/self/fd", error)) {
    const int descriptor = atoi(each.path().filename().c_str());
    if (fcntl(descriptor, F_GETFD) & FD_CLOEXEC) flock(descriptor, LOCK_UN);
  }
}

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

int OpenLocked(const std::string& path, int flags, int lock, Clock::Span patience, Readers readers, mode_t mode) {
  for (;;) {
    int descriptor = open(path.c_str(), flags | O_CLOEXEC, mode);
    if (descriptor < 0) return -1;
    bool isLocked = Lock(descriptor, lock, patience) || (readers == Readers::kPass && IsLockedByReaders(descriptor));
    if (isLocked && Names(path, descriptor)) return descriptor;
    close(descriptor);
    if (!isLocked) return errno = EWOULDBLOCK, -1;
  }
}
}  // namespace qz
