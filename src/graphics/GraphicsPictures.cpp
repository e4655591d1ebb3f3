// Pictures, in either renderer. The smooth one also smooths what it scales, but not pictures of eight bits and less.
#include "graphics/Drawable.h"
#include "graphics/Graphics.h"

namespace qz {
void Graphics::StretchFromOffscreen(const Rect& target, Drawable& picture, const Rect& part, bool transparent) {
  if (EmptyRect(target) || EmptyRect(part) || !picture.World() || !BeginDrawing()) return;
  const Rect to = ToPort(target);
  if (EmptyRect(to)) return;
  GrafPtr port = GetPort();
  const bool isScaled = to.right - to.left != part.right - part.left || to.bottom - to.top != part.bottom - part.top;
  Drawable* mask = picture.Mask();

  if (!state_.usesOldRenderer && picture.Depth() > 8 && (isScaled || mask || state_.alpha != 1)) {
    // An opaque image shares the picture's pixels, which can't be drawn onto themselves.
    const bool needsCopy = picture.World() == port && !mask && !transparent;
    return DrawImage(needsCopy ? CreateCGImageFromPixMaps(port, nullptr) : picture.Image(transparent), part, to,
                     state_.alpha);
  }
  // What is left for the smooth renderer looks the same in both.
  if (mask) return CopyDeepMask(picture.World(), mask->World(), port, part, to);
  CopyBits(picture.World(), port, part, to, transparent ? kTransparent : kSrcCopy);
}
}  // namespace qz
