/*
 * Paints a push button in relief, and keeps the one picture from which the button's rounded
 * corners, the triangles and the marks are copied. Straight edges are filled directly on each
 * call; corners are copied through the picture's mask. Shade gives the greys for both, so edges
 * and drawn corners meet without a seam. The picture is loaded or drawn at the first request and
 * shared until ThreedShutdown.
 */
#include "controls/ThreedControl.h"

#include <cmath>
#include <optional>
#include <utility>

#include "graphics/Graphics.h"
#include "qzruntime/controls/ThreedControl.h"
#include "runtime/alert.h"

namespace qz {
// ---- The button's relief ----

namespace {
constexpr int kRing = 3;    // the lines around a default button
constexpr int kCorner = 4;  // the radius of the button itself

// The grey of a line that lies so far inside the button's edge, on the side of the light or on the other one. Nothing:
// what is behind the button shows.
std::optional<uint8_t> Shade(const ThreedState& state, int depth, bool isLit) {
  // Depth 0 is the button's outline and -3 that of the default ring; -1 and -2 lie between them.
  if (depth == 0 || depth == -kRing) return state.enabled ? 0 : 0x88;
  if (depth < 0) return !state.enabled ? 0xBB : depth == -1 ? 0xAA : isLit ? 0xDD : 0x77;
  if (!state.enabled) return 0xDD;
  // Pressing makes the lit side the darker one, 0x44 against 0x88, so the button looks sunken.
  if (depth == 1) return state.pressed ? (isLit ? 0x44 : 0x88) : (isLit ? 0xDD : 0x77);
  if (depth == 2) return state.pressed ? (isLit ? 0x55 : 0x77) : (isLit ? 0xFF : 0xAA);
  return state.pressed ? std::optional<uint8_t>(0x66) : std::nullopt;
}
// Repeats the byte in red, green and blue: 0xDD becomes 0xDDDDDD.
constexpr uint32_t Grey(uint8_t shade) { return shade * 0x10101u; }

// Where the picture has the four corners of a button, joined to a square.
struct Corners {
  int x, y, size;  // of one corner
};
Corners CornersOf(const ThreedState& state) {
  // Disabled wins over pressed. Plain squares are 8 pixels wide, default ones 14, and they mustn't
  // overlap each other or the other parts.
  if (!state.isDefault) return {!state.enabled ? 88 : state.pressed ? 80 : 72, 0, kCorner};
  return {state.enabled ? 72 : 86, state.enabled && state.pressed ? 22 : 8, kCorner + kRing};
}

void DrawCorners(const PixMap& picture, const PixMap& mask, const ThreedState& state) {
  const auto [left, top, size] = CornersOf(state);
  for (int y = 0; y < 2 * size; ++y)
    for (int x = 0; x < 2 * size; ++x) {
      const bool isRight = x >= size, isBelow = y >= size;
      const int fromSide = isRight ? 2 * size - 1 - x : x, fromEnd = isBelow ? 2 * size - 1 - y : y;
      // Measures from the pixel's centre to the centre of the arc. With size 4, pixel (2, 0) gives
      // 4 - 3.81, so 0, the outline; (0, 0) gives -0.95. Truncating instead of floor would make
      // that 0 too and fill the corner.
      const int inside = static_cast<int>(std::floor(size - std::hypot(size - fromSide - 0.5, size - fromEnd - 0.5)));
      if (inside < 0) continue;
      // Top left is lit and bottom right isn't. The other two corners are split along their
      // diagonal, by whichever edge is nearer.
      const bool isLit = isRight == isBelow ? !isRight : isRight == (fromEnd < fromSide);
      const auto shade = Shade(state, inside - (size - kCorner), isLit);
      if (!shade) continue;
      auto at = [&](const PixMap& map) -> uint32_t& { return map.baseAddr[(top + y) * (map.rowBytes / 4) + left + x]; };
      at(picture) = Grey(*shade);
      // Black in the mask makes the pixel count; skipped pixels stay erased there.
      at(mask) = 0;
    }
}

DrawableRef DrawParts() {
  constexpr int kWidth = 118, kHeight = 36;
  DrawableRef parts = NewDrawablePane(kWidth, kHeight, 32);
  Drawable* mask = parts ? parts->CreateMask() : nullptr;
  if (!mask) return {};
  mask->getGraphics()->EraseRect({0, 0, kHeight, kWidth});
  DrawThreedTriangles(*parts->getGraphics(), *mask->getGraphics());
  DrawThreedMarks(*parts->getGraphics(), *mask->getGraphics());
  for (bool isDefault : {false, true})
    for (const ThreedState& state : {ThreedState{}, ThreedState{.pressed = true}, ThreedState{.enabled = false}})
      DrawCorners(GetGWorldPixMap(parts->World()), GetGWorldPixMap(mask->World()),
                  {state.pressed, isDefault, state.enabled});
  // DrawCorners wrote straight into the pixels, past Graphics, so both drawables have to be told.
  parts->PixelsChanged();
  mask->PixelsChanged();
  return parts;
}

DrawableRef ReadParts() {
  DrawableRef parts = GetDrawablePicture(132);
  Drawable* mask = parts ? parts->CreateMask() : nullptr;
  if (!mask) return {};
  if (DrawableRef shape = GetDrawablePicture(133)) {
    const Rect all = ToRect(0, 0, shape->Width(), shape->Height());
    mask->getGraphics()->StretchFromOffscreen(all, *shape.get(), all, false);
  } else {
    FailedAssertion("ThreedControl", 0, "pic");
  }
  return parts;
}

DrawableRef& ThreedImage() {
  // Allocated and never deleted, so no destructor runs at exit; ThreedShutdown empties it instead.
  static auto& image = *new DrawableRef;
  return image;
}
}  // namespace

Drawable* GetThreedImage() {
  DrawableRef& image = ThreedImage();
  // A failure isn't remembered: while the image is null, each call tries both ways again. The
  // pointer returned is only borrowed and mustn't be kept beyond ThreedShutdown.
  if (!image) image = ReadParts();
  if (!image) image = DrawParts();
  return image.get();
}

QZ_EXPORT void ThreedShutdown() { ThreedImage() = {}; }

void DrawThreedButton(Graphics& graphics, const Rect& bounds, const ThreedState& state) {
  const int left = bounds.left, top = bounds.top, right = bounds.right, bottom = bounds.bottom;
  auto fill = [&](std::optional<uint8_t> shade, int x, int y, int width, int height) {
    if (!shade) return;
    graphics.RGBForeColor(ToRGBColor(Grey(*shade)));
    graphics.FillRect(ToRect(x, y, width, height));
  };
  const int width = right - left - 2 * kCorner, height = bottom - top - 2 * kCorner;  // without the corners
  // Negative depths put the default ring outside bounds, by up to 3 points on each side.
  for (int depth = state.isDefault ? -kRing : 0; depth < kCorner; ++depth) {
    for (bool isLit : {true, false}) {
      fill(Shade(state, depth, isLit), left + kCorner, isLit ? top + depth : bottom - 1 - depth, width, 1);
      fill(Shade(state, depth, isLit), isLit ? left + depth : right - 1 - depth, top + kCorner, 1, height);
    }
  }
  // An enabled button that isn't pressed has no shade here, so its background stays.
  fill(Shade(state, kCorner, true), left + kCorner, top + kCorner, width, height);

  Drawable* parts = GetThreedImage();
  if (!parts) return;
  const auto [x, y, size] = CornersOf(state);
  // A default corner is 7 wide and starts 3 outside, so it ends at left + 4, just where the
  // straight lines begin.
  const int ring = size - kCorner;
  for (bool isRight : {false, true})
    for (bool isBelow : {false, true})
      graphics.StretchFromOffscreen(
          ToRect(isRight ? right + ring - size : left - ring, isBelow ? bottom + ring - size : top - ring, size, size),
          *parts, ToRect(x + isRight * size, y + isBelow * size, size, size), false);
}

QZ_EXPORT uint8_t RuntimeThreed() { return drawsControlsItself; }
}  // namespace qz
