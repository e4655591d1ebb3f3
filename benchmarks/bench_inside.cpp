// What no exported function offers yet, measured from inside the library.
#include "bench.h"

void BenchEncodings();
void BenchEvents();

int main() {
  BenchEncodings();
  BenchEvents();
}
