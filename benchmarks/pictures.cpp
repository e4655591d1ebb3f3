// Pictures as an application draws and changes them, beside cairo, pixman and plain loops over the same pixels.
#include "qzruntime/plugins/pictures.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <pixman.h>

#include <string>
#include <vector>

#include "bench.h"
#include "graphics/runPicture.h"
#include "platform/drawing/Port.h"
#include "qzruntime/graphics/RGBSurface.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "values/RuntimeArrayFoundation.h"

namespace {
using namespace qz;

constexpr int32_t kNotGiven = -10000;

// The oval touches all four edges, so the corners keep what newPicture put there. The colour
// 0x336699 is the 0.2, 0.4, 0.6 that cairo's surfaces get below: 0x33 is 51, and 51 / 255 is 0.2.
Object NewPicture(int32_t width, int32_t height) {
  Object picture = Object::Adopt(newPicture(width, height, 32));
  const Object graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
  graphicsForeColorSetter(graphics.get(), 0, 0x336699);
  RuntimeGraphicsFillOval(graphics.get(), 0, 0, width, height);
  return picture;
}

struct PixmanUnref {
  void operator()(pixman_image_t* image) const { pixman_image_unref(image); }
};
using PixmanImage = std::unique_ptr<pixman_image_t, PixmanUnref>;

// The same pixels.
PixmanImage ForPixman(cairo_surface_t* surface, pixman_format_code_t format) {
  // Nothing is copied: the image points into the surface's own memory, so the surface has to
  // outlive it. In BenchDrawPicture the images are declared after the surfaces and therefore go
  // first.
  return PixmanImage(pixman_image_create_bits(
      format, cairo_image_surface_get_width(surface), cairo_image_surface_get_height(surface),
      reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface)), cairo_image_surface_get_stride(surface)));
}

void BenchDrawPicture(int32_t size, int64_t repetitions) {
  const Object picture = NewPicture(size, size), masked = NewPicture(size, size), canvas = NewPicture(1600, 1600);
  const Object mask = Object::Adopt(pictureMaskGetter(masked.get(), 0));
  const Object maskGraphics = Object::Adopt(pictureGraphicsGetter(mask.get(), 0));
  // A grey mask lets about half of the picture through, 128 of 255, like the alpha of 0.5 on the
  // cairo side.
  graphicsForeColorSetter(maskGraphics.get(), 0, 0x808080);
  RuntimeGraphicsFillRect(maskGraphics.get(), 0, 0, size, size);
  const Object object = Object::Adopt(pictureGraphicsGetter(canvas.get(), 0));
  RuntimeObject* graphics = object.get();

  const Surface opaque(cairo_image_surface_create(CAIRO_FORMAT_RGB24, size, size));
  const Surface blended(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, size, size));
  const Surface target(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1600, 1600));
  const std::unique_ptr<cairo_t, CairoDestroy> owner(cairo_create(target.get()));
  cairo_t* painter = owner.get();
  for (const Surface* surface : {&opaque, &blended}) {
    const std::unique_ptr<cairo_t, CairoDestroy> colors(cairo_create(surface->get()));
    // Both surfaces start out as zeros. On the opaque one the colour mixes with black, while the
    // other keeps half-transparent pixels, with their colours already multiplied by alpha.
    cairo_set_source_rgba(colors.get(), 0.2, 0.4, 0.6, 0.5);
    cairo_paint(colors.get());
  }
  // The formats have to name cairo's layouts: RGB24 has an unused upper byte, ARGB32 an alpha
  // there.
  const PixmanImage from = ForPixman(opaque.get(), PIXMAN_x8r8g8b8), over = ForPixman(blended.get(), PIXMAN_a8r8g8b8),
                    to = ForPixman(target.get(), PIXMAN_x8r8g8b8);

  // One case: the whole source of size x size is drawn at 10, 10 as a square of the given width.
  // Ours is measured once and reported beside both peers.
  auto report = [&](const char* how, RuntimeObject* drawn, cairo_surface_t* source, pixman_image_t* pixels,
                    int32_t width) {
    const std::string work =
        std::string("DrawPicture ") + how + ", " + std::to_string(size) + " x " + std::to_string(size);
    const double ours = Measure(
        [&] { RuntimeGraphicsDrawPicture(graphics, drawn, 10, 10, width, width, 0, 0, size, size); }, repetitions);
    // For the size 750, a width of 1500 gives 2 and a width of 500 gives two thirds.
    const double scale = double(width) / size;
    Report(work.c_str(), ours, "cairo",
           Measure(
               [&] {
                 // Saving and restoring keeps the translation and the scale from adding up over
                 // the repetitions.
                 cairo_save(painter);
                 cairo_translate(painter, 10, 10);
                 // The rectangle comes before the scale, so it is measured in pixels of the
                 // target. The source is set after it and is scaled.
                 cairo_rectangle(painter, 0, 0, width, width);
                 cairo_scale(painter, scale, scale);
                 cairo_set_source_surface(painter, source, 0, 0);
                 // Beyond its edge the source repeats its last pixels. Otherwise the filter would
                 // mix transparency into the border of a scaled picture.
                 cairo_pattern_set_extend(cairo_get_source(painter), CAIRO_EXTEND_PAD);
                 cairo_fill(painter);
                 cairo_restore(painter);
               },
               repetitions));
    pixman_transform_t transform;
    // Pixman's transform leads from the target back to the source, hence the reciprocal: enlarged
    // twice, a step of one pixel in the target is half a pixel in the source.
    pixman_transform_init_scale(&transform, pixman_double_to_fixed(1 / scale), pixman_double_to_fixed(1 / scale));
    // The images are shared by several cases, so transform and filter are set in each of them. At
    // the same size no transform is needed, and the nearest pixel is the exact one.
    pixman_image_set_transform(pixels, width == size ? nullptr : &transform);
    pixman_image_set_filter(pixels, width == size ? PIXMAN_FILTER_NEAREST : PIXMAN_FILTER_BILINEAR, nullptr, 0);
    pixman_image_set_repeat(pixels, PIXMAN_REPEAT_PAD);
    Report(work.c_str(), ours, "pixman",
           Measure(
               [&] {
                 // An x8r8g8b8 source counts as opaque, so for it this operator amounts to a copy.
                 // Only the masked cases really blend.
                 pixman_image_composite32(PIXMAN_OP_OVER, pixels, nullptr, to.get(), 0, 0, 0, 0, 10, 10, width, width);
               },
               repetitions));
  };
  report("copied", picture.get(), opaque.get(), from.get(), size);
  // With 750, the largest size used, this reaches 1510, which still fits the canvas of 1600.
  report("enlarged", picture.get(), opaque.get(), from.get(), size * 2);
  // The multiplication comes first, in whole numbers: 750 gives 500, and 32 gives 21.
  report("made smaller", picture.get(), opaque.get(), from.get(), size * 2 / 3);
  report("masked", masked.get(), blended.get(), over.get(), size);
  report("masked and enlarged", masked.get(), blended.get(), over.get(), size * 2);
}

// Of 48 megapixels a window shows a part, at less than their size. The peer draws just that part too.
void BenchLargePicture() {
  constexpr int32_t kWidth = 8000, kHeight = 6000, kShownWidth = 1280, kShownHeight = 800;
  const Object picture = NewPicture(kWidth, kHeight), window = NewPicture(kShownWidth, kShownHeight);
  const Object brush = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
  const Object graphics = Object::Adopt(pictureGraphicsGetter(window.get(), 0));
  const Surface source(cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight));
  const Surface target(cairo_image_surface_create(CAIRO_FORMAT_RGB24, kShownWidth, kShownHeight));
  const std::unique_ptr<cairo_t, CairoDestroy> cairoBrush(cairo_create(source.get())),
      painter(cairo_create(target.get()));
  // A new cairo context paints in opaque black, so this fills the whole source.
  cairo_paint(cairoBrush.get());

  // At 90 % the picture is 7200 x 5400 and the window shows 1280 x 800 of it, from 500, 500 on.
  // Even at 28 %, the smallest used below, 2240 x 1680 still cover the window.
  auto draw = [&](int32_t percent) {
    RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), -500, -500, kWidth * percent / 100,
                               kHeight * percent / 100, 0, 0, kWidth, kHeight);
  };
  auto cairoDraws = [&](int32_t percent) {
    cairo_save(painter.get());
    cairo_translate(painter.get(), -500, -500);
    cairo_scale(painter.get(), percent / 100.0, percent / 100.0);
    cairo_set_source_surface(painter.get(), source.get(), 0, 0);
    cairo_paint(painter.get());
    cairo_restore(painter.get());
  };
  for (const int32_t percent : {90, 70, 50, 30}) {
    const std::string size = ", 48 megapixels at " + std::to_string(percent) + " %";
    const double ours = Measure(
        [&] {
          // The source changes before each drawing, so a scaled copy kept from the last one would
          // be out of date. This is the case of someone painting in a picture that is shown
          // smaller.
          RuntimeGraphicsFillOval(brush.get(), 2000, 2000, 20, 20);
          draw(percent);
        },
        3);
    const double cairos = Measure(
        [&] {
          // The circle around 2010, 2010 with a radius of 10 fills the same 20 x 20 square as our
          // oval. The fill also clears the path, so the next stroke starts afresh.
          cairo_arc(cairoBrush.get(), 2010, 2010, 10, 0, 6.283185307);
          cairo_fill(cairoBrush.get());
          cairoDraws(percent);
        },
        3);
    Report(("brush stroke" + size).c_str(), ours, "cairo", cairos);
    int32_t step = 0;
    // The step makes the size go to and fro: from 90, the first drawing is at 88 %, the second at
    // 89 %, the third at 88 % again. So no drawing has the size of the one before it.
    const double zoom = Measure([&] { draw(percent - 1 - ++step % 2); }, 4);
    Report(("zoom step" + size).c_str(), zoom, "cairo", Measure([&] { cairoDraws(percent - 1 - ++step % 2); }, 4));
  }
}

void BenchPixels() {
  constexpr int32_t kSize = 4000;
  const Object picture = Object::Adopt(newPicture(kSize, kSize, 32));
  const Object owner = Object::Adopt(pictureRGBSurfaceGetter(picture.get(), 0));
  RuntimeObject* surface = owner.get();
  std::vector<uint32_t> pixels(kSize * kSize, 0xFFFFFF);
  XImage image{};  // Xlib too is called for each pixel
  image.width = image.height = kSize;
  image.format = ZPixmap;
  image.data = reinterpret_cast<char*>(pixels.data());
  image.bitmap_unit = image.bitmap_pad = image.bits_per_pixel = image.depth = 32;
  image.bytes_per_line = kSize * 4;
  // This fills in the functions that XGetPixel and XPutPixel call through the image. It needs no
  // connection to a display, and it has to come after the fields, from which it chooses those
  // functions.
  XInitImage(&image);

  uint32_t color = 0;  // another one each time
  // The functions are passed as auto, so each gets a loop of its own and the plain one can be
  // inlined. The sum is kept, since a compiler might otherwise drop the reading. It may wrap,
  // which is harmless for unsigned numbers.
  auto read = [](auto pixelAt) {
    return Measure(
        [&] {
          uint32_t sum = 0;
          for (int32_t y = 0; y < kSize; ++y)
            for (int32_t x = 0; x < kSize; ++x) sum += pixelAt(x, y);
          Keep(sum);
        },
        1);
  };
  auto write = [&](auto setPixel) {
    return Measure(
        [&] {
          // Captured by reference, the new colour also reaches the setPixel functions, which read
          // it for each pixel.
          ++color;
          for (int32_t y = 0; y < kSize; ++y)
            for (int32_t x = 0; x < kSize; ++x) setPixel(x, y);
        },
        1);
  };
  const double reading = read([&](int32_t x, int32_t y) { return rgbSurfaceGetPixel(surface, x, y); });
  const double writing = write([&](int32_t x, int32_t y) { rgbSurfaceSetPixel(surface, x, y, color); });
  Report("read each Pixel, 4000 x 4000", reading, "Xlib",
         read([&](int32_t x, int32_t y) { return XGetPixel(&image, x, y); }));
  Report("read each Pixel, 4000 x 4000", reading, "plain loop",
         read([&](int32_t x, int32_t y) { return pixels[y * kSize + x] & 0xFFFFFF; }));
  Report("write each Pixel, 4000 x 4000", writing, "Xlib",
         write([&](int32_t x, int32_t y) { XPutPixel(&image, x, y, color); }));
  Report("write each Pixel, 4000 x 4000", writing, "plain loop",
         write([&](int32_t x, int32_t y) { pixels[y * kSize + x] = color; }));

  auto report = [](const char* work, auto ours, auto eachPixel) {
    Report(work, Measure(ours, 1), "plain loop", Measure(eachPixel, 1));
  };
  // The writing above has left one colour everywhere on each side. So the fill from the middle
  // spreads over all 16 million pixels, and the peer gets the same result by comparing each with
  // the first.
  report(
      "FloodFill, 4000 x 4000", [&] { rgbSurfaceSeedFill(surface, kSize / 2, kSize / 2, ++color); },
      [&] {
        const uint32_t old = pixels[0];
        // The old colour is noted before this. The new one has to differ from it for the fill to
        // change anything.
        ++color;
        for (uint32_t& pixel : pixels)
          if (pixel == old) pixel = color;
      });
  // The map has one entry for each value of a channel and inverts it: 0 becomes 255, and 200
  // becomes 55.
  const ArrayReference map = NewArray(kElementInt32, 256);
  const std::span<int32_t> values = Elements<int32_t>(map.get());
  for (int32_t i = 0; i < 256; ++i) values[i] = 255 - i;
  report(
      "Transform, 4000 x 4000", [&] { rgbSurfaceTransform(surface, map.get()); },
      [&] {
        // Each channel is looked up by itself: 0x00C80A becomes 0xFF37F5. The upper byte is
        // dropped.
        for (uint32_t& pixel : pixels)
          pixel = values[pixel >> 16 & 0xFF] << 16 | values[pixel >> 8 & 0xFF] << 8 | values[pixel & 0xFF];
      });
}

// A plug-in hands over pixels. Pixman converts them into an image that is there already.
void BenchBuffers() {
  constexpr int32_t kSize = 4000;
  // Without bits of ours, pixman allocates them itself and frees them with the image.
  const PixmanImage to(pixman_image_create_bits(PIXMAN_x8r8g8b8, kSize, kSize, nullptr, 0));
  // There are four bytes for each pixel, enough for the largest format. Those with three bytes use
  // the first three quarters.
  std::vector<uint32_t> buffer(kSize * kSize, 0x12345678);
  constexpr struct {
    const char* name;
    int32_t format, pixelBytes;
    pixman_format_code_t pixmans;  // which reads a pixel's bytes from the last one on
  } kFormats[] = {{"RGB", kPixelsRGB, 3, PIXMAN_b8g8r8},
                  {"BGR", kPixelsBGR, 3, PIXMAN_r8g8b8},
                  {"XRGB", kPixelsXRGB, 4, PIXMAN_b8g8r8x8},
                  {"BGRX", kPixelsBGRX, 4, PIXMAN_x8r8g8b8}};
  for (const auto& each : kFormats) {
    // Three bytes a pixel give rows of 12,000 bytes. That is a multiple of four, as pixman
    // requires of a row.
    const int32_t rowBytes = kSize * each.pixelBytes;
    const double ours = Measure(
        [&] { RuntimeUnlockObject(KOVABuildPictureFromBuffer(kSize, kSize, each.format, buffer.data(), rowBytes)); },
        2);
    const double pixmans = Measure(
        [&] {
          // This only wraps the buffer, so making it anew each time adds next to nothing to the
          // conversion.
          const PixmanImage from(pixman_image_create_bits(each.pixmans, kSize, kSize, buffer.data(), rowBytes));
          pixman_image_composite32(PIXMAN_OP_SRC, from.get(), nullptr, to.get(), 0, 0, 0, 0, 0, 0, kSize, kSize);
        },
        2);
    Report((std::string("picture from ") + each.name + " pixels, 4000 x 4000").c_str(), ours, "pixman", pixmans);
  }
}
}  // namespace

void BenchPictures() {
  BenchBuffers();
  // The repetitions balance the sizes: 20,000 times 32 x 32 is about 20 million pixels, 50 times
  // 750 x 750 about 28 million.
  BenchDrawPicture(32, 20'000);
  BenchDrawPicture(750, 50);
  BenchLargePicture();
  BenchPixels();
}
