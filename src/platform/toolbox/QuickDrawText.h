// Text the plain way: bytes in the encoding of the port's font (FontScript in Script.h), one glyph after another, each
// as wide as it always is. TextLayout.h has everything better.
#pragma once
#include <cstddef>
#include <string_view>

#include "platform/toolbox/QuickDraw.h"

namespace qz {
enum TextFaceBits : uint8_t {
  kBold = 1,
  kItalic = 2,
  kUnderline = 4,
  kCondense = 32,
  kExtend = 64
};  // others: ignored

struct PortText {
  int16_t font = 0;  // a number of Fonts.h
  int16_t size = 0;  // in points; 0: 12
  uint8_t face = 0;
  int16_t mode = kSrcOr;  // or kSrcBic; kSrcCopy also paints the back colour behind
  bool operator==(const PortText&) const = default;
};
PortText GetPortText();  // of the current port
void SetPortText(const PortText& text);
void TextFont(int16_t font);
void TextSize(int16_t size);
void TextFace(uint8_t face);
void TextMode(int16_t mode);

struct FontInfo {  // in points
  int16_t ascent, descent, widMax, leading;
};
FontInfo GetFontInfo();

void DrawText(std::string_view text);  // from the pen, on its baseline; the pen moves to the end
int TextWidth(std::string_view text);

// How many bytes of a paragraph fit on its first line, with the blanks behind the last word; at least one character.
size_t StyledLineBreak(std::string_view text, int width);
}  // namespace qz
