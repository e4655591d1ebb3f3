/* The functions behind the Graphics class, with which the application draws.
 *
 * Places are points from the top left of what the object belongs to: a window, a canvas, a picture, a printed page.
 * When that is gone nothing is drawn. Colours are 0x00RRGGBB. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t graphicsWidthGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT int32_t graphicsHeightGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT uint32_t graphicsForeColorGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsForeColorSetter(RuntimeObject* graphics, intptr_t parameter, uint32_t color);
QZ_EXPORT int32_t graphicsPenWidthGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsPenWidthSetter(RuntimeObject* graphics, intptr_t parameter, int32_t width);
QZ_EXPORT int32_t graphicsPenHeightGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsPenHeightSetter(RuntimeObject* graphics, intptr_t parameter, int32_t height);
QZ_EXPORT stringStorage* graphicsTextFontGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsTextFontSetter(RuntimeObject* graphics, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t graphicsTextSizeGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsTextSizeSetter(RuntimeObject* graphics, intptr_t parameter, int32_t size); /* 0: the usual one */
QZ_EXPORT uint8_t graphicsBoldGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsBoldSetter(RuntimeObject* graphics, intptr_t parameter, uint8_t bold);
QZ_EXPORT uint8_t graphicsItalicGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsItalicSetter(RuntimeObject* graphics, intptr_t parameter, uint8_t italic);
QZ_EXPORT uint8_t graphicsUnderlineGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsUnderlineSetter(RuntimeObject* graphics, intptr_t parameter, uint8_t underline);

/* The old renderer paints whole pixels; the other one has smooth edges. */
QZ_EXPORT uint8_t graphicsUseOldRendererGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void graphicsUseOldRendererSetter(RuntimeObject* graphics, intptr_t parameter, uint8_t use);

/* Of a print job; 0 for anything else. */
QZ_EXPORT int32_t graphicsCopiesGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT int32_t graphicsFirstPageGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT int32_t graphicsLastPageGetter(RuntimeObject* graphics, intptr_t parameter);
QZ_EXPORT void RuntimeGraphicsNextPage(RuntimeObject* graphics);

QZ_EXPORT void RuntimeGraphicsClearRect(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width, int32_t height);
QZ_EXPORT void RuntimeGraphicsDrawLine(RuntimeObject* graphics, int32_t x1, int32_t y1, int32_t x2, int32_t y2);
QZ_EXPORT void RuntimeGraphicsDrawOval(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width, int32_t height);
QZ_EXPORT void RuntimeGraphicsDrawRect(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width, int32_t height);
QZ_EXPORT void RuntimeGraphicsDrawRoundRect(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width,
                                            int32_t height, int32_t arcWidth, int32_t arcHeight);
QZ_EXPORT void RuntimeGraphicsFillOval(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width, int32_t height);
QZ_EXPORT void RuntimeGraphicsFillRect(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width, int32_t height);
QZ_EXPORT void RuntimeGraphicsFillRoundRect(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width,
                                            int32_t height, int32_t arcWidth, int32_t arcHeight);
/* x1, y1, x2, y2 ... from element 1 on. Null raises NilObjectException. */
QZ_EXPORT void graphicsDrawPolygon(RuntimeObject* graphics, RuntimeArray* points);
QZ_EXPORT void graphicsFillPolygon(RuntimeObject* graphics, RuntimeArray* points);
QZ_EXPORT uint32_t graphicsPixelGetter(RuntimeObject* graphics, int32_t x, int32_t y); /* or OutOfBoundsException */
QZ_EXPORT void graphicsPixelSetter(RuntimeObject* graphics, int32_t x, int32_t y, uint32_t color);
QZ_EXPORT void graphicsDrawStopIcon(RuntimeObject* graphics, int32_t x, int32_t y); /* 32 x 32 */
QZ_EXPORT void graphicsDrawNoteIcon(RuntimeObject* graphics, int32_t x, int32_t y);
QZ_EXPORT void graphicsDrawCautionIcon(RuntimeObject* graphics, int32_t x, int32_t y);
QZ_EXPORT void RuntimeGraphicsDrawFocusRing(RuntimeObject* graphics, int32_t x, int32_t y, int32_t width,
                                            int32_t height); /* does nothing */

/* y is the baseline, of the first line when the text wraps. Then a paragraph that reads from right to left ends at x
 * plus the width. Width 0: no wrapping. With condense the text is made to fit on one line, and otherwise it wraps. */
QZ_EXPORT void RuntimeGraphicsDrawString(RuntimeObject* graphics, stringStorage* text, int32_t x, int32_t y,
                                         int32_t width);
QZ_EXPORT void RuntimeGraphicsDrawStringCondensed(RuntimeObject* graphics, stringStorage* text, int32_t x, int32_t y,
                                                  int32_t width, uint8_t condense);
QZ_EXPORT int32_t RuntimeGraphicsStringWidth(RuntimeObject* graphics, stringStorage* text);
QZ_EXPORT int32_t RuntimeGraphicsStringHeight(RuntimeObject* graphics, stringStorage* text, int32_t wrapWidth);
enum { kTextDirectionUnknown = -1, kTextDirectionLeftToRight = 0, kTextDirectionRightToLeft = 1 };
QZ_EXPORT int32_t RuntimeGraphicsStringDirection(RuntimeObject* graphics, stringStorage* text);
QZ_EXPORT int32_t RuntimeGraphicsTextHeight(RuntimeObject* graphics);
QZ_EXPORT int32_t RuntimeGraphicsTextAscent(RuntimeObject* graphics);

/* The part of a picture from (sourceX, sourceY) on, scaled to width x height. A target whose size isn't given has that
 * of the picture, and a part that of the target. */
enum { kSizeNotGiven = -10000 };
QZ_EXPORT void RuntimeGraphicsDrawPicture(RuntimeObject* graphics, RuntimeObject* picture, int32_t x, int32_t y,
                                          int32_t width, int32_t height, int32_t sourceX, int32_t sourceY,
                                          int32_t sourceWidth, int32_t sourceHeight);
QZ_EXPORT void RuntimeGraphicsDrawObject(RuntimeObject* graphics, RuntimeObject* object2D);
QZ_EXPORT void RuntimeGraphicsDrawObjectXY(RuntimeObject* graphics, RuntimeObject* object2D, int32_t deltaX,
                                           int32_t deltaY);

/* A number that stands for the port, which the functions of text/atsuText.h take; 0 for any other type. */
enum { kHandleTypeCGrafPtr = 2 };
QZ_EXPORT int32_t RuntimeGraphicsHandleGetter(RuntimeObject* graphics, int32_t type);
QZ_EXPORT void RuntimeGraphicsDestructor(RuntimeObject* graphics);

QZ_EXPORT void EnableCoreGraphicsTextOnOSX(void); /* sets gDrawOSXTextCoreGraphics */
