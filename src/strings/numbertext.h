// Numbers as text and back, the same in every locale. Texts that are made here are ASCII.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "strings/KOVAstring.h"

namespace qz {
string ultoa(int32_t number);
string ulltoa(int64_t number);
string uulltoa(uint64_t number);
string ultohexa(uint32_t number);  // always eight digits: "000000FF"

// The value at the beginning of a text, behind spaces and a sign; 0 when there is none. uatol wraps at 32 bits.
int32_t uatol(std::string_view text);
double uatod(std::string_view text);

// The decimal text of a number:
//   kFloating  "-1.50e+3"   `digits` significant digits, at least one
//   kFixed     "-1500.00"   `digits` digits behind the point
// Rounded to nothing, it has no sign. What is no number is "NaN", "INF" or "-INF".
enum class DecimalStyle { kFloating, kFixed };
std::string FormatDecimal(double number, DecimalStyle style, int digits);

void DropLastZeros(std::string& decimal);  // of a fraction: "2.50" becomes "2.5", "3.00" becomes "3"

// With up to seven digits behind the point: "2.5", "3". Beyond a million it is "1.234567e+6" where that is allowed.
string udtoa(double number, bool scientificAllowed);
}  // namespace qz
