// Fonts of the exported text functions (qzruntime/text/atsuText.h): a family with those of its faces that it was
// designed in, as one number. 0 is none.
#pragma once
#include <cstdint>

namespace qz {
constexpr uint32_t ToFontID(int16_t family, uint8_t face) {
  return uint32_t{face} << 16 | static_cast<uint16_t>(family);
}
constexpr int16_t FamilyOfFontID(uint32_t font) { return static_cast<int16_t>(font); }
constexpr uint8_t FaceOfFontID(uint32_t font) { return static_cast<uint8_t>(font >> 16); }
}  // namespace qz
