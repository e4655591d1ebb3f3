#include "graphics/KovaCoreGraphics.h"

#include <algorithm>

#include "platform/toolbox/TextEncodingConverter.h"
#include "strings/unicode.h"

namespace qz {
namespace {
char16_t SignFor(char16_t character) {
  switch (character) {
    case '\t':
    case '\n':
    case '\r':
      return character;
    case 0x05:
      return 0x21E7;  // the Shift key
    case 0x06:
      return 0x2303;  // Control
    case 0x07:
      return 0x2325;  // Option
    case 0x11:
      return 0x2318;  // Command
    default:
      return character < ' ' ? 0x2400 + character : character;
  }
}
}  // namespace

std::u16string ToUniChars(std::string_view text, uint32_t encoding) {
  if (!CanConvertText(encoding, kHostUTF16)) encoding = kASCII;
  if (encoding == kUTF16) text.remove_suffix(text.size() % 2);
  std::u16string units(LongestConversion(text.size(), encoding, kHostUTF16) / 2, 0);
  units.resize(*ConvertText(text, encoding, kHostUTF16, reinterpret_cast<char*>(units.data()), units.size() * 2) / 2);
  if (GetTextEncodingBase(encoding) < 0x100) std::transform(units.begin(), units.end(), units.begin(), SignFor);
  return units;
}
}  // namespace qz
