// A file by whose lock programs of one user exclude each other.
#pragma once
#include <string>
#include <string_view>

namespace qz {
class LockFile {
 public:
  // One for each user and name. Without a name there is no file: nobody else could have it.
  explicit LockFile(std::string_view name);
  ~LockFile();  // deletes the file, unless somebody holds it
  LockFile(const LockFile&) = delete;
  LockFile& operator=(const LockFile&) = delete;

  static bool IsName(std::string_view name);  // of a file in that folder, and of nothing elsewhere

  enum Answer { kLocked, kHeldByAnother, kFailed };  // the last one also for another user's file
  Answer TryLock();
  void Unlock();

 private:
  std::string path_;
  int descriptor_ = -1;  // open while this holds the lock
};
}  // namespace qz
