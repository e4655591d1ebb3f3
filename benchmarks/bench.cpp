// Ours beside its peers, a line for each piece of work, separated by tabs: the work, our time, the peer, its time, and ours
// divided by the peer's. Below 1 is ahead.
#include "bench.h"
#include <cstdio>

void BenchObjects();
void BenchStrings();
void BenchMaps();

void Report(const char* work, double ours, const char* peer, double peers) {
  printf("%s\t%.1f ns\t%s\t%.1f ns\t%.2f\n", work, ours, peer, peers, ours / peers);
  fflush(stdout);
}

int main() {
  BenchObjects();
  BenchStrings();
  BenchMaps();
}
