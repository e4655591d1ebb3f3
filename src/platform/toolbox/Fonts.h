// The installed fonts. A number stands for a family, with all its faces, as long as the process runs.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/toolbox/OSType.h"

namespace qz {
enum FontNumber : int16_t { kSystemFont = 0, kApplicationFont = 1, kSymbolFont = 23 };

// Names are in UTF-8, in any language that the font has one in. Case makes no difference. A family that programs for
// the old system expect finds its substitute.
int16_t GetFNum(std::string_view name);  // 0: there is no such font
std::string GetFontName(int16_t font);   // empty: there is no such number
uint32_t FontToScript(int16_t font);     // the encoding of plain text in it

// Files keep another number, made from the family's name alone: the same on every machine, whatever is installed. A few
// families share one; then the first in the order of a font menu is found again. A number of a font that isn't
// installed is kept: it is written as it was read.
int16_t StoredFontNumber(int16_t font);
int16_t FontOfStoredNumber(int16_t number);

const std::vector<std::string>& GetFontFamilies();  // in the order of a font menu; read once, on the first call

// The faces in which a family was designed: at most one for each of plain, bold, italic and both.
struct FontFace {
  uint8_t face;      // TextFaceBits of QuickDrawText.h
  std::string name;  // "Book", "Bold Oblique"
};
std::vector<FontFace> GetFontFaces(int16_t font);  // none: there is no such font

// Writes the beginning of a table of the font's file, and answers the size of the whole; 0 when there is none.
size_t ATSFontGetTable(int16_t font, OSType table, char* buffer, size_t room);

constexpr int16_t kSystemFontSize = 13, kSmallSystemFontSize = 11;
enum class ThemeFont { kSystem, kSmallSystem };
struct ThemeFontInfo {
  std::string name;
  int16_t size;
  uint8_t face;
};
ThemeFontInfo GetThemeFont(ThemeFont font);
}  // namespace qz
