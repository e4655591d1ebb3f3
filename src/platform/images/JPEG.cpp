#include <turbojpeg.h>

#include <vector>

#include "platform/ByteOrder.h"
#include "platform/images/Formats.h"

namespace qz {
namespace {
constexpr int kQuality = 90;
constexpr int kPixels = std::endian::native == std::endian::little ? TJPF_BGRX : TJPF_XRGB;

struct JPEG {
  decltype(tjInitDecompress)* initRead;
  decltype(tjDecompressHeader3)* readHeader;
  decltype(tjDecompress2)* read;
  decltype(tjGetErrorCode)* errorCode;
  decltype(tjInitCompress)* initWrite;
  decltype(tjCompress2)* write;
  decltype(tjFree)* free;
  decltype(tjDestroy)* destroy;

  static const JPEG* Get() {
    static JPEG functions;
    static const bool isThere = [] {
      const Library library = FindLibrary("libturbojpeg.so.0");
      return library && Find(library, "tjInitDecompress", functions.initRead) &&
             Find(library, "tjDecompressHeader3", functions.readHeader) &&
             Find(library, "tjDecompress2", functions.read) && Find(library, "tjGetErrorCode", functions.errorCode) &&
             Find(library, "tjInitCompress", functions.initWrite) && Find(library, "tjCompress2", functions.write) &&
             Find(library, "tjFree", functions.free) && Find(library, "tjDestroy", functions.destroy);
    }();
    return isThere ? &functions : nullptr;
  }
};

class Codec {
 public:
  explicit Codec(tjhandle handle) : handle_(handle) {}
  ~Codec() {
    if (handle_) JPEG::Get()->destroy(handle_);
  }
  Codec(const Codec&) = delete;
  Codec& operator=(const Codec&) = delete;
  tjhandle get() const { return handle_; }

 private:
  const tjhandle handle_;
};

// The marker that most files begin with:
// offset  size
//      0     4  FF D8 FF E0
//      4     2  the length
//      6     5  "JFIF", 0
//     11     2  the version
//     13     1  the unit: 1 dots an inch, 2 dots a centimetre
//     14     4  the resolutions across and down
constexpr size_t kUnit = 13, kResolutions = 14;
bool HasMarker(std::string_view bytes) {
  return bytes.size() >= 18 && bytes.substr(0, 4) == "\xFF\xD8\xFF\xE0" && bytes.substr(6, 4) == "JFIF";
}

class JPEGFile final : public ImageFile {
 public:
  JPEGFile(const JPEG& jpeg, std::string_view bytes)
      : jpeg_(jpeg),
        codec_(jpeg.initRead()),
        data_(reinterpret_cast<const uint8_t*>(bytes.data())),
        size_(bytes.size()) {
    int samples;
    isOpen_ =
        codec_.get() && jpeg.readHeader(codec_.get(), data_, size_, &info.width, &info.height, &samples, &colors_) == 0;
    if (colors_ == TJCS_GRAY) info.depth = 8;
    if (!HasMarker(bytes) || bytes[kUnit] < 1 || bytes[kUnit] > 2) return;
    const double perInch = bytes[kUnit] == 2 ? 2.54 : 1;
    info.horizontalResolution = ToResolution(LoadBig<uint16_t>(&bytes[kResolutions]) * perInch);
    info.verticalResolution = ToResolution(LoadBig<uint16_t>(&bytes[kResolutions + 2]) * perInch);
  }
  bool isOpen() const { return isOpen_; }

  bool Read(const PixMap& to) override {
    if (colors_ != TJCS_CMYK && colors_ != TJCS_YCCK) return ReadInto(to.baseAddr, to.rowBytes, kPixels);
    // Four inks, which all programs store as what they leave of the light.
    std::vector<uint8_t> inks(size_t{4} * info.width * info.height);
    if (!ReadInto(inks.data(), 0, TJPF_CMYK)) return false;
    const uint8_t* ink = inks.data();
    for (int32_t y = 0; y < info.height; ++y)
      for (int32_t x = 0; x < info.width; ++x, ink += 4) {
        auto light = [&](int i) { return uint32_t{ink[i]} * ink[3] / 255; };
        RowOf(to, y)[x] = light(0) << 16 | light(1) << 8 | light(2);
      }
    return true;
  }

 private:
  bool ReadInto(void* pixels, int rowBytes, int format) {
    const int result = jpeg_.read(codec_.get(), data_, size_, static_cast<uint8_t*>(pixels), info.width, rowBytes,
                                  info.height, format, 0);
    return result == 0 || jpeg_.errorCode(codec_.get()) == TJERR_WARNING;  // the rest is missing, say
  }

  const JPEG& jpeg_;
  const Codec codec_;
  const uint8_t* const data_;
  const size_t size_;
  int colors_ = 0;
  bool isOpen_ = false;
};
}  // namespace

bool HasJPEG() { return JPEG::Get(); }

OpenedImage OpenJPEG(std::string_view bytes) {
  if (!HasJPEG()) return nullptr;
  auto file = std::make_unique<JPEGFile>(*JPEG::Get(), bytes);
  return file->isOpen() && IsPossibleSize(file->info.width, file->info.height) ? std::move(file) : nullptr;
}

std::string WriteJPEG(const PixMap& pixels, Resolution resolution) {
  const JPEG& jpeg = *JPEG::Get();
  const Codec codec(jpeg.initWrite());
  uint8_t* written = nullptr;
  unsigned long size = 0;
  std::string file;
  if (codec.get() &&
      jpeg.write(codec.get(), reinterpret_cast<const uint8_t*>(pixels.baseAddr), WidthOf(pixels), pixels.rowBytes,
                 HeightOf(pixels), kPixels, &written, &size, TJSAMP_444, kQuality, 0) == 0)
    file.assign(reinterpret_cast<char*>(written), size);
  jpeg.free(written);
  if (HasMarker(file)) {
    file[kUnit] = 1;
    StoreBig<uint16_t>(&file[kResolutions], static_cast<uint16_t>(resolution.horizontal));
    StoreBig<uint16_t>(&file[kResolutions + 2], static_cast<uint16_t>(resolution.vertical));
  }
  return file;
}
}  // namespace qz
