// Shapes as objects of the language: placed, turned, scaled and grouped. ShapePlotter.h draws them.
//
//   Object2D                          a place, a turn, a size, and how it is filled and framed
//     RectShape                       around its place
//       RoundRectShape, PixmapShape
//       OvalShape
//         ArcShape                    a slice
//     StringShape                     its place is the middle of the baseline
//     CurveShape                      its place is the start
//     Group2D                         of any shapes
//     FigureShape                     an outline of curves
//
// The records are here for whoever makes shapes without their setters. Angles are radians, with the clock, as y grows
// downwards.
#pragma once
#include <vector>

#include "platform/toolbox/OSType.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/SimpleVector.h"

namespace qz {
struct PointXY {
  double x = 0, y = 0;
  bool operator==(const PointXY&) const = default;
};

// What the library's own class made it. An application's subclass is drawn as its base.
enum class ShapeKind : uint32_t {
  kObject2D = "ob2D"_type,
  kRect = "rect"_type,
  kRoundRect = "roun"_type,
  kOval = "oval"_type,
  kArc = "arc "_type,
  kPixmap = "pix "_type,
  kString = "strn"_type,
  kCurve = "curv"_type,
  kGroup = "grup"_type,
  kFigure = "figr"_type
};

struct Object2D {
  RuntimeObject object;
  ShapeKind kind;
  int32_t fillColor, borderColor;
  double x, y, rotation, scale;
  double fill, border;  // how opaque: 0 to 1
  double borderWidth;

  // With all that is in it.
  void SetXY(PointXY place);
  void SetScale(double scale);
  void SetRotation(double angle);

  PointXY TransformWorldToObject(PointXY place) const;
};

struct RectShape {
  Object2D shape;
  double width, height;
};
struct RoundRectShape {
  RectShape rect;
  double cornerWidth, cornerHeight;
  int32_t segments;  // here and below, 0: as many as the size needs
};
struct OvalShape {
  RectShape rect;
  int32_t segments;
};
struct ArcShape {
  OvalShape oval;
  double startAngle, arcAngle;
  bool IsWhole() const;  // a full turn or more
};
struct PixmapShape {
  RectShape rect;
  RuntimeObject* image;  // with a reference
  int32_t sourceLeft, sourceTop, sourceWidth, sourceHeight;
};
struct StringShape {
  Object2D shape;
  double textSize;  // 0 or less: the usual one
  stringStorage *text, *textFont;
  uint8_t isBold, isItalic, isUnderlined;
};
struct CurveShape {
  Object2D shape;
  double x2, y2;
  PointXY control[2];
  int32_t order;  // how many of these count
  int32_t segments;
};
struct Group2D {  // a FigureShape, too
  Object2D shape;
  SimpleVector<Object> items;  // some may be null

  // While a ShapeWalk is in it.
  bool isOpen;
  uint32_t next;
  Group2D* outer;
};

ObjectDefinition* Object2DClass();
ObjectDefinition* RectShapeClass();
ObjectDefinition* RoundRectShapeClass();
ObjectDefinition* OvalShapeClass();
ObjectDefinition* ArcShapeClass();
ObjectDefinition* PixmapShapeClass();
ObjectDefinition* StringShapeClass();
ObjectDefinition* CurveShapeClass();
ObjectDefinition* Group2DClass();
ObjectDefinition* FigureShapeClass();
RuntimeObject* NewGroup2D();  // an empty one, for the caller; null without memory

// Goes through a shape and what lies in it, each before its contents:
//
//   for (ShapeWalk walk(top); Object2D* shape = walk.Next();) ...
//
// A group that lies in itself is entered once. Nothing may change the groups meanwhile.
class ShapeWalk {
 public:
  explicit ShapeWalk(Object2D* top) : found_(top) {}
  // For drawing: figures aren't entered, as they are drawn as a whole, and groups only so many levels deep.
  ShapeWalk(Object2D* top, int32_t depth) : found_(top), depth_(depth), entersFigures_(false) {}
  ~ShapeWalk();
  ShapeWalk(const ShapeWalk&) = delete;
  ShapeWalk& operator=(const ShapeWalk&) = delete;

  Object2D* Next();  // null: that was all

 private:
  void Enter(Object2D* shape);
  void Leave();

  Object2D* found_;
  bool isFirst_ = true;
  Group2D* group_ = nullptr;  // the innermost that is open
  int32_t depth_ = INT32_MAX;
  bool entersFigures_ = true;
};

bool Contains(const RectShape& shape, PointXY place);

// ---- Outlines: ShapeOutlines.cpp ----

using Outline = std::vector<PointXY>;  // in the world, as places are; with the clock

// Rectangles, ovals and figures are closed: the first point follows the last. An arc is followed by its centre, a curve
// by the middle between its ends, and those are all that their areas have besides.
struct OutlineUse {
  double zoom = 1;        // how large it is drawn; a curve gets as many points as that needs
  bool isSmooth = false;  // they aren't rounded: then there are enough to hide each corner
};
Outline OutlineOf(const Object2D& shape, const OutlineUse& use = {});
Outline RectOutline(const RectShape& shape);  // the four corners, whatever shape is in between
}  // namespace qz
