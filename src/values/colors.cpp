/*
 * Packs colors into 0xRRGGBB integers from RGB, HSV and CMY parts, and reads these parts back. HSV
 * and CMY both go through FromFractions, which turns fractions into bytes and asks the matching
 * readers whether the result gives back the input. Builders and readers therefore depend on each
 * other: a change in how one side rounds can break the round trip.
 */
#include "qzruntime/values/colors.h"

#include <algorithm>

#include "qzruntime/runtime/numbers.h"

namespace qz {
namespace {
// What a color is read as gives it back, though its parts can come out a hair too small: 1 - 254 / 255.0 is less than
// 1 / 255.0. Other fractions are cut, as programs know their colors. `isReadSo` tells whether a color is read as what
// was given.
template <class Question>
uint32_t FromFractions(double red, double green, double blue, Question isReadSo) {
  auto color = [&](double hair) {
    auto part = [&](double fraction) { return RuntimeCvtReal64ToSInt32(fraction * 255 + hair); };
    return RuntimeRGB(part(red), part(green), part(blue));
  };
  // 1 - 254 / 255.0 times 255 falls just below 1 and is cut to 0; with the hair it becomes 1,
  // which is taken because it is read as the same fractions.
  const uint32_t cut = color(0), whole = color(1e-9);
  return whole != cut && isReadSo(whole) ? whole : cut;
}

struct HSV {
  double hue, saturation, value;
  // Exact comparison works here because reading a color repeats the same arithmetic.
  bool operator==(const HSV&) const = default;
};
HSV ToHSV(uint32_t color) {
  double r = readColorRed(color) / 255.0, g = readColorGreen(color) / 255.0, b = readColorBlue(color) / 255.0;
  double most = std::max({r, g, b}), span = most - std::min({r, g, b});
  // Grays have no hue, and returning here avoids dividing by zero, for black also by most.
  if (span == 0) return {0, 0, most};
  double sixths = r == most ? (g - b) / span : g == most ? 2 + (b - r) / span : 4 + (r - g) / span;
  double hue = sixths / 6;
  // Hues between magenta and red come out negative: red 1, green 0, blue 0.5 gives -0.5 / 6, which
  // turns into about 0.917.
  return {hue < 0 ? hue + 1 : hue, span / most, most};
}
}  // namespace

QZ_EXPORT uint32_t RuntimeRGB(int32_t red, int32_t green, int32_t blue) {
  auto part = [](int32_t value) { return static_cast<uint32_t>(std::clamp(value, 0, 255)); };
  return part(red) << 16 | part(green) << 8 | part(blue);
}

QZ_EXPORT uint32_t RuntimeHSV(double hue, double saturation, double value) {
  // The negated test also catches NaN. Grays get hue 0 as in ToHSV, or the comparison in make
  // would fail.
  if (!(hue >= 0 && hue < 1) || saturation == 0) hue = 0;
  auto make = [&](double red, double green, double blue) {
    return FromFractions(red, green, blue, [&](uint32_t color) { return ToHSV(color) == HSV{hue, saturation, value}; });
  };
  int sector = static_cast<int>(hue * 6);
  double f = hue * 6 - sector;
  double p = value * (1 - saturation), q = value * (1 - saturation * f), t = value * (1 - saturation * (1 - f));
  switch (sector) {
    case 0:
      return make(value, t, p);
    case 1:
      return make(q, value, p);
    case 2:
      return make(p, value, t);
    case 3:
      return make(p, q, value);
    case 4:
      return make(t, p, value);
  }
  return make(value, p, q);
}

QZ_EXPORT uint32_t RuntimeCMY(double cyan, double magenta, double yellow) {
  return FromFractions(1 - cyan, 1 - magenta, 1 - yellow, [&](uint32_t color) {
    return readColorCyan(color) == cyan && readColorMagenta(color) == magenta && readColorYellow(color) == yellow;
  });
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
