#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
class Drawable;

ObjectDefinition* RGBSurfaceClass();

// Of a picture with a depth of 16 or more. For the caller; null without memory, and when there is no image.
RuntimeObject* NewRGBSurface(Drawable* picture);
}  // namespace qz
