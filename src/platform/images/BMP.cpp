// offset  size  (all numbers are little-endian)
//      0     2  "BM"
//     10     4  where the pixels begin
//     14     4  the size of what follows: 12 in old files, otherwise 40 or more
//     18     4  width                    (old: 2)
//     22     4  height; below 0: from the top down    (old: 20, 2)
//     28     2  bits of a pixel          (old: 24)
//     30     4  packing: 0 none, 1 and 2 runs of 8 and 4 bits, 3 masks
//     38     8  dots a metre
//     46     4  number of colours; 0: all that the bits allow
//     54        masks, from a size of 56 on with one for the opacity; or the colours: blue, green, red, 0
//                                        (old: 26, without the 0)
// Rows begin at multiples of 4 bytes, the lowest first.
#include <array>
#include <bit>

#include "platform/ByteOrder.h"
#include "platform/images/Formats.h"

namespace qz {
namespace {
constexpr size_t kHead = 54;

class BMPFile final : public StoredImage {
 public:
  explicit BMPFile(std::string_view bytes) : bytes_(bytes) {
    if (bytes.size() < 26) return;
    const uint32_t headSize = Get<uint32_t>(14);
    const bool isOld = headSize == 12;
    if (!isOld && (headSize < 40 || bytes.size() < kHead)) return;
    const int64_t height = isOld ? Get<uint16_t>(20) : Get<int32_t>(22);
    isDownwards_ = height < 0;
    info.width = isOld ? Get<uint16_t>(18) : Get<int32_t>(18);
    info.height = static_cast<int32_t>(std::min<int64_t>(std::abs(height), INT32_MAX));
    bits_ = Get<uint16_t>(isOld ? 24 : 28);
    packing_ = isOld ? 0 : Get<uint32_t>(30);
    if (!IsPossibleSize(info.width, info.height) ||
        !(bits_ == 1 || bits_ == 4 || bits_ == 8 || bits_ == 16 || bits_ == 24 || bits_ == 32) || packing_ > 3)
      return;
    if ((packing_ == 1 && bits_ != 8) || (packing_ == 2 && bits_ != 4)) return;
    start_ = Get<uint32_t>(10);
    if (start_ >= bytes.size()) return;
    rowBytes_ = (size_t{bits_} * info.width + 31) / 32 * 4;

    if (bits_ <= 8) {
      info.depth = 8;
      size_t at = 14 + headSize;
      const size_t size = isOld ? 3 : 4;
      for (size_t i = 0; i < size_t{1} << bits_ && at + size <= std::min(start_, bytes.size()); ++i, at += size)
        colors_[i] = Get<uint8_t>(at + 2) << 16 | Get<uint8_t>(at + 1) << 8 | Get<uint8_t>(at);
    } else if (packing_ == 3 && bytes.size() >= kHead + 12) {
      for (size_t i = 0; i < 3; ++i) masks_[i] = Get<uint32_t>(kHead + 4 * i);
      if (headSize >= 56 && bytes.size() >= kHead + 16) opacityMask_ = Get<uint32_t>(kHead + 12);
    } else if (bits_ == 16) {
      masks_ = {0x7C00, 0x3E0, 0x1F};
    }
    if (!isOld) {
      info.horizontalResolution = ToResolution(Get<int32_t>(38) / kInchesPerMetre);
      info.verticalResolution = ToResolution(Get<int32_t>(42) / kInchesPerMetre);
    }
    isOpen_ = true;
  }
  bool isOpen() const { return isOpen_; }

  bool Read(const PixMap& to) override {
    for (int32_t y = 0; y < info.height; ++y) std::fill_n(RowOf(to, y), info.width, colors_[0]);
    if (packing_ == 1 || packing_ == 2) return ReadRuns(to), true;
    if (!HasOpacities()) opacityMask_ = 0;
    for (int32_t y = 0; y < info.height; ++y) {
      const size_t at = start_ + rowBytes_ * static_cast<size_t>(y);
      if (at + rowBytes_ > bytes_.size()) break;
      uint32_t* const row = Row(to, y);
      for (int32_t x = 0; x < info.width; ++x) row[x] = PixelAt(at, static_cast<size_t>(x));
    }
    return true;
  }

 private:
  template <Number T>
  T Get(size_t at) const {
    return LoadLittle<T>(&bytes_[at]);
  }
  uint32_t* Row(const PixMap& to, int32_t y) const { return RowOf(to, isDownwards_ ? y : info.height - 1 - y); }

  uint32_t PixelAt(size_t row, size_t x) const {
    if (bits_ <= 8) {
      const size_t bit = x * bits_;
      return colors_[Get<uint8_t>(row + bit / 8) >> (8 - bits_ - bit % 8) & ((1 << bits_) - 1)];
    }
    if (bits_ == 24) {
      const size_t at = row + 3 * x;
      return Get<uint8_t>(at + 2) << 16 | Get<uint8_t>(at + 1) << 8 | Get<uint8_t>(at);
    }
    const uint32_t pixel = StoredAt(row, x);
    auto part = [&](uint32_t mask) {
      const uint64_t part = mask ? (pixel & mask) >> std::countr_zero(mask) : 0,
                     most = mask ? mask >> std::countr_zero(mask) : 1;
      return static_cast<uint32_t>(part * 255 / most);
    };
    const uint32_t red = part(masks_[0]), green = part(masks_[1]), blue = part(masks_[2]);
    return opacityMask_ ? OnWhite(red, green, blue, part(opacityMask_)) : red << 16 | green << 8 | blue;
  }
  uint32_t StoredAt(size_t row, size_t x) const {  // of 16 or 32 bits
    return bits_ == 16 ? Get<uint16_t>(row + 2 * x) : Get<uint32_t>(row + 4 * x);
  }

  // Some programs write 0 for all of them, and mean an opaque picture.
  bool HasOpacities() const {
    if (!opacityMask_) return false;
    for (size_t at = start_, y = 0; y < static_cast<size_t>(info.height) && at + rowBytes_ <= bytes_.size();
         ++y, at += rowBytes_)
      for (size_t x = 0; x < static_cast<size_t>(info.width); ++x)
        if (StoredAt(at, x) & opacityMask_) return true;
    return false;
  }

  // A count and a colour (two for 4 bits); or 0 and 0 for the row's end, 1 for the picture's, 2 for a way across and
  // up, and from 3 on so many plain pixels.
  void ReadRuns(const PixMap& to) const {
    size_t at = start_;
    int32_t x = 0, y = 0;
    auto next = [&] { return at < bytes_.size() ? Get<uint8_t>(at++) : uint8_t{0}; };
    auto put = [&](int index) {  // up to the row's end, whatever else the file has for it
      if (x < info.width) Row(to, y)[x++] = colors_[static_cast<size_t>(index)];
    };
    auto partOf = [&](int byte, int i) { return bits_ == 8 ? byte : i % 2 ? byte & 15 : byte >> 4; };
    while (at < bytes_.size() && y < info.height) {
      const int count = next(), value = next();
      if (count) {
        for (int i = 0; i < count && x < info.width; ++i) put(partOf(value, i));
      } else if (value == 0) {
        x = 0, ++y;
      } else if (value == 1) {
        return;
      } else if (value == 2) {
        x = std::min(x + next(), info.width);
        y += next();
      } else {
        const size_t start = at;
        for (int i = 0, byte = 0; i < value; ++i) {
          if (bits_ == 8 || i % 2 == 0) byte = next();
          put(partOf(byte, i));
        }
        at += (at - start) % 2;
      }
    }
  }

  const std::string_view bytes_;
  bool isOpen_ = false, isDownwards_ = false;
  uint32_t bits_ = 0, packing_ = 0;
  size_t start_ = 0, rowBytes_ = 0;
  std::array<uint32_t, 256> colors_{0xFFFFFF};
  std::array<uint32_t, 3> masks_{0xFF0000, 0xFF00, 0xFF};
  uint32_t opacityMask_ = 0;  // none
};
}  // namespace

OpenedImage OpenBMP(std::string_view bytes) {
  auto file = std::make_unique<BMPFile>(bytes);
  return file->isOpen() ? std::move(file) : nullptr;
}

std::string WriteBMP(const PixMap& pixels, Resolution resolution) {
  const int32_t width = WidthOf(pixels), height = HeightOf(pixels);
  const size_t rowBytes = (size_t{3} * width + 3) / 4 * 4;
  std::string file(kHead + rowBytes * static_cast<size_t>(height), '\0');
  file.replace(0, 2, "BM");
  StoreLittle<uint32_t>(&file[2], static_cast<uint32_t>(file.size()));
  StoreLittle<uint32_t>(&file[10], kHead);
  StoreLittle<uint32_t>(&file[14], 40);
  StoreLittle<int32_t>(&file[18], width);
  StoreLittle<int32_t>(&file[22], height);
  StoreLittle<uint16_t>(&file[26], 1);
  StoreLittle<uint16_t>(&file[28], 24);
  StoreLittle<uint32_t>(&file[34], static_cast<uint32_t>(file.size() - kHead));
  StoreLittle<int32_t>(&file[38], static_cast<int32_t>(std::lround(resolution.horizontal * kInchesPerMetre)));
  StoreLittle<int32_t>(&file[42], static_cast<int32_t>(std::lround(resolution.vertical * kInchesPerMetre)));
  for (int32_t y = 0; y < height; ++y) {
    const uint32_t* from = RowOf(pixels, height - 1 - y);
    char* to = &file[kHead + rowBytes * static_cast<size_t>(y)];
    for (int32_t x = 0; x < width; ++x)
      for (int part = 0; part < 3; ++part) *to++ = static_cast<char>(from[x] >> (8 * part));
  }
  return file;
}
}  // namespace qz
