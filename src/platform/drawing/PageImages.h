// Pictures in the file of printed pages. A photograph goes in as sharp as paper shows it, and packed as such; all
// others keep each pixel. A picture that is printed again isn't in the file again.
#pragma once
#include "platform/drawing/Port.h"

namespace qz {
constexpr double kDotsOfPhotographs = 300;  // at most, in an inch of paper

inline bool IsPage(cairo_t* painter) {
  return cairo_surface_get_type(cairo_get_target(painter)) != CAIRO_SURFACE_TYPE_IMAGE;
}

// Many colours, and neighbours that differ: most of them, or fewer by little.
bool IsPhotograph(const PixMap& pixels);

// The part of a port's pixels fills the target on the page. The mask may be null.
void PrintPhotograph(GrafPort& page, GrafPtr photograph, GrafPtr mask, bool whiteIsTransparent, const Rect& part,
                     const Rect& target);

// For pixels that are drawn on a page next, and don't change before: colours as RGB24, and the A8 opacities through
// which they are seen, or null. Cairo draws both as one image when neither pattern extends.
void PrepareForPage(cairo_surface_t* colors, cairo_surface_t* opacities, bool isPhotograph);
}  // namespace qz
