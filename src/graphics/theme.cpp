#include "graphics/theme.h"

#include "platform/toolbox/ColorTable.h"
#include "platform/toolbox/QuickDraw.h"
#include "platform/toolbox/Resources.h"
#include "platform/toolbox/Theme.h"
#include "qzruntime/graphics/theme.h"

namespace qz {
uint32_t ThemeColor(ThemePart part) {
  constexpr int kTextOfDisabledMenuItem = 36;
  if (part == ThemePart::kDisabledText) return ToColor(GetThemeTextColor(kTextOfDisabledMenuItem));
  if (part == ThemePart::kHighlight) return ToColor(LMGetHiliteRGB());

  // An application can bring colours of its own for the others.
  constexpr int16_t kOwnColors = -14336;
  constexpr uint32_t kColors[] = {0x000000, 0xDDDDDD, 0x000000, 0xFFFFFF, 0xAAAAAA, 0xFFFFFF, 0xAAAAAA};
  const auto number = static_cast<size_t>(part);
  uint32_t color = kColors[number];
  for (const ColorSpec& own : ReadColorTable(Get1Resource("clut"_type, kOwnColors).value_or("")))
    if (own.value == number) color = ToColor(own.rgb);
  return color;
}

QZ_EXPORT uint32_t getFrameColor() { return ThemeColor(ThemePart::kFrame); }
QZ_EXPORT uint32_t getFillColor() { return ThemeColor(ThemePart::kFill); }
QZ_EXPORT uint32_t getTextColor() { return ThemeColor(ThemePart::kText); }
QZ_EXPORT uint32_t getLightTingeColor() { return ThemeColor(ThemePart::kLightTinge); }
QZ_EXPORT uint32_t getDarkTingeColor() { return ThemeColor(ThemePart::kDarkTinge); }
QZ_EXPORT uint32_t getLightBevelColor() { return ThemeColor(ThemePart::kLightBevel); }
QZ_EXPORT uint32_t getDarkBevelColor() { return ThemeColor(ThemePart::kDarkBevel); }
QZ_EXPORT uint32_t GetDisabledTextColor() { return ThemeColor(ThemePart::kDisabledText); }
QZ_EXPORT uint32_t getHilightColor() { return ThemeColor(ThemePart::kHighlight); }
QZ_EXPORT RGBColor GetSystemHighlightColor() { return LMGetHiliteRGB(); }
}  // namespace qz
