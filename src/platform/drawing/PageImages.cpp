/*
 * Names pictures by their pixels and packs photographs, so that cairo can store each once, and as
 * JPEG where that suits. PrepareForPage hashes colours and opacities with NameOf and ties the
 * names and packed bytes to the surfaces through Attach, where cairo finds them when it writes the
 * page. IsPhotograph stands apart: PrepareForPage doesn't call it, but takes such an answer as a
 * parameter.
 */
#include "platform/drawing/PageImages.h"

#include <cstring>
#include <vector>

#include "platform/toolbox/ImageFiles.h"

namespace qz {
namespace {
// A step from 31 to 32 in one channel counts as large, as an upper bit changes, while one from 0
// to 31 doesn't.
constexpr uint32_t kColor = 0xFFFFFF, kUpperBits = 0xE0E0E0;

// The size and 128 bits for the pixels. Each step can be undone, so that one changed pixel always makes another name.
std::string NameOf(cairo_surface_t* image) {
  const bool hasColors = cairo_image_surface_get_format(image) != CAIRO_FORMAT_A8;
  const int width = cairo_image_surface_get_width(image), height = cairo_image_surface_get_height(image);
  const size_t rowLength = size_t{hasColors ? 4u : 1u} * static_cast<size_t>(width);
  const uint64_t counted = hasColors ? uint64_t{kColor} << 32 | kColor : ~uint64_t{0};  // a colour's first byte is any
  uint64_t first = 0x9E3779B97F4A7C15, second = 0xC2B2AE3D27D4EB4F;
  const unsigned char* row = cairo_image_surface_get_data(image);
  for (int y = 0; y < height; ++y, row += cairo_image_surface_get_stride(image))
    for (size_t x = 0; x < rowLength; x += sizeof(uint64_t)) {
      uint64_t next = 0;
      // The last piece of a row may be short; its missing bytes stay zero, and the padding up to
      // the stride doesn't count.
      memcpy(&next, row + x, std::min(sizeof next, rowLength - x));
      next &= counted;
      // An odd factor can be undone modulo 2^64. Products carry bits only upwards, so the shift
      // brings the high ones down again.
      first = (first ^ next) * 0xFF51AFD7ED558CCD;
      first ^= first >> 32;
      second = (second ^ next) * 0xC4CEB9FE1A85EC53;
      second ^= second >> 29;
    }
  // Without the size, A8 images of 8 by 2 and 16 by 1 pixels with the same bytes would share a
  // name.
  const uint64_t parts[] = {first, second,
                            uint64_t{static_cast<uint32_t>(width)} << 32 | static_cast<uint32_t>(height)};
  return {reinterpret_cast<const char*>(parts), sizeof parts};
}

// Cairo keeps the pointer and not a copy, so the bytes stay on the heap until it calls release. If
// it refuses them, it doesn't call, and they are freed here.
void Attach(cairo_surface_t* image, const char* type, std::string bytes) {
  auto* kept = new std::string(std::move(bytes));
  auto release = [](void* each) { delete static_cast<std::string*>(each); };
  if (cairo_surface_set_mime_data(image, type, reinterpret_cast<const unsigned char*>(kept->data()), kept->size(),
                                  release, kept) != CAIRO_STATUS_SUCCESS)
    release(kept);
}

std::string PackPhotograph(cairo_surface_t* colors) {
  const auto width = static_cast<int16_t>(cairo_image_surface_get_width(colors)),
             height = static_cast<int16_t>(cairo_image_surface_get_height(colors));
  const PixMap pixels{reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(colors)),
                      cairo_image_surface_get_stride(colors),
                      {0, 0, height, width},
                      32};
  return WriteImage(ImageFormat::kJPEG, pixels, 72, 72);
}
}  // namespace

bool IsPhotograph(const PixMap& pixels) {
  constexpr size_t kMostOfDrawings = 256;
  const int width = pixels.bounds.right - pixels.bounds.left, height = pixels.bounds.bottom - pixels.bounds.top;
  auto row = [&](int y) { return pixels.baseAddr + ptrdiff_t{y} * (pixels.rowBytes / 4); };
  int64_t changes = 0, large = 0;
  for (int y = 0; y < height; ++y) {
    const uint32_t* from = row(y);
    int inRow = 0, largeInRow = 0;
    for (int x = 1; x < width; ++x) {
      const uint32_t change = from[x] ^ from[x - 1];
      inRow += (change & kColor) != 0;
      largeInRow += (change & kUpperBits) != 0;
    }
    changes += inRow;
    large += largeInRow;
  }
  // Skies and white walls have fewer changes than all else, but soft ones, unlike screens and texts.
  const int64_t all = int64_t{width} * height;
  // Take rows of 600 with 239 changes: 717 > 600 is enough, and 7 large ones make them soft, as 35
  // < 239, but 239 large ones don't.
  const bool isSoft = changes * 3 > all && large * 5 < changes;
  if (changes * 2 <= all && !isSoft) return false;
  std::vector<bool> isThere(kColor + 1);
  size_t colors = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const uint32_t color = row(y)[x] & kColor;
      if (isThere[color]) continue;
      isThere[color] = true;
      // The 257th colour settles it, so the rest needn't be read.
      if (++colors > kMostOfDrawings) return true;
    }
  return false;
}

void PrepareForPage(cairo_surface_t* colors, cairo_surface_t* opacities, bool isPhotograph) {
  // The file joins both under the name of the colours, which so must tell the opacities, too.
  const std::string itsOpacities = opacities ? NameOf(opacities) : "";
  std::string name = NameOf(colors) + itsOpacities;
  if (isPhotograph && !opacities) {
    // Keeps the same pixels apart when they are drawn once as a photograph and once not; under one
    // name the second would get the form stored first.
    name += "photograph";
    if (std::string packed = PackPhotograph(colors); !packed.empty())
      Attach(colors, CAIRO_MIME_TYPE_JPEG, std::move(packed));
  }
  Attach(colors, CAIRO_MIME_TYPE_UNIQUE_ID, std::move(name));
  if (opacities) Attach(opacities, CAIRO_MIME_TYPE_UNIQUE_ID, itsOpacities);
}
}  // namespace qz
