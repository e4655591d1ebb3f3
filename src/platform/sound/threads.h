// Threads that work for the application beside its own.
#pragma once
#include <functional>

namespace qz {
// It takes no signals, and nobody waits for its end. False: there can be no more threads.
bool StartThread(std::function<void()> run);
}  // namespace qz
