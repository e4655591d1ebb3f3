// Pixels in memory that an X server reads. Where it can't, as from another machine, they are sent.
#pragma once
#include <bit>
#include <cmath>

#include "platform/display/Display.h"
#include "platform/display/X11Connection.h"

// After all others.
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>

namespace qz {
// How many pixels of the screen a point has. Drawing needs whole ones: between them frames are drawn for the next
// larger scale, and what is shown of them is reduced.
struct X11Scale {
  double factor = 1;
  int Drawn() const { return static_cast<int>(std::ceil(factor)); }
  int ToPixels(int points) const { return static_cast<int>(std::ceil(points * factor)); }
  int ToPoints(int pixels) const { return static_cast<int>(std::floor(pixels / factor)); }  // and back exactly
};

class X11Image {
 public:
  X11Image(X11Connection& connection, Visual* visual, int width, int height, X11Scale scale);  // in points; empty
  ~X11Image();
  X11Image(const X11Image&) = delete;
  X11Image& operator=(const X11Image&) = delete;

  // Another surface with what fits. False: there is no room for it.
  bool Resize(int width, int height);
  void Clear();  // as a new one
  bool IsShared() const { return isShared_; }
  bool CanServeAgain() const;  // nobody draws on it any more, and it is small enough to be kept
  cairo_surface_t* Pixels() { return drawn_ ? drawn_.get() : shown_.get(); }
  void Put(Window window, GC context, const Box& part);  // to the same place there; in points

 private:
  bool Share(Visual* visual, int width, int height);
  void MakeSurfaces(int width, int height);
  void Reduce(const Box& part);  // from drawn_ to shown_; in pixels of that

  X11Connection& connection_;
  const X11Scale scale_;
  XImage* image_ = nullptr;
  XShmSegmentInfo segment_{};
  std::shared_ptr<char> memory_;  // a port may still draw on a surface when the image has gone
  bool isShared_ = false;
  Surface shown_;  // the image's pixels
  Surface drawn_;  // null: those
};

constexpr int kX11ByteOrder = std::endian::native == std::endian::little ? LSBFirst : MSBFirst;
}  // namespace qz
