// Pictures, in either renderer. The smooth one also smooths what it scales, but not opaque pictures of eight bits and
// less.
#include <cmath>

#include "graphics/Drawable.h"
#include "graphics/Graphics.h"
#include "platform/toolbox/Pictures.h"

namespace qz {
void Graphics::StretchFromOffscreen(const Rect& target, Drawable& picture, const Rect& part, bool transparent) {
  const Rect to = ToPort(target);
  const std::string* recorded = picture.Recording();
  const bool isPlain = !transparent && !picture.Mask() && !turn_ && (state_.usesOldRenderer || state_.alpha == 1);
  if (recorded && isPlain && DrawRecorded(*recorded, picture, part, to)) return;
  GrafPtr from = picture.World();
  if (EmptyRect(target) || EmptyRect(to) || EmptyRect(part) || !from) return;
  const bool isScaled = to.right - to.left != part.right - part.left || to.bottom - to.top != part.bottom - part.top;
  Drawable* mask = picture.Mask();
  const bool isShallow = picture.Depth() > 0 && picture.Depth() <= 8;
  const bool isSmooth = !state_.usesOldRenderer && (turn_ || state_.alpha != 1 || (!isShallow && (isScaled || mask)));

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

// So it stays sharp at any size. False: it is too large for the port's coordinates.
bool Graphics::DrawRecorded(const std::string& recorded, const Drawable& picture, const Rect& part, const Rect& to) {
  if (EmptyRect(part) || EmptyRect(to)) return true;
  const double h = double(to.right - to.left) / (part.right - part.left);
  const double v = double(to.bottom - to.top) / (part.bottom - part.top);
  const double left = to.left - part.left * h, top = to.top - part.top * v;
  const double right = left + picture.Width() * h, bottom = top + picture.Height() * v;
  if (std::min(left, top) < INT16_MIN || std::max(right, bottom) > INT16_MAX) return false;
  if (!BeginDrawing()) return true;
  const Region clip = GetClip();
  SetClip(SectRgn(clip, Region(to)));
  const auto whole = [](double edge) { return ToCoordinate(std::lround(edge)); };
  DrawPicture(recorded, {whole(top), whole(left), whole(bottom), whole(right)});
  SetClip(clip);
  return true;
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
