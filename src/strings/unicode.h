// The characters of UTF-8 and UTF-16 text, and their case.
//
// Case is that of one fixed table, up to U+FFFF, the same on every system. Lower case is Unicode's case folding, in
// which all forms of a letter meet; but a sigma at the end of a word stays. Upper case is the lowest of the capitals
// that fold to a character.
//
// UTF-16 text is big-endian, as a `string` holds it; half a unit at its end is no character. Texts are borrowed.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "strings/KOVAstring.h"

namespace qz {
// The byte position that is `count` characters further on, or back; it stays within the text. A character begins at
// every byte that is not 10xxxxxx.
size_t AdvanceUTF8(std::string_view text, size_t position, int64_t count);
size_t BackupUTF8(std::string_view text, size_t position, int64_t count);
size_t CountUTF8(std::string_view text);  // its characters

// Writes the character and a zero byte, at most 5 bytes. The result doesn't count the zero byte; it is 0 for what is
// above 0x1FFFFF.
size_t UTF8Encode(uint32_t codePoint, char* buffer);

// The first character of a text that is not empty. A byte that begins no whole character, or one written longer than it
// needs to be, stands for itself: it decodes to kIllFormed + the byte, which equals no character and has no case.
constexpr uint32_t kIllFormed = 0x200000;
uint32_t UTF8Decode(std::string_view text);
uint32_t UTF8DecodeAndAdvance(std::string_view& text);  // takes the character off the text

// Where a character stands in the case table, as a folded form or as a capital; -1 where it doesn't.
int FindLowerCaseIndex(uint16_t character);
int FindUpperCaseIndex(uint16_t character);

// Greek capitals have two small letters: the micro sign is another mu, sigma has its own form at the end of a word, and
// there is an iota below the line.
constexpr struct { uint16_t letter, other; } kSecondSmallLetters[] = {{0x3BC, 0xB5}, {0x3B9, 0x345}, {0x3C3, 0x3C2}};
uint32_t UnicodeCharToUpper(uint32_t codePoint);
uint32_t UnicodeCharToLower(uint32_t codePoint);
bool IsUnicodeSpace(uint32_t codePoint);

// Whole texts. Ill-formed bytes stay as they are. Capitalizing begins a word at the start and behind white space; its
// first character becomes upper case, the others lower case.
string UTF8ToUpper(std::string_view text);
string UTF8ToLower(std::string_view text);
string UTF8Capitalize(std::string_view text);
string UCS2ToUpper(std::string_view text);
string UCS2ToLower(std::string_view text);
string UCS2Capitalize(std::string_view text);

bool UTF8IsCaseless(std::string_view text);  // no character is in the case table

// -1, 0 or 1 by code points, of UTF-16 text by units. A text comes before those that it begins.
int CompareUnicodeChars(uint32_t a, uint32_t b, bool ignoreCase);
int UTF8StringCompare(std::string_view a, std::string_view b, bool ignoreCase);
int UCS2StringCompare(std::string_view a, std::string_view b, bool ignoreCase);
}  // namespace qz
