// Measuring ours beside the peer that a user would pick instead.
#pragma once
#include <algorithm>
#include <chrono>
#include <cstdint>

// The best time of several runs, in nanoseconds for each repetition.
template <class Work>
double Measure(Work work, int64_t repetitions) {
  double best = 1e300;
  for (int run = 0; run < 7; ++run) {
    auto start = std::chrono::steady_clock::now();
    for (int64_t i = 0; i < repetitions; ++i) work();
    std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    best = std::min(best, taken.count() / static_cast<double>(repetitions));
  }
  return best;
}

template <class T>
void Keep(T const& value) {  // the compiler must believe that somebody reads it
  asm volatile("" : : "r,m"(value) : "memory");
}

// One line: the work, our time, the peer's name, its time, ours divided by the peer's.
void Report(const char* work, double ours, const char* peer, double peers);
