// Measuring ours beside the peer that a user would pick instead.
#pragma once
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>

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

// One line, separated by tabs: the work, our time, the peer, its time, and ours divided by the peer's. Below 1 is
// ahead.
inline void Report(const char* work, double ours, const char* peer, double peers) {
  printf("%s\t%.1f ns\t%s\t%.1f ns\t%.2f\n", work, ours, peer, peers, ours / peers);
  fflush(stdout);
}
