// The typed values that engines deliver (qzruntime/database/engine.h): their order, and the conditions of WHERE.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "qzruntime/database/engine.h"
#include "strings/KOVAstring.h"

namespace qz::database {
// The place of each byte of a text in Mac OS Roman: letters in the order of the alphabet, "A", "Ä", "a", "ä", "B".
extern const uint8_t macLexoMap[256];

struct Value {
  uint8_t type = kDBNull;
  std::string_view data;  // as columnValue delivers them
};
bool IsInteger(const Value& value);  // of 16, 32 or 64 bits
bool IsNumber(const Value& value);   // of any type, also a currency
bool IsMoment(const Value& value);   // a date, a time or both
bool IsText(const Value& value);
bool IsBinary(const Value& value);
bool MayBeEmpty(uint8_t type);  // false for numbers, moments and booleans: there an empty text is a null

// 0 for what holds none.
int64_t IntegerOf(const Value& value);  // of an integer, a boolean, and the ten-thousandths of a currency
double DoubleIn(const Value& value);    // of a number; a currency is its amount, and a Single the Double of its text
std::array<int16_t, 6> PartsOf(const Value& value);  // of a moment; a date ends with zeros, and so does a time

// Of a number the shortest that is the same one in its own type, without an exponent as far as people write it so. But
// people don't read what computing leaves behind in the last digits: 24 * 1.1 is 26.4, exactly 26.400000000000002.
string TextOf(const Value& value);
string TextOf(double number);
string ExactTextOf(const Value& value);
string ExactTextOf(double number);

// How a column of that type writes a truth: "1" for "true" among numbers, "true" for "1" where it is one. Any other
// text stays.
string TruthFor(uint8_t type, const string& text);

// Databases hold texts in UTF-8. Bytes without an encoding stay as they are.
string InUTF8(const string& text);
string TextFrom(std::string_view bytes);  // labelled as UTF-8 where that is what they are, else not at all
string NameFrom(stringStorage* name);     // both: names with one label are compared much faster

// The number that a text begins with, behind spaces: "12.50 EUR", "1.234567e+6", and "&hFF" as Val reads it; "true" is
// 1. 0: there is none. Each is exact to the last digit that it has room for; an integer is truncated, and ends at the
// limits of its 64 bits.
double DoubleIn(const string& text);
int64_t IntegerIn(const string& text);
int64_t CurrencyIn(const string& text);
// Whether that leaves out digits that belong to it: "12,50" would be 12, and "$5" 0. Those in words and remarks don't:
// "5 m2" is 5, "12 (3 broken)" 12, and "Info 5" none.
bool LosesDigits(const string& text);

struct Exponent {
  int value = 0;
  size_t size = 0;  // 0: there is none
};
Exponent ExponentAt(std::string_view text);  // that it begins with: 6 in three bytes for "e+6 AND"

// One order of all values: nulls, booleans, numbers of any type, times, dates with and without a time, texts, binaries.
// Values of one kind that are equal may have different types. -1, 0 or 1.
int CompareValues(const Value& a, const Value& b);
int CompareTextValues(std::string_view a, std::string_view b);  // by macLexoMap
uint64_t MarkOf(const Value& value);  // values whose marks differ have the order of their marks
uint64_t HashOf(const Value& value);  // equal values have the same

bool Decide(int order, int32_t operation);  // whether what CompareValues answers meets kDBEqual to kDBNotEqual

// Whether a column's value meets `column operation text`; kDBAnd and kDBOr are the caller's. The text is read as what
// the column holds, and texts are compared byte by byte. Null meets IS NULL alone.
bool Meets(const Value& value, int32_t operation, int32_t fold, const string& text);
string Folded(const string& text, int32_t fold);
bool IsLike(std::string_view text, std::string_view pattern);  // "%" is any text, "_" any character

// "2004-5-6" and "7:30": three numbers between the separators, the missing ones 0. What follows a space is left.
std::optional<std::array<int16_t, 3>> ThreeNumbersIn(std::string_view text, char separator);
}  // namespace qz::database
