// What the system knows of this process.
#pragma once
#include <cstdint>
#include <string>

namespace qz {
char*** ArgumentValues();  // never null, also below
int32_t* ArgumentCount();

std::string ExecutablePath();  // empty when the system doesn't tell
}  // namespace qz
