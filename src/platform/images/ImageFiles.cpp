#include "platform/toolbox/ImageFiles.h"

#include "platform/images/Formats.h"

namespace qz {
std::unique_ptr<ImageFile> OpenImageFile(std::string_view bytes, int32_t index) {
  index = std::max(index, 1);
  OpenedImage image = bytes.starts_with("\x89PNG")                          ? OpenPNG(bytes)
                      : bytes.starts_with("\xFF\xD8")                       ? OpenJPEG(bytes)
                      : bytes.starts_with("II*") || bytes.starts_with("MM") ? OpenTIFF(bytes, index)
                      : bytes.starts_with("GIF8")                           ? OpenGIF(bytes, index)
                      : bytes.starts_with("BM")                             ? OpenBMP(bytes)
                                                                            : nullptr;
  return image && index <= image->info.count ? std::move(image) : nullptr;
}

bool CanWriteImages(ImageFormat format) {
  switch (format) {
    case ImageFormat::kPNG:
      return HasPNG();
    case ImageFormat::kJPEG:
      return HasJPEG();
    case ImageFormat::kTIFF:
      return HasTIFF();
    default:
      return true;
  }
}

std::string WriteImage(ImageFormat format, const PixMap& pixels, int32_t horizontalResolution,
                       int32_t verticalResolution) {
  const Resolution resolution{horizontalResolution, verticalResolution};
  if (!pixels.baseAddr || !CanWriteImages(format)) return {};
  switch (format) {
    case ImageFormat::kPNG:
      return WritePNG(pixels, resolution);
    case ImageFormat::kJPEG:
      return WriteJPEG(pixels, resolution);
    case ImageFormat::kTIFF:
      return WriteTIFF(pixels, resolution);
    default:
      return WriteBMP(pixels, resolution);
  }
}
}  // namespace qz
