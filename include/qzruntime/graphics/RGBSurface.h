/* The functions behind the RGBSurface class: the pixels of a picture, read and changed directly.
 *
 * Colours are 0x00RRGGBB. A picture with a depth of 16 keeps the upper five bits of each part. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT uint32_t rgbSurfaceGetPixel(RuntimeObject* surface, int32_t x, int32_t y); /* 0 outside the picture */
QZ_EXPORT void rgbSurfaceSetPixel(RuntimeObject* surface, int32_t x, int32_t y, uint32_t color);

/* Colours the pixel and all of its colour that are connected with it, across and down. Outside the picture:
 * OutOfBoundsException. */
QZ_EXPORT void rgbSurfaceSeedFill(RuntimeObject* surface, int32_t x, int32_t y, uint32_t color);

/* Each part of each colour becomes what the Integer array has at its place: of 256 elements, or
 * UnsupportedFormatException, as for a depth of 16. */
QZ_EXPORT void rgbSurfaceTransform(RuntimeObject* surface, RuntimeArray* map);
QZ_EXPORT void rgbSurfaceTransformRGB(RuntimeObject* surface, RuntimeArray* redMap, RuntimeArray* greenMap,
                                      RuntimeArray* blueMap);

QZ_EXPORT void RGBSurfaceDestructor(RuntimeObject* surface);
