/* Leaves a picture as a PNG file, for whoever wants to see what an example draws. */
#pragma once
#include <png.h>
#include <stdlib.h>
#include <string.h>

#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

/* 0: it can't be written. */
static inline int SavePicture(RuntimeObject* picture, const char* file) {
  png_image image;
  memset(&image, 0, sizeof image);
  image.version = PNG_IMAGE_VERSION;
  image.width = (png_uint_32)pictureWidthGetter(picture, 0);
  image.height = (png_uint_32)pictureHeightGetter(picture, 0);
  image.format = PNG_FORMAT_RGB;
  const size_t count = (size_t)image.width * image.height;
  unsigned char* pixels = (unsigned char*)malloc(3 * count);
  stringStorage* packed = PicturePacker(picture);
  const unsigned char* from = packed->text + 1 + 8; /* behind the width and the height */
  for (size_t i = 0; i < count; ++i) memcpy(pixels + 3 * i, from + 4 * i + 1, 3);
  RuntimeUnlockString(packed);
  const int isWritten = png_image_write_to_file(&image, file, 0, pixels, 0, NULL);
  free(pixels);
  return isWritten;
}
