/* How windows look, for tools that lay them out: the theme's frames, whatever the desktop draws around real ones.
 *
 * Frame types are those of a Window's Frame (ui/ClassLib/RuntimeWindow.h); a modeless dialog counts as a document. */
#pragma once
#include "qzruntime/abi.h"

/* How far the frame reaches beyond the content above, at either side, and below. */
QZ_EXPORT void SystemGetWindowMetrics(RuntimeObject* system, int32_t frameType, int32_t* captionHeight,
                                      int32_t* borderWidth, int32_t* borderHeight);

/* A picture of a whole window with that size of its content. Around the frame's corners one sees the fill color. The
 * backdrop may be Nil. Nil: there is no such picture. */
QZ_EXPORT RuntimeObject* SystemDrawWindow(RuntimeObject* system, stringStorage* title, int32_t width, int32_t height,
                                          int32_t frameType, uint8_t minBox, uint8_t maxBox, uint8_t closeBox,
                                          uint8_t growBox, RuntimeObject* backDrop, uint8_t stretchBackDrop,
                                          uint32_t pictureFillColor);
