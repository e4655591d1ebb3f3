// What the system knows of this process.
#pragma once
#include <cstdint>
#include <string>

namespace qz {
char*** ArgumentValues();  // never null, also below
int32_t* ArgumentCount();

// Opens it with the application that the user chose for it, which lives on by itself.
void OpenWithDesktop(const char* url);

std::string ExecutablePath();  // empty when the system doesn't tell
}  // namespace qz
