// What the language's pictures hold, for whoever draws them.
#pragma once
#include "qzruntime/abi.h"

namespace qz {
class Drawable;

struct PictureContents {
  int32_t width = 0, height = 0;
  Drawable* pixels = nullptr;  // null: the picture consists of vector objects alone
  bool whiteIsTransparent = false;
  RuntimeObject* objects = nullptr;  // their group; null: none
};
PictureContents ContentsOf(RuntimeObject* picture);  // valid while the picture doesn't change
}  // namespace qz
