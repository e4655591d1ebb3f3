// The script that the keyboard writes in, by the system's number for it: 0 Roman, 7 Cyrillic.
#pragma once
#include <cstdint>

namespace qz {
int32_t GetKeyScript();             // of the active keyboard layout; 0 also where the display knows none
void SetKeyScript(int32_t script);  // chooses the first layout of that script, if the user has one
}  // namespace qz
