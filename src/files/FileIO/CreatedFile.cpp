#include "files/FileIO/CreatedFile.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <utility>
#include <vector>

#include "files/FileIO/ResourceForks.h"
#include "files/FolderItemImp/colonpaths.h"
#include "files/FolderItemImp/filework.h"
#include "platform/locking.h"
#include "platform/ownership.h"
#include "runtime/ClassLib/RuntimeThread.h"

namespace qz {
using namespace std::chrono_literals;
namespace {
bool IsInProc(const std::string& path) {
  struct statfs disk;
  return statfs(FolderOf(path).c_str(), &disk) == 0 && disk.f_type == PROC_SUPER_MAGIC;
}

// Where a file of that name lies, also when the last link leads to nothing yet. The links in /proc lead to what a
// program has open, whatever its name: there it ends, and at a link that somebody else may have put there.
std::string BehindLinks(std::string path) {
  char target[PATH_MAX];
  ssize_t length;
  for (int links = 0; links < 40 && (length = readlink(path.c_str(), target, sizeof target)) > 0; ++links) {
    if (IsInProc(path) || IsPlanted(path)) break;
    const std::string next(target, static_cast<size_t>(length));
    path = next.starts_with('/') ? next : ChildPath(FolderOf(path), next);
  }
  return path;
}

std::vector<CreatedFile*>& Saves() {  // over an old text
  static auto& files = *new std::vector<CreatedFile*>;
  return files;
}
}  // namespace

void ShareEnd(const std::string& named) {
  const std::string path = BehindLinks(named);
  const int number = atoi(path.c_str() + path.rfind('/') + 1);
  if (IsInProc(path) && Names(path, number)) fcntl(number, F_SETFL, fcntl(number, F_GETFL) | O_APPEND);
}

CreatedFile::~CreatedFile() {
  std::erase(Saves(), this);
  if (IsCutShort(false))
    KeepOldText();
  else
    Close();
}

bool CreatedFile::Create(const std::string& named, OSType type, OSType creator) {
  const std::string path = BehindLinks(named);
  SettleFiles(LookAt::kOthers);
  if (IsStillWritten(path)) return Fail(kFileIsBusy);
  DeleteUnfinished(FolderOf(path));
  struct stat old;
  FileAttributes attributes;
  place_ = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  const int32_t error = place_ >= 0 ? int32_t{kNoFileError} : FileErrorFrom(errno);
  beginsNew_ = true;
  if (error && stat(named.c_str(), &old) == 0) {
    if (S_ISDIR(old.st_mode)) return Fail(kIsAFolder);
    if (!S_ISREG(old.st_mode))  // a device, a pipe
      return IsPlanted(path) ? Fail(kFileIsLocked)
                             : Open(named, S_ISFIFO(old.st_mode) ? Access::kWrite : Access::kReadWrite);
    if (IsInProc(path)) {  // as /dev/stdout, where it leads to a file
      ShareEnd(named);
      return OpenLog(named, type, creator);
    }
    if (qz::IsOpen(old)) return Fail(kFileIsBusy);
    if (const int32_t reason = WhyItStays(path)) return Fail(reason);
    int lock = LockToReplace(path);
    if (lock < 0 && errno == EWOULDBLOCK) return Fail(kFileIsBusy);
    if (lock >= 0) close(lock);
    beginsNew_ = !old.st_size;
    attributes = ReadAttributes(path);
    if (!attributes.creationDate) attributes.creationDate = CreationDateOf(AT_FDCWD, path.c_str());
  } else if (error && !(error == kNameIsTaken && errno == ENOENT)) {  // else who had the name has just gone
    return Fail(error);
  }
  auto made = std::make_unique<NewFile>(path);
  if (made->error()) return GiveUpPlace(path), Fail(made->error());
  Adopt(made->ReleaseFork(), path);
  made_ = std::move(made);
  SetAttributes(attributes, type, creator);
  ArriveAtTheEnd();
  begun_ = Clock::Coarse();
  SettleLater(path, descriptor(), !beginsNew_);
  if (!beginsNew_) {
    Saves().push_back(this);
    running.saves = true;
    codeEnds = RememberHowCodeEnds;
  }
  return true;
}

int32_t CreatedFile::Deliver(bool goesOn) {
  if (!made_) return kNoFileError;
  Withdraw();
  bool isWhole = FlushBuffer() && (!lastError() || lastError() == kReadAtEnd);
  if (!isWhole) return lastError();
  int32_t error = made_->Complete();
  if (!error) error = HasCompany(goesOn, false) ? made_->JoinLog() : Replace(goesOn);
  if (error) return error;
  made_.reset();
  close(std::exchange(place_, -1));
  isInPlace_ = true;
  hasLines_ = writesAtEnd();
  looks_ = 0;
  untilLook_ = 1;
  return kNoFileError;
}

int32_t CreatedFile::Replace(bool goesOn) {
  int lock = LockToReplace(path());
  bool isBusy = lock < 0 && errno == EWOULDBLOCK;
  bool isReplacing = lock >= 0 || errno != ENOENT;
  bool hasCompany = HasCompany(goesOn, isBusy);  // nobody comes now
  int32_t error = isBusy || hasCompany ? int32_t{kFileIsBusy} : made_->TakePlace(lock);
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
  const bool isFree = place_ >= 0 && flock(place_, LOCK_EX | LOCK_NB) == 0;  // nobody has begun a log in it
  if (isFree && Names(path, place_) && fstat(place_, &file) == 0 && !file.st_size) unlink(path.c_str());
  close(std::exchange(place_, -1));
}

bool CreatedFile::Close() {
  if (!IsOpen()) return true;
  Withdraw();
  bool isThere = made_ ? Note(Deliver(false)) : SyncData();
  bool isClosed = DataFile::Close();
  GiveUpPlace(path());
  made_.reset();
  return isThere && isClosed;
}

void CreatedFile::Arrive() {
  if (IsCutShort(true)) KeepOldText();
  Deliver(true);
  DataFile::Arrive();
}

bool CreatedFile::IsCutShort(bool processEnds) const {
  if (beginsNew_ || !made_ || isLog_) return false;
  const RunningCode* code = FindRunningCode(code_);
  if (!code) return codeWasCutShort_;
  if (code->endsItself) return false;
  if (processEnds) return code == &running ? code->isAbandoned : code->outer != nullptr;  // the main level just waits
  const void* exception = code->Leaving();
  return exception && exception != leaving_;
}

void CreatedFile::RememberHowCodeEnds() {
  for (CreatedFile* file : Saves())
    if (file->code_ == running.number) file->codeWasCutShort_ = running.isAbandoned || file->IsCutShort(false);
}

// ---- Writing ----

// Numbers and bytes come by the million, and then even the clock can be felt: so most writes do nothing else.
bool CreatedFile::WriteData(const void* buffer, uint32_t count) {
  if (running.number == writer_ && --untilLook_) [[likely]]
    return DataFile::WriteData(buffer, count);
  writer_ = running.number;
  untilLook_ = 1;
  return isInPlace_ ? WriteInPlace(buffer, count) : WriteToNew(buffer, count);
}

bool CreatedFile::WriteToNew(const void* buffer, uint32_t count) {
  const bool isOwnCode = writer_ == code_;
  if (made_ && !isOwnCode && IsCutShort(false)) isLog_ = true;
  if (!DataFile::WriteData(buffer, count)) return false;
  if (++looks_ > 1000) untilLook_ = 8;
  if (isOwnCode && !beginsNew_) untilLook_ = UINT32_MAX;  // until other code writes
  // Without an old text nothing is lost if who works on for that long is saving all the same.
  if (IsWaiting() && (isOwnCode ? beginsNew_ && Clock::Coarse() - begun_ > 2s : IsLog())) Settle();
  return true;
}

// To bring each line to the system takes ten times as long as to write it, but a hundred in this time are nothing.
bool CreatedFile::IsLineCheap() {
  if (looks_ >= 100 && Clock::Coarse() - begun_ > 50ms) begun_ = Clock::Coarse(), looks_ = 0;
  return ++looks_ <= 100;
}
bool CreatedFile::WriteInPlace(const void* buffer, uint32_t count) {
  if (!DataFile::WriteData(buffer, count)) return false;
  const char last = count ? static_cast<const char*>(buffer)[count - 1] : '\0';
  const bool isLine = hasLines_ && (last == '\r' || last == '\n');
  if (isLine && IsLineCheap() && FlushBuffer()) return true;
  ArriveLater();
  if (!hasLines_) untilLook_ = UINT32_MAX;  // until it has arrived
  return true;
}

void CreatedFile::Settle() {
  made_ ? void(Deliver(true)) : void(FlushBuffer());
  untilLook_ = 1;
}

uint64_t CreatedFile::CountWrites() const {
  // While the user reads of an exception that nobody caught, what it cut short must not pass for a log.
  return IsCutShort(false) ? 0 : DataFile::CountWrites();
}
bool CreatedFile::IsLog() const {
  const bool isLeftOpen =
      code_ ? !FindRunningCode(code_) : writer_ != 0;  // the main level waits for whoever writes now
  return isLeftOpen && CountWrites();
}
void CreatedFile::KeepOldText() {
  Withdraw();
  made_.reset();
}
}  // namespace qz
