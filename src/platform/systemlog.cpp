#include "platform/systemlog.h"

#include <paths.h>
#include <syslog.h>
#include <unistd.h>

namespace qz {
bool WriteToSystemLog(const char* identity, int priority, const char* text) {
  static bool isThere;  // for good: when it starts anew, the C library finds it again
  isThere = isThere || access(_PATH_LOG, W_OK) == 0;
  if (!isThere) return false;
  openlog(identity, LOG_PID, LOG_USER);  // each time: others in the process have names of their own
  syslog(priority, "%s", text);
  return true;
}
}  // namespace qz
