#include "files/FileIO/CreatedFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "files/FileIO/ResourceForks.h"
#include "files/FolderItemImp/filework.h"
#include "platform/locking.h"

namespace qz {
bool CreatedFile::Create(const std::string& path, OSType type, OSType creator) {
  SettleFiles();
  struct stat old;
  FileAttributes attributes;
  place_ = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  beginsNew_ = place_ >= 0;
  if (place_ < 0 && lstat(path.c_str(), &old) == 0) {
    if (S_ISDIR(old.st_mode)) return Fail(kIsAFolder);
    if (!S_ISREG(old.st_mode) && !S_ISLNK(old.st_mode)) return Open(path, Access::kReadWrite);  // a device, a pipe
    if (qz::IsOpen(old)) return Fail(kFileIsBusy);
    if (S_ISREG(old.st_mode)) {
      if (faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) != 0) return Fail(FileErrorFrom(errno));
      int lock = LockToReplace(path);
      if (lock < 0 && errno == EWOULDBLOCK) return Fail(kFileIsBusy);
      if (lock >= 0) close(lock);
      beginsNew_ = !old.st_size;
      attributes = ReadAttributes(path);
      if (!attributes.creationDate) attributes.creationDate = CreationDateOf(AT_FDCWD, path.c_str());
    }
  }
  auto made = std::make_unique<NewFile>(path);
  if (made->error()) return GiveUpPlace(path), Fail(made->error());
  Adopt(made->ReleaseFork(), path);
  made_ = std::move(made);
  SetAttributes(attributes, type, creator);
  ArriveAtTheEnd();
  SettleLater();
  return true;
}

bool CreatedFile::TakePlace(bool goesOn) {
  if (!made_) return true;
  Withdraw();
  bool isWhole = FlushBuffer() && (!lastError() || lastError() == kReadAtEnd);
  if (!isWhole) return false;
  int32_t error = made_->Complete();
  if (!error) error = HasCompany(goesOn, false) ? made_->JoinLog() : Replace(goesOn);
  if (error) return Fail(error);
  made_.reset();
  close(std::exchange(place_, -1));
  return true;
}

int32_t CreatedFile::Replace(bool goesOn) {
  int lock = LockToReplace(path());
  bool isBusy = lock < 0 && errno == EWOULDBLOCK;
  bool isReplacing = lock >= 0 || errno != ENOENT;
  bool hasCompany = HasCompany(goesOn, isBusy);  // nobody comes now
  int32_t error = isBusy || hasCompany ? int32_t{kFileIsBusy} : made_->TakePlace();
  close(lock);
  if (hasCompany) return made_->JoinLog();
  if (error) return error;
  (void)flock(descriptor(), LOCK_SH | LOCK_NB);  // it may be the old file, with new contents
  if (isReplacing) DeleteResourceFork(path());
  return kNoFileError;
}

bool CreatedFile::HasCompany(bool goesOn, bool isOpen) const {
  struct stat there;
  if (!beginsNew_ || !writesAtEnd() || lstat(path().c_str(), &there) != 0) return false;
  return isOpen || (there.st_size && (goesOn || Names(path(), place_)));
}

void CreatedFile::GiveUpPlace(const std::string& path) {
  struct stat file;
  int lock = place_ >= 0 ? LockToReplace(path) : -1;
  if (lock >= 0 && Names(path, place_) && fstat(place_, &file) == 0 && !file.st_size) unlink(path.c_str());
  close(lock);
  close(std::exchange(place_, -1));
}

bool CreatedFile::Close() {
  if (!IsOpen()) return true;
  bool isThere = made_ ? TakePlace(false) : SyncData();
  bool isClosed = DataFile::Close();
  GiveUpPlace(path());
  made_.reset();
  return isThere && isClosed;
}
}  // namespace qz
