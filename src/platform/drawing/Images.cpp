// Pictures with opacity, for vector contexts.
#include <cmath>
#include <vector>

#include "platform/drawing/Context.h"
#include "platform/drawing/Port.h"

namespace qz {
struct CGImage {
  Surface pixels;  // RGB24 when all are opaque, otherwise ARGB32
  int width, height;
  bool hasOwnPixels;
  mutable Surface smaller{};  // the last one: most pictures are drawn again at the same size
};

namespace {
unsigned char* Row(cairo_surface_t* pixels, int row) {
  return cairo_image_surface_get_data(pixels) + ptrdiff_t{row} * cairo_image_surface_get_stride(pixels);
}
const uint32_t* Row(const PixMap& pixels, int row) { return pixels.baseAddr + ptrdiff_t{row} * (pixels.rowBytes / 4); }

struct Size {
  int width, height;
};
// cairo draws nothing of an image with a side of 32767. Without its last row or column it does.
Size SizeOf(const PixMap& pixels) {
  constexpr int kLargest = 32766;
  return {std::min(pixels.bounds.right - pixels.bounds.left, kLargest),
          std::min(pixels.bounds.bottom - pixels.bounds.top, kLargest)};
}

// The same colours with the mask's opacity, as cairo wants them: multiplied by it.
void MaskRow(uint32_t* to, const uint32_t* colors, const uint32_t* mask, int count) {
  for (int i = 0; i < count; ++i) {
    uint32_t opacity = Opacity(mask[i]);
    auto multiply = [&](uint32_t colors) {  // two at once, 16 bits apart; divided by 255 and rounded
      uint32_t product = colors * opacity + 0x800080;
      return (product + (product >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    };
    to[i] = opacity << 24 | multiply(colors[i] & 0xFF00FF) | multiply(colors[i] >> 8 & 0xFF) << 8;
  }
}

bool IsBlack(const PixMap& pixels, int width, int height) {
  for (int row = 0; row < height; ++row)
    if (std::any_of(Row(pixels, row), Row(pixels, row) + width, [](uint32_t pixel) { return pixel & 0xFFFFFF; }))
      return false;
  return true;
}

// What a pixel adds to one of fewer pixels.
struct Share {
  int from, to;
  float part;
};

std::vector<Share> Divide(int count, int fewer) {
  std::vector<Share> shares;
  double size = 1.0 * count / fewer;
  for (int to = 0; to < fewer; ++to) {
    double left = to * size, right = std::min<double>(left + size, count);
    for (int from = static_cast<int>(left); from < right; ++from)
      shares.push_back(
          {from, to, static_cast<float>((std::min(from + 1.0, right) - std::max<double>(from, left)) / size)});
  }
  return shares;
}

// Each pixel is the mean of those that it covers, so that nothing of the picture gets lost.
Surface Shrink(const CGImage& image, int width, int height) {
  cairo_surface_t* pixels = image.pixels.get();
  Surface smaller(cairo_image_surface_create(cairo_image_surface_get_format(pixels), width, height));
  if (cairo_surface_status(smaller.get()) != CAIRO_STATUS_SUCCESS) return smaller;
  const std::vector<Share> rows = Divide(image.height, height), columns = Divide(image.width, width);
  std::vector<float> sums(image.width * 4), means(width * 4);  // of the four bytes
  for (size_t i = 0; i < rows.size(); ++i) {
    const unsigned char* from = Row(pixels, rows[i].from);
    for (size_t byte = 0; byte < sums.size(); ++byte) sums[byte] += from[byte] * rows[i].part;
    if (i + 1 < rows.size() && rows[i + 1].to == rows[i].to) continue;
    for (const Share& column : columns)
      for (int byte = 0; byte < 4; ++byte) means[column.to * 4 + byte] += sums[column.from * 4 + byte] * column.part;
    unsigned char* to = Row(smaller.get(), rows[i].to);
    for (size_t byte = 0; byte < means.size(); ++byte) to[byte] = static_cast<unsigned char>(means[byte] + 0.5f);
    std::fill(sums.begin(), sums.end(), 0);
    std::fill(means.begin(), means.end(), 0);
  }
  cairo_surface_mark_dirty(smaller.get());
  return smaller;
}

// The image's own pixels or, where it gets smaller, as many as there is room for: cairo would leave out some.
cairo_surface_t* PixelsFor(const CGImage& image, cairo_t* painter, const CGRect& rect) {
  cairo_surface_t* target = cairo_get_target(painter);
  if (cairo_surface_get_type(target) != CAIRO_SURFACE_TYPE_IMAGE) return image.pixels.get();  // a page keeps them all
  double width = rect.width, height = rect.height, scaleX, scaleY;
  cairo_user_to_device_distance(painter, &width, &height);
  cairo_surface_get_device_scale(target, &scaleX, &scaleY);
  auto room = [](double wanted, int pixels) {
    return static_cast<int>(std::clamp<double>(std::round(std::abs(wanted)), 1, pixels));
  };
  int h = room(width * scaleX, image.width), v = room(height * scaleY, image.height);
  if (h == image.width && v == image.height) return image.pixels.get();
  if (!image.smaller || cairo_image_surface_get_width(image.smaller.get()) != h ||
      cairo_image_surface_get_height(image.smaller.get()) != v)
    image.smaller = Shrink(image, h, v);
  return image.smaller.get();
}

// Upright in the rectangle; y grows downwards or, with a negative height, upwards from its lower edge. False: there is
// no memory for the pixels.
[[nodiscard]] bool SetSource(cairo_t* painter, const CGImage& image, const CGRect& rect) {
  cairo_surface_t* pixels = PixelsFor(image, painter, rect);
  if (cairo_surface_status(pixels) != CAIRO_STATUS_SUCCESS) return false;  // it would spoil the painter for ever
  cairo_matrix_t toImage;
  cairo_matrix_init_scale(&toImage, cairo_image_surface_get_width(pixels) / rect.width,
                          cairo_image_surface_get_height(pixels) / rect.height);
  cairo_matrix_translate(&toImage, -rect.x, -rect.y);
  cairo_set_source_surface(painter, pixels, 0, 0);
  cairo_pattern_t* pattern = cairo_get_source(painter);
  cairo_pattern_set_matrix(pattern, &toImage);
  cairo_pattern_set_filter(pattern, CAIRO_FILTER_BILINEAR);
  cairo_pattern_set_extend(pattern, CAIRO_EXTEND_PAD);  // no edge fades into what isn't there
  return true;
}

// A printed page takes its copy of the pixels now, before anybody changes them.
void ReleaseSource(cairo_t* painter) {
  cairo_surface_t* pixels;
  cairo_pattern_get_surface(cairo_get_source(painter), &pixels);
  cairo_surface_flush(pixels);
  cairo_set_source_rgb(painter, 0, 0, 0);
}
}  // namespace

CGImageRef CreateCGImageFromPixMaps(GrafPtr colors, GrafPtr mask) {
  PixMap from = GetGWorldPixMap(colors), through = mask ? GetGWorldPixMap(mask) : PixMap{};
  auto [width, height] = SizeOf(from);
  // What lies outside a smaller mask is transparent.
  int maskWidth = std::min(width, SizeOf(through).width), maskHeight = std::min(height, SizeOf(through).height);
  bool isOpaque = !mask || (maskWidth == width && maskHeight == height && IsBlack(through, width, height));

  Surface pixels(cairo_image_surface_create(isOpaque ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32, width, height));
  if (!from.baseAddr || cairo_surface_status(pixels.get()) != CAIRO_STATUS_SUCCESS) return nullptr;
  for (int row = 0; row < (isOpaque ? height : maskHeight); ++row) {
    auto* to = reinterpret_cast<uint32_t*>(Row(pixels.get(), row));
    if (isOpaque)
      std::copy_n(Row(from, row), width, to);
    else
      MaskRow(to, Row(from, row), Row(through, row), maskWidth);
  }
  cairo_surface_mark_dirty(pixels.get());
  return std::make_shared<CGImage>(std::move(pixels), width, height, true);
}

CGImageRef CreateCGImageForWorld(GrafPtr world) {
  const PixMap from = GetGWorldPixMap(world);
  const auto [width, height] = SizeOf(from);
  auto* bytes = reinterpret_cast<unsigned char*>(from.baseAddr);
  Surface pixels(cairo_image_surface_create_for_data(bytes, CAIRO_FORMAT_RGB24, width, height, from.rowBytes));
  if (!bytes || cairo_surface_status(pixels.get()) != CAIRO_STATUS_SUCCESS) return nullptr;
  return std::make_shared<CGImage>(std::move(pixels), width, height, false);
}

size_t CGImageGetHeldBytes(const CGImageRef& image) {
  auto sizeOf = [](const Surface& pixels) {
    return size_t{4} * cairo_image_surface_get_width(pixels.get()) * cairo_image_surface_get_height(pixels.get());
  };
  return (image->hasOwnPixels ? sizeOf(image->pixels) : 0) + (image->smaller ? sizeOf(image->smaller) : 0);
}

void CGContextDrawImage(CGContextRef context, const CGRect& rect, const CGImageRef& image) {
  if (!image || !(rect.width > 0 && rect.height > 0)) return;
  CGContextSaveGState(context);
  CGContextClipToRect(context, rect);
  DrawInContext(context, rect, [&](const ContextPainter& target) {
    if (!SetSource(target.painter, *image, {rect.x, rect.y + rect.height, rect.width, -rect.height})) return;
    cairo_paint_with_alpha(target.painter, target.alpha);
    ReleaseSource(target.painter);
  });
  CGContextRestoreGState(context);
}

void DrawImage(const CGImageRef& image, const Rect& part, const Rect& target, double alpha) {
  cairo_t* painter = GetPort()->Painter();
  if (!image || !painter || EmptyRect(part) || EmptyRect(target)) return;
  const double h = double(target.right - target.left) / (part.right - part.left);
  const double v = double(target.bottom - target.top) / (part.bottom - part.top);
  // All of the image, placed so that the part fills the target.
  const CGRect all{target.left - part.left * h, target.top - part.top * v, image->width * h, image->height * v};
  const double left = std::max<double>(target.left, all.x), right = std::min<double>(target.right, all.x + all.width);
  const double top = std::max<double>(target.top, all.y), bottom = std::min<double>(target.bottom, all.y + all.height);
  if (left >= right || top >= bottom || !SetSource(painter, *image, all)) return;
  cairo_new_path(painter);
  cairo_rectangle(painter, left, top, right - left, bottom - top);
  if (alpha == 1) {
    cairo_fill(painter);
  } else {
    cairo_save(painter);
    cairo_clip(painter);
    cairo_paint_with_alpha(painter, alpha);
    cairo_restore(painter);
  }
  ReleaseSource(painter);
  GetPort()->Touch(target);
}
}  // namespace qz
