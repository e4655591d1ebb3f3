// Pixels from the files in which people keep pictures, and into them: PNG, JPEG, TIFF, GIF and BMP. The contents tell
// the format.
//
//   if (auto image = OpenImageFile(bytes)) {
//     GWorld world = NewGWorld(32, {0, 0, height, width});     of image->info
//     image->Read(GetGWorldPixMap(world.get()));
//   }
//
// All but BMP need a library of the system's, which is loaded when the first such file comes; without it the format is
// unknown. Broken files are read as far as they go. Photographs stand upright, however the camera was held.
#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/toolbox/QuickDraw.h"

namespace qz {
struct ImageInfo {
  int32_t width = 0, height = 0;                               // 1 to 32,767 each, and 2^28 pixels at most
  int32_t depth = 32;                                          // 8 for greys, and for up to 256 colours
  int32_t horizontalResolution = 72, verticalResolution = 72;  // dots per inch
  int32_t count = 1;                                           // the file's pages or frames
};

class ImageFile {
 public:
  virtual ~ImageFile() = default;
  // Once, into a new world's map of this size. What is transparent becomes white, and what is broken stays so. False:
  // there is nothing to be seen.
  [[nodiscard]] virtual bool Read(const PixMap& to) = 0;
  ImageInfo info{};
};

// The bytes must stay until it is closed. The first image is 1, and so is 0. Null: it can't be read, or there is no
// such image.
std::unique_ptr<ImageFile> OpenImageFile(std::string_view bytes, int32_t index = 1);

enum class ImageFormat { kPNG, kJPEG, kTIFF, kBMP };
bool CanWriteImages(ImageFormat format);  // whether its library is here
// Empty: there is no memory or no library.
std::string WriteImage(ImageFormat format, const PixMap& pixels, int32_t horizontalResolution,
                       int32_t verticalResolution);
}  // namespace qz
