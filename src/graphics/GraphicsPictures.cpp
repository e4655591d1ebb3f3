// Pictures, in either renderer. The smooth one also smooths what it scales, but not pictures of eight bits and less.
#include "graphics/Drawable.h"
#include "graphics/Graphics.h"

namespace qz {
void Graphics::StretchFromOffscreen(const Rect& target, Drawable& picture, const Rect& part, bool transparent) {
  const Rect to = ToPort(target);
  GrafPtr from = picture.World();
  if (EmptyRect(target) || EmptyRect(to) || EmptyRect(part) || !from) return;
  const bool isScaled = to.right - to.left != part.right - part.left || to.bottom - to.top != part.bottom - part.top;
  Drawable* mask = picture.Mask();
  const bool isSmooth =
      !state_.usesOldRenderer && (turn_ || (picture.Depth() > 8 && (isScaled || mask || state_.alpha != 1)));

  // Made before the change is counted: a picture that is drawn onto itself or its mask needs another one afterwards.
  CGImageRef image = isSmooth ? picture.Image(transparent) : nullptr;
  if (!BeginDrawing()) return;
  GrafPtr port = GetPort();
  if (isSmooth && turn_) return DrawTurned(image, part, to);
  if (isSmooth) return DrawImage(image, part, to, state_.alpha);
  // What is left for the smooth renderer looks the same in both.
  if (mask) return CopyDeepMask(from, mask->World(), port, part, to);
  CopyBits(from, port, part, to, transparent ? kTransparent : kSrcCopy);
}

void Graphics::DrawTurned(const CGImageRef& image, const Rect& part, const Rect& to) {
  const CGContext context = OpenTurnedContext();
  if (!context || !image) return;
  const Rect bounds = GetPortBounds(GetPort());
  const double below = bounds.bottom - bounds.top - to.bottom, width = to.right - to.left, height = to.bottom - to.top;
  // All of the image, placed so that the part fills the target.
  const double h = width / (part.right - part.left), v = height / (part.bottom - part.top);
  CGContextClipToRect(context.get(), {double(to.left), below, width, height});
  CGContextDrawImage(context.get(),
                     {to.left - part.left * h, below - (CGImageGetHeight(image) - part.bottom) * v,
                      CGImageGetWidth(image) * h, CGImageGetHeight(image) * v},
                     image);
}
}  // namespace qz
