#include "graphics/Drawable.h"

#include <utility>

#include "graphics/Graphics.h"

namespace qz {
namespace {
constexpr uint32_t kWhite = 0xFFFFFF;

Rect BoundsOf(const Drawable& drawable) { return ToRect(0, 0, drawable.Width(), drawable.Height()); }

// Calls use(pixel) for all of them.
template <class Use>
void ForEachPixel(GrafPtr world, Use use) {
  const PixMap pixels = GetGWorldPixMap(world);
  const int width = pixels.bounds.right - pixels.bounds.left, height = pixels.bounds.bottom - pixels.bounds.top;
  for (int row = 0; row < height; ++row)
    for (uint32_t& pixel : std::span(pixels.baseAddr + ptrdiff_t{row} * (pixels.rowBytes / 4), width)) use(pixel);
}

class DrawablePane final : public Drawable, public Pane {
 public:
  DrawablePane(GWorld world, int32_t width, int32_t height, int32_t depth)
      : Drawable(width, height, depth), Pane(BoundsOf(*this)), world_(std::move(world)) {}
  ~DrawablePane() override {
    if (CurrentPane() == this) AboutToYield();
  }

  GrafPtr World() override {
    // Whatever draws leaves all bits. The upper ones of each part are repeated in the lower, so that white stays white.
    if (ColorBits() != kWhite && std::exchange(reducedAt_, Changes()) != Changes())
      ForEachPixel(world_.get(), [](uint32_t& pixel) { pixel = (pixel & 0xF8F8F8) | (pixel >> 5 & 0x070707); });
    return world_.get();
  }
  std::unique_ptr<Graphics> getGraphics() override { return std::make_unique<Graphics>(this); }
  void PixelsWillChange() override { PixelsChanged(); }

 private:
  void EstablishDrawingSurface() override { SetPort(world_.get()); }
  void ResetDrawingSurface() override { SetPort(nullptr); }

  const GWorld world_;
  uint32_t reducedAt_ = 0;  // Changes() at that time
};
}  // namespace

void LockDrawable(Drawable* drawable) {
  if (drawable) ++drawable->references_;
}
void UnlockDrawable(Drawable* drawable) {
  if (drawable && --drawable->references_ == 0) delete drawable;
}

std::unique_ptr<Graphics> Drawable::getGraphics() { return nullptr; }

Drawable* Drawable::CreateMask() {
  if (mask_) return mask_.get();
  mask_ = NewDrawablePane(width_, height_, 32);
  if (mask_) ForEachPixel(mask_->World(), [](uint32_t& pixel) { pixel = 0; });
  return mask_.get();
}

CGImageRef Drawable::Image(bool whiteIsTransparent) {
  const Source source{changes_, mask_ ? mask_->changes_ : 0, static_cast<bool>(mask_), whiteIsTransparent && !mask_};
  if (!image_ || source != imageSource_) {
    image_ = CreateCGImageForWorld(World(), mask_ ? mask_->World() : nullptr, whiteIsTransparent);
    imageSource_ = source;
  }
  // What the drawing makes of it counts from the next time on.
  SetHeldBytes(image_ ? CGImageGetHeldBytes(image_) : 0);
  MarkUsed();
  return image_;
}

bool Drawable::purge() {
  if (!image_ || !CGImageGetHeldBytes(image_)) return false;
  image_.reset();
  UnlinkObject();
  return true;
}

DrawableRef NewDrawablePane(int32_t width, int32_t height, int32_t depth, bool isErased) {
  if (std::min(width, height) < 1 || std::max(width, height) > INT16_MAX) return {};
  GWorld world = NewGWorld(depth, ToRect(0, 0, width, height), isErased);
  return world ? DrawableRef::Adopt(new DrawablePane(std::move(world), width, height, depth)) : DrawableRef();
}
}  // namespace qz
