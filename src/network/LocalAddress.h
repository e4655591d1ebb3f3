// The place of a local socket in the file system. Only the side that listens owns the file there: it goes when that
// side stops listening, and nobody else deletes it.
#pragma once
#include <sys/types.h>
#include <sys/un.h>

#include <optional>
#include <string>

namespace qz {
std::optional<sockaddr_un> LocalAddress(const std::string& path);  // none: no path, or too long

class LocalPlace {
 public:
  LocalPlace() = default;
  ~LocalPlace() { Leave(); }
  LocalPlace(const LocalPlace&) = delete;
  LocalPlace& operator=(const LocalPlace&) = delete;

  // Binds the descriptor there, also where a crash has left the socket of a process that is gone. False and errno: it
  // failed.
  bool Take(int descriptor, const sockaddr_un& address);
  void Leave();  // also where nothing was taken

 private:
  std::string path_;
  dev_t device_ = 0;
  ino_t file_ = 0;
};
}  // namespace qz
