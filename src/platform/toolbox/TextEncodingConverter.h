// Texts from one encoding into another.
//
// Encodings go by the codes of the Text Encoding Converter: the character set in the low 16 bits and, for Unicode (sets
// 0x100 to 0x1FF), its form in bits 26 to 29. Variants of a set (bits 16 to 25) are read as the set itself.
#pragma once
#include <bit>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace qz {
// UTF-16 in this machine's byte order, as foreign functions take it. In a `string` UTF-16 is big-endian.
constexpr uint32_t kHostUTF16 = std::endian::native == std::endian::big ? 0x10000100 : 0x14000100;

bool CanConvertText(uint32_t from, uint32_t to);

// Whether ASCII characters are their own bytes there, and no other character is made of bytes below 0x80 alone. So it
// is in UTF-8 and the usual sets, but not in UTF-16 or in the mail encodings, which switch sets.
bool ContainsASCII(uint32_t encoding);

// Converts the whole text and answers its length in bytes in the other encoding; nothing when there is no such
// conversion. The buffer receives as much as it has room for; a null one only measures. What is malformed becomes
// U+FFFD, and what the other encoding lacks becomes the loss byte.
std::optional<size_t> ConvertText(std::string_view text, uint32_t from, uint32_t to, char* buffer, size_t room,
                                  char lossByte = '?');

std::u16string ToUTF16(std::string_view utf8);
std::u16string UnitsOf(char32_t character);          // two of them above U+FFFF
char32_t TakeCharacter(std::u16string_view& units);  // the first one, off a text that isn't empty
constexpr bool IsFirstHalf(char16_t unit) { return (unit & 0xFC00) == 0xD800; }  // of such two
constexpr bool IsSecondHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }
std::u16string ComposeText(std::u16string_view text);  // letters and their accents as one character, where there is one

// An upper bound for the result of ConvertText; 0 when there is no such conversion.
size_t LongestConversion(size_t length, uint32_t from, uint32_t to);

// The parts of a code, and the code of parts.
constexpr uint32_t CreateTextEncoding(uint32_t base, uint32_t variant, uint32_t format) {
  return (base & 0xFFFF) | (variant & 0x3FF) << 16 | (format & 15) << 26;
}
constexpr uint32_t GetTextEncodingBase(uint32_t code) { return code & 0xFFFF; }
constexpr uint32_t GetTextEncodingVariant(uint32_t code) { return code >> 16 & 0x3FF; }
constexpr uint32_t GetTextEncodingFormat(uint32_t code) { return code >> 26 & 15; }
constexpr bool IsUnicodeBase(uint32_t base) { return base >= 0x100 && base <= 0x1FF; }

// The names that e-mail and the web use, regardless of case.
std::optional<uint32_t> TECGetTextEncodingFromInternetName(const char* name);
const char* TECGetTextEncodingInternetName(uint32_t code);  // null: it has none
}  // namespace qz
