// Numbers as people read them.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
// Lays a number out by a format of the language: "#" and "0" are places for digits, "," groups them, "%" counts
// hundredths, "E" asks for an exponent, "+" and "-" show the sign. Up to three sections, closed by ";", serve positive
// and negative numbers and zero. Other characters need a "\" before them.
string FormatNumber(double number, const string& format);
bool HasPercentSign(const string& format);  // that counts hundredths

// With so many significant digits: "1234.5". By itself it becomes "1.234500e+7" above a million and below a hundred
// thousandth.
enum class NumberForm { kAutomatic, kFloating, kFixed };
string doubleStr(double number, NumberForm form = NumberForm::kAutomatic, int digits = 7);
string localizedDoubleStr(double number);         // with the user's decimal separator
string WithUsersSeparator(const string& number);  // the same for a text with a point: "1,5" for "1.5"

// The user's own, in UTF-8. Any may be null.
void GetDigitSeparators(string* group, string* decimal, string* date, string* time);
}  // namespace qz
