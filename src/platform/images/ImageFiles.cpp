/*
 * Chooses a reader by the first bytes of a picture and a writer by the format asked for. What a
 * reader opens is wrapped, so that callers see the upright size and get upright pixels, turned
 * while they are read. Exhausted memory ends here: exceptions become null, false or an empty
 * string.
 */
#include "platform/toolbox/ImageFiles.h"

#include "platform/images/Formats.h"

namespace qz {
namespace {
// What callers get: pictures stand upright, and without memory there is nothing to be seen.
class UprightImage final : public ImageFile {
 public:
  // The turned size is told before any pixel is read, so callers can make a PixMap that fits. The
  // orientation must be known by now.
  explicit UprightImage(OpenedImage stored) : stored_(std::move(stored)) {
    info = stored_->info;
    if (!liesOnSide()) return;
    std::swap(info.width, info.height);
    std::swap(info.horizontalResolution, info.verticalResolution);
  }

  bool Read(const PixMap& to) override try {
    return stored_->orientation > 1 ? ReadTurned(to) : stored_->Read(to);
  } catch (const std::bad_alloc&) {
    return false;
  }

 private:
  // From 5 on, stored rows become columns.
  bool liesOnSide() const { return stored_->orientation >= 5; }

  bool ReadTurned(const PixMap& to) {
    const int32_t width = stored_->info.width, height = stored_->info.height;
    const GWorld world = NewGWorld(32, {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)});
    if (!world) return false;
    const PixMap from = GetGWorldPixMap(world.get());
    if (!stored_->Read(from)) return false;
    // With orientation 6, a stored 4 by 3 becomes 3 by 4: first is the top right pixel, and after
    // the swap x leads down and y leads left. So x 3, y 1 lands in row 3, column 1.
    const bool fromRight = stored_->orientation >> 1 & 1, fromBottom = (stored_->orientation - 1) >> 1 & 1;
    uint32_t* const first = RowOf(to, fromBottom ? info.height - 1 : 0) + (fromRight ? info.width - 1 : 0);
    ptrdiff_t perColumn = fromRight ? -1 : 1, perRow = to.rowBytes / 4 * (fromBottom ? -1 : 1);
    if (liesOnSide()) std::swap(perColumn, perRow);
    constexpr int32_t kStrip = 16;  // columns at once, which become rows that the processor's cache can hold
    for (int32_t strip = 0; strip < width; strip += kStrip)
      for (int32_t y = 0; y < height; ++y)
        for (int32_t x = strip; x < std::min(strip + kStrip, width); ++x)
          first[x * perColumn + y * perRow] = RowOf(from, y)[x];
    return true;
  }

  const OpenedImage stored_;
};
}  // namespace

// The bytes must outlive the image: a GIF, for one, is opened from them anew in Read(). An index
// below 1 means the first picture, one beyond the count gives null.
std::unique_ptr<ImageFile> OpenImageFile(std::string_view bytes, int32_t index) try {
  index = std::max(index, 1);
  OpenedImage image = bytes.starts_with("\x89PNG")                          ? OpenPNG(bytes)
                      : bytes.starts_with("\xFF\xD8")                       ? OpenJPEG(bytes)
                      : bytes.starts_with("II*") || bytes.starts_with("MM") ? OpenTIFF(bytes, index)
                      : bytes.starts_with("GIF8")                           ? OpenGIF(bytes, index)
                      : bytes.starts_with("BM")                             ? OpenBMP(bytes)
                                                                            : nullptr;
  return image && index <= image->info.count ? std::make_unique<UprightImage>(std::move(image)) : nullptr;
} catch (const std::bad_alloc&) {
  return nullptr;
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
      // BMP is written without any library.
      return true;
  }
}

std::string WriteImage(ImageFormat format, const PixMap& pixels, int32_t horizontalResolution,
                       int32_t verticalResolution) try {
  const Resolution resolution{horizontalResolution, verticalResolution};
  // An empty string tells of failure.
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
} catch (const std::bad_alloc&) {
  return {};
}
}  // namespace qz
