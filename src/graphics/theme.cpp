#include "graphics/theme.h"

#include "platform/toolbox/ColorTable.h"
#include "platform/toolbox/QuickDraw.h"
#include "platform/toolbox/Resources.h"
#include "platform/toolbox/Theme.h"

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
}  // namespace qz
