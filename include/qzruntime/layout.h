/* Places and alignments, as windows, controls, texts and lists share them. */
#pragma once

/* What accessors of places read and set, such as windowPosGetter and ctlPosGetter: their parameter. */
enum { kBoundsLeft = 0, kBoundsTop = 1, kBoundsWidth = 2, kBoundsHeight = 3 };

/* Alignment. TextAlign of labels has numbers of its own: controls/StaticText.h. */
enum {
  kAlignmentDefault = 0, /* as people here write; of a cell, as its column */
  kAlignmentLeft = 1,
  kAlignmentCenter = 2,
  kAlignmentRight = 3,
  kAlignmentDecimal = 4 /* of lists alone: the decimal point is at the right edge, less an offset below 0 */
};
