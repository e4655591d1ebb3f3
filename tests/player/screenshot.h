// Leaves what a display shows as a PNG file, for whoever wants to see it.
#pragma once
#include <png.h>

#include "platform/display/Display.h"

// False: it can't be written.
inline bool SaveScreenshot(qz::Display& display, const qz::Box& part, const char* file) {
  // The snapshot is measured in device pixels, part in the display's own units. The scale joins
  // them: at 2, a part of 100 by 50 becomes an image of 200 by 100, with fractions cut off.
  qz::Surface screen = display.Snapshot();
  double scale, sameScale;
  cairo_surface_get_device_scale(screen.get(), &scale, &sameScale);
  const auto width = static_cast<int>(part.width * scale), height = static_cast<int>(part.height * scale);
  qz::Surface copy(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height));
  // With the same scale on both surfaces the offset below can stay in units, and pixels are copied
  // one to one.
  cairo_surface_set_device_scale(copy.get(), scale, scale);
  cairo_t* context = cairo_create(copy.get());
  cairo_set_source_surface(context, screen.get(), -part.x, -part.y);
  cairo_paint(context);
  cairo_destroy(context);
  cairo_surface_flush(copy.get());

  unsigned char* pixels = cairo_image_surface_get_data(copy.get());
  const int stride = cairo_image_surface_get_stride(copy.get());
  // RGB24 leaves each fourth byte undefined, but BGRA has libpng read it as alpha, so it must be
  // opaque.
  for (int i = 3; i < stride * height; i += 4) pixels[i] = 0xFF;
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = static_cast<png_uint_32>(width);
  image.height = static_cast<png_uint_32>(height);
  image.format = PNG_FORMAT_BGRA;
  return png_image_write_to_file(&image, file, false, pixels, stride, nullptr);
}
