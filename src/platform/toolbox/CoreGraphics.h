// Drawing with smooth edges, opacity and transforms into a port.
//
//   if (CGContext context = CreateCGContextForPort(port)) {
//     CGContextSetAlpha(context.get(), 0.5);
//     CGContextFillRect(context.get(), {10, 10, 80, 30});
//   }
//
// The y axis points upwards: the port's point (h, v) is at (h, height - v), whatever its origin.
#pragma once
#include <memory>

#include "platform/toolbox/QuickDraw.h"

namespace qz {
struct CGContextRecord;
using CGContextRef = CGContextRecord*;
struct CGContextRelease {
  void operator()(CGContextRef context) const;
};
using CGContext = std::unique_ptr<CGContextRecord, CGContextRelease>;

// Made for one drawing operation: it keeps the origin, the clip and the visible region that the port has now. Draws
// opaque black lines of width 1 at first. Null for a port without pixels.
CGContext CreateCGContextForPort(GrafPtr port);

struct CGRect {
  double x, y, width, height;
};

// ---- State: all that follows here, and the clip ----

void CGContextSaveGState(CGContextRef context);
void CGContextRestoreGState(CGContextRef context);
void CGContextTranslateCTM(CGContextRef context, double x, double y);
void CGContextScaleCTM(CGContextRef context, double x, double y);
void CGContextRotateCTM(CGContextRef context, double angle);         // against the clock, in radians
void CGContextClipToRect(CGContextRef context, const CGRect& rect);  // within the clip so far

void CGContextSetAlpha(CGContextRef context, double alpha);  // on top of what the colours and images have
void CGContextSetRGBFillColor(CGContextRef context, double red, double green, double blue, double alpha);
void CGContextSetRGBStrokeColor(CGContextRef context, double red, double green, double blue, double alpha);

enum class CGLineCap { kButt, kRound };  // joins are mitred
void CGContextSetLineCap(CGContextRef context, CGLineCap cap);
void CGContextSetLineWidth(CGContextRef context, double width);

// ---- Shapes ----

// A path keeps its place when the transform changes. Filling or stroking ends it.
void CGContextBeginPath(CGContextRef context);
void CGContextMoveToPoint(CGContextRef context, double x, double y);
void CGContextAddLineToPoint(CGContextRef context, double x, double y);
void CGContextAddArc(CGContextRef context, double x, double y, double radius, double from, double to);  // angles grow
// Rounds the corner at (x1, y1) on the way to (x2, y2).
void CGContextAddArcToPoint(CGContextRef context, double x1, double y1, double x2, double y2, double radius);
void CGContextClosePath(CGContextRef context);
void CGContextFillPath(CGContextRef context);
void CGContextStrokePath(CGContextRef context);

void CGContextFillRect(CGContextRef context, const CGRect& rect);
void CGContextStrokeRect(CGContextRef context, const CGRect& rect);
void CGContextClearRect(CGContextRef context, const CGRect& rect);  // to transparent; to black where a port can't be

// ---- Images ----

struct CGImage;
using CGImageRef = std::shared_ptr<const CGImage>;

// A world's pixels, with the opacity that a mask gives: black is opaque, white transparent. Without one all of them are
// opaque, or all but the white ones. It isn't a copy: use it as long as the worlds live and their pixels stay as they
// are.
CGImageRef CreateCGImageForWorld(GrafPtr colors, GrafPtr mask, bool whiteIsTransparent = false);

int CGImageGetWidth(const CGImageRef& image);
int CGImageGetHeight(const CGImageRef& image);

// The memory that the image holds: what it has made of the part that was drawn last.
size_t CGImageGetHeldBytes(const CGImageRef& image);

// Upright and scaled to the rectangle, smoothly. In a context whose y axis has been turned it stands on its head.
void CGContextDrawImage(CGContextRef context, const CGRect& rect, const CGImageRef& image);

// A part of it, scaled smoothly to a rectangle of the current port. Faster, as no context is needed.
void DrawImage(const CGImageRef& image, const Rect& part, const Rect& target, double alpha);
}  // namespace qz
