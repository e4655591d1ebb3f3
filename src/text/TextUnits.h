// Text as the engine of the edit fields keeps it: UTF-16 units in the machine's order.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "strings/KOVAstring.h"

namespace qz {
// A text, and whoever owns it: then it can be kept without a copy.
struct TextUnits {
  TextUnits() = default;
  TextUnits(std::u16string_view text) : view(text) {}
  TextUnits(const std::u16string& text) : view(text) {}
  TextUnits(const char16_t* text) : view(text) {}

  std::u16string_view view;
  std::shared_ptr<const char16_t[]> owner;  // null: nobody knows how long the text stays
};

// Bytes of an encoding that can't be converted are read as those of UTF-16, and written so.
TextUnits ConvertStringToUnicode(std::string_view bytes, uint32_t encoding);
string ConvertUnicodeToString(std::u16string_view units, uint32_t encoding);

size_t CountCharacters(std::u16string_view units);  // a pair of units is one

// The first CR or LF from there on; the text's size when there is none.
size_t FindParagraphMark(std::u16string_view text, size_t from);
}  // namespace qz
