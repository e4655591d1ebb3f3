// Turns pixels by any angle, for the old renderer. The smooth one turns what it draws (Graphics::SetTurn).
#pragma once
#include "platform/toolbox/QuickDraw.h"

namespace qz {
enum class OutsidePixels {
  kWhite,  // what the turned image doesn't cover is white, and its edges blend with white
  kOwn     // it is left as it was, and the edges keep the image's own colours
};

// Both are squares of one size; the angle is in radians, against the clock. The source is needed to work in: its pixels
// are lost. All turns around the pixel right and below of the middle. Quarter turns are exact where the side is even.
// Leave a pixel free around a square image that is half as wide.
void RotatePixMaps(const PixMap& source, const PixMap& target, double angle, OutsidePixels outside);
}  // namespace qz
