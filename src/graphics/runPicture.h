// The language's Picture objects, for the library's own code.
#pragma once
#include "graphics/Drawable.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* PictureClass();

RuntimeObject* NewPicture(DrawableRef image);  // for the caller; null for a null image, and without memory
Drawable* ImageOf(RuntimeObject* picture);     // null: it has vector objects alone, or is null itself

// What a picture shows.
struct PictureContents {
  int32_t width = 0, height = 0;
  Drawable* pixels = nullptr;  // null: the picture consists of vector objects alone
  bool whiteIsTransparent = false;
  RuntimeObject* objects = nullptr;  // their group; null: none
};
PictureContents ContentsOf(RuntimeObject* picture);  // valid while the picture doesn't change
DrawableRef Flatten(RuntimeObject* picture, int32_t width,
                    int32_t height);  // as it is drawn, on white; null: it can't be
}  // namespace qz
