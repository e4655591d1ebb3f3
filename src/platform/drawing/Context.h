// How text gets into a vector context. CoreGraphics.cpp has the function, TextLayout.cpp calls it.
#pragma once
#include <cairo.h>

#include <functional>

#include "platform/toolbox/CoreGraphics.h"

namespace qz {
// What `draw` gets: the context's painter in its coordinates, so that y grows upwards, with its clip and transform.
// Both are left as they were. The colours that it sets are to have that alpha.
struct ContextPainter {
  cairo_t* painter;
  double alpha;
};

// Calls `draw` unless nothing would show, and sees to it that the rectangle, in the context's coordinates, is shown.
void DrawInContext(CGContextRef context, const CGRect& rect, const std::function<void(const ContextPainter&)>& draw);
}  // namespace qz
