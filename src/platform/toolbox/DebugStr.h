// The system's messages for developers.
#pragma once
#include <cstdio>
#include <string>

namespace qz {
inline void DebugStr(const std::string& text) { fprintf(stderr, "%s\n", text.c_str()); }
}  // namespace qz
