// What the formats of ImageFiles.h share.
#pragma once
#include <cmath>
#include <cstddef>
#include <cstdint>

#include "platform/libraries.h"
#include "platform/toolbox/ImageFiles.h"

namespace qz {
class StoredImage : public ImageFile {
 public:
  int orientation = 1;  // as TIFF and Exif count: where the first row and the first column belong
};
using OpenedImage = std::unique_ptr<StoredImage>;
// Each answers null when the bytes aren't of its format, or can't be read. Without memory they throw.
OpenedImage OpenPNG(std::string_view bytes);
OpenedImage OpenJPEG(std::string_view bytes);
OpenedImage OpenTIFF(std::string_view bytes, int32_t index);
OpenedImage OpenGIF(std::string_view bytes, int32_t index);
OpenedImage OpenBMP(std::string_view bytes);

struct Resolution {
  int32_t horizontal, vertical;  // dots per inch
};
bool HasPNG();
bool HasJPEG();
bool HasTIFF();
std::string WritePNG(const PixMap& pixels, Resolution resolution);
std::string WriteJPEG(const PixMap& pixels, Resolution resolution);
std::string WriteTIFF(const PixMap& pixels, Resolution resolution);
std::string WriteBMP(const PixMap& pixels, Resolution resolution);

constexpr double kInchesPerMetre = 1 / 0.0254;
// Out of a file; without a sensible value the usual one.
inline int32_t ToResolution(double dotsPerInch) {
  return dotsPerInch >= 1 && dotsPerInch < 32768 ? static_cast<int32_t>(std::lround(dotsPerInch)) : 72;
}

inline bool IsPossibleSize(int64_t width, int64_t height) {
  return width > 0 && height > 0 && width <= INT16_MAX && height <= INT16_MAX && width * height <= 1 << 28;
}

inline int32_t WidthOf(const PixMap& pixels) { return pixels.bounds.right - pixels.bounds.left; }
inline int32_t HeightOf(const PixMap& pixels) { return pixels.bounds.bottom - pixels.bounds.top; }
inline uint32_t* RowOf(const PixMap& pixels, int32_t row) {
  return pixels.baseAddr + ptrdiff_t{row} * (pixels.rowBytes / 4);
}

// A colour with that opacity, up to 255, on white.
constexpr uint32_t OnWhite(uint32_t red, uint32_t green, uint32_t blue, uint32_t opacity) {
  auto blend = [&](uint32_t part) { return (part * opacity + 255 * (255 - opacity) + 127) / 255; };
  return blend(red) << 16 | blend(green) << 8 | blend(blue);
}

// Finds a function for a pointer of its type; false: the library hasn't got it.
template <class Function>
bool Find(Library library, const char* name, Function*& function) {
  function = reinterpret_cast<Function*>(FindInLibrary(library, name));
  return function;
}
}  // namespace qz
