/* The functions behind the Picture class: an image in memory that can be drawn, drawn into and masked.
 *
 * A picture has pixels, or with a depth of 0 vector objects alone; then there is no Graphics, Mask or RGBSurface. As a
 * backdrop or an icon only pixels are seen; DrawPicture and lists show the objects, too. */
#pragma once
#include "qzruntime/abi.h"

/* Null when a side is below 1 or above 32767, and without memory. */
QZ_EXPORT RuntimeObject* newPicture(int32_t width, int32_t height, int32_t depth);
/* The same for an object that is there already: OutOfMemoryException. */
QZ_EXPORT void PictureConstructor(RuntimeObject* picture, int32_t width, int32_t height, int32_t depth);
QZ_EXPORT void RuntimePictureDestructor(RuntimeObject* picture);

QZ_EXPORT int32_t pictureWidthGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT int32_t pictureHeightGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT int32_t PictureDepthGetter(RuntimeObject* picture, intptr_t parameter);
/* Dots per inch. Without pixels they are 72 and stay so. */
QZ_EXPORT int32_t PictureHResGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT void PictureHResSetter(RuntimeObject* picture, intptr_t parameter, int32_t resolution);
QZ_EXPORT int32_t PictureVResGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT void PictureVResSetter(RuntimeObject* picture, intptr_t parameter, int32_t resolution);

/* Whether its pure white shows. In a picture with a mask it does. */
enum { kTransparentNone = 0, kTransparentWhite = 1 };
QZ_EXPORT int32_t pictureTransparentGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT void pictureTransparentSetter(RuntimeObject* picture, intptr_t parameter, int32_t transparent);

/* The same object at each call. It draws nothing any more once the picture is gone. */
QZ_EXPORT RuntimeObject* pictureGraphicsGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT RuntimeObject* pluginPictureGraphicsGetter(RuntimeObject* picture);
/* A picture of the same size, black at first: black shows, white hides, grey blends. */
QZ_EXPORT RuntimeObject* pictureMaskGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT RuntimeObject* pictureGroup2DGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT void pictureGroup2DSetter(RuntimeObject* picture, intptr_t parameter, RuntimeObject* group);
/* The pixels, read and changed directly (RGBSurface.h). Null for a depth below 16. */
QZ_EXPORT RuntimeObject* pictureRGBSurfaceGetter(RuntimeObject* picture, intptr_t parameter);

/* Of the file that the picture comes from. One that has a single image gives itself for every index. */
QZ_EXPORT int32_t pictureImageCountGetter(RuntimeObject* picture, intptr_t parameter);
QZ_EXPORT RuntimeObject* pictureIndexedImage(RuntimeObject* picture, int32_t index);

/* Width, height and each pixel from the top left on as 0x00RRGGBB, all of them big-endian and 4 bytes long. Empty
 * without memory, and for a picture that is too large for a text. */
QZ_EXPORT stringStorage* PicturePacker(RuntimeObject* picture);

/* ExportPicture: asks the user for a name and one of PNG, JPEG, TIFF, BMP and PICT. True: the file was written. */
QZ_EXPORT uint8_t exportPicture(RuntimeObject* picture);
