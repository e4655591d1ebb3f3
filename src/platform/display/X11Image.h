// Pixels in memory that an X server reads. Where it can't, as from another machine, they are sent.
#pragma once
#include <bit>

#include "platform/display/Display.h"
#include "platform/display/X11Connection.h"

// After all others.
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>

namespace qz {
class X11Image {
 public:
  X11Image(X11Connection& connection, Visual* visual, int width, int height, int scale);  // in points; white
  ~X11Image();
  X11Image(const X11Image&) = delete;
  X11Image& operator=(const X11Image&) = delete;

  cairo_surface_t* Pixels() { return surface_.get(); }
  void Put(Window window, GC context, int x, int y, int width, int height);  // to the same place there, in pixels

 private:
  bool Share(Visual* visual, int width, int height);

  X11Connection& connection_;
  XImage* image_ = nullptr;
  XShmSegmentInfo segment_{};
  bool isShared_ = false;
  Surface surface_;
};

constexpr int kX11ByteOrder = std::endian::native == std::endian::little ? LSBFirst : MSBFirst;
}  // namespace qz
