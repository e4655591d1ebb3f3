// What the characters of a script's texts are: their case, their blanks, their order.
//
// Each text comes with its encoding; kEncodingUnknown stands for the current font's script. Bytes that make no
// character there, and texts of encodings that nobody knows, are read as ASCII, their bytes from 0x80 as neither
// letters nor blanks. UTF-8 and UTF-16 texts have functions of their own and don't come here.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace qz {
uint32_t GetApplicationTextEncoding();                   // Mac Roman, in which every byte is a character
uint32_t FontNameToEncoding(std::string_view fontName);  // kEncodingUnknown when there is no such font
uint32_t FontScript();                                   // the encoding of the current port's font

void FillParseTable(uint8_t (&leadBytes)[256], uint32_t encoding);  // 1 where a byte begins a character of two, else 0

// In place. A character keeps its number of bytes: one whose other case would need more or fewer stays as it is.
void UppercaseText(char* text, size_t length, uint32_t encoding);
void LowercaseText(char* text, size_t length, uint32_t encoding);
void TitlecaseText(char* text, size_t length, uint32_t encoding);  // upper case at the start and behind blanks only

struct CharacterClass {
  bool blank;  // white space
  bool letter;
  bool upper;  // an upper-case letter
};
CharacterClass CharacterType(std::string_view character, uint32_t encoding);  // of one or two bytes

bool IsWordCharacter(char32_t character);  // a letter, a digit or what belongs to one, in any script

// -1, 0 or 1 in the order in which people look words up: letters first, then accents, then case. Only texts of the same
// bytes are equal.
int CompareText(std::string_view first, std::string_view second, uint32_t encoding);
}  // namespace qz
