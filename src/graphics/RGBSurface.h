#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
class Drawable;

ObjectDefinition* RGBSurfaceClass();

// Of an image with a depth of 16 or more. For the caller; null without memory, and when there are no pixels. It keeps
// its owner, a Picture object or null, so that the picture's Graphics goes on drawing.
RuntimeObject* NewRGBSurface(Drawable* picture, RuntimeObject* owner);
}  // namespace qz
