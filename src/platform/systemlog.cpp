#include "platform/systemlog.h"

#include <paths.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <syslog.h>
#include <unistd.h>

#include <cerrno>

namespace qz {
static bool IsSomebodyThere() {  // whoever writes it may have gone, and left the file
  const sockaddr_un log{AF_UNIX, _PATH_LOG};
  const int caller = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  const bool isThere =
      connect(caller, reinterpret_cast<const sockaddr*>(&log), sizeof log) == 0 || errno == EPROTOTYPE;  // a stream
  close(caller);
  return isThere;
}

bool WriteToSystemLog(const char* identity, int priority, const char* text) {
  static bool isThere;  // for good: when it starts anew, the C library finds it again
  isThere = isThere || IsSomebodyThere();
  if (!isThere) return false;
  openlog(identity, LOG_PID, LOG_USER);  // each time: others in the process have names of their own
  syslog(priority, "%s", text);
  return true;
}
}  // namespace qz
