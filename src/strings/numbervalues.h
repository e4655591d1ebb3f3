// Numbers that are read from text.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
// As Val. `failed` may be null; it becomes 1 when the text isn't a number as a whole.
double StringValHelper(stringStorage* text, unsigned char* failed);

// Brings a number as the user writes it into the form that Val reads: "1.234,5" becomes "1234.5".
string PlainNumber(const string& text);

// Whether it is a number as Str writes it, with a point in every country.
bool IsAsStrWrites(const string& text);
// What a user has typed, in that form, as PlainAmount (platform/locale.h) reads it; a text that is no number stays as
// it is. With a percent sign, where one may be there, it counts hundredths: "12%" becomes "0.12".
string AmountForPrograms(const string& typed, bool mayHavePercent);

// The number that the digits make, in 32 bits. What is none is passed over, and sets `failed` unless that is null. Base
// 16 has all letters as digits, up to 35 for Z, and callers rely on it.
int32_t ReadDigits(std::string_view digits, uint32_t base, bool* failed = nullptr);
uint32_t DigitValue(char digit);  // 0 to 35; above that it is none
}  // namespace qz
