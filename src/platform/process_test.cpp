#include "platform/process.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

#include "platform/clock.h"
#include "platform/wait.h"
#include "qzruntime/application/RuntimeMain.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

volatile sig_atomic_t handled;

TEST(FailedWrites, AreErrorsAndEndNobody) {
  TestFolder folder;
  std::string desktop = folder.Write("xdg-open", "#!/bin/sh\n/bin/grep SigIgn /proc/self/status >\"$1\"\n");
  chmod(desktop.c_str(), 0700);
  Ended ended = InChild([&] {
    RuntimeInit();
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    close(ends[0]);
    EXPECT_EQ(write(ends[1], "x", 1), -1);
    EXPECT_EQ(errno, EPIPE);

    rlimit limit, small = {4, RLIM_INFINITY};
    getrlimit(RLIMIT_FSIZE, &limit);
    small.rlim_max = limit.rlim_max;
    FILE* file = fopen((folder / "file").c_str(), "w");
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(write(fileno(file), "longer", 6), 4);
    EXPECT_EQ(write(fileno(file), "longer", 6), -1);
    EXPECT_EQ(errno, EFBIG);
    setrlimit(RLIMIT_FSIZE, &limit);
    fclose(file);

    // Programs that we start end by such a write, as they expect.
    setenv("PATH", folder.path().c_str(), 1);
    OpenWithDesktop((folder / "signals").c_str());
    for (Clock::Span end = Clock::Now() + 10s; !folder.Read("signals").ends_with("\n") && Clock::Now() < end;)
      SleepUntil(Clock::Now() + 1ms);
    uint64_t ignored = strtoull(folder.Read("signals").substr(7).c_str(), nullptr, 16);
    EXPECT_EQ(ignored & (1ull << (SIGPIPE - 1) | 1ull << (SIGXFSZ - 1)), 0u);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

// A set-uid program of root's, as another user runs it.
TEST(Process, OpensAddressesAsItsCaller) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  TestFolder folder;
  const std::string desktop = folder.Write("xdg-open", "#!/bin/sh -p\n/bin/grep -h id: /proc/self/status >\"$1\"\n");
  ASSERT_EQ(chmod(folder.path().c_str(), 0777) | chmod(desktop.c_str(), 0755), 0);
  const Ended ended = InChild([&] {
    ASSERT_EQ(setgroups(0, nullptr) | setresgid(kUser, 0, 0) | setresuid(kUser, 0, 0), 0);
    setenv("PATH", folder.path().c_str(), 1);
    OpenWithDesktop((folder / "rights").c_str());
    for (Clock::Span end = Clock::Now() + 10s; !folder.Read("rights").ends_with("\n") && Clock::Now() < end;)
      SleepUntil(Clock::Now() + 1ms);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  const std::string all = "\t54321\t54321\t54321\t54321\n";
  EXPECT_NE(folder.Read("rights").find("Uid:" + all + "Gid:" + all), std::string::npos) << folder.Read("rights");
}

// The application's handler interrupts what waits for the start.
TEST(Process, StartsProgramsOfAnApplicationThatHearsOfChildren) {
  struct sigaction before, own{};
  own.sa_handler = [](int) {};
  sigaction(SIGCHLD, &own, &before);
  for (int i = 0; i < 50; ++i) {
    EXPECT_TRUE(StartProgram("/bin/true"));
    EXPECT_FALSE(StartProgram("/etc/passwd"));
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "nobody is left behind";
  }
  sigaction(SIGCHLD, &before, nullptr);
}

TEST(FailedWrites, AreLeftToTheApplicationsHandler) {
  Ended ended = InChild([] {
    signal(SIGPIPE, [](int) { handled = 1; });
    RuntimeInit();
    raise(SIGPIPE);
    EXPECT_TRUE(handled);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}
}  // namespace
}  // namespace qz
