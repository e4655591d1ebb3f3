/* A page of an album, made of one small picture: cut out with a soft mask, enlarged, cropped, coloured anew, packed and
 * unpacked. Another one lies under it all as a pattern.
 *
 *   album            says what is on the page
 *   album seen.jpg   and leaves it
 */
#include <stdio.h>

#include "compiled.h"
#include "picturefile.h"
#include "qzruntime/graphics/RGBSurface.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/strings/comparison.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"

enum { kWidth = 240, kHeight = 180, kPageWidth = 800, kPageHeight = 560, kNotGiven = -10000 };

static RuntimeArray* Integers(const int32_t* values, int32_t count) {
  RuntimeArray* made = CreateArray(1, kElementInt32, -1);
  for (int32_t i = 0; i < count; ++i) RuntimeIntArrayAppend(made, values[i]);
  return made;
}

/* A boat at sea. Its sails are only outlined, in whole pixels, and then filled. */
static void DrawBoat(RuntimeObject* picture) {
  RuntimeObject* graphics = pictureGraphicsGetter(picture, 0);
  graphicsForeColorSetter(graphics, 0, 0xA8D8F0);
  RuntimeGraphicsFillRect(graphics, 0, 0, kWidth, 120);
  graphicsForeColorSetter(graphics, 0, 0xFFE080);
  RuntimeGraphicsFillOval(graphics, 175, 20, 36, 36);
  graphicsForeColorSetter(graphics, 0, 0x2070A0);
  RuntimeGraphicsFillRect(graphics, 0, 120, kWidth, 60);
  graphicsForeColorSetter(graphics, 0, 0x703818);
  const int32_t corners[] = {0, 60, 118, 180, 118, 155, 138, 80, 138}; /* the first element isn't used */
  RuntimeArray* hull = Integers(corners, 9);
  graphicsFillPolygon(graphics, hull);
  RuntimeUnlockArray(hull);

  graphicsUseOldRendererSetter(graphics, 0, 1);
  graphicsForeColorSetter(graphics, 0, 0x302820);
  const int32_t lines[][4] = {{115, 20, 115, 117}, {115, 20, 170, 110}, {170, 110, 115, 110},
                              {108, 35, 70, 110},  {70, 110, 115, 110}, {108, 35, 115, 35}};
  for (int i = 0; i < 6; ++i) RuntimeGraphicsDrawLine(graphics, lines[i][0], lines[i][1], lines[i][2], lines[i][3]);
  RuntimeUnlockObject(graphics);

  RuntimeObject* surface = pictureRGBSurfaceGetter(picture, 0);
  rgbSurfaceSeedFill(surface, 125, 90, 0xD03828);
  rgbSurfaceSeedFill(surface, 105, 90, 0xFFF8E8);
  RuntimeUnlockObject(surface);
}

/* Black shows the picture: it fades out towards an oval's edge. */
static void SoftenEdges(RuntimeObject* picture) {
  RuntimeObject* mask = pictureMaskGetter(picture, 0);
  RuntimeObject* graphics = pictureGraphicsGetter(mask, 0);
  graphicsForeColorSetter(graphics, 0, 0xFFFFFF);
  RuntimeGraphicsFillRect(graphics, 0, 0, kWidth, kHeight);
  for (int32_t inset = 0; inset <= 24; ++inset) {
    graphicsForeColorSetter(graphics, 0, (uint32_t)(240 - 10 * inset) * 0x010101);
    RuntimeGraphicsFillOval(graphics, inset, inset, kWidth - 2 * inset, kHeight - 2 * inset);
  }
  RuntimeUnlockObject(graphics);
  RuntimeUnlockObject(mask);
}

/* The colours of an evening. */
static void Darken(RuntimeObject* picture) {
  int32_t red[256], green[256], blue[256];
  for (int32_t i = 0; i < 256; ++i) {
    red[i] = 20 + i * 9 / 10;
    green[i] = i * 11 / 20;
    blue[i] = 30 + i * 9 / 20;
  }
  RuntimeArray* maps[] = {Integers(red, 256), Integers(green, 256), Integers(blue, 256)};
  RuntimeObject* surface = pictureRGBSurfaceGetter(picture, 0);
  rgbSurfaceTransformRGB(surface, maps[0], maps[1], maps[2]);
  RuntimeUnlockObject(surface);
  for (int i = 0; i < 3; ++i) RuntimeUnlockArray(maps[i]);
}

static RuntimeObject* Copy(RuntimeObject* picture) {
  RuntimeObject* copy = newPicture(kWidth, kHeight, 32);
  RuntimeObject* graphics = pictureGraphicsGetter(copy, 0);
  RuntimeGraphicsDrawPicture(graphics, picture, 0, 0, kNotGiven, kNotGiven, 0, 0, kNotGiven, kNotGiven);
  RuntimeUnlockObject(graphics);
  return copy;
}

/* A packed picture: its width, its height and 0x00RRGGBB for each pixel. */
static uint32_t NumberAt(stringStorage* packed, int32_t index) {
  const unsigned char* bytes = packed->text + 1 + 4 * (size_t)index;
  return (uint32_t)bytes[0] << 24 | (uint32_t)bytes[1] << 16 | (uint32_t)bytes[2] << 8 | bytes[3];
}

static RuntimeObject* Unpack(stringStorage* packed) {
  const int32_t width = (int32_t)NumberAt(packed, 0), height = (int32_t)NumberAt(packed, 1);
  RuntimeObject* picture = newPicture(width, height, 32);
  RuntimeObject* surface = pictureRGBSurfaceGetter(picture, 0);
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) rgbSurfaceSetPixel(surface, x, y, NumberAt(packed, 2 + y * width + x));
  RuntimeUnlockObject(surface);
  return picture;
}

static void Tile(RuntimeObject* graphics) {
  RuntimeObject* tile = newPicture(40, 20, 32);
  RuntimeObject* wave = pictureGraphicsGetter(tile, 0);
  graphicsForeColorSetter(wave, 0, 0xF4ECDC);
  RuntimeGraphicsFillRect(wave, 0, 0, 40, 20);
  graphicsForeColorSetter(wave, 0, 0xE4D8C0);
  RuntimeGraphicsDrawOval(wave, -20, 4, 40, 24);
  RuntimeGraphicsDrawOval(wave, 20, 4, 40, 24);
  for (int32_t y = 0; y < kPageHeight; y += 20)
    for (int32_t x = 0; x < kPageWidth; x += 40)
      RuntimeGraphicsDrawPicture(graphics, tile, x, y, kNotGiven, kNotGiven, 0, 0, kNotGiven, kNotGiven);
  RuntimeUnlockObject(wave);
  RuntimeUnlockObject(tile);
}

static void Write(RuntimeObject* graphics, const char* words, int32_t x, int32_t y) {
  stringStorage* text = Literal(words);
  RuntimeGraphicsDrawString(graphics, text, x, y, 0);
  RuntimeUnlockString(text);
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();

  RuntimeObject* boat = newPicture(kWidth, kHeight, 32);
  DrawBoat(boat);
  stringStorage* packed = PicturePacker(boat);
  RuntimeObject *unpacked = Unpack(packed), *evening = Copy(boat);
  Darken(evening);
  SoftenEdges(boat);

  RuntimeObject* page = newPicture(kPageWidth, kPageHeight, 32);
  RuntimeObject* graphics = pictureGraphicsGetter(page, 0);
  Tile(graphics);
  RuntimeGraphicsDrawPicture(graphics, boat, 20, 10, 480, 360, 0, 0, kWidth, kHeight);
  RuntimeGraphicsDrawPicture(graphics, evening, 530, 40, kNotGiven, kNotGiven, 0, 0, kNotGiven, kNotGiven);
  RuntimeGraphicsDrawPicture(graphics, unpacked, 530, 270, 240, 240, 65, 15, 110, 110);
  for (int32_t i = 0; i < 4; ++i)
    RuntimeGraphicsDrawPicture(graphics, i % 2 ? evening : unpacked, 40 + 115 * i, 400, 100, 75, 0, 0, kWidth, kHeight);
  graphicsForeColorSetter(graphics, 0, 0x604830);
  Write(graphics, "Out at sea", 230, 385);
  Write(graphics, "The way home", 610, 240);
  Write(graphics, "Our sails", 625, 530);
  Write(graphics, "Four days of wind", 205, 500);

  RuntimeObject* surface = pictureRGBSurfaceGetter(page, 0);
  stringStorage* again = PicturePacker(unpacked);
  printf("the boat: %d bytes, %s when unpacked\n", packed->length,
         RuntimeStringCompare(packed, again) == 0 ? "the same" : "another one");
  printf("the red sail: %06X, in the evening %06X, enlarged %06X\n", rgbSurfaceGetPixel(surface, 270, 190),
         rgbSurfaceGetPixel(surface, 655, 130), rgbSurfaceGetPixel(surface, 661, 434));
  printf("the corner that the mask hides: %06X\n", rgbSurfaceGetPixel(surface, 25, 20));

  const int isDone = count < 2 || SavePicture(page, words[1]);
  if (count > 1) printf(isDone ? "see %s\n" : "%s can't be written\n", words[1]);
  RuntimeUnlockString(again);
  RuntimeUnlockString(packed);
  RuntimeObject* objects[] = {surface, graphics, page, evening, unpacked, boat};
  for (int i = 0; i < 6; ++i) RuntimeUnlockObject(objects[i]);
  return isDone ? RuntimeExit() : 1;
}
