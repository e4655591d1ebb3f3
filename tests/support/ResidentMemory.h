// How much memory the process takes from the system, in MB. Leave such tests out with the address sanitizer
// (__SANITIZE_ADDRESS__), as it keeps what has been released.
#pragma once
#include <unistd.h>

#include <fstream>

inline int64_t ResidentMemory() {
  int64_t all = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> all >> resident;
  return resident * sysconf(_SC_PAGESIZE) >> 20;
}
