// Comparing and searching bytes, in no particular encoding.
#pragma once
#include <cstdint>
#include <string_view>

namespace qz {
// -1, 0 or 1. Bytes are ordered by their values, and a text comes before those that it begins.
int ustrcmp(std::string_view a, std::string_view b);

// The same without regard to case. Texts of any encoding come here, so only the letters of ASCII equal their capitals;
// those of Mac Roman stand next to them.
int ustrcmpi(std::string_view a, std::string_view b);
int ustrcmpi(const char* a, const char* b);  // null comes before any text

unsigned char utoupper(unsigned char byte);  // the capital in Mac Roman

// Where the needle first occurs, from 0; -1 where it doesn't, or when either is empty.
int64_t umemcmp(std::string_view haystack, std::string_view needle);
}  // namespace qz
