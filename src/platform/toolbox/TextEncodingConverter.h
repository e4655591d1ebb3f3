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

// The parts of a code, and the code of parts.
constexpr uint32_t CreateTextEncoding(uint32_t base, uint32_t variant, uint32_t format) {
  return (base & 0xFFFF) | (variant & 0x3FF) << 16 | (format & 15) << 26;
}
constexpr uint32_t GetTextEncodingBase(uint32_t code) { return code & 0xFFFF; }
constexpr uint32_t GetTextEncodingVariant(uint32_t code) { return code >> 16 & 0x3FF; }
constexpr uint32_t GetTextEncodingFormat(uint32_t code) { return code >> 26 & 15; }
constexpr bool IsUnicodeBase(uint32_t base) { return base >= 0x100 && base <= 0x1FF; }

bool CanConvertText(uint32_t from, uint32_t to);

// Whether bytes can mean something else behind others: in the mail encodings, ISO 2022, HZ and UTF-7. A part of such a
// text is none.
constexpr bool SwitchesSets(uint32_t encoding) {
  const uint32_t set = GetTextEncodingBase(encoding);
  return IsUnicodeBase(set) ? GetTextEncodingFormat(encoding) == 1 : (set & 0xFF00) == 0x800 || set == 0xA05;
}

// Whether ASCII characters are their own bytes there, and no other character is made of bytes below 0x80 alone. So it
// is in UTF-8 and the usual sets, but not in UTF-16, the mail encodings, Symbol and Dingbats.
constexpr bool ContainsASCII(uint32_t encoding) {
  const uint32_t set = GetTextEncodingBase(encoding);
  if (IsUnicodeBase(set)) return GetTextEncodingFormat(encoding) == 2;
  return !SwitchesSets(encoding) && set != 33 && set != 34;
}

// Whether some characters have three or four bytes beside ASCII: in GB18030 and in the Japanese and Taiwanese EUC.
constexpr bool HasLongCharacters(uint32_t encoding) {
  const uint32_t set = GetTextEncodingBase(encoding);
  return set == 0x632 || set == 0x920 || set == 0x931;
}

// Passes so many characters of a text whose encoding doesn't switch sets, or all where there are fewer: then the number
// changes. Answers their bytes. What is malformed counts as what ConvertText makes of it.
size_t SkipCharacters(std::string_view text, uint32_t encoding, int64_t& count);

// Converts the whole text and answers its length in bytes in the other encoding; nothing when there is no such
// conversion. The buffer receives as much as it has room for; a null one only measures. What is malformed becomes
// U+FFFD. For a letter that the other encoding lacks, another form of it or a similar character is written, and the
// loss byte only where there is none; where that is 0, always.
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

// The names that e-mail and the web use, regardless of case.
std::optional<uint32_t> TECGetTextEncodingFromInternetName(const char* name);
const char* TECGetTextEncodingInternetName(uint32_t code);  // null: it has none
}  // namespace qz
