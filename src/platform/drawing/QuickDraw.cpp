// Colours, pen, shapes and single pixels. What consists of whole points is written straight into the port's pixels,
// where it has any; cairo makes the paths of the rest, with hard edges: a pixel is inside a shape or it is not.
#include "platform/toolbox/QuickDraw.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/PictureWriter.h"
#include "platform/drawing/Port.h"

namespace qz {
namespace {
constexpr uint32_t kOpaque = 0xFF000000, kWhite = 0xFFFFFF;

// Sets the top byte as well, so that a pixel stored directly is opaque.
uint32_t ToPixel(const RGBColor& color) { return kOpaque | ToColor(color); }

// ---- What a shape is drawn with ----

struct Ink {
  uint32_t one, zero;  // for the pattern's bits
  Pattern pattern = kBlackPattern;
  bool inverts = false;  // one and zero don't replace a pixel: they tell which of its bits change
};

Ink Plain(const RGBColor& color) { return {ToPixel(color), 0}; }
// White changes all 24 colour bits where the pattern has a 1, and 0 changes nothing elsewhere. The
// top byte of a pixel stays as it is.
Ink Inverting(const Pattern& pattern) { return {kWhite, 0, pattern, true}; }

// Of the pen's modes only kPatXor is told apart, and it ignores both colours. The others replace
// pixels with the foreground colour for a 1 in the pattern and the background colour for a 0.
Ink PenInk() {
  const GrafPort& port = *GetPort();
  if (port.penMode == kPatXor) return Inverting(port.pattern);
  return {ToPixel(port.foreColor), ToPixel(port.backColor), port.pattern};
}

// Leaves the operator and source changed, so the caller saves and restores the painter around it.
// With white as the source, the difference operator inverts what is there; with black it changes
// nothing.
void SetSource(cairo_t* painter, const Ink& ink) {
  if (ink.inverts) cairo_set_operator(painter, CAIRO_OPERATOR_DIFFERENCE);
  if (ink.pattern == kBlackPattern) return theme::SetColor(painter, ink.one);
  Surface tile(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 8, 8));
  // Eight pixels of four bytes make a row of 32 bytes, which needs no padding, so one pointer can
  // run through the whole tile. The highest bit is the leftmost pixel: 0xA0 sets the first and the
  // third.
  auto* pixel = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(tile.get()));
  for (uint8_t row : ink.pattern)
    for (int bit = 7; bit >= 0; --bit) *pixel++ = row >> bit & 1 ? ink.one : ink.zero;
  // cairo has to be told of pixels that were written behind its back.
  cairo_surface_mark_dirty(tile.get());
  cairo_set_source_surface(painter, tile.get(), 0, 0);
  cairo_pattern_set_extend(cairo_get_source(painter), CAIRO_EXTEND_REPEAT);
  // Without this, a scaled surface would blur the edges of the pattern's dots.
  cairo_pattern_set_filter(cairo_get_source(painter), CAIRO_FILTER_NEAREST);
}

// ---- Pixels, counted from the port's top left ----

struct PixelRect {
  int top, left, bottom, right;
};

// From port coordinates to device pixels; bottom and right are just outside, as in a Rect. With a
// scale of 2 and a port that begins at 10, a left of 13 becomes pixel 6.
PixelRect ToPixels(const GrafPort::Pixels& pixels, const Rect& part) {
  return {(part.top - pixels.top) * pixels.scale, (part.left - pixels.left) * pixels.scale,
          (part.bottom - pixels.top) * pixels.scale, (part.right - pixels.left) * pixels.scale};
}

struct Span {  // side by side in a row
  int row, from, to;
};

// The span must lie within the pixels, as nothing is clipped here. One whose end isn't behind its
// start paints nothing, and PaintPath relies on that.
void PaintSpan(const GrafPort::Pixels& pixels, const Span& span, const Ink& ink) {
  uint32_t* row = pixels.topLeft + span.row * pixels.stride;
  // One expression serves both kinds of ink: with a mask of 0 the old pixel vanishes and the xor
  // just stores the colour, with all ones it flips the ink's bits.
  const uint32_t kept = ink.inverts ? ~0u : 0, one = ink.one, zero = ink.zero;
  // The pattern is tied to the port's coordinates and not to the shape, so neighbouring shapes
  // join without a seam. All pixel rows of one point share a row of the pattern.
  const uint8_t bits = ink.pattern[(pixels.top + span.row / pixels.scale) & 7];
  if (bits == 0xFF) {  // as in most patterns; this is many times faster
    for (int i = span.from; i < span.to; ++i) row[i] = (row[i] & kept) ^ one;
    return;
  }
  // Steps from point to point without a division for each pixel. With a scale of 2, a span from
  // pixel 3 starts in point 1, which ends at 4.
  int point = span.from / pixels.scale, end = (point + 1) * pixels.scale;
  for (int i = span.from; i < span.to; ++i) {
    if (i == end) ++point, end += pixels.scale;
    row[i] = (row[i] & kept) ^ (bits << ((pixels.left + point) & 7) & 0x80 ? one : zero);
  }
}

// ---- Paths ----

// Which places are inside a path.
enum class Filled {
  kConvex,  // those within its one outline, which has no dents: cairo is fastest there
  kEvenOdd,
  kWinding
};

// The pixels whose middle lies inside the painter's path, within a part of the port.
std::vector<Span> SpansOf(cairo_t* painter, const GrafPort::Pixels& pixels, const Rect& part, Filled filled) {
  const auto [top, left, bottom, right] = ToPixels(pixels, part);
  struct Crossing {  // of the outline with the middle of a row
    int row, column, winding;
    auto operator<=>(const Crossing&) const = default;
  };
  std::vector<Crossing> crossings;
  struct Place {
    double h, v;
  };
  auto firstBehind = [](double place, int first, int last) {  // the first pixel whose middle isn't before the place
    // A place of 3.5 gives pixel 3, whose middle it meets, and 3.6 gives 4. Places beyond the part
    // are moved to its edge and not dropped: an outline that starts left of the part must still
    // count as entered.
    place = std::clamp<double>(place - 0.5, first, last);
    const int whole = static_cast<int>(place);  // faster than std::ceil
    return whole + (whole < place);
  };
  auto addLine = [&](Place from, Place to) {
    const int winding = from.v < to.v ? 1 : -1;
    if (winding < 0) std::swap(from, to);
    constexpr double kMiddle = 127.0 / 256;  // a bit less, so that no diagonal meets the middle of its pixels
    // A level line makes this infinite or not a number, but then both ends give the same row and
    // the loop below doesn't run.
    const double slope = (to.h - from.h) / (to.v - from.v);
    // The end row is left out, so a corner shared by two lines that go on in the same direction is
    // counted once.
    for (int row = firstBehind(from.v, top, bottom), end = firstBehind(to.v, top, bottom); row < end; ++row)
      crossings.push_back({row, firstBehind(from.h + (row + kMiddle - from.v) * slope, left, right), winding});
  };
  // The flat copy has lines in place of curves, so only moves, lines and closings can occur below.
  std::unique_ptr<cairo_path_t, void (*)(cairo_path_t*)> path(cairo_copy_path_flat(painter), cairo_path_destroy);
  Place start{}, last{};
  for (int i = 0; i < path->num_data; i += path->data[i].header.length) {
    const cairo_path_data_t* data = path->data + i;
    const bool isLine = data->header.type == CAIRO_PATH_LINE_TO;
    if (!isLine) addLine(std::exchange(last, start), start);  // each outline is closed
    // A closing has no point of its own; data[1] would belong to the next element.
    if (data->header.type == CAIRO_PATH_CLOSE_PATH) continue;
    const Place next{(data[1].point.x - pixels.left) * pixels.scale, (data[1].point.y - pixels.top) * pixels.scale};
    isLine ? addLine(last, next) : void(start = next);
    last = next;
  }
  // Closes the last outline in case the path didn't; if it did, this line has no length and adds
  // nothing.
  addLine(last, start);

  std::sort(crossings.begin(), crossings.end());
  std::vector<Span> spans;
  // Where two outlines of the same direction overlap, the count is 2: inside by the winding rule,
  // outside by even-odd, which looks at the lowest bit alone.
  const int mask = filled == Filled::kEvenOdd ? 1 : ~0;
  int winding = 0, from = 0;
  for (const Crossing& crossing : crossings) {
    // A count of zero before a crossing means that a span starts here, zero after it that one
    // ends. As each outline is closed, the count is back at zero at the end of each row, and no
    // span runs into the next.
    if (!(winding & mask)) from = crossing.column;
    winding += crossing.winding;
    if (!(winding & mask) && from < crossing.column) spans.push_back({crossing.row, from, crossing.column});
  }
  return spans;
}

// Fills what addPath leaves on the painter, as far as it lies within an open region and the bounds.
template <class AddPath>
void PaintPath(const Region& open, const Rect& bounds, const Ink& ink, Filled filled, AddPath addPath) {
  GrafPort& port = *GetPort();
  cairo_t* painter = port.Painter();
  if (!painter) return;
  port.Touch(bounds);
  const GrafPort::Pixels pixels = port.Direct();
  if (filled != Filled::kConvex && pixels.topLeft) {  // cairo also fills gaps of one pixel between two outlines
    cairo_new_path(painter);
    addPath(painter);
    // The path is scanned once, for all open parts together; each part then cuts its own piece out
    // of the spans.
    const std::vector<Span> spans = SpansOf(painter, pixels, SectRect(bounds, GetRegionBounds(open)), filled);
    return ForEachPart(open, bounds, [&](const Rect& part) {
      const PixelRect within = ToPixels(pixels, part);
      for (const Span& span : spans)
        if (span.row >= within.top && span.row < within.bottom)
          PaintSpan(pixels, {span.row, std::max(span.from, within.left), std::min(span.to, within.right)}, ink);
    });
  }
  ForEachPart(open, bounds, [&](const Rect& part) {  // one by one, for the same reason
    // Clip, operator, source and fill rule all belong to this one part, and the restore takes them
    // back before the next.
    cairo_save(painter);
    cairo_new_path(painter);
    AddRect(painter, part);
    cairo_clip(painter);
    SetSource(painter, ink);
    cairo_set_antialias(painter, CAIRO_ANTIALIAS_NONE);
    cairo_set_fill_rule(painter, filled == Filled::kEvenOdd ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    addPath(painter);
    cairo_fill(painter);
    cairo_restore(painter);
  });
}

template <class AddPath>
void PaintPath(const Rect& bounds, const Ink& ink, Filled filled, AddPath addPath) {
  PaintPath(GetPort()->Open(), bounds, ink, filled, addPath);
}

// ---- Whole points ----

void FillPart(const GrafPort::Pixels& pixels, const Rect& part, uint32_t value) {
  uint32_t* first = pixels.At(part.left, part.top);
  size_t width = (part.right - part.left) * pixels.scale;
  std::fill_n(first, width, value);
  for (int i = (part.bottom - part.top) * pixels.scale; --i > 0;)  // copying is faster
    memcpy(first + i * pixels.stride, first, width * sizeof value);
}

// The part of an open region that lies within the rectangle.
void PaintPoints(const Region& open, const Rect& within, const Ink& ink) {
  GrafPort& port = *GetPort();
  if (EmptyRgn(open)) return;
  GrafPort::Pixels pixels = port.Direct();
  if (!pixels.topLeft) {
    return PaintPath(open, within, ink, Filled::kConvex, [&](cairo_t* painter) { AddRect(painter, within); });
  }
  bool isPlain = !ink.inverts && ink.pattern == kBlackPattern;
  ForEachPart(open, within, [&](const Rect& part) {
    if (isPlain) return FillPart(pixels, part, ink.one);
    const PixelRect all = ToPixels(pixels, part);
    for (int row = all.top; row < all.bottom; ++row) PaintSpan(pixels, {row, all.left, all.right}, ink);
  });
  port.Touch(within);
}

void PaintPoints(const Rect& rect, const Ink& ink) { PaintPoints(GetPort()->Open(), rect, ink); }

void PaintPoints(const Region& region, const Ink& ink) {
  PaintPoints(SectRgn(GetPort()->Open(), region), GetRegionBounds(region), ink);
}

// ---- Paths ----

using Verb = PictureVerb;
// Filling takes the solid foreground colour, whatever the pen's pattern and mode; painting and
// framing use the pen.
Ink InkOf(Verb verb) { return verb == Verb::kFill ? Plain(GetForeColor()) : PenInk(); }

// While the port has a recorder, shapes are handed to it and not painted. The drawing functions
// ask for it after they have ruled out what would draw nothing.
PictureRecorder::Writer* Recorder() { return GetPort()->recorder; }

bool HasPen() { return GetPort()->penWidth > 0 && GetPort()->penHeight > 0; }

// Runs clockwise from the right end of the top edge. With a radius of 10 the control points lie
// about 4.5 from the corner. Radii of 0 shrink the curves into the corners and leave a plain
// rectangle.
void AddRoundRect(cairo_t* painter, const Rect& rect, double radiusH, double radiusV) {
  constexpr double kStraight = 1 - 0.5522847498;  // of the radius: where a quarter of a circle has its control points
  double left = rect.left, top = rect.top, right = rect.right, bottom = rect.bottom;
  double h = radiusH * kStraight, v = radiusV * kStraight;
  cairo_move_to(painter, right - radiusH, top);
  cairo_curve_to(painter, right - h, top, right, top + v, right, top + radiusV);
  cairo_line_to(painter, right, bottom - radiusV);
  cairo_curve_to(painter, right, bottom - v, right - h, bottom, right - radiusH, bottom);
  cairo_line_to(painter, left + radiusH, bottom);
  cairo_curve_to(painter, left + h, bottom, left, bottom - v, left, bottom - radiusV);
  cairo_line_to(painter, left, top + radiusV);
  cairo_curve_to(painter, left, top + v, left + h, top, left + radiusH, top);
  cairo_close_path(painter);
}

// What the pen covers on its way, clockwise. A pen of one point covers one point in each column of a flat line, and in
// each row of a steep one.
void AddLine(cairo_t* painter, Point from, Point to, int penWidth, int penHeight) {
  // From here on the line runs from left to right, so only its slope up or down has to be told
  // apart.
  if (from.h > to.h) std::swap(from, to);
  double dh = to.h - from.h, dv = to.v - from.v;
  double length = std::max(dh, std::abs(dv));
  // Half a step along the line is added at both ends, so that the first and last points are
  // covered in full. A line without length becomes the pen's own rectangle.
  double halfH = length > 0 ? dh / length / 2 : 0.5, halfV = length > 0 ? dv / length / 2 : 0;
  bool isFlat = dh >= std::abs(dv);
  // The pen is narrowed by half a point on both sides across the longer direction. From (0, 0) to
  // h 4, v 2 with a pen of 1, the shape spans columns 0 to 4 and is one point high in each.
  double left = isFlat ? 0.5 : 0, right = penWidth - left, top = isFlat ? 0 : 0.5, bottom = penHeight - top;
  double h1 = from.h - halfH, v1 = from.v - halfV, h2 = to.h + halfH, v2 = to.v + halfV;
  // The outline passes the outer corners of the pen at both ends and skips those that lie inside.
  // Both branches go around the same way; otherwise overlapping lines of a polygon could cancel
  // each other under the winding rule.
  if (dv >= 0) {
    cairo_move_to(painter, h1 + left, v1 + bottom);
    cairo_line_to(painter, h1 + left, v1 + top);
    cairo_line_to(painter, h1 + right, v1 + top);
    cairo_line_to(painter, h2 + right, v2 + top);
    cairo_line_to(painter, h2 + right, v2 + bottom);
    cairo_line_to(painter, h2 + left, v2 + bottom);
  } else {
    cairo_move_to(painter, h1 + right, v1 + bottom);
    cairo_line_to(painter, h1 + left, v1 + bottom);
    cairo_line_to(painter, h1 + left, v1 + top);
    cairo_line_to(painter, h2 + left, v2 + top);
    cairo_line_to(painter, h2 + right, v2 + top);
    cairo_line_to(painter, h2 + right, v2 + bottom);
  }
  cairo_close_path(painter);
}

// There must be at least one point. The pen hangs below and to the right of its position, so its
// size is added only there.
Rect BoundsOf(std::span<const Point> points, int penWidth, int penHeight) {
  auto [top, bottom] = std::ranges::minmax(points, {}, &Point::v);
  auto [left, right] = std::ranges::minmax(points, {}, &Point::h);
  return {top.v, left.h, ToCoordinate(bottom.v + penHeight), ToCoordinate(right.h + penWidth)};
}

// What a frame leaves free; empty when the pen covers it all.
Rect Inside(const Rect& rect) {
  // A pen of 1 in a square of 10 leaves 1 to 9. If the pen is 2 and the height 3, top and bottom
  // both become 2, so the inside is empty but never turned over.
  const GrafPort& port = *GetPort();
  int top = std::min<int>(rect.top + port.penHeight, rect.bottom);
  int left = std::min<int>(rect.left + port.penWidth, rect.right);
  return {ToCoordinate(top), ToCoordinate(left), ToCoordinate(std::max(rect.bottom - port.penHeight, top)),
          ToCoordinate(std::max(rect.right - port.penWidth, left))};
}

void DrawRoundRect(const Rect& rect, int ovalWidth, int ovalHeight, Verb verb) {
  const bool isFramed = verb == Verb::kFrame;
  if (EmptyRect(rect) || (isFramed && !HasPen())) return;
  // Without a rounding this is a plain rectangle, and it is also recorded as one, because the
  // choice comes before the recorder.
  if (ovalWidth <= 0 || ovalHeight <= 0)
    return isFramed ? FrameRect(rect) : verb == Verb::kPaint ? PaintRect(rect) : FillRect(rect);
  if (auto* recorder = Recorder()) return recorder->RoundRect(verb, rect, ovalWidth, ovalHeight);
  // A rounding larger than the rectangle is cut to half a side, which makes that side a full
  // curve.
  double radiusH = std::min(ovalWidth, rect.right - rect.left) / 2.0;
  double radiusV = std::min(ovalHeight, rect.bottom - rect.top) / 2.0;
  PaintPath(rect, InkOf(verb), isFramed ? Filled::kEvenOdd : Filled::kConvex, [&](cairo_t* painter) {
    AddRoundRect(painter, rect, radiusH, radiusV);
    if (!isFramed) return;
    // The second outline makes a hole under the even-odd rule. When the pen covers everything
    // there is no hole, and the whole shape is painted.
    Rect inside = Inside(rect);
    if (EmptyRect(inside)) return;
    const GrafPort& port = *GetPort();
    AddRoundRect(painter, inside, std::max(0.0, radiusH - port.penWidth), std::max(0.0, radiusV - port.penHeight));
  });
}
}  // namespace

// ---- Colours ----

RGBColor GetForeColor() { return GetPort()->foreColor; }
RGBColor GetBackColor() { return GetPort()->backColor; }
void RGBForeColor(const RGBColor& color) { GetPort()->foreColor = color; }
void RGBBackColor(const RGBColor& color) { GetPort()->backColor = color; }
RGBColor LMGetHiliteRGB() { return ToRGBColor(theme::kSelection); }

// ---- The pen ----

void PenNormal() {
  PenSize(1, 1);
  PenMode(kPatCopy);
  PenPat(kBlackPattern);
}

// With a width or height of 0 or less, lines and frames draw nothing, though LineTo still moves
// the pen.
void PenSize(int16_t width, int16_t height) {
  GetPort()->penWidth = width;
  GetPort()->penHeight = height;
}

// A Point holds v before h, so the height comes first.
Point GetPenSize() { return {GetPort()->penHeight, GetPort()->penWidth}; }
void PenMode(int16_t mode) { GetPort()->penMode = mode; }
void PenPat(const Pattern& pattern) { GetPort()->pattern = pattern; }

// Calls nest: each HidePen needs its own ShowPen, and a ShowPen too many has no effect.
void HidePen() { ++GetPort()->hidden; }
void ShowPen() {
  if (GetPort()->hidden > 0) --GetPort()->hidden;
}

// ---- Lines ----

Point GetPen() { return GetPort()->pen; }
void MoveTo(int16_t h, int16_t v) { GetPort()->pen = {v, h}; }

void LineTo(int16_t h, int16_t v) {
  GrafPort& port = *GetPort();
  Point points[] = {port.pen, {v, h}};
  // The pen moves before anything can return, so a recorded or invisible line still leaves it at
  // the end.
  port.pen = points[1];
  if (!HasPen()) return;
  if (auto* recorder = Recorder()) return recorder->Line(points[0], points[1]);
  // Level and upright lines are rectangles of whole points. With a pen of 1, from h 2 to 5 covers
  // 2 to 6, which is four points, both ends included.
  if (points[0].h == h || points[0].v == v)
    return PaintPoints(BoundsOf(points, port.penWidth, port.penHeight), PenInk());
  FramePoly(points);
}

void Line(int16_t dh, int16_t dv) {
  Point pen = GetPen();
  LineTo(static_cast<int16_t>(pen.h + dh), static_cast<int16_t>(pen.v + dv));
}

// ---- Rectangles ----

void FrameRect(const Rect& rect) {
  if (EmptyRect(rect) || !HasPen()) return;
  if (auto* recorder = Recorder()) return recorder->Rectangle(Verb::kFrame, rect);
  // The four strips don't overlap, so an inverting pen doesn't flip the corners twice. In a square
  // of 10 with a pen of 1 they have 10, 8, 8 and 10 points.
  Rect inside = Inside(rect);
  PaintRect({rect.top, rect.left, inside.top, rect.right});
  PaintRect({inside.top, rect.left, inside.bottom, inside.left});
  PaintRect({inside.top, inside.right, inside.bottom, rect.right});
  PaintRect({inside.bottom, rect.left, rect.bottom, rect.right});
}

namespace {
void DrawRect(Verb verb, const Rect& rect, const Ink& ink) {
  auto* recorder = Recorder();
  recorder ? recorder->Rectangle(verb, rect) : PaintPoints(rect, ink);
}
}  // namespace
void PaintRect(const Rect& rect) { DrawRect(Verb::kPaint, rect, PenInk()); }
void FillRect(const Rect& rect) { DrawRect(Verb::kFill, rect, Plain(GetForeColor())); }
void EraseRect(const Rect& rect) { DrawRect(Verb::kErase, rect, Plain(GetBackColor())); }
void InvertRect(const Rect& rect) { DrawRect(Verb::kInvert, rect, Inverting(kBlackPattern)); }

// Exchanges the background and the selection colour and leaves other pixels alone, so text stays
// readable and a second call undoes the first. It has to read pixels, so a port without them is
// left unchanged.
void HighlightRect(const Rect& rect) {
  GrafPort& port = *GetPort();
  GrafPort::Pixels pixels = port.Direct();
  if (!pixels.topLeft) return;
  uint32_t back = ToColor(port.backColor), behindText = theme::kSelection;
  ForEachPart(port.Open(), rect, [&](const Rect& part) {
    const PixelRect all = ToPixels(pixels, part);
    for (int row = all.top; row < all.bottom; ++row)
      for (int i = all.left; i < all.right; ++i) {
        uint32_t& pixel = pixels.topLeft[row * pixels.stride + i];
        const uint32_t color = pixel & kWhite;
        // Xor with the difference turns either colour into the other. Were the selection 0x3060C0
        // on white, the difference would be 0xCF9F3F.
        if (color == back || color == behindText) pixel ^= back ^ behindText;
      }
  });
  port.Touch(rect);
}

// ---- Other shapes ----

void FrameRoundRect(const Rect& rect, int16_t ovalWidth, int16_t ovalHeight) {
  DrawRoundRect(rect, ovalWidth, ovalHeight, Verb::kFrame);
}
void PaintRoundRect(const Rect& rect, int16_t ovalWidth, int16_t ovalHeight) {
  DrawRoundRect(rect, ovalWidth, ovalHeight, Verb::kPaint);
}
void FillRoundRect(const Rect& rect, int16_t ovalWidth, int16_t ovalHeight) {
  DrawRoundRect(rect, ovalWidth, ovalHeight, Verb::kFill);
}

namespace {
// Roundings as large as the sides leave no straight edges.
void DrawOval(const Rect& rect, Verb verb) {
  DrawRoundRect(rect, rect.right - rect.left, rect.bottom - rect.top, verb);
}

void DrawArc(const Rect& rect, int start, int angle, Verb verb) {
  // A full turn goes to the oval, which has no seam at the start and no lines to the middle.
  if (angle <= -360 || angle >= 360) return DrawOval(rect, verb);
  if (EmptyRect(rect) || angle == 0 || (verb == Verb::kFrame && !HasPen())) return;
  if (auto* recorder = Recorder()) return recorder->Arc(verb, rect, start, angle);
  PaintPath(rect, InkOf(verb), Filled::kEvenOdd, [&](cairo_t* painter) {
    const double middleH = (rect.left + rect.right) / 2.0, middleV = (rect.top + rect.bottom) / 2.0;
    auto addArc = [&](double inset, int from, int to) {
      const double radiusH = (rect.right - rect.left) / 2.0 - inset * GetPort()->penWidth;
      const double radiusV = (rect.bottom - rect.top) / 2.0 - inset * GetPort()->penHeight;
      // A pen as thick as the radius leaves no inner arc, so the frame closes at the middle and
      // looks like a slice.
      if (radiusH <= 0 || radiusV <= 0) return cairo_line_to(painter, middleH, middleV);
      // Degrees start at the top and go clockwise, while cairo starts at the right; a quarter from
      // 0 thus runs from -90 to 0.
      const double begin = (from - 90) * M_PI / 180, end = (to - 90) * M_PI / 180;
      // The scale stretches the circle to the rectangle, so 45 degrees points at its corner even
      // if it isn't square. Restoring takes back the scale but keeps the path.
      cairo_save(painter);
      cairo_translate(painter, middleH, middleV);
      cairo_scale(painter, radiusH, radiusV);
      from < to ? cairo_arc(painter, 0, 0, 1, begin, end) : cairo_arc_negative(painter, 0, 0, 1, begin, end);
      cairo_restore(painter);
    };
    addArc(0, start, start + angle);
    // A frame goes back along the inner arc, a slice goes to the middle; both are then one closed
    // outline.
    verb == Verb::kFrame ? addArc(1, start + angle, start) : cairo_line_to(painter, middleH, middleV);
    cairo_close_path(painter);
  });
}
}  // namespace

void FrameOval(const Rect& rect) { DrawOval(rect, Verb::kFrame); }
void PaintOval(const Rect& rect) { DrawOval(rect, Verb::kPaint); }
void FillOval(const Rect& rect) { DrawOval(rect, Verb::kFill); }
void FrameArc(const Rect& rect, int16_t start, int16_t angle) { DrawArc(rect, start, angle, Verb::kFrame); }
void PaintArc(const Rect& rect, int16_t start, int16_t angle) { DrawArc(rect, start, angle, Verb::kPaint); }

// Draws the lines between neighbouring points and doesn't join the last to the first.
void FramePoly(std::span<const Point> points) {
  if (points.size() < 2 || !HasPen()) return;
  if (auto* recorder = Recorder()) return recorder->Polygon(Verb::kFrame, points);
  int width = GetPort()->penWidth, height = GetPort()->penHeight;
  Rect bounds = BoundsOf(points, width + 1, height + 1);  // on a dense screen, half a point sticks out at each end
  bounds.left = ToCoordinate(bounds.left - 1);
  bounds.top = ToCoordinate(bounds.top - 1);
  // All lines form one path, so an inverting pen flips the joints once. A single line has no
  // overlaps or dents and can take cairo's fast way.
  PaintPath(bounds, PenInk(), points.size() == 2 ? Filled::kConvex : Filled::kWinding, [&](cairo_t* painter) {
    for (size_t i = 1; i < points.size(); ++i) AddLine(painter, points[i - 1], points[i], width, height);
  });
}

namespace {
void DrawPoly(std::span<const Point> points, Verb verb) {
  if (points.empty()) return;
  if (auto* recorder = Recorder()) return recorder->Polygon(verb, points);
  PaintPath(BoundsOf(points, 0, 0), InkOf(verb), Filled::kEvenOdd, [&](cairo_t* painter) {
    // The first call has no current point and acts as a move. Filling closes the outline, so the
    // first point needn't be repeated.
    for (const Point& point : points) cairo_line_to(painter, point.h, point.v);
  });
}
}  // namespace
void PaintPoly(std::span<const Point> points) { DrawPoly(points, Verb::kPaint); }
void FillPoly(std::span<const Point> points) { DrawPoly(points, Verb::kFill); }

void FrameRgn(const Region& region) {
  if (EmptyRgn(region) || !HasPen()) return;
  // The frame is as far as the pen reaches into the region from each place around it.
  int width = GetPort()->penWidth, height = GetPort()->penHeight;
  auto grown = [&](const cairo_rectangle_int_t& box) {
    return cairo_rectangle_int_t{box.x - width, box.y - height, box.width + 2 * width, box.height + 2 * height};
  };
  cairo_rectangle_int_t all;
  cairo_region_get_extents(ToCairo(region), &all);
  // The surroundings are what the region lacks of a larger rectangle. Without the growth, a
  // rectangular region would have nothing around it and get no frame. Holes count as surroundings
  // and are framed too.
  all = grown(all);
  const Region around = DiffRgn(FromCairo(cairo_region_create_rectangle(&all)), region);
  std::vector<cairo_rectangle_int_t> reached;
  ForEachBox(ToCairo(around), [&](const auto& box) { reached.push_back(grown(box)); });
  // Each surrounding box, widened by the pen, reaches that far into the region; the intersection
  // drops what lies outside. A square of 10 with a pen of 1 keeps its outermost ring.
  PaintRgn(
      SectRgn(region, FromCairo(cairo_region_create_rectangles(reached.data(), static_cast<int>(reached.size())))));
}

void PaintRgn(const Region& region) {
  auto* recorder = Recorder();
  recorder ? recorder->Area(Verb::kPaint, region) : PaintPoints(region, PenInk());
}
void EraseRgn(const Region& region) {
  auto* recorder = Recorder();
  recorder ? recorder->Area(Verb::kErase, region) : PaintPoints(region, Plain(GetBackColor()));
}
// A pixel of either colour becomes the other, and a second call undoes it. Unlike in
// HighlightRect, pixels of other colours change as well.
void ExchangeInRgn(const Region& region, const RGBColor& one, const RGBColor& other) {
  PaintPoints(region, {ToColor(one) ^ ToColor(other), 0, kBlackPattern, true});
}

// ---- Pixels ----

RGBColor GetCPixel(int16_t h, int16_t v) {
  // Outside the port the result is a default colour. On a dense screen the top left pixel stands
  // for the whole point.
  GrafPort& port = *GetPort();
  GrafPort::Pixels pixels = port.Direct();
  if (!PtInRect({v, h}, port.Bounds())) return {};
  return ToRGBColor(pixels.topLeft ? *pixels.At(h, v) : kWhite);  // paper has none
}

void SetCPixel(int16_t h, int16_t v, const RGBColor& color) {
  PaintPoints({v, h, ToCoordinate(v + 1), ToCoordinate(h + 1)}, Plain(color));
}
}  // namespace qz
