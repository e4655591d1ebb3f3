// The points around a shape. How many a curve gets follows from its size, or from Segments.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "graphics/Shapes2D.h"
#include "qzruntime/runtime/numbers.h"

namespace qz {
namespace {
constexpr double kTurn = 2 * std::numbers::pi;
// Upper limits, whatever the size, the zoom or the shape's own wish.
constexpr int32_t kMostSegments = 1024, kMostCurveSegments = 512;

int32_t Whole(double value) { return RuntimeCvtReal64ToSInt32(value); }

// For a curve of this size. How far straight lines lie beside it grows with the size, but shrinks with the square of
// their number.
int32_t SegmentsFor(double size, double perPoint, const OutlineUse& use) {
  // A size of 100 at zoom 1 gets 50 segments when smooth; otherwise 20 at 0.2 per point.
  size *= use.zoom;
  return Whole(use.isSmooth ? 5 * std::sqrt(size) : size * perPoint);
}

// Enough for curves whose diameters add up to this size. Wide borders show corners more.
int32_t SegmentsFor(double size, const Object2D& shape, const OutlineUse& use, int32_t fewest) {
  // From a width of 2 on, half the border multiplies the size: a border of 6 counts as three times
  // the size. Thinner ones change nothing.
  const double border = shape.borderWidth >= 2 ? shape.borderWidth / 2 : 1;
  return std::max(SegmentsFor(size * shape.scale * border, 0.2, use), fewest);
}

// Into the world, from around (0, 0).
void TransformPoints(Outline& points, const Object2D& shape) {
  const bool isTurned = !(std::abs(shape.rotation) <= 1e-5);  // NaN spoils the points, too
  const double cos = isTurned ? std::cos(shape.rotation) : 1, sin = isTurned ? std::sin(shape.rotation) : 0;
  for (PointXY& point : points) {
    const auto [x, y] = point;
    point = {(cos * x - sin * y) * shape.scale + shape.x, (sin * x + cos * y) * shape.scale + shape.y};
  }
}

// Width and height are whole diameters. The angle after the last point is left out, so a caller
// who wants both ends passes one more than its segments.
void AppendArc(Outline& points, PointXY centre, double width, double height, double start, double step, int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    const double angle = start + i * step;
    points.push_back({centre.x + std::cos(angle) * width / 2, centre.y + std::sin(angle) * height / 2});
  }
}

Outline RoundRectOutline(const RoundRectShape& shape, const OutlineUse& use) {
  const auto& [rect, cornerWidth, cornerHeight, wanted] = shape;
  if (cornerWidth <= 0 || cornerHeight <= 0) return RectOutline(rect);
  // A corner stays a little smaller than the side, so the centres below never coincide or change
  // sides.
  const double width = std::min(cornerWidth, rect.width - 0.01), height = std::min(cornerHeight, rect.height - 0.01);
  // The shape's own number counts from 4 on; otherwise the size decides, with at least 4.
  const int32_t segments =
      std::min(wanted > 3 ? wanted : SegmentsFor(width + height, rect.shape, use, 4), kMostSegments);
  // Rounded up, so that all corners are alike: 10 segments become 3 in each corner, which makes 4
  // points each and 16 in all.
  const int32_t inCorner = (segments + 3) / 4;
  const double x = (rect.width - width) / 2, y = (rect.height - height) / 2;
  Outline points;
  points.reserve(static_cast<size_t>(4 * (inCorner + 1)));
  int corner = 0;
  // The order of the centres must fit the quarter turns that corner counts: the first arc runs
  // from 0 to 90 degrees and belongs to the corner where x and y are positive. The sides come
  // about by themselves, between the last point of one arc and the first of the next.
  for (const PointXY centre : {PointXY{x, y}, PointXY{-x, y}, PointXY{-x, -y}, PointXY{x, -y}})
    AppendArc(points, centre, width, height, kTurn / 4 * corner++, kTurn / 4 / inCorner, inCorner + 1);
  TransformPoints(points, rect.shape);
  return points;
}

int32_t OvalSegments(const RectShape& rect, int32_t wanted, const OutlineUse& use, int32_t fewest) {
  // In absolute numbers, as a negative width would otherwise cancel out the height.
  const double size = std::abs(rect.width) + std::abs(rect.height);
  return std::min(wanted >= fewest ? wanted : SegmentsFor(size, rect.shape, use, 8), kMostSegments);
}

Outline OvalOutline(const OvalShape& shape, const OutlineUse& use) {
  const RectShape& rect = shape.rect;
  const int32_t segments = OvalSegments(rect, shape.segments, use, 3);
  Outline points;
  points.reserve(static_cast<size_t>(segments));
  // As many points as segments: one more would repeat the first.
  AppendArc(points, {}, rect.width, rect.height, 0, kTurn / segments, segments);
  TransformPoints(points, rect.shape);
  return points;
}

Outline ArcOutline(const ArcShape& arc, const OutlineUse& use) {
  const RectShape& rect = arc.oval.rect;
  // Keeps its sign, so an arc below 0 runs the other way. Whole turns, for which this would be 0,
  // don't come here: OutlineOf takes them for ovals.
  const double sweep = std::fmod(arc.arcAngle, kTurn);
  // Segments are those of the whole oval.
  const int32_t segments = OvalSegments(rect, Whole(arc.oval.segments * sweep / kTurn), use, 1);
  Outline points;
  points.reserve(static_cast<size_t>(segments) + 2);
  // One point more than segments, since an open arc needs both its ends.
  AppendArc(points, {}, rect.width, rect.height, arc.startAngle, sweep / segments, segments + 1);
  // The centre, still (0, 0) before the transformation, makes the arc a wedge.
  points.push_back({});
  TransformPoints(points, rect.shape);
  return points;
}

// ---- Curves: their points are in the world already ----

PointXY StartOf(const CurveShape& curve) { return {curve.shape.x, curve.shape.y}; }
PointXY EndOf(const CurveShape& curve) { return {curve.x2, curve.y2}; }

// t runs from 0 at the start to 1 at the end. Order 1 bends towards the first control point alone,
// higher ones use both. Straight curves, of order 0 or less, are dealt with by the callers.
PointXY BezierPoint(const CurveShape& curve, double t) {
  const double u = 1 - t;
  const PointXY from = StartOf(curve), to = EndOf(curve);
  const auto& [first, second] = curve.control;
  if (curve.order == 1) {
    const double a = u * u, b = 2 * u * t, c = t * t;
    return {a * from.x + b * first.x + c * to.x, a * from.y + b * first.y + c * to.y};
  }
  const double a = u * u * u, b = 3 * t * u * u, c = 3 * t * t * u, d = t * t * t;
  return {a * from.x + b * first.x + c * second.x + d * to.x, a * from.y + b * first.y + c * second.y + d * to.y};
}

// Includes the end. From 0 it includes the start as well; from 1 it leaves out a start that the
// outline already has.
void AppendCurve(Outline& points, const CurveShape& curve, int32_t from, int32_t segments) {
  for (int32_t i = from; i <= segments; ++i) points.push_back(BezierPoint(curve, static_cast<double>(i) / segments));
}

int32_t CurveSegments(const CurveShape& curve, const OutlineUse& use) {
  if (curve.segments > 2) return std::min(curve.segments, kMostCurveSegments);
  auto squared = [](PointXY a, PointXY b) { return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y); };
  const PointXY from = StartOf(curve), to = EndOf(curve);
  const auto& [first, second] = curve.control;
  // With a single control point its distance stands in for the second, so that both orders are
  // measured alike.
  const double toFirst = squared(from, first), toSecond = curve.order > 1 ? squared(second, to) : toFirst;
  const double size = std::sqrt(squared(from, to) + toFirst + toSecond);
  // At least 3, so that even a tiny curve keeps some bend.
  return std::clamp(SegmentsFor(size * curve.shape.scale, 0.1, use), 3, kMostCurveSegments);
}

Outline CurveOutline(const CurveShape& curve, const OutlineUse& use) {
  const PointXY from = StartOf(curve), to = EndOf(curve);
  Outline points;
  if (curve.order <= 0) {
    points = {from, to};
  } else {
    const int32_t segments = CurveSegments(curve, use);
    points.reserve(static_cast<size_t>(segments) + 2);
    AppendCurve(points, curve, 0, segments);
  }
  // Halfway between the ends, on the line that closes the outline, so the enclosed area stays the
  // same. Even a straight curve has three points this way.
  points.push_back({(from.x + to.x) / 2, (from.y + to.y) / 2});
  return points;
}

// Curves that follow each other share the point between them, and the last one may end in the first point.
Outline FigureOutline(const Group2D& figure, const OutlineUse& use) {
  std::vector<const CurveShape*> curves;
  for (const Object& item : figure.items) {
    // Items that are no curves are left out.
    const auto* curve = Instance<CurveShape>(item.get());
    if (curve && curve->shape.kind == ShapeKind::kCurve) curves.push_back(curve);
  }
  const auto bent =
      std::count_if(curves.begin(), curves.end(), [](const CurveShape* curve) { return curve->order > 0; });
  // The bent curves share the limit: 4 of them get 256 segments each. From 513 on the share would
  // be 1, which is raised to 2, as a single segment would be straight.
  const int32_t usual =
      bent ? std::max(kMostSegments / static_cast<int32_t>(std::min<ptrdiff_t>(bent, kMostSegments)), 2) : 2;

  auto areSame = [](PointXY a, PointXY b) { return std::abs(a.x - b.x) < 1e-12 && std::abs(a.y - b.y) < 1e-12; };
  Outline points;
  for (const CurveShape* curve : curves) {
    // If a curve doesn't begin where the last one ended, its start is added, and a straight line
    // bridges the gap.
    if (points.empty() || !areSame(StartOf(*curve), points.back())) points.push_back(StartOf(*curve));
    // Without smoothing each bent curve takes its full share, whatever its size. Its own number of
    // segments goes first if it is between 2 and that share.
    const int32_t enough = use.isSmooth ? std::min(CurveSegments(*curve, use), usual) : usual;
    if (curve->order <= 0)
      points.push_back(EndOf(*curve));
    else
      AppendCurve(points, *curve, 1, curve->segments >= 2 && curve->segments <= usual ? curve->segments : enough);
  }
  // The outline closes by itself, so the first point isn't needed again at the end.
  if (points.size() > 1 && areSame(points.front(), points.back())) points.pop_back();
  return points;
}
}  // namespace

Outline RectOutline(const RectShape& shape) {
  const double x = shape.width / 2, y = shape.height / 2;
  // Runs around in the same direction as the arcs, beginning where x and y are positive.
  Outline points{{x, y}, {-x, y}, {-x, -y}, {x, -y}};
  TransformPoints(points, shape.shape);
  return points;
}

Outline OutlineOf(const Object2D& shape, const OutlineUse& use) {
  switch (shape.kind) {
    case ShapeKind::kRoundRect:
      return RoundRectOutline(reinterpret_cast<const RoundRectShape&>(shape), use);
    case ShapeKind::kOval:
      return OvalOutline(reinterpret_cast<const OvalShape&>(shape), use);
    case ShapeKind::kArc: {
      const auto& arc = reinterpret_cast<const ArcShape&>(shape);
      // An arc of a full turn has no wedge, so it goes without the point at the centre.
      return arc.IsWhole() ? OvalOutline(arc.oval, use) : ArcOutline(arc, use);
    }
    case ShapeKind::kCurve:
      return CurveOutline(reinterpret_cast<const CurveShape&>(shape), use);
    case ShapeKind::kFigure:
      return FigureOutline(reinterpret_cast<const Group2D&>(shape), use);
    default:
      // All other kinds are read as a RectShape, so one that isn't laid out like that needs a case
      // of its own.
      return RectOutline(reinterpret_cast<const RectShape&>(shape));
  }
}
}  // namespace qz
