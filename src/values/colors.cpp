#include "qzruntime/values/colors.h"

#include <algorithm>

#include "qzruntime/runtime/numbers.h"

namespace qz {
namespace {
uint32_t FromFractions(double red, double green, double blue) {
  auto part = [](double fraction) { return RuntimeCvtReal64ToSInt32(fraction * 255); };
  return RuntimeRGB(part(red), part(green), part(blue));
}

struct HSV {
  double hue, saturation, value;
};
HSV ToHSV(uint32_t color) {
  double r = readColorRed(color) / 255.0, g = readColorGreen(color) / 255.0, b = readColorBlue(color) / 255.0;
  double most = std::max({r, g, b}), span = most - std::min({r, g, b});
  if (span == 0) return {0, 0, most};
  double sixths = r == most ? (g - b) / span : g == most ? 2 + (b - r) / span : 4 + (r - g) / span;
  double hue = sixths / 6;
  return {hue < 0 ? hue + 1 : hue, span / most, most};
}
}  // namespace

QZ_EXPORT uint32_t RuntimeRGB(int32_t red, int32_t green, int32_t blue) {
  auto part = [](int32_t value) { return static_cast<uint32_t>(std::clamp(value, 0, 255)); };
  return part(red) << 16 | part(green) << 8 | part(blue);
}

QZ_EXPORT uint32_t RuntimeHSV(double hue, double saturation, double value) {
  if (saturation == 0) return FromFractions(value, value, value);
  if (!(hue >= 0 && hue < 1)) hue = 0;
  int sector = static_cast<int>(hue * 6);
  double f = hue * 6 - sector;
  double p = value * (1 - saturation), q = value * (1 - saturation * f), t = value * (1 - saturation * (1 - f));
  switch (sector) {
    case 0:
      return FromFractions(value, t, p);
    case 1:
      return FromFractions(q, value, p);
    case 2:
      return FromFractions(p, value, t);
    case 3:
      return FromFractions(p, q, value);
    case 4:
      return FromFractions(t, p, value);
  }
  return FromFractions(value, p, q);
}

QZ_EXPORT uint32_t RuntimeCMY(double cyan, double magenta, double yellow) {
  return FromFractions(1 - cyan, 1 - magenta, 1 - yellow);
}

QZ_EXPORT int32_t readColorRed(uint32_t color) { return static_cast<int32_t>(color >> 16 & 255); }
QZ_EXPORT int32_t readColorGreen(uint32_t color) { return static_cast<int32_t>(color >> 8 & 255); }
QZ_EXPORT int32_t readColorBlue(uint32_t color) { return static_cast<int32_t>(color & 255); }
QZ_EXPORT double readColorHue(uint32_t color) { return ToHSV(color).hue; }
QZ_EXPORT double readColorSaturation(uint32_t color) { return ToHSV(color).saturation; }
QZ_EXPORT double readColorValue(uint32_t color) { return ToHSV(color).value; }
QZ_EXPORT double readColorCyan(uint32_t color) { return (255 - readColorRed(color)) / 255.0; }
QZ_EXPORT double readColorMagenta(uint32_t color) { return (255 - readColorGreen(color)) / 255.0; }
QZ_EXPORT double readColorYellow(uint32_t color) { return (255 - readColorBlue(color)) / 255.0; }
}  // namespace qz
