// Language threads, as far as start-up asks for them.
#pragma once
#include <cstdint>

namespace qz {
// Bounds the running thread's stack. `top` is where it begins; null: here.
void InitStackChecker(int32_t size, const void* top);
}  // namespace qz
