// The image behind the language's pictures and whatever else is drawn as pixels: counted, with a size, a depth, a
// resolution, and perhaps a mask and further pages.
//
//   DrawableRef picture = NewDrawablePane(100, 50, 32);
//   picture->getGraphics()->FillOval({0, 0, 50, 100});
//   graphics.StretchFromOffscreen({10, 10, 60, 110}, *picture.get(), {0, 0, 50, 100}, false);
#pragma once
#include "platform/toolbox/CoreGraphics.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/memory.h"
#include "ui/ClassLib/pane.h"

namespace qz {
class Drawable;
void LockDrawable(Drawable* drawable);  // null is fine, here and below
void UnlockDrawable(Drawable* drawable);
using DrawableRef = Reference<Drawable, LockDrawable, UnlockDrawable>;

// The images of a file that has several; each is read when somebody asks for it.
class DrawablePageProvider {
 public:
  virtual ~DrawablePageProvider() = default;
  virtual int32_t CountPages() = 0;
  virtual DrawableRef Page(int32_t index) = 0;  // null: it can't be read
};

constexpr int32_t kScreenResolution = 72;  // dots per inch

class Drawable : purgableObject {
 public:
  Drawable(int32_t width, int32_t height, int32_t depth) : width_(width), height_(height), depth_(depth) {}

  int32_t Width() const { return width_; }
  int32_t Height() const { return height_; }
  int32_t Depth() const { return depth_; }  // bits of a pixel, for whoever asks: in memory each has 32
  int32_t horizontalResolution = kScreenResolution, verticalResolution = kScreenResolution;

  // The pixels, from (0, 0) on, which live as long as this; null: there is no image. They may be read and written
  // through GetGWorldPixMap; PixelsChanged belongs to every writing, or what is drawn next shows the old ones.
  virtual GrafPtr World() = 0;
  void PixelsChanged() { ++changes_; }
  uint32_t Changes() const { return changes_; }  // another number after each change
  // Those that make a pixel's colour: a picture of 16 bits keeps the upper five of each part.
  uint32_t ColorBits() const { return depth_ >= 16 && depth_ < 24 ? 0xF8F8F8 : 0xFFFFFF; }

  virtual std::unique_ptr<Graphics> getGraphics();  // null: it can't be drawn into
  // What it is drawn from at any size (toolbox/Pictures.h); null: it consists of pixels.
  virtual const std::string* Recording() const { return nullptr; }

  // Of the same size: where it is black the picture shows, where it is white it doesn't, grey blends.
  Drawable* Mask() const { return mask_.get(); }  // null: all of the picture shows
  Drawable* CreateMask();                         // the one that it has, or a new black one; null without memory

  // For the smooth renderer, with the mask's opacity, or else white left out. It is the same until the picture or its
  // mask changes, as long as there is room for what it keeps.
  CGImageRef Image(bool whiteIsTransparent);
  void ClearCache() { purge(); }  // of that

  void SetPages(std::unique_ptr<DrawablePageProvider> pages) { pages_ = std::move(pages); }
  int32_t CountPages() { return pages_ ? pages_->CountPages() : 1; }
  DrawableRef Page(int32_t index) { return pages_ ? pages_->Page(index) : DrawableRef(this); }

 protected:
  ~Drawable() override = default;

 private:
  friend void LockDrawable(Drawable*);
  friend void UnlockDrawable(Drawable*);
  bool purge() override;

  int32_t references_ = 1;
  const int32_t width_, height_, depth_;
  uint32_t changes_ = 0;
  DrawableRef mask_;
  std::unique_ptr<DrawablePageProvider> pages_;

  struct Source {  // what an image was made of
    uint32_t changes, maskChanges;
    bool hasMask, whiteIsTransparent;
    bool operator==(const Source&) const = default;
  };
  CGImageRef image_;
  Source imageSource_{};
};

// One that can be drawn into; white at first. Null when a side is below 1 or above 32767, and without memory.
// isErased false: the caller sets all pixels.
DrawableRef NewDrawablePane(int32_t width, int32_t height, int32_t depth, bool isErased = true);
DrawableRef GetDrawablePicture(int16_t id);  // the application's 'PICT' resource; null: it has none
}  // namespace qz
