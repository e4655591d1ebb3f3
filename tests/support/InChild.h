// For tests of what ends the application, or changes it for good.
#pragma once
#include <cstdint>
#include <functional>
#include <string>

struct Ended {
  int status;          // as a shell tells it: 128 and the signal's number when one ended it
  std::string output;  // what it wrote to standard output
  std::string errors;  // and to standard error: alerts too, since no display is there
};

// Runs the function in a process of its own and waits for its end. Where the function returns, the process exits with
// 0, as a program does whose main returns. Expectations that fail in there fail the test.
Ended InChild(const std::function<void()>& run);

// Runs a random program four times, each in a process of its own, or only once with the seed QZ_SEED.
void RunSeeds(const std::function<void(uint32_t seed)>& run);
