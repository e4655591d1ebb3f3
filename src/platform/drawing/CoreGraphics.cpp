// Vector contexts: each is a cairo context whose y axis points upwards.
#include "platform/toolbox/CoreGraphics.h"

#include <cmath>
#include <vector>

#include "platform/drawing/Context.h"
#include "platform/drawing/Port.h"

namespace qz {
// The painter is its own. So the port's stays as it is while the context lives, and a number that cairo refuses, after
// which it draws no more, spoils nothing but this operation.
struct CGContextRecord {
  struct Color {
    double red = 0, green = 0, blue = 0, alpha = 1;
  };
  struct State {  // what the painter doesn't keep by itself
    Color fill, stroke;
    double alpha = 1;
  };

  // Not owned. It has to outlive the context, which reports to it what was drawn.
  GrafPtr port;
  std::unique_ptr<cairo_t, CairoDestroy> painter{};
  double left = 0, top = 0;  // of the port on its surface
  State state{};
  // Grows and shrinks in step with the states that cairo saves.
  std::vector<State> saved{};
};

namespace {
using Color = CGContextRecord::Color;

struct Box2D {
  double x1, y1, x2, y2;
  // Put as a negation so that a box with an end that is no number counts as empty too.
  bool IsEmpty() const { return !(x1 < x2 && y1 < y2); }
};

Box2D ToBox(const CGRect& rect) {
  // A negative size reaches back: x 5 with width -3 is the box from 2 to 5. A width that is no
  // number leaves both ends at x, since fmin and fmax pass over it, and the box is empty.
  return {std::fmin(rect.x, rect.x + rect.width), std::fmin(rect.y, rect.y + rect.height),
          std::fmax(rect.x, rect.x + rect.width), std::fmax(rect.y, rect.y + rect.height)};
}

// What is no number fails the comparison and gives 0.
double Fraction(double value) { return value > 0 ? std::fmin(value, 1) : 0; }

// cairo counts in 1/256 of a pixel, and begins again at the other end when 32 bits don't do. Its arcs take longer the
// bigger they are, endless ones for ever.
double Reachable(double place) { return std::fmin(std::fmax(place, -2e6), 2e6); }

Box2D Both(const Box2D& a, const Box2D& b) {
  return {std::fmax(a.x1, b.x1), std::fmax(a.y1, b.y1), std::fmin(a.x2, b.x2), std::fmin(a.y2, b.y2)};
}

// What can be seen.
Box2D ClipOf(CGContextRef context) {
  Box2D clip;
  cairo_clip_extents(context->painter.get(), &clip.x1, &clip.y1, &clip.x2, &clip.y2);
  return clip;
}

Box2D PathOf(CGContextRef context) {
  Box2D path;
  cairo_path_extents(context->painter.get(), &path.x1, &path.y1, &path.x2, &path.y2);
  return path;
}

// Tells the port which of its pixels may have changed. The box comes in the context's present
// coordinates, so it has to be handed over before the transform changes.
void Touch(CGContextRef context, Box2D box) {
  GrafPort& port = *context->port;
  if (!port.show) return;
  cairo_user_to_device(context->painter.get(), &box.x1, &box.y1);
  cairo_user_to_device(context->painter.get(), &box.x2, &box.y2);
  // Rect has 16 bits for an edge, and converting a larger number would be undefined.
  auto edge = [](double place) { return static_cast<int16_t>(std::fmin(std::fmax(place, -32768), 32767)); };
  // Asked anew each time, because the port's origin may have moved since the context was made,
  // while its place on the surface is remembered. If it lies at 0 there and its left edge is now
  // 50, then 2 on the surface is the port's 52.
  double dh = port.Bounds().left - context->left, dv = port.Bounds().top - context->top;
  // As y points upwards, y1 may be the lower edge on the surface, hence the minimum and maximum.
  // Rounding goes outwards: from 2.5 to 6.5 touches 2 to 7.
  port.Touch({edge(std::floor(std::fmin(box.y1, box.y2) + dv)), edge(std::floor(std::fmin(box.x1, box.x2) + dh)),
              edge(std::ceil(std::fmax(box.y1, box.y2) + dv)), edge(std::ceil(std::fmax(box.x1, box.x2) + dh))});
}

void SetSource(CGContextRef context, const Color& color) {
  // Multiplied just before drawing, so an alpha that is set after the colour still counts. 0.5 and
  // 0.5 make 0.25.
  cairo_set_source_rgba(context->painter.get(), color.red, color.green, color.blue, color.alpha * context->state.alpha);
}

void AddBox(cairo_t* painter, const Box2D& box) {
  cairo_rectangle(painter, box.x1, box.y1, box.x2 - box.x1, box.y2 - box.y1);
}

// Cut to the clip first, so that huge rectangles never reach cairo with numbers it can't hold.
// Replaces the current path.
void FillBox(CGContextRef context, const Box2D& box, const Box2D& hole = {}) {
  cairo_t* painter = context->painter.get();
  const Box2D clip = ClipOf(context), shown = Both(box, clip), hidden = Both(hole, clip);
  if (shown.IsEmpty()) return;
  cairo_new_path(painter);
  AddBox(painter, shown);
  // By cairo's usual winding rule the two directions cancel out to 0 inside the hole, which stays
  // unpainted.
  if (!hidden.IsEmpty()) AddBox(painter, {hidden.x2, hidden.y1, hidden.x1, hidden.y2});  // the other way round
  cairo_fill(painter);
  Touch(context, shown);
}
}  // namespace

void CGContextRelease::operator()(CGContextRef context) const { delete context; }

CGContext CreateCGContextForPort(GrafPtr port) {
  const Rect& bounds = port->Bounds();
  // The one case without a context, so callers have to check for it.
  if (EmptyRect(bounds)) return nullptr;
  CGContext context(new CGContextRecord{.port = port});
  cairo_t* model = port->Painter();
  if (!model) {  // nothing would show now
    // One surface without any pixels serves all such contexts. Its clip is empty, so the functions
    // that compare with the clip stop early. A context made like this stays blind even if the port
    // can be drawn on later.
    static cairo_surface_t* nowhere = cairo_image_surface_create(CAIRO_FORMAT_A8, 0, 0);
    context->painter.reset(cairo_create(nowhere));
    return context;
  }
  cairo_t* painter = cairo_create(cairo_get_target(model));
  context->painter.reset(painter);
  cairo_matrix_t place;
  cairo_get_matrix(model, &place);
  // Where the port's left edge lies on the surface: a transform that moves by -50 and a left edge
  // of 50 give 0.
  context->left = place.x0 + bounds.left;
  context->top = place.y0 + bounds.top;
  cairo_set_matrix(painter, &place);
  // The region is in the port's coordinates, so this has to come before the axis is turned. It is
  // taken once; when the port's clip changes later, this context doesn't follow.
  ForEachPart(port->Open(), bounds, [&](const Rect& part) { AddRect(painter, part); });
  cairo_clip(painter);
  // From here on y is the height less the port's v. With 6 rows, v 55 becomes y -49, whatever the
  // top of the bounds is.
  cairo_translate(painter, 0, bounds.bottom - bounds.top);
  cairo_scale(painter, 1, -1);
  // cairo would begin with 2.
  cairo_set_line_width(painter, 1);
  return context;
}

void DrawInContext(CGContextRef context, const CGRect& rect, const std::function<void(const ContextPainter&)>& draw) {
  cairo_t* painter = context->painter.get();
  // Worked out before the call and reported after it. `draw` must keep to the rectangle, as
  // nothing outside is reported.
  Box2D shown = Both(ToBox(rect), ClipOf(context));
  if (shown.IsEmpty()) return;
  draw({painter, context->state.alpha});
  Touch(context, shown);
}

// ---- State ----

void CGContextSaveGState(CGContextRef context) {
  cairo_save(context->painter.get());
  context->saved.push_back(context->state);
}

void CGContextRestoreGState(CGContextRef context) {
  // One cairo_restore too many would put the painter into an error state, in which it draws no
  // more.
  if (context->saved.empty()) return;
  cairo_restore(context->painter.get());
  context->state = context->saved.back();
  context->saved.pop_back();
}

void CGContextTranslateCTM(CGContextRef context, double x, double y) {
  cairo_translate(context->painter.get(), Reachable(x), Reachable(y));
}

void CGContextScaleCTM(CGContextRef context, double x, double y) {
  // cairo refuses 0, but an oval whose frame is as wide as itself has that radius.
  auto scale = [](double value) { return std::abs(value) < 1e-6 ? 1e-6 : Reachable(value); };
  cairo_scale(context->painter.get(), scale(x), scale(y));
}

void CGContextRotateCTM(CGContextRef context, double angle) {
  // An angle that isn't finite would spoil the matrix, and with it the painter.
  if (std::isfinite(angle)) cairo_rotate(context->painter.get(), angle);
}

void CGContextClipToRect(CGContextRef context, const CGRect& rect) {
  cairo_t* painter = context->painter.get();
  Box2D shown = Both(ToBox(rect), ClipOf(context));
  cairo_new_path(painter);
  // When nothing is left the path stays empty, and clipping to an empty path hides everything. A
  // path that was begun before is lost in either case.
  if (!shown.IsEmpty()) AddBox(painter, shown);
  cairo_clip(painter);
}

void CGContextSetAlpha(CGContextRef context, double alpha) { context->state.alpha = Fraction(alpha); }

void CGContextSetRGBFillColor(CGContextRef context, double red, double green, double blue, double alpha) {
  context->state.fill = {red, green, blue, Fraction(alpha)};
}

void CGContextSetRGBStrokeColor(CGContextRef context, double red, double green, double blue, double alpha) {
  context->state.stroke = {red, green, blue, Fraction(alpha)};
}

void CGContextSetLineCap(CGContextRef context, CGLineCap cap) {
  cairo_set_line_cap(context->painter.get(), cap == CGLineCap::kRound ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
}

void CGContextSetLineWidth(CGContextRef context, double width) {
  // Negative widths and what is no number become 0.
  cairo_set_line_width(context->painter.get(), std::fmax(width, 0));
}

// ---- Paths ----

void CGContextBeginPath(CGContextRef context) { cairo_new_path(context->painter.get()); }

void CGContextMoveToPoint(CGContextRef context, double x, double y) {
  cairo_move_to(context->painter.get(), Reachable(x), Reachable(y));
}

void CGContextAddLineToPoint(CGContextRef context, double x, double y) {
  cairo_line_to(context->painter.get(), Reachable(x), Reachable(y));
}

void CGContextAddArc(CGContextRef context, double x, double y, double radius, double from, double to) {
  if (!std::isfinite(to - from)) return;  // cairo would end the process
  constexpr double kCircle = 2 * M_PI;
  // Keeps one full round and the same end. A sweep of 100 is 15 rounds and 5.75, so it becomes
  // 6.28 + 5.75 = 12.03.
  if (to - from > 2 * kCircle) to = from + kCircle + std::fmod(to - from, kCircle);  // cairo would draw every round
  cairo_arc(context->painter.get(), Reachable(x), Reachable(y), Reachable(radius), from, to);
}

void CGContextAddArcToPoint(CGContextRef context, double x1, double y1, double x2, double y2, double radius) {
  cairo_t* painter = context->painter.get();
  double x0, y0;
  cairo_get_current_point(painter, &x0, &y0);
  // The circle touches both sides of the corner. Its centre lies on the line that halves the angle between them.
  double from = std::atan2(y0 - y1, x0 - x1), to = std::atan2(y2 - y1, x2 - x1);
  // Half the turn between the sides, from -pi/2 to pi/2; its sign tells on which side the second
  // one lies.
  double half = std::remainder(to - from, 2 * M_PI) / 2;
  double sine = std::abs(std::sin(half));
  radius = Reachable(radius);
  // Near 0 the second side runs back along the first, near 1 it goes straight on. The negated test
  // also catches angles that are no numbers.
  if (!(sine > 1e-6 && sine < 1 - 1e-12)) return CGContextAddLineToPoint(context, x1, y1);  // there is no corner
  // From (2, 1) round (2, 2) towards (1, 2) with radius 1, the half is -pi/4 and the sine 0.707.
  // The centre is then 1.414 away from the corner, at (1, 1), and the arc runs from angle 0 to
  // pi/2, from (2, 1) to (1, 2).
  double x = x1 + radius / sine * std::cos(from + half), y = y1 + radius / sine * std::sin(from + half);
  if (half > 0)
    cairo_arc_negative(painter, x, y, radius, from - M_PI / 2, to + M_PI / 2);
  else
    cairo_arc(painter, x, y, radius, from + M_PI / 2, to - M_PI / 2);
}

void CGContextClosePath(CGContextRef context) { cairo_close_path(context->painter.get()); }

void CGContextFillPath(CGContextRef context) {
  SetSource(context, context->state.fill);
  // Before the filling, which uses up the path.
  Touch(context, PathOf(context));
  cairo_fill(context->painter.get());
}

void CGContextStrokePath(CGContextRef context) {
  cairo_t* painter = context->painter.get();
  SetSource(context, context->state.stroke);
  const Box2D path = PathOf(context);
  // The extents of a path leave out the width of its line. With width 1 and cairo's usual limit of
  // 10 this adds 5 on each side, which is more than most corners need.
  const double reach = cairo_get_line_width(painter) / 2 * cairo_get_miter_limit(painter);  // of a pointed corner
  Touch(context, {path.x1 - reach, path.y1 - reach, path.x2 + reach, path.y2 + reach});
  const cairo_line_cap_t cap = cairo_get_line_cap(painter);
  // cairo draws nothing for a path without size unless its ends are round. The cap is put back
  // afterwards, as it belongs to the caller's state.
  if (path.x1 == path.x2 && path.y1 == path.y2) cairo_set_line_cap(painter, CAIRO_LINE_CAP_ROUND);  // a dot
  cairo_stroke(painter);
  cairo_set_line_cap(painter, cap);
}

// ---- Rectangles ----

void CGContextFillRect(CGContextRef context, const CGRect& rect) {
  SetSource(context, context->state.fill);
  FillBox(context, ToBox(rect));
}

void CGContextStrokeRect(CGContextRef context, const CGRect& rect) {
  SetSource(context, context->state.stroke);
  // Two rectangles, one within the other: a line that is as wide as the rectangle covers all of it.
  double half = cairo_get_line_width(context->painter.get()) / 2, x2 = rect.x + rect.width, y2 = rect.y + rect.height;
  // A line of 2 round x from 4 to 9 fills 3 to 10 and leaves 5 to 8 open. If the line is too wide,
  // the ends of the hole pass each other, and it counts as empty.
  FillBox(context, {rect.x - half, rect.y - half, x2 + half, y2 + half},
          {rect.x + half, rect.y + half, x2 - half, y2 - half});
}

void CGContextClearRect(CGContextRef context, const CGRect& rect) {
  // Sets the pixels to 0 whatever the source is, so they look black where a surface has no
  // opacity. The usual operator has to come back, or later drawing would erase as well.
  cairo_set_operator(context->painter.get(), CAIRO_OPERATOR_CLEAR);
  FillBox(context, ToBox(rect));
  cairo_set_operator(context->painter.get(), CAIRO_OPERATOR_OVER);
}
}  // namespace qz
