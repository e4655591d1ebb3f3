/*
 * Reads and writes PNG through libpng's simplified interface, which is looked up while the program
 * runs. That interface tells nothing of the resolution, so the chunks are walked by hand when
 * reading, and a pHYs chunk with its own checksum is put into the finished file when writing.
 * PNGFile looks at the header and chunks when it is made and unpacks the pixels in Read, where
 * damaged files get a second try and opacity is laid over white. HasPNG must be true before
 * WritePNG is called; OpenPNG asks by itself.
 */
#include <png.h>

#include <array>
#include <vector>

#include "platform/ByteOrder.h"
#include "platform/images/Formats.h"

namespace qz {
namespace {
struct PNG {
  decltype(png_image_begin_read_from_memory)* beginRead;
  decltype(png_image_finish_read)* finishRead;
  decltype(png_image_write_to_memory)* write;
  decltype(png_image_free)* free;

  // Null unless the library and all four functions are there; the search runs once.
  static const PNG* Get() {
    static PNG functions;
    static const bool isThere = [] {
      const Library library = FindLibrary("libpng16.so.16");
      return library && Find(library, "png_image_begin_read_from_memory", functions.beginRead) &&
             Find(library, "png_image_finish_read", functions.finishRead) &&
             Find(library, "png_image_write_to_memory", functions.write) &&
             Find(library, "png_image_free", functions.free);
    }();
    return isThere ? &functions : nullptr;
  }
};

// libpng refuses a record without the right version, and the other fields must be 0 at the start.
png_image NewImage() {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  return image;
}

// offset  size
//      0     8  the signature
//      8        chunks: length, kind, data, checksum of the last two. The first is IHDR, with 13 bytes
constexpr size_t kFirstChunk = 8, kChunkHead = 8, kChecksum = 4,
                 kBehindHeader = kFirstChunk + kChunkHead + 13 + kChecksum;

struct Chunk {
  std::string_view kind, data;
};
// Cuts one chunk off the front of `rest`. The size is checked first, so the subtraction after it
// can't wrap. IHDR takes 8 + 13 + 4 = 25 bytes. A chunk whose data is cut off counts as the end;
// one that lacks just its checksum is still given.
Chunk TakeChunk(std::string_view& rest) {  // an empty one at the end
  if (rest.size() < kChunkHead) return {};
  const size_t length = LoadBig<uint32_t>(rest.data());
  if (length > rest.size() - kChunkHead) return {};
  const Chunk chunk{rest.substr(4, 4), rest.substr(kChunkHead, length)};
  rest.remove_prefix(std::min(kChunkHead + length + kChecksum, rest.size()));
  return chunk;
}

// The CRC-32 that PNG asks for, taken bit by bit without a table, which is quick enough for the 13
// bytes it gets here.
uint32_t Checksum(std::string_view bytes) {
  uint32_t sum = ~0u;
  for (char byte : bytes) {
    sum ^= static_cast<uint8_t>(byte);
    for (int bit = 0; bit < 8; ++bit) sum = sum >> 1 ^ (sum & 1 ? 0xEDB88320 : 0);
  }
  return ~sum;
}

class PNGFile final : public StoredImage {
 public:
  explicit PNGFile(std::string_view bytes) : bytes_(bytes) {
    png_image image = NewImage();
    isOpen_ = png_.beginRead(&image, bytes.data(), bytes.size());
    if (!isOpen_) return;
    hasOpacity_ = image.format & PNG_FORMAT_FLAG_ALPHA;
    // Held to what an int32_t can show, so a huge width doesn't turn negative before OpenPNG
    // checks the size.
    info.width = static_cast<int32_t>(std::min<uint32_t>(image.width, INT32_MAX));
    info.height = static_cast<int32_t>(std::min<uint32_t>(image.height, INT32_MAX));
    // finishRead would free this, but it isn't called here.
    png_.free(&image);
    bytes.remove_prefix(kFirstChunk);
    // Stops at IDAT, as pHYs has to stand before the pixels.
    for (Chunk chunk = TakeChunk(bytes); !chunk.kind.empty() && chunk.kind != "IDAT"; chunk = TakeChunk(bytes)) {
      // Byte 9 of IHDR is the kind of colour. 2 and 6 give 2 under the mask and are full colours;
      // 0 and 4 are greys and 3 is a table, which are shown with a depth of 8.
      constexpr uint8_t kColors = 2, kTable = 1;
      if (chunk.kind == "IHDR" && chunk.data.size() == 13 && (chunk.data[9] & (kColors | kTable)) != kColors)
        info.depth = 8;
      if (chunk.kind != "pHYs" || chunk.data.size() != 9 || chunk.data[8] != 1) continue;  // 1: dots a metre
      // 11,811 dots a metre are 300 an inch.
      info.horizontalResolution = ToResolution(LoadBig<uint32_t>(chunk.data.data()) / kInchesPerMetre);
      info.verticalResolution = ToResolution(LoadBig<uint32_t>(chunk.data.data() + 4) / kInchesPerMetre);
    }
  }
  bool isOpen() const { return isOpen_; }

  bool Read(const PixMap& to) override {
    const bool isWhole = ReadRows(bytes_, to);
    if (isWhole && !hasOpacity_) return true;
    if (!isWhole) {  // libpng takes in pieces what it unpacks, and leaves out one that isn't whole
      constexpr size_t kPiece = 8192;
      std::string longer(bytes_);
      // Zeros behind the end fill up the last piece, so the rows in it come out too. This try
      // still fails, so its result isn't asked for.
      longer.resize(longer.size() + kPiece);
      ReadRows(longer, to);
    }
    // A damaged file counts as read if at least one pixel is something other than opaque white.
    // The test has to see the pixel before it is mixed with white.
    bool isSeen = isWhole;
    for (int32_t y = 0; y < info.height; ++y) {
      uint32_t* const row = RowOf(to, y);
      for (int32_t x = 0; x < info.width; ++x) {
        const uint32_t pixel = row[x];
        isSeen |= pixel != 0xFFFFFFFF;
        // Below 0xFF000000 means an opacity under 255. Opaque pixels stay as they are.
        if (pixel < 0xFF000000) row[x] = OnWhite(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF, pixel >> 24);
      }
    }
    return isSeen;
  }

 private:
  // False: the rows behind a fault are missing.
  bool ReadRows(std::string_view bytes, const PixMap& to) const {
    // Begins anew each time, since finishRead uses the record up.
    png_image image = NewImage();
    if (!png_.beginRead(&image, bytes.data(), bytes.size())) return false;
    image.format = std::endian::native == std::endian::little ? PNG_FORMAT_BGRA : PNG_FORMAT_ARGB;
    // The length of a row is counted in parts of a colour, which are single bytes here, so
    // rowBytes fits. No background is needed, as the format keeps the opacity.
    return png_.finishRead(&image, nullptr, to.baseAddr, to.rowBytes, nullptr);
  }

  // `bytes_` is a view of the caller's file, which must outlive this object.
  const PNG& png_ = *PNG::Get();
  const std::string_view bytes_;
  bool isOpen_ = false, hasOpacity_ = false;
};
}  // namespace

bool HasPNG() { return PNG::Get(); }

OpenedImage OpenPNG(std::string_view bytes) {
  if (!HasPNG()) return nullptr;
  auto file = std::make_unique<PNGFile>(bytes);
  return file->isOpen() && IsPossibleSize(file->info.width, file->info.height) ? std::move(file) : nullptr;
}

std::string WritePNG(const PixMap& pixels, Resolution resolution) {
  png_image image = NewImage();
  image.width = static_cast<uint32_t>(WidthOf(pixels));
  image.height = static_cast<uint32_t>(HeightOf(pixels));
  image.format = PNG_FORMAT_BGR;
  // size_t comes first, so the product isn't cut to 32 bits. The top byte of a pixel isn't
  // written: the file has no opacity.
  std::vector<uint8_t> colors(size_t{3} * image.width * image.height);
  uint8_t* to = colors.data();
  for (int32_t y = 0; y < HeightOf(pixels); ++y) {
    const uint32_t* from = RowOf(pixels, y);
    for (int32_t x = 0; x < WidthOf(pixels); ++x, to += 3) {
      to[0] = static_cast<uint8_t>(from[x]);
      to[1] = static_cast<uint8_t>(from[x] >> 8);
      to[2] = static_cast<uint8_t>(from[x] >> 16);
    }
  }
  // The most that the file can need; `size` then comes back as what was used.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::string file(size, '\0');
  if (!PNG::Get()->write(&image, file.data(), &size, 0, colors.data(), 0, nullptr)) return {};
  file.resize(size);

  std::string chunk(kChunkHead + 9, '\0');
  // The length counts the 9 bytes of data alone, without kind and checksum.
  StoreBig<uint32_t>(chunk.data(), 9);
  chunk.replace(4, 4, "pHYs");
  // 72 dots an inch become 2,835 a metre, and those give 72 again after rounding.
  auto perMetre = [](int32_t dots) { return static_cast<uint32_t>(std::lround(dots * kInchesPerMetre)); };
  StoreBig<uint32_t>(&chunk[kChunkHead], perMetre(resolution.horizontal));
  StoreBig<uint32_t>(&chunk[kChunkHead + 4], perMetre(resolution.vertical));
  chunk[kChunkHead + 8] = 1;
  // Taken over kind and data, so before room for the checksum itself is added.
  const uint32_t sum = Checksum(std::string_view(chunk).substr(4));
  chunk.resize(chunk.size() + kChecksum);
  StoreBig<uint32_t>(&chunk[chunk.size() - kChecksum], sum);
  // Right behind IHDR, at 8 + 8 + 13 + 4 = 33, and thus ahead of IDAT, as pHYs must be.
  return file.insert(kBehindHeader, chunk);
}
}  // namespace qz
