#include "graphics/RGBSurface.h"

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <vector>

#include "graphics/Drawable.h"
#include "qzruntime/graphics/RGBSurface.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
struct RGBSurface {
  RuntimeObject object;
  RuntimeObject* owner;  // the Picture object, with a reference
  Drawable* picture;     // too; the rest is a copy of what it answers, for speed
  uint32_t* pixels;
  int32_t width, height;
  int32_t stride;  // pixels from one row to the next
  uint32_t colorBits;

  uint32_t* Row(int32_t y) const { return pixels + int64_t{y} * stride; }
  uint32_t* At(int32_t x, int32_t y) const {  // null outside
    return x >= 0 && x < width && y >= 0 && y < height ? Row(y) + x : nullptr;
  }
};

// Replaces one colour by another.
struct Paint {
  uint32_t colorBits, from, to;

  bool Fits(uint32_t pixel) const { return (pixel & colorBits) == from; }

  // Paints from the pixel on to the first that doesn't fit, and answers that.
  uint32_t* Run(uint32_t* pixel, const uint32_t* end) const {
    constexpr int kBlock = 16;  // the compiler makes a few instructions of it
    for (; end - pixel >= kBlock; pixel += kBlock) {
      uint32_t difference = 0;
      for (int i = 0; i < kBlock; ++i) difference |= (pixel[i] & colorBits) ^ from;
      if (difference) break;
      std::fill_n(pixel, kBlock, to);
    }
    while (pixel < end && Fits(*pixel)) *pixel++ = to;
    return pixel;
  }
};

// Fills row by row: each painted run leaves behind which pixels of its neighbour rows are still to be looked at.
void Fill(const RGBSurface& surface, int32_t startX, int32_t startY, const Paint& paint) {
  struct Neighbours {
    int32_t y, from, to;
    int32_t away;  // the direction from the run to them: 1 is down
  };
  std::vector<Neighbours> open{{startY - 1, startX, startX, -1}, {startY, startX, startX, 1}};
  while (!open.empty()) {
    const auto [y, from, to, away] = open.back();
    open.pop_back();
    if (y < 0 || y >= surface.height) continue;
    uint32_t* row = surface.Row(y);
    for (int32_t x = from; x <= to; ++x) {
      if (!paint.Fits(row[x])) continue;
      int32_t left = x;
      if (x == from)
        while (left > 0 && paint.Fits(row[left - 1])) --left;
      x = static_cast<int32_t>(paint.Run(row + left, row + surface.width) - row);
      if (left < from) open.push_back({y - away, left, from - 1, -away});
      if (x > to + 1) open.push_back({y - away, to + 1, x - 1, -away});
      open.push_back({y + away, left, x - 1, away});
    }
  }
}

using ColorPart = std::array<uint32_t, 256>;  // for each value of it what it becomes, at its place in the pixel
ColorPart ReadMap(std::span<const int32_t> map, int shift) {
  ColorPart part;
  std::transform(map.begin(), map.end(), part.begin(),
                 [&](int32_t value) { return (static_cast<uint32_t>(value) & 0xFF) << shift; });
  return part;
}

Raised RaiseUnsupported(const char* problem, uint32_t number) {
  return RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(),
                                     string(problem + std::to_string(number), kASCII), 0);
}
}  // namespace

ObjectDefinition* RGBSurfaceClass() {
  static ObjectDefinition* const definition =
      Define({.name = "RGBSurface",
              .objectSize = sizeof(RGBSurface),
              .finalizer = Code<RGBSurfaceDestructor>(),
              .methods = {Method<rgbSurfaceGetPixel, rgbSurfaceSetPixel>("Pixel(x As Integer, y As Integer) As Color"),
                          Method<rgbSurfaceSeedFill>("FloodFill(x As Integer, y As Integer, fillColor As Color)"),
                          Method<rgbSurfaceTransform>("Transform(map As Integer())"),
                          Method<rgbSurfaceTransformRGB>(
                              "Transform(redMap As Integer(), greenMap As Integer(), blueMap As Integer())")}});
  return definition;
}

RuntimeObject* NewRGBSurface(Drawable* picture, RuntimeObject* owner) {
  const GrafPtr world = picture->World();
  RuntimeObject* object = world ? CreateInstance(RGBSurfaceClass()) : nullptr;
  if (!object) return nullptr;
  LockDrawable(picture);
  const PixMap pixels = GetGWorldPixMap(world);
  RGBSurface& surface = *Instance<RGBSurface>(object);
  surface.owner = RuntimeLockObject(owner);
  surface.picture = picture;
  surface.pixels = pixels.baseAddr;
  surface.width = picture->Width();
  surface.height = picture->Height();
  surface.stride = pixels.rowBytes / 4;
  surface.colorBits = picture->ColorBits();
  return object;
}

QZ_EXPORT void RGBSurfaceDestructor(RuntimeObject* object) {
  const RGBSurface& surface = *Instance<RGBSurface>(object);
  UnlockDrawable(surface.picture);
  RuntimeUnlockObject(surface.owner);
}

QZ_EXPORT uint32_t rgbSurfaceGetPixel(RuntimeObject* object, int32_t x, int32_t y) {
  const RGBSurface& surface = *Instance<RGBSurface>(object);
  const uint32_t* pixel = surface.At(x, y);
  return pixel ? *pixel & surface.colorBits : 0;
}

QZ_EXPORT void rgbSurfaceSetPixel(RuntimeObject* object, int32_t x, int32_t y, uint32_t color) {
  const RGBSurface& surface = *Instance<RGBSurface>(object);
  uint32_t* pixel = surface.At(x, y);
  if (!pixel) return;
  *pixel = color;
  surface.picture->PixelsChanged();
}

QZ_EXPORT void rgbSurfaceSeedFill(RuntimeObject* object, int32_t x, int32_t y, uint32_t color) {
  const RGBSurface& surface = *Instance<RGBSurface>(object);
  const uint32_t* start = surface.At(x, y);
  if (!start) return void(RaiseOutOfBounds());
  const Paint paint{surface.colorBits, *start & surface.colorBits, color};
  if (paint.Fits(paint.to)) return;
  Fill(surface, x, y, paint);
  surface.picture->PixelsChanged();
}

QZ_EXPORT void rgbSurfaceTransform(RuntimeObject* object, RuntimeArray* map) {
  rgbSurfaceTransformRGB(object, map, map, map);
}

QZ_EXPORT void rgbSurfaceTransformRGB(RuntimeObject* object, RuntimeArray* redMap, RuntimeArray* greenMap,
                                      RuntimeArray* blueMap) {
  const RGBSurface& surface = *Instance<RGBSurface>(object);
  for (RuntimeArray* map : {redMap, greenMap, blueMap}) {
    if (!map) return void(RaiseNilObject());
    if (const auto bound = static_cast<uint32_t>(CountElements(map) - 1); bound != 255)
      return void(RaiseUnsupported("Transform map UBound must be 255, not ", bound));
  }
  if (!surface.picture) return;  // made by New: it has no pixels
  if (const int32_t depth = surface.picture->Depth(); depth < 24)
    return void(RaiseUnsupported("Transform depth must be 24 or 32, not ", depth));

  const ColorPart red = ReadMap(Elements<int32_t>(redMap), 16), green = ReadMap(Elements<int32_t>(greenMap), 8),
                  blue = ReadMap(Elements<int32_t>(blueMap), 0);
  for (int32_t y = 0; y < surface.height; ++y)
    for (uint32_t& pixel : std::span(surface.Row(y), surface.width))
      pixel = red[pixel >> 16 & 0xFF] | green[pixel >> 8 & 0xFF] | blue[pixel & 0xFF];
  surface.picture->PixelsChanged();
}
}  // namespace qz
