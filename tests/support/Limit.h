// What a process may have of something, such as RLIMIT_FSIZE, until the end of the scope.
#pragma once
#include <sys/resource.h>
#include <unistd.h>

class Limit {
 public:
  Limit(int resource, rlim_t most) : resource_(resource) {
    getrlimit(resource_, &old_);
    const rlimit changed{most, old_.rlim_max};
    setrlimit(resource_, &changed);
  }
  ~Limit() { setrlimit(resource_, &old_); }
  Limit(const Limit&) = delete;
  Limit& operator=(const Limit&) = delete;

  static rlim_t OpenFiles() {  // with this limit of RLIMIT_NOFILE no other can be opened
    int next = dup(0);
    close(next);
    return static_cast<rlim_t>(next);
  }

 private:
  int resource_;
  rlimit old_;
};
