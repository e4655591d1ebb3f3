// Measuring ours beside the peer that a user would pick instead.
#pragma once
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <string_view>
#include <vector>

#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

// The best time of several runs, in nanoseconds. What prepares each of them doesn't count.
template <class Prepare, class Work>
double MeasurePrepared(Prepare prepare, Work work) {
  double best = 1e300;
  for (int run = 0; run < 7; ++run) {
    prepare();
    auto start = std::chrono::steady_clock::now();
    work();
    std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    best = std::min(best, taken.count());
  }
  return best;
}

// The same for each repetition.
template <class Work>
double Measure(Work work, int64_t repetitions) {
  auto repeat = [&] {
    for (int64_t i = 0; i < repetitions; ++i) work();
  };
  return MeasurePrepared([] {}, repeat) / static_cast<double>(repetitions);
}

template <class T>
void Keep(T const& value) {  // the compiler must believe that somebody reads it
  asm volatile("" : : "r,m"(value) : "memory");
}

// The time of a search for one name, when all take turns.
template <class Name, class Find>
double MeasureEach(const std::vector<Name>& names, Find find) {
  size_t i = 0;
  return Measure(
      [&] {
        Keep(find(names[i]));
        if (++i == names.size()) i = 0;
      },
      1'000'000);
}

// A text that isn't empty.
inline stringStorage* NewText(std::string_view bytes, uint32_t encoding = kEncodingUnknown) {
  stringStorage* made = RuntimeGetStructureContents(bytes.data(), static_cast<int32_t>(bytes.size()));
  made->encoding = encoding;
  return made;
}

// One line, separated by tabs: the work, our time, the peer, its time, and ours divided by the peer's. Below 1 is
// ahead.
inline void Report(const char* work, double ours, const char* peer, double peers) {
  printf("%s\t%.1f ns\t%s\t%.1f ns\t%.2f\n", work, ours, peer, peers, ours / peers);
  fflush(stdout);
}
