#include "support/InChild.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "support/Alerts.h"

namespace {
constexpr int kFailed = 99;
constexpr unsigned kLongestRun = 120;  // seconds

// Pango looks for fonts in threads, and doesn't wait for each. A thread that works during a fork is missing in the
// child: there its memory has leaked, and what it had locked stays locked.
void WaitForOtherThreads() {
  auto count = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
  constexpr int kLongest = 10000;  // milliseconds
  for (int waited = 0; count() > 1; ++waited) {
    if (waited == kLongest) return void(ADD_FAILURE() << "a thread still works: the child would lack it");
    usleep(1000);
  }
}

[[noreturn]] void Run(const std::function<void()>& run) {
  alarm(kLongestRun);
  AnswerAlerts(0);
  atexit([] {  // comes after what the function registers
    if (!testing::Test::HasFailure()) return;
    fflush(nullptr);
    _exit(kFailed);
  });
  run();
  exit(0);
}

std::string Contents(FILE* file) {
  rewind(file);
  std::string all;
  char piece[4096];
  while (size_t count = fread(piece, 1, sizeof piece, file)) all.append(piece, count);
  fclose(file);
  return all;
}
}  // namespace

Ended InChild(const std::function<void()>& run) {
  FILE* output = tmpfile();
  FILE* errors = tmpfile();
  fflush(nullptr);
  WaitForOtherThreads();
  pid_t child = fork();
  if (child == 0) {
    dup2(fileno(output), STDOUT_FILENO);
    dup2(fileno(errors), STDERR_FILENO);
    Run(run);
  }
  int status = 0;
  waitpid(child, &status, 0);
  Ended ended = {WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status), Contents(output),
                 Contents(errors)};
  if (ended.status == kFailed) ADD_FAILURE() << ended.output << ended.errors;
  return ended;
}

void RunSeeds(const std::function<void(uint32_t seed)>& run) {
  const char* chosen = getenv("QZ_SEED");
  const uint32_t first = chosen ? static_cast<uint32_t>(strtoul(chosen, nullptr, 10)) : 1;
  for (uint32_t seed = first; seed < first + (chosen ? 1 : 4); ++seed) {
    const Ended ended = InChild([&] { run(seed); });
    EXPECT_EQ(ended.status, 0) << "QZ_SEED=" << seed << "\n" << ended.output << ended.errors;
  }
}
