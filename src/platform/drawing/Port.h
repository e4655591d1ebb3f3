// What a GrafPtr points to: a place on a cairo surface, and the state of drawing there.
//
// Lengths are in points. On a dense screen one is several pixels wide; such a surface has its device scale set, so that
// cairo needs no care, but direct access to the pixels does.
#pragma once
#include <cairo.h>

#include <functional>
#include <optional>

#include "platform/display/Display.h"
#include "platform/toolbox/Pictures.h"
#include "platform/toolbox/QuickDraw.h"
#include "platform/toolbox/QuickDrawText.h"

namespace qz {
// Null for an empty region.
inline cairo_region_t* ToCairo(const Region& region) { return reinterpret_cast<cairo_region_t*>(region.spans()); }
// Takes the reference over.
inline Region FromCairo(cairo_region_t* taken) { return Region(reinterpret_cast<Region::Spans*>(taken)); }

GrafPtr PortInUse();  // the current one; null when nobody has asked for it yet, as in a console application

constexpr Rect kEverywhere{-32768, -32768, 32767, 32767};

// What a mask's pixel lets through, up to 255: black everything, white nothing.
inline uint32_t Opacity(uint32_t mask) {
  return 255 - ((mask >> 16 & 0xFF) + 2 * (mask >> 8 & 0xFF) + (mask & 0xFF)) / 4;
}

// Calls use(part) for each of the rectangles that make up the region, as far as it lies within one.
template <class Use>
void ForEachPart(const Region& region, const Rect& within, Use use) {
  ForEachBox(ToCairo(region), [&](const auto& box) {
    Rect part{static_cast<int16_t>(std::max<int>(box.y, within.top)),
              static_cast<int16_t>(std::max<int>(box.x, within.left)),
              static_cast<int16_t>(std::min<int>(box.y + box.height, within.bottom)),
              static_cast<int16_t>(std::min<int>(box.x + box.width, within.right))};
    if (!EmptyRect(part)) use(part);
  });
}

// To the path.
inline void AddRect(cairo_t* painter, const Rect& rect) {
  cairo_rectangle(painter, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
}

inline void SetSource(cairo_t* painter, const RGBColor& color, double alpha = 1) {
  cairo_set_source_rgba(painter, color.red / 65535.0, color.green / 65535.0, color.blue / 65535.0, alpha);
}

struct CairoDestroy {
  void operator()(cairo_t* painter) const { cairo_destroy(painter); }
};

struct GrafPort {
  GrafPort() = default;  // of no size
  GrafPort(cairo_surface_t* surface, const Rect& bounds, int depth = 32);
  ~GrafPort();  // when it is the current port, the one of no size takes its place
  GrafPort(const GrafPort&) = delete;
  GrafPort& operator=(const GrafPort&) = delete;

  // ---- The place. A window's port moves to its frame's new surface after each change of size ----

  // Takes a reference of its own. (x, y) is where on the surface the port has its top left corner.
  void SetSurface(cairo_surface_t* surface, int x, int y, int width, int height);
  void SetOrigin(int16_t h, int16_t v);
  void SetClip(const Region& region);
  void SetVisible(const Region& region);  // relative to the top left corner, whatever the origin

  const Rect& Bounds() const { return bounds_; }
  const Region& Clip() const { return clip_; }
  Region Visible() const;

  // ---- Drawing ----

  // Where drawing has an effect, in the port's coordinates: within bounds, clip and visible region; nowhere while the
  // pen is hidden.
  const Region& Open();

  // Draws in the port's coordinates, within Open(). Null when that is empty. Kept from call to call: leave its
  // transform, clip and operator as they were, and begin each path anew.
  cairo_t* Painter();

  // Direct access, where the surface is an image. Stay within Open().
  struct Pixels {
    uint32_t* topLeft = nullptr;  // null: draw with the painter
    ptrdiff_t stride = 0;         // pixels from one row to the next
    int scale = 1;                // pixels in a point
    int left = 0, top = 0;        // the port's coordinates of the first one
    uint32_t* At(int h, int v) const { return topLeft + (v - top) * scale * stride + (h - left) * scale; }
  };
  Pixels Direct();

  void Touch(const Rect& drawn);  // after each drawing: this part must be shown
  void Show();                    // what has been touched

  // ---- State ----

  RGBColor foreColor{0, 0, 0};
  RGBColor backColor{0xFFFF, 0xFFFF, 0xFFFF};
  Pattern pattern = kBlackPattern;
  int16_t penWidth = 1, penHeight = 1;
  int16_t penMode = kPatCopy;
  Point pen{};
  int hidden = 0;  // HidePen without ShowPen
  PortText text;
  int depth = 32;
  bool printsSquarePixels = false;

  PictureRecorder::Writer* recorder = nullptr;  // whoever takes down what is drawn here, instead of drawing

  // A window's, set by the Window Manager.
  Point onScreen{};                         // of its top left corner
  std::function<void(const Region&)> show;  // the part is relative to the top left corner

 private:
  void Replaced();  // place, clip or visible region

  Surface surface_;
  int x_ = 0, y_ = 0;
  Rect bounds_{};
  Region clip_{kEverywhere};
  Region visible_{kEverywhere};
  std::optional<Region> open_;  // none: to be found out
  std::unique_ptr<cairo_t, CairoDestroy> painter_;
  bool isPainterReady_ = false;  // for place and clip
  Region touched_;
};
}  // namespace qz
