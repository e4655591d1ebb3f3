// Numbers that are read from text.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
// As Val. `failed` may be null; it becomes 1 when the text isn't a number as a whole.
double StringValHelper(stringStorage* text, unsigned char* failed);
}  // namespace qz
