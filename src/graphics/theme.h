// The colours in which the system draws, as far as the language asks for them.
#pragma once
#include <cstdint>

namespace qz {
enum class ThemePart {
  kFrame,
  kFill,
  kText,
  kLightTinge,
  kDarkTinge,
  kLightBevel,
  kDarkBevel,
  kDisabledText,
  kHighlight
};
uint32_t ThemeColor(ThemePart part);  // 0x00RRGGBB
}  // namespace qz
