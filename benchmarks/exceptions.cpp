// Raising and catching through ten functions that clean up, beside C++ exceptions.
#include <stdexcept>

#include "bench.h"
#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace {
// An exception raised in the innermost of ten nested calls passes through every level to a catcher
// outside, once with the runtime's handlers and once with C++ unwinding. Ours and Peers are the
// catchers. Compiled and Throwing count their depth down from kFunctions to 1, where the raise
// happens, and noinline keeps the levels as real calls.
constexpr int64_t kRepetitions = 20'000;
constexpr int kFunctions = 10;
int cleanedUp;

// As the compiler emits it.
template <int depth>
__attribute__((noinline)) void Compiled() {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  if constexpr (depth == 1)
    RaiseOutOfBoundsException();
  else
    Compiled<depth - 1>();
  RuntimeCloseHandler(&h);
  // The handler of this level is closed first, so that raising again reaches the one opened by the
  // caller.
  if (h.caught) RuntimeReraiseException(h.caught);
  ++cleanedUp;
  RuntimeUnlockObject(h.caught);
}
void Ours() {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  Compiled<kFunctions>();
  RuntimeCloseHandler(&h);
  RuntimeUnlockObject(h.caught);
}

struct Holder {
  // The destructor gives each C++ frame something to run while unwinding, ten increments for one
  // call of Peers.
  ~Holder() { ++cleanedUp; }
};
template <int depth>
__attribute__((noinline)) void Throwing() {
  Holder holder;
  if constexpr (depth == 1)
    throw std::out_of_range("index");
  else
    Throwing<depth - 1>();
}
void Peers() {
  try {
    Throwing<kFunctions>();
  } catch (const std::out_of_range&) {
  }
}
}  // namespace

void BenchExceptions() {
  Report("raise and catch through ten functions", Measure(Ours, kRepetitions), "C++ exception",
         Measure(Peers, kRepetitions));
  Keep(cleanedUp);
}
