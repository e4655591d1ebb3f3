#include "network/LocalAddress.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace qz {
namespace {
const sockaddr* Plain(const sockaddr_un& address) { return reinterpret_cast<const sockaddr*>(&address); }

bool IsSocket(const char* path, struct stat& file) { return lstat(path, &file) == 0 && S_ISSOCK(file.st_mode); }

// Asked with a socket of the wrong kind, which no listener takes for a client.
bool IsAbandoned(const sockaddr_un& address) {
  int asking = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  bool refused = connect(asking, Plain(address), sizeof address) != 0 && errno == ECONNREFUSED;
  if (asking >= 0) close(asking);
  return refused;
}
}  // namespace

std::optional<sockaddr_un> LocalAddress(const std::string& path) {
  sockaddr_un address = {};
  address.sun_family = AF_UNIX;
  if (path.empty() || path.size() >= sizeof address.sun_path || path.find('\0') != path.npos) return {};
  memcpy(address.sun_path, path.c_str(), path.size());
  return address;
}

bool LocalPlace::Take(int descriptor, const sockaddr_un& address) {
  const char* path = address.sun_path;
  struct stat found, now;
  bool isTaken = bind(descriptor, Plain(address), sizeof address) == 0;
  int error = errno;
  if (!isTaken && error == EADDRINUSE && IsSocket(path, found) && IsAbandoned(address) && IsSocket(path, now) &&
      now.st_ino == found.st_ino) {
    unlink(path);
    isTaken = bind(descriptor, Plain(address), sizeof address) == 0;
    error = errno;
  }
  if (isTaken && IsSocket(path, now)) {
    path_ = path;
    device_ = now.st_dev;
    file_ = now.st_ino;
  }
  errno = error;
  return isTaken;
}

void LocalPlace::Leave() {
  struct stat now;
  if (!path_.empty() && IsSocket(path_.c_str(), now) && now.st_dev == device_ && now.st_ino == file_)
    unlink(path_.c_str());
  path_.clear();
}
}  // namespace qz
