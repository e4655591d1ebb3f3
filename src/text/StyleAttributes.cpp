#include "text/StyleAttributes.h"

#include "platform/toolbox/QuickDrawText.h"

namespace qz {
namespace {
constexpr uint8_t kFaces[] = {kBold, kItalic, kUnderline, kCondense, kExtend};  // from kBoldTag on
constexpr int kColorUnit = 0x101;                                               // a byte of colour becomes 16 bits
}  // namespace

bool SetStyleAttribute(TextStyle& style, uint32_t tag, int32_t value) {
  if (tag >= kBoldTag && tag <= kExtendedTag) {
    const uint8_t face = kFaces[tag - kBoldTag];
    style.face = static_cast<uint8_t>(value ? style.face | face : style.face & ~face);
  } else if (tag == kFontTag && value >= INT16_MIN && value <= INT16_MAX) {
    style.font = static_cast<int16_t>(value);
  } else if (tag == kSizeTag && value >= 0) {
    style.size = value;
  } else if (tag == kColorTag) {
    auto channel = [&](int shift) { return static_cast<uint16_t>((value >> shift & 0xFF) * kColorUnit); };
    style.color = {channel(16), channel(8), channel(0)};
  } else {
    return false;
  }
  return true;
}
}  // namespace qz
