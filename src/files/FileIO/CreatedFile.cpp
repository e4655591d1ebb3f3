#include "files/FileIO/CreatedFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "files/FileIO/ResourceForks.h"

namespace qz {
bool CreatedFile::Create(const std::string& path, OSType type, OSType creator) {
  SettleFiles();
  struct stat old;
  if (lstat(path.c_str(), &old) == 0) {
    if (S_ISDIR(old.st_mode)) return Fail(kIsAFolder);
    if (!S_ISREG(old.st_mode) && !S_ISLNK(old.st_mode)) return Open(path, Access::kReadWrite);  // a device, a pipe
    if (qz::IsOpen(old)) return Fail(kFileIsBusy);
    if (S_ISREG(old.st_mode)) {
      if (faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) != 0) return Fail(FileErrorFrom(errno));
      int lock = LockToReplace(path);
      if (lock < 0 && errno == EWOULDBLOCK) return Fail(kFileIsBusy);
      if (lock >= 0) close(lock);
    }
  }
  auto made = std::make_unique<NewFile>(path);
  if (made->error()) return Fail(made->error());
  Adopt(made->ReleaseFork(), path);
  made_ = std::move(made);
  SetAttributes(type, creator);
  ArriveAtTheEnd();
  SettleLater();
  return true;
}

bool CreatedFile::TakePlace() {
  if (!made_) return true;
  Withdraw();
  bool isWhole = FlushBuffer() && (!lastError() || lastError() == kReadAtEnd);
  if (!isWhole) return false;
  if (int32_t error = made_->Complete()) return Fail(error);
  int lock = LockToReplace(path());
  if (lock < 0 && errno == EWOULDBLOCK) return Fail(kFileIsBusy);
  bool isReplacing = lock >= 0 || errno != ENOENT;
  int32_t error = made_->TakePlace();
  if (lock >= 0) close(lock);
  if (error) return Fail(error);
  made_.reset();
  (void)flock(descriptor(), LOCK_SH | LOCK_NB);  // it may be the old file, with new contents
  if (isReplacing) DeleteResourceFork(path());
  return true;
}

bool CreatedFile::Close() {
  if (!IsOpen()) return true;
  bool isThere = made_ ? TakePlace() : SyncData();
  bool isClosed = DataFile::Close();
  made_.reset();
  return isThere && isClosed;
}
}  // namespace qz
