// Moving, scaling and turning shapes, and whether one contains a place.
#include <cmath>
#include <numbers>
#include <utility>

#include "graphics/Shapes2D.h"

namespace qz {
namespace {
constexpr double kTurn = 2 * std::numbers::pi;

// Turns and scales all places around one of them, which moves along.
class Change {
 public:
  // Keeps a copy of the shape's place, not a reference: the walk gives out that shape first, and
  // Apply moves it before the others are worked out.
  Change(const Object2D& shape, PointXY to, double factor, double angle)
      : from_{shape.x, shape.y},
        to_(to),
        factor_(factor),
        angle_(angle),
        cos_(std::cos(angle)),
        sin_(std::sin(angle)) {}

  // Adds to each shape's own scale and rotation, so differences inside a group survive. A curve's
  // end and control points lie in the world and must be moved one by one.
  void Apply(Object2D& shape) const {
    if (shape.kind == ShapeKind::kCurve) {
      auto& curve = reinterpret_cast<CurveShape&>(shape);
      Move(curve.x2, curve.y2);
      for (PointXY& point : curve.control) Move(point.x, point.y);
    }
    Move(shape.x, shape.y);
    shape.scale *= factor_;
    shape.rotation += angle_;
  }

 private:
  // With factor 2 and a quarter turn around (0, 0), (1, 0) gives h = 2 and v = 0 and lands on (0,
  // 2).
  void Move(double& x, double& y) const {
    const double h = (x - from_.x) * factor_, v = (y - from_.y) * factor_;
    x = to_.x + (h * cos_ - v * sin_);
    y = to_.y + (v * cos_ + h * sin_);
  }

  const PointXY from_, to_;
  const double factor_, angle_, cos_, sin_;
};

void ApplyToAll(Object2D& top, const Change& change) {
  for (ShapeWalk walk(&top); Object2D* shape = walk.Next();) change.Apply(*shape);
}

// The others have no places besides their own.
bool HasPlaces(const Object2D& shape) {
  return shape.kind == ShapeKind::kGroup || shape.kind == ShapeKind::kFigure || shape.kind == ShapeKind::kCurve;
}

// The place is relative to the shape's centre, unturned and unscaled. The edge itself is outside,
// so a width or height of 0 contains nothing.
bool IsInRect(PointXY place, double width, double height) {
  return std::abs(place.x) < width / 2 && std::abs(place.y) < height / 2;
}
bool IsInOval(PointXY place, double width, double height) {
  // Stretches y until the oval is a circle: at 4 by 2, (0, 0.9) becomes (0, 1.8), inside the
  // radius of 2. The test of the rectangle goes first and keeps a height of 0 from the division.
  return IsInRect(place, width, height) && std::hypot(place.x, place.y * width / height) < width / 2;
}

bool IsInRoundRect(const RoundRectShape& shape, PointXY place) {
  const double width = shape.rect.width, height = shape.rect.height;
  if (!IsInRect(place, width, height)) return false;
  if (shape.cornerWidth <= 0 || shape.cornerHeight <= 0) return true;
  const double cornerWidth = std::min(shape.cornerWidth, width - 0.01),
               cornerHeight = std::min(shape.cornerHeight, height - 0.01);
  // All four corners are folded into one. At width 100 with corners of 20 the straight part ends
  // at 40, so x 45 gives 5; below 0 the place is beside no corner.
  const PointXY inCorner{std::abs(place.x) - (width - cornerWidth) / 2,
                         std::abs(place.y) - (height - cornerHeight) / 2};
  return inCorner.x < 0 || inCorner.y < 0 || IsInOval(inCorner, cornerWidth, cornerHeight);
}

bool IsInArc(const ArcShape& arc, PointXY place) {
  const RectShape& rect = arc.oval.rect;
  if (!IsInOval(place, rect.width, rect.height)) return false;
  if (arc.IsWhole()) return true;
  // y is stretched as for the oval, to match the angles of the outline. fmod keeps the sign, so
  // the angle is then brought to the side the arc runs to: for an arc of -90 degrees, 45 becomes
  // -315 and is outside.
  const double fromStart = std::fmod(std::atan2(place.y * rect.width / rect.height, place.x) - arc.startAngle, kTurn);
  return arc.arcAngle >= 0 ? (fromStart < 0 ? fromStart + kTurn : fromStart) < arc.arcAngle
                           : (fromStart > 0 ? fromStart - kTurn : fromStart) > arc.arcAngle;
}
}  // namespace

// ---- The walk ----

namespace {
Group2D* AsGroup(Object2D* shape) {  // or a figure; null: it is neither
  const bool isOne = shape && (shape->kind == ShapeKind::kGroup || shape->kind == ShapeKind::kFigure);
  return isOne ? reinterpret_cast<Group2D*>(shape) : nullptr;
}
}  // namespace

// The groups themselves hold the state of the walk. One that ends early must close them, or later
// walks would pass them over as open.
ShapeWalk::~ShapeWalk() {
  while (group_) Leave();
}

// Gives a group before its items. It is entered only on the following call, so the caller may
// change it first.
Object2D* ShapeWalk::Next() {
  if (std::exchange(isFirst_, false)) return found_;
  Enter(found_);
  while (group_) {
    if (group_->next == group_->items.mQtyItems) {
      Leave();
      continue;
    }
    found_ = Instance<Object2D>(group_->items[group_->next++].get());
    const Group2D* group = AsGroup(found_);
    // An open group found again lies within itself; going into it would never end.
    if (found_ && !(group && group->isOpen)) return found_;
  }
  return found_ = nullptr;
}

void ShapeWalk::Enter(Object2D* shape) {
  Group2D* group = AsGroup(shape);
  if (!group || group->isOpen || depth_ == 0 || (shape->kind == ShapeKind::kFigure && !entersFigures_)) return;
  // Counts the levels still allowed; Leave gives this one back.
  --depth_;
  group->isOpen = true;
  group->next = 0;
  group->outer = std::exchange(group_, group);
}

void ShapeWalk::Leave() {
  ++depth_;
  group_->isOpen = false;
  group_ = group_->outer;
}

// ---- Changes ----

void Object2D::SetXY(PointXY place) {
  if (HasPlaces(*this)) ApplyToAll(*this, Change(*this, place, 1, 0));
  x = place.x;
  y = place.y;
}

void Object2D::SetScale(double newScale) {
  if (HasPlaces(*this)) {
    // The contents are scaled by the ratio of new to old. After a 0 the next ratio would divide by
    // it, and NaN, which fails the comparison, would spoil every place.
    if (!(newScale > 0) || std::isinf(newScale)) return;
    ApplyToAll(*this, Change(*this, {x, y}, newScale / scale, 0));
  }
  scale = newScale;
}

void Object2D::SetRotation(double angle) {
  if (HasPlaces(*this)) ApplyToAll(*this, Change(*this, {x, y}, 1, angle - rotation));
  rotation = angle;
}

// Undoes what the outline does to its points, in reverse: moves back, turns back, then divides by
// the scale.
PointXY Object2D::TransformWorldToObject(PointXY place) const {
  const double h = place.x - x, v = place.y - y, sin = std::sin(rotation), cos = std::cos(rotation);
  return {(cos * h + sin * v) / scale, (cos * v - sin * h) / scale};
}

// ---- Hits ----

bool ArcShape::IsWhole() const { return std::abs(arcAngle) >= kTurn; }

bool Contains(const RectShape& shape, PointXY place) {
  place = shape.shape.TransformWorldToObject(place);
  // The kind decides what the casts below may assume about the memory, so it must match the type
  // the object was made as.
  switch (shape.shape.kind) {
    case ShapeKind::kOval:
      return IsInOval(place, shape.width, shape.height);
    case ShapeKind::kArc:
      return IsInArc(reinterpret_cast<const ArcShape&>(shape), place);
    case ShapeKind::kRoundRect:
      return IsInRoundRect(reinterpret_cast<const RoundRectShape&>(shape), place);
    default:
      return IsInRect(place, shape.width, shape.height);
  }
}
}  // namespace qz
