/* Colours: 0x00RRGGBB. */
#pragma once
#include "qzruntime/abi.h"

/* What is out of range counts as the nearest bound: 0 to 255, and 0 to 1 for the others. A hue of 1 is that of 0: red.
 * What the functions below read of a colour makes it again. */
QZ_EXPORT uint32_t RuntimeRGB(int32_t red, int32_t green, int32_t blue);
QZ_EXPORT uint32_t RuntimeHSV(double hue, double saturation, double value);
QZ_EXPORT uint32_t RuntimeCMY(double cyan, double magenta, double yellow);

QZ_EXPORT int32_t readColorRed(uint32_t color);
QZ_EXPORT int32_t readColorGreen(uint32_t color);
QZ_EXPORT int32_t readColorBlue(uint32_t color);
QZ_EXPORT double readColorHue(uint32_t color); /* 0 for a grey */
QZ_EXPORT double readColorSaturation(uint32_t color);
QZ_EXPORT double readColorValue(uint32_t color);
QZ_EXPORT double readColorCyan(uint32_t color);
QZ_EXPORT double readColorMagenta(uint32_t color);
QZ_EXPORT double readColorYellow(uint32_t color);
