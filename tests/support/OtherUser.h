// Two users of the machine. Only root can play them: other tests are skipped.
//
//   if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
//   UserProcess other(kOther, [&] { flock(open(path.c_str(), O_RDONLY), LOCK_EX); });
//   InChild([&] { Become(kUser); ... });
#pragma once
#include <grp.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <functional>

inline constexpr uid_t kUser = 54321, kOther = 54322;
inline constexpr char kNoUsers[] = "only root can become other users";
inline bool CanPlayUsers() { return geteuid() == 0; }

inline void Become(uid_t user) {  // for good
  if (setgroups(0, nullptr) != 0 || setgid(user) != 0 || setuid(user) != 0) abort();
}

// A process of that user, which has done something and keeps what it has open until this ends. It may do more then.
class UserProcess {
 public:
  UserProcess(
      uid_t user, const std::function<void()>& work, const std::function<void()>& then = [] {}) {
    int ends[2];
    if (pipe(ends) != 0) abort();
    process_ = fork();
    if (process_ == 0) {
      Become(user);
      work();
      close(ends[0]), close(ends[1]);
      then();
      for (;;) pause();
    }
    close(ends[1]);
    char none;
    (void)!read(ends[0], &none, 1);  // until it has closed its end
    close(ends[0]);
  }
  ~UserProcess() {
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
  }
  UserProcess(const UserProcess&) = delete;
  UserProcess& operator=(const UserProcess&) = delete;

 private:
  pid_t process_;
};
