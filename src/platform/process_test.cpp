#include "platform/process.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

#include "platform/clock.h"
#include "platform/wait.h"
#include "qzruntime/application/RuntimeMain.h"
#include "support/InChild.h"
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
