/*
 * Describes the shape classes to the language's runtime and holds the functions behind their
 * constructors, properties and methods. Each class function builds its definition on the first
 * call and asks for its base's definition on the way, so a base is defined before what derives
 * from it. A record begins with the record of its base, which is why code for Object2D or
 * RectShape also works on the shapes derived from them. Initializers run from the base down, each
 * correcting what the one before it set. Groups and figures share one record and one set of item
 * functions, and own a reference to each shape they hold.
 */
#include "graphics/Shapes2D.h"

#include <cmath>
#include <new>
#include <numbers>
#include <utility>

#include "graphics/Drawable.h"
#include "graphics/runPicture.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/KOVAstring.h"

namespace qz {
namespace {
constexpr double kTurn = 2 * std::numbers::pi;

// Views an object as one of the records. Nothing is checked here, so the caller must pass an
// object whose record is Shape or begins with it: an ArcShape may be read as Object2D, RectShape
// or OvalShape, but not the other way round.
template <class Shape>
Shape& As(RuntimeObject* object) {
  return *Instance<Shape>(object);
}

// Makes a curve, fills it in and adds it to the figure. Start, end and control points are all
// places in the same coordinates, not distances from the start, so they are stored as they come.
void AppendCurve(RuntimeObject* figure, int32_t order, PointXY start, PointXY end, PointXY first, PointXY second) {
  // Adopt takes over the reference that comes with the new object. The figure takes one of its own
  // when the curve is appended, so after this one is dropped at the end, the figure alone keeps
  // the curve alive.
  const Object made = Object::Adopt(CreateInstance(CurveShapeClass()));
  // Without a new object the figure stays as it was.
  if (!made) return;
  auto& curve = As<CurveShape>(made.get());
  curve.order = order;
  curve.shape.x = start.x;
  curve.shape.y = start.y;
  curve.x2 = end.x;
  curve.y2 = end.y;
  curve.control[0] = first;
  curve.control[1] = second;
  Group2DAppend(figure, made.get());
}

// Finds one coordinate of a control point, so that the four accessors for X and Y share a single
// range check. Both slots, 0 and 1, can be reached whatever the curve's order is, so control
// points may be set before the order. For another index it raises and gives null, which the
// callers must test before they read or write.
double* ControlPoint(RuntimeObject* curve, int32_t index, double PointXY::*coordinate) {
  if (index < 0 || index > 1) return RaiseOutOfBounds();
  return &(As<CurveShape>(curve).control[index].*coordinate);
}

// Checks an index that must name an existing item: with 3 items, 0 to 2 pass. A slot that holds
// null passes too, as only the position counts. On failure the exception is raised and the result
// is false, so the caller has to leave the items alone.
bool HasItem(RuntimeObject* group, int32_t index) {
  if (index >= 0 && index < Group2DCount(group, 0)) return true;
  return RaiseOutOfBounds();
}
}  // namespace

// ---- The classes ----

ObjectDefinition* Object2DClass() {
  // X, Y, Rotation and Scale share a setter because changing them on a group must also change what
  // lies in it. Fill and Border are percentages to the language but fractions in the record, so
  // they go through a pair of converting functions. The colours and the border width are plain
  // fields.
  static ObjectDefinition* const definition =
      Define({.name = "Object2D",
              .objectSize = sizeof(Object2D),
              .initializer = Code<Object2DConstructor>(),
              .properties = {
                  Field<Object2DDoubleSetter>("X As Double", QZ_FIELD(Object2D, x)),
                  Field<Object2DDoubleSetter>("Y As Double", QZ_FIELD(Object2D, y)),
                  Field<Object2DDoubleSetter>("Rotation As Double", QZ_FIELD(Object2D, rotation)),
                  Field<Object2DDoubleSetter>("Scale As Double", QZ_FIELD(Object2D, scale)),
                  Property<doublePercentGetter, doublePercentSetter>("Fill As Double", offsetof(Object2D, fill)),
                  Field("FillColor As Color", QZ_FIELD(Object2D, fillColor)),
                  Property<doublePercentGetter, doublePercentSetter>("Border As Double", offsetof(Object2D, border)),
                  Field("BorderColor As Color", QZ_FIELD(Object2D, borderColor)),
                  Field("BorderWidth As Double", QZ_FIELD(Object2D, borderWidth))}});
  return definition;
}

ObjectDefinition* RectShapeClass() {
  // Contains is declared here once and serves the round, oval, arc and pixmap classes too, as they
  // all descend from this one.
  static ObjectDefinition* const definition =
      Define({.name = "RectShape",
              .super = Object2DClass(),
              .objectSize = sizeof(RectShape),
              .initializer = Code<RectShapeConstructor>(),
              .properties = {Field("Width As Double", QZ_FIELD(RectShape, width)),
                             Field("Height As Double", QZ_FIELD(RectShape, height))},
              .methods = {Method<RectShapeContains>("Contains(x As Double, y As Double) As Boolean")}});
  return definition;
}

ObjectDefinition* RoundRectShapeClass() {
  static ObjectDefinition* const definition =
      Define({.name = "RoundRectShape",
              .super = RectShapeClass(),
              .objectSize = sizeof(RoundRectShape),
              .initializer = Code<RoundRectShapeConstructor>(),
              .properties = {Field("Segments As Integer", QZ_FIELD(RoundRectShape, segments)),
                             Field("CornerWidth As Double", QZ_FIELD(RoundRectShape, cornerWidth)),
                             Field("CornerHeight As Double", QZ_FIELD(RoundRectShape, cornerHeight))}});
  return definition;
}

ObjectDefinition* OvalShapeClass() {
  // Deriving from RectShape gives an oval its Width and Height, which are those of the rectangle
  // around it.
  static ObjectDefinition* const definition =
      Define({.name = "OvalShape",
              .super = RectShapeClass(),
              .objectSize = sizeof(OvalShape),
              .initializer = Code<OvalShapeConstructor>(),
              .properties = {Field("Segments As Integer", QZ_FIELD(OvalShape, segments))}});
  return definition;
}

ObjectDefinition* ArcShapeClass() {
  // StartAngle has a setter of its own that brings the angle into one turn. ArcAngle is a plain
  // field and keeps its sign and size, since a negative one runs backwards and a large one means a
  // whole oval.
  static ObjectDefinition* const definition =
      Define({.name = "ArcShape",
              .super = OvalShapeClass(),
              .objectSize = sizeof(ArcShape),
              .initializer = Code<ArcShapeConstructor>(),
              .properties = {Field<ArcStartAngleSetter>("StartAngle As Double", QZ_FIELD(ArcShape, startAngle)),
                             Field("ArcAngle As Double", QZ_FIELD(ArcShape, arcAngle))}});
  return definition;
}

ObjectDefinition* PixmapShapeClass() {
  // The image is a counted reference, so this class needs a finalizer, which the other shapes
  // derived from RectShape do without. The constructor that takes a picture is a method of the
  // class and separate from the initializer.
  static ObjectDefinition* const definition =
      Define({.name = "PixmapShape",
              .super = RectShapeClass(),
              .objectSize = sizeof(PixmapShape),
              .initializer = Code<PixmapShapeConstructor>(),
              .finalizer = Code<PixmapShapeDestructor>(),
              .properties = {Field("Image As Picture", QZ_FIELD(PixmapShape, image)),
                             Field("SourceLeft As Integer", QZ_FIELD(PixmapShape, sourceLeft)),
                             Field("SourceTop As Integer", QZ_FIELD(PixmapShape, sourceTop)),
                             Field("SourceWidth As Integer", QZ_FIELD(PixmapShape, sourceWidth)),
                             Field("SourceHeight As Integer", QZ_FIELD(PixmapShape, sourceHeight))},
              .methods = {Method<PixmapShapeImageCtor>("Constructor(image As Picture)")}});
  return definition;
}

ObjectDefinition* StringShapeClass() {
  // The two strings are counted references held as bare pointers, hence the finalizer.
  static ObjectDefinition* const definition =
      Define({.name = "StringShape",
              .super = Object2DClass(),
              .objectSize = sizeof(StringShape),
              .initializer = Code<StringShapeConstructor>(),
              .finalizer = Code<StringShapeDestructor>(),
              .properties = {Field("Text As String", QZ_FIELD(StringShape, text)),
                             Field("TextFont As String", QZ_FIELD(StringShape, textFont)),
                             Field("TextSize As Double", QZ_FIELD(StringShape, textSize)),
                             Field("Bold As Boolean", QZ_FIELD(StringShape, isBold)),
                             Field("Italic As Boolean", QZ_FIELD(StringShape, isItalic)),
                             Field("Underline As Boolean", QZ_FIELD(StringShape, isUnderlined))}});
  return definition;
}

ObjectDefinition* CurveShapeClass() {
  // X2 and Y2 are the end of the curve; the start is the X and Y of the base. Order is checked
  // when set, because it tells how many entries of a two-element array count. Each control method
  // is a pair of functions, one to read and one to assign.
  static ObjectDefinition* const definition = Define(
      {.name = "CurveShape",
       .super = Object2DClass(),
       .objectSize = sizeof(CurveShape),
       .initializer = Code<CurveShapeConstructor>(),
       .properties = {Field("X2 As Double", QZ_FIELD(CurveShape, x2)), Field("Y2 As Double", QZ_FIELD(CurveShape, y2)),
                      Field<CurveOrderSetter>("Order As Integer", QZ_FIELD(CurveShape, order)),
                      Field("Segments As Integer", QZ_FIELD(CurveShape, segments))},
       .methods = {Method<CurveGetControlX, CurveSetControlX>("ControlX(index As Integer) As Double"),
                   Method<CurveGetControlY, CurveSetControlY>("ControlY(index As Integer) As Double")}});
  return definition;
}

ObjectDefinition* Group2DClass() {
  // Remove is declared twice with different parameters, and each form has its own function. Count
  // has only a getter, so the number of items changes just through the methods.
  static ObjectDefinition* const definition =
      Define({.name = "Group2D",
              .super = Object2DClass(),
              .objectSize = sizeof(Group2D),
              .initializer = Code<Group2DConstructor>(),
              .finalizer = Code<Group2DDestructor>(),
              .properties = {Property<Group2DCount>("Count As Integer")},
              .methods = {Method<Group2DAppend>("Append(object2D As Object2D)"),
                          Method<Group2DInsert>("Insert(index As Integer, object2D As Object2D)"),
                          Method<Group2DGetItem, Group2DSetItem>("Item(index As Integer) As Object2D"),
                          Method<Group2DRemoveByObject>("Remove(object2D As Object2D)"),
                          Method<Group2DRemoveByIndex>("Remove(index As Integer)")}});
  return definition;
}

ObjectDefinition* FigureShapeClass() {
  // The base is Object2D and not Group2D, so to the language a figure is no group, although it has
  // the same record and uses the same functions. Only the signatures limit its items to curves:
  // the shared functions don't look at the class of what they are given. A change to the Group2D
  // record or to its functions therefore changes figures as well.
  static ObjectDefinition* const definition = Define(
      {.name = "FigureShape",
       .super = Object2DClass(),
       .objectSize = sizeof(Group2D),
       .initializer = Code<FigureShapeConstructor>(),
       .finalizer = Code<FigureShapeDestructor>(),
       .properties = {Property<Group2DCount>("Count As Integer")},
       .methods = {Method<Group2DAppend>("Append(curveShape As CurveShape)"),
                   Method<Group2DInsert>("Insert(index As Integer, curveShape As CurveShape)"),
                   Method<Group2DGetItem, Group2DSetItem>("Item(index As Integer) As CurveShape"),
                   Method<Group2DRemoveByObject>("Remove(curveShape As CurveShape)"),
                   Method<Group2DRemoveByIndex>("Remove(index As Integer)"),
                   Method<FigureShapeAddLine>("AddLine(x1 As Single, y1 As Single, x2 As Single, y2 As Single)"),
                   Method<FigureShapeAddQuad>("AddQuad(x1 As Single, y1 As Single, x2 As Single, y2 As Single, cx1 As "
                                              "Single, cy1 As Single)"),
                   Method<FigureShapeAddCubic>("AddCubic(x1 As Single, y1 As Single, x2 As Single, y2 As Single, cx1 "
                                               "As Single, cy1 As Single, cx2 As Single, cy2 As Single)")}});
  return definition;
}

// The caller gets the reference that comes with the new group and has to release it or adopt it.
RuntimeObject* NewGroup2D() { return CreateInstance(Group2DClass()); }

// ---- New ones: all fields are 0 at first ----

QZ_EXPORT void Object2DConstructor(RuntimeObject* object) {
  // Runs before the initializers of derived classes, which may replace these values, as CurveShape
  // does with the fill. Border stays 0, so a new shape is filled and has no frame, though its
  // border width is already 1.
  auto& shape = As<Object2D>(object);
  shape.kind = ShapeKind::kObject2D;
  shape.scale = shape.fill = shape.borderWidth = 1;
}

QZ_EXPORT void RectShapeConstructor(RuntimeObject* object) {
  auto& rect = As<RectShape>(object);
  rect.shape.kind = ShapeKind::kRect;
  rect.width = rect.height = 100;
}

// Only the kind differs from a plain rectangle at first: width and height stay at 100, and corners
// of size 0 leave it looking like one.
QZ_EXPORT void RoundRectShapeConstructor(RuntimeObject* object) { As<Object2D>(object).kind = ShapeKind::kRoundRect; }
QZ_EXPORT void OvalShapeConstructor(RuntimeObject* object) { As<Object2D>(object).kind = ShapeKind::kOval; }

// Starts as a quarter turn from angle 0. As y grows downwards, that is the slice to the lower
// right of the centre.
QZ_EXPORT void ArcShapeConstructor(RuntimeObject* object) {
  As<Object2D>(object).kind = ShapeKind::kArc;
  As<ArcShape>(object).arcAngle = kTurn / 4;
}

// Takes back the 100 by 100 that RectShape has just set, since a pixmap without an image has no
// size.
QZ_EXPORT void PixmapShapeConstructor(RuntimeObject* object) {
  auto& rect = As<RectShape>(object);
  rect.shape.kind = ShapeKind::kPixmap;
  rect.width = rect.height = 0;
}

// Sets size and source area to the whole image, so that it is first shown unscaled. A picture of
// 30 by 20 pixels gives a width and a source width of 30. If the picture has no pixels, or there
// is none, the shape keeps the size of 0 set by the first line, and no image is stored.
QZ_EXPORT void PixmapShapeImageCtor(RuntimeObject* object, RuntimeObject* image) {
  PixmapShapeConstructor(object);
  auto& shape = As<PixmapShape>(object);
  if (const Drawable* pixels = ImageOf(image)) {
    shape.rect.width = shape.sourceWidth = pixels->Width();
    shape.rect.height = shape.sourceHeight = pixels->Height();
    // The new image is locked before the old one is unlocked, so assigning the same image again
    // can't free it in between.
    RuntimeUnlockObject(std::exchange(shape.image, RuntimeLockObject(image)));
  }
}

QZ_EXPORT void StringShapeConstructor(RuntimeObject* object) {
  auto& shape = As<StringShape>(object);
  shape.shape.kind = ShapeKind::kString;
  shape.textSize = 12;
  // Detach hands the string's reference over to the bare pointer in the record.
  // StringShapeDestructor gives it back.
  shape.text = string("-").Detach();
  shape.textFont = string("System").Detach();
}

// A curve begins as a straight line from its place to (100, 100), since order is 0. It turns the
// usual look round: no fill and an opaque border.
QZ_EXPORT void CurveShapeConstructor(RuntimeObject* object) {
  auto& curve = As<CurveShape>(object);
  curve.shape.kind = ShapeKind::kCurve;
  curve.shape.fill = 0;
  curve.shape.border = 1;
  curve.x2 = curve.y2 = 100;
}

QZ_EXPORT void Group2DConstructor(RuntimeObject* object) {
  As<Object2D>(object).kind = ShapeKind::kGroup;
  // The record is only zeroed memory, so the vector has to be constructed in place before anything
  // is appended.
  new (&As<Group2D>(object).items) SimpleVector<Object>;
}
// The runtime runs the initializers of the base classes, and Group2D isn't one of them, so its
// work is called for here. The kind comes last, as Group2DConstructor sets its own.
QZ_EXPORT void FigureShapeConstructor(RuntimeObject* object) {
  Group2DConstructor(object);
  As<Object2D>(object).kind = ShapeKind::kFigure;
}

QZ_EXPORT void PixmapShapeDestructor(RuntimeObject* shape) {
  // The field is emptied before the reference is given up, so it no longer points to the image
  // while that may be going away. The string finalizer below keeps the same order.
  RuntimeUnlockObject(std::exchange(As<PixmapShape>(shape).image, nullptr));
}
QZ_EXPORT void StringShapeDestructor(RuntimeObject* shape) {
  RemoveReference(std::exchange(As<StringShape>(shape).text, nullptr));
  RemoveReference(std::exchange(As<StringShape>(shape).textFont, nullptr));
}
QZ_EXPORT void Group2DDestructor(RuntimeObject* group) {
  // The items move to a local vector, and their references are dropped as it goes out of scope. A
  // shape that is also held elsewhere lives on.
  const SimpleVector<Object> items = std::move(As<Group2D>(group).items);
}
// Needed for the same reason as the constructor's call: Group2D is no base of this class, so its
// finalizer wouldn't run for a figure.
QZ_EXPORT void FigureShapeDestructor(RuntimeObject* figure) { Group2DDestructor(figure); }

// ---- Properties ----

QZ_EXPORT void Object2DDoubleSetter(RuntimeObject* object, intptr_t offset, double value) {
  // The values go through the methods of Object2D rather than straight into the record, as those
  // also carry the change to the contents of a group. X and Y are set together there, so the other
  // coordinate is passed on as it is.
  auto& shape = As<Object2D>(object);
  switch (offset) {
    case offsetof(Object2D, x):
      return shape.SetXY({value, shape.y});
    case offsetof(Object2D, y):
      return shape.SetXY({shape.x, value});
    case offsetof(Object2D, rotation):
      return shape.SetRotation(value);
    case offsetof(Object2D, scale):
      return shape.SetScale(value);
  }
}

// The record holds 0 to 1 and the language sees 0 to 100: setting 50 stores 0.5, and reading it
// gives 50 again.
QZ_EXPORT double doublePercentGetter(RuntimeObject* shape, intptr_t offset) {
  return doubleGetter(shape, offset) * 100;
}
QZ_EXPORT void doublePercentSetter(RuntimeObject* shape, intptr_t offset, double value) {
  doubleSetter(shape, offset, value * 0.01);
}

// Brings the angle into one turn, counted from 0 upwards. fmod keeps the sign of its first
// operand, so a negative rest needs a turn added: minus a quarter turn becomes three quarters, and
// 7 becomes 7 - 2π, about 0.717.
QZ_EXPORT void ArcStartAngleSetter(RuntimeObject* arc, intptr_t, double angle) {
  const double rest = std::fmod(angle, kTurn);
  As<ArcShape>(arc).startAngle = rest < 0 ? rest + kTurn : rest;
}

// The point is in the coordinates of the world, like the shape's own place, and not relative to
// the shape. Contains goes by what the shape shows, so the corners around an oval are outside.
QZ_EXPORT uint8_t RectShapeContains(RuntimeObject* shape, double x, double y) {
  return Contains(As<RectShape>(shape), {x, y});
}

// ---- Curves ----

QZ_EXPORT void CurveOrderSetter(RuntimeObject* curve, intptr_t, int32_t order) {
  // 0 is a straight line, 1 has one control point and 2 has both. Anything else raises and leaves
  // the old order in place.
  if (order < 0 || order > 2) return void(RaiseOutOfBounds());
  As<CurveShape>(curve).order = order;
}
// After an index that is out of range the result is 0, with the exception raised.
QZ_EXPORT double CurveGetControlX(RuntimeObject* curve, int32_t index) {
  const double* x = ControlPoint(curve, index, &PointXY::x);
  return x ? *x : 0;
}
QZ_EXPORT void CurveSetControlX(RuntimeObject* curve, int32_t index, double value) {
  if (double* x = ControlPoint(curve, index, &PointXY::x)) *x = value;
}
QZ_EXPORT double CurveGetControlY(RuntimeObject* curve, int32_t index) {
  const double* y = ControlPoint(curve, index, &PointXY::y);
  return y ? *y : 0;
}
QZ_EXPORT void CurveSetControlY(RuntimeObject* curve, int32_t index, double value) {
  if (double* y = ControlPoint(curve, index, &PointXY::y)) *y = value;
}

// ---- Groups and figures ----

QZ_EXPORT int32_t Group2DCount(RuntimeObject* group, intptr_t) {
  return static_cast<int32_t>(As<Group2D>(group).items.mQtyItems);
}
// Null is accepted, and so are a shape that is already in the group and the group itself. Whoever
// goes through the items must be ready for all three.
QZ_EXPORT void Group2DAppend(RuntimeObject* group, RuntimeObject* shape) {
  As<Group2D>(group).items.Append(Object(shape));
}
QZ_EXPORT void Group2DInsert(RuntimeObject* group, int32_t index, RuntimeObject* shape) {
  // Unlike in HasItem, an index equal to the count is allowed and adds at the end: with 3 items, 0
  // to 3 are fine and 4 raises.
  if (index < 0 || index > Group2DCount(group, 0)) return void(RaiseOutOfBounds());
  As<Group2D>(group).items.Insert(Object(shape), static_cast<uint32_t>(index));
}
QZ_EXPORT RuntimeObject* Group2DGetItem(RuntimeObject* group, int32_t index) {
  // Object takes a new reference and Detach passes it to the caller, who must release it. Null can
  // mean a bad index or an empty slot; only the first raises.
  return HasItem(group, index) ? Object(As<Group2D>(group).items[static_cast<size_t>(index)]).Detach() : nullptr;
}
QZ_EXPORT void Group2DSetItem(RuntimeObject* group, int32_t index, RuntimeObject* shape) {
  if (HasItem(group, index)) As<Group2D>(group).items.Set(static_cast<uint32_t>(index), Object(shape));
}
QZ_EXPORT void Group2DRemoveByObject(RuntimeObject* group, RuntimeObject* shape) {
  // Removes the first match only, so a shape that was added twice stays in once. Null removes the
  // first empty slot, and a shape that isn't there changes nothing.
  auto& items = As<Group2D>(group).items;
  for (uint32_t i = 0; i < items.mQtyItems; ++i)
    if (items[i].get() == shape) return items.RemoveAt(i);
}
QZ_EXPORT void Group2DRemoveByIndex(RuntimeObject* group, int32_t index) {
  if (HasItem(group, index)) As<Group2D>(group).items.RemoveAt(static_cast<uint32_t>(index));
}

// The three Add functions differ in the order they pass, which is the number of control points
// that count. Unused ones are left at (0, 0).
QZ_EXPORT void FigureShapeAddLine(RuntimeObject* figure, double x1, double y1, double x2, double y2) {
  AppendCurve(figure, 0, {x1, y1}, {x2, y2}, {}, {});
}
QZ_EXPORT void FigureShapeAddQuad(RuntimeObject* figure, double x1, double y1, double x2, double y2, double cx1,
                                  double cy1) {
  AppendCurve(figure, 1, {x1, y1}, {x2, y2}, {cx1, cy1}, {});
}
QZ_EXPORT void FigureShapeAddCubic(RuntimeObject* figure, double x1, double y1, double x2, double y2, double cx1,
                                   double cy1, double cx2, double cy2) {
  AppendCurve(figure, 2, {x1, y1}, {x2, y2}, {cx1, cy1}, {cx2, cy2});
}
}  // namespace qz
