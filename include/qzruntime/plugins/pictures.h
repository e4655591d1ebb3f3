/* Drawing and pictures for plug-ins. What a Graphics can do besides tells graphics/RuntimeGraphics.h.
 *
 *   RuntimeObject* picture = KOVABuildPictureFromBuffer(width, height, kPixelsRGB, pixels, 3 * width);
 *
 * Nil where a picture or a Graphics is asked for does nothing, and so does an object of another class. Pictures and
 * sounds that functions answer come with a reference for the caller; null: none could be made. */
#pragma once
#include "qzruntime/files/FileIO/FolderItemSpecs.h"
#include "qzruntime/plugins/plugin.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Graphics ---- */

/* What has these coordinates lies at the corner of the surface. */
QZ_EXPORT void KOVAGetGraphicsOrigin(RuntimeObject* graphics, int32_t* horizontal, int32_t* vertical);
QZ_EXPORT void KOVASetGraphicsOrigin(RuntimeObject* graphics, int32_t horizontal, int32_t vertical);

typedef struct KOVAgraphicsStyle {
  void* reserved;
  stringStorage* font; /* null: the font stays. The getter puts a new text here, and releases the old one */
  int32_t size;
  uint32_t color; /* 0x00RRGGBB */
  uint8_t bold, italic, underline, zero;
} KOVAgraphicsStyle;
QZ_EXPORT void KOVAGetGraphicsFontStyle(RuntimeObject* graphics, KOVAgraphicsStyle* style);
QZ_EXPORT void KOVASetGraphicsStyle(RuntimeObject* graphics, const KOVAgraphicsStyle* style);

/* The one that drawPicturePrimitive draws with; null: none. While a control is drawn it is the control's. */
QZ_EXPORT void SelectGraphics(RuntimeObject* graphics);
QZ_EXPORT void* KOVAGraphicsDC(RuntimeObject* graphics); /* null */

/* ---- Making pictures ---- */

/* Bytes of a pixel, in their order in the buffer. */
enum {
  kPixelsRGB = 1,
  kPixelsBGR = 2,
  kPixelsXRGB = 3, /* the first one isn't used */
  kPixelsBGRX = 4  /* the last one isn't used; the fastest */
};
/* Null where a side is below 1 or above 32767, or a row is too short for the width. */
QZ_EXPORT RuntimeObject* KOVABuildPictureFromBuffer(int32_t width, int32_t height, int32_t format, const void* buffer,
                                                    int32_t rowBytes);

/* An image in memory. */
typedef struct KOVAgworld {
  uint32_t* pixels; /* RRGGBB, the top left one first. The highest byte isn't used: anything can be in it */
  int32_t rowBytes;
  int32_t width;
  int32_t height;
} KOVAgworld;

/* With `give` 1 the record and what it points to belong to the library, which calls free() for both, also where the
 * answer is null. With 0 they are copied. A PICT has the form of toolbox files, without their first 512 bytes; a sound
 * that of 'snd ' resources. */
QZ_EXPORT RuntimeObject* KOVABuildPictureFromGWorld(KOVAgworld* image, uint8_t give);
QZ_EXPORT RuntimeObject* KOVABuildPictureFromPicHandle(DataHandle* picture, uint8_t give);
QZ_EXPORT RuntimeObject* KOVABuildSoundFromHandle(DataHandle* sound, uint8_t give);

/* ---- What a picture is made of ---- */

enum { kPictureNone = 0, kPicturePICT = 1, kPictureColorIcon = 2, kPictureIconSuite = 3, kPictureGWorld = 4 };
typedef struct KOVApictureDescription {
  int32_t form;
  void* handle; /* a DataHandle*, or a KOVAgworld* */
  int32_t width;
  int32_t height;
  int32_t depth;       /* bits of a pixel */
  uint8_t transparent; /* white doesn't show */
} KOVApictureDescription;

/* By the form and the handle alone; of icons none can be made. */
QZ_EXPORT RuntimeObject* KOVABuildPictureFromPictureDescription(const KOVApictureDescription* description,
                                                                uint8_t give);

/* The picture's own pixels or PICT, until the matching unlock. Pixels may be changed: it shows afterwards. Asked for a
 * form that the picture hasn't got, the second one answers 0 and leaves the description as it is; 0 is any form. */
QZ_EXPORT void lockPictureDescription(RuntimeObject* picture, KOVApictureDescription* description);
QZ_EXPORT uint8_t KOVALockPictureDescription(RuntimeObject* picture, KOVApictureDescription* description, int32_t form);
QZ_EXPORT void unlockPictureDescription(RuntimeObject* picture);

QZ_EXPORT RuntimeObject* KOVAGetPictureMask(RuntimeObject* picture, int32_t create); /* 0: only one that is there */
QZ_EXPORT void KOVAPictureClearCache(RuntimeObject* picture); /* frees what drawing it has kept */

typedef struct KOVArect {
  int16_t top, left, bottom, right;
} KOVArect;
/* All of the picture into the rectangle, by the Graphics that is selected. */
QZ_EXPORT void drawPicturePrimitive(RuntimeObject* picture, const KOVArect* rect, uint8_t transparent);

#ifdef __cplusplus
}
#endif
