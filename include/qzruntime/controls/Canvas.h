/* The functions behind the Canvas class: a control that the application draws in its Paint event. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void CanvasCreatePane(RuntimeObject* canvas);
QZ_EXPORT void RuntimeCanvasInitializer(RuntimeObject* canvas);
QZ_EXPORT void RuntimeCanvasDestructor(RuntimeObject* canvas);

/* For drawing outside Paint; nil while the canvas isn't shown by a window. What it draws lasts until the next Paint. */
QZ_EXPORT RuntimeObject* canvasGraphicsGetter(RuntimeObject* canvas, intptr_t parameter);

/* A picture at the top left, behind all that Paint draws. */
QZ_EXPORT void canvasBackdropSetter(RuntimeObject* canvas, intptr_t parameter, RuntimeObject* picture);

/* Moves what is seen in the rectangle to the right and down, and with moveControls all controls that lie in the canvas.
 * Paint draws what has been uncovered. A width or height of kSizeNotGiven
 * (graphics/RuntimeGraphics.h) is the canvas's own. */
QZ_EXPORT void canvasScroll(RuntimeObject* canvas, int32_t dx, int32_t dy, int32_t x, int32_t y, int32_t width,
                            int32_t height, uint8_t moveControls);
