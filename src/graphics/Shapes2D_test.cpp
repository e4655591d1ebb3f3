/*
 * Tests the shape objects through the functions that the language calls, and through the records
 * where a value has to be set or read directly. The first group covers initial values, changes to
 * nested groups, the order of items, refused indexes and hit tests. The second checks how many
 * points an outline has and how the curves of a figure are joined. Shapes are made by the runtime
 * from their class definitions, so the initializers are tested along with the rest.
 */
#include "graphics/Shapes2D.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "graphics/runPicture.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"

namespace qz {
namespace {
template <class Shape>
Shape& As(const Object& object) {
  return *Instance<Shape>(object.get());
}
// Adopt takes over the reference from CreateInstance, so the test's Object releases the shape when
// it goes out of scope.
Object New(ObjectDefinition* itsClass) { return Object::Adopt(CreateInstance(itsClass)); }

Object RectAt(double x, double y, ObjectDefinition* itsClass = RectShapeClass()) {
  Object rect = New(itsClass);
  As<Object2D>(rect).SetXY({x, y});
  return rect;
}

// Places are compared with a tolerance, as turning them by sine and cosine leaves small rounding
// errors.
void ExpectPlace(const Object2D& shape, double x, double y) {
  EXPECT_NEAR(shape.x, x, 1e-9);
  EXPECT_NEAR(shape.y, y, 1e-9);
}

TEST(Shapes2D, BeginWithTheirUsualValues) {
  // The rectangle keeps the fill and border set for every shape, while the curve replaces both.
  // That shows the base's initializer running before the derived one.
  const Object rect = New(RectShapeClass()), curve = New(CurveShapeClass()), text = New(StringShapeClass());
  EXPECT_EQ(doublePercentGetter(rect.get(), offsetof(Object2D, fill)), 100);
  EXPECT_EQ(doublePercentGetter(rect.get(), offsetof(Object2D, border)), 0);
  EXPECT_EQ(doublePercentGetter(curve.get(), offsetof(Object2D, fill)), 0);
  EXPECT_EQ(doublePercentGetter(curve.get(), offsetof(Object2D, border)), 100);
  doublePercentSetter(rect.get(), offsetof(Object2D, fill), 50);
  EXPECT_EQ(As<Object2D>(rect).fill, 0.5);
  EXPECT_EQ(string(As<StringShape>(text).text).Bytes(), "-");
  EXPECT_EQ(string(As<StringShape>(text).textFont).Bytes(), "System");

  const Object arc = New(ArcShapeClass());
  // One angle below 0 and one above a full turn, so that both ways of bringing it into range are
  // taken.
  for (auto [angle, kept] : {std::pair(-M_PI / 2, 1.5 * M_PI), {7.0, 7 - 2 * M_PI}}) {
    ArcStartAngleSetter(arc.get(), 0, angle);
    EXPECT_DOUBLE_EQ(As<ArcShape>(arc).startAngle, kept);
  }
}

TEST(Shapes2D, TakeAPicturesSize) {
  // The picture with a depth of 0 has no pixels to measure. Like null, it must leave the size at 0
  // and the image unset.
  const Object picture = Object::Adopt(newPicture(30, 20, 32)), vectors = Object::Adopt(newPicture(30, 20, 0));
  for (const auto& [image, width] : {std::pair(picture.get(), 30), {vectors.get(), 0}, {nullptr, 0}}) {
    const Object shape = New(PixmapShapeClass());
    PixmapShapeImageCtor(shape.get(), image);
    EXPECT_EQ(As<PixmapShape>(shape).rect.width, width);
    EXPECT_EQ(As<PixmapShape>(shape).sourceWidth, width);
    EXPECT_EQ(As<PixmapShape>(shape).image, width ? image : nullptr);
  }
}

TEST(Shapes2D, ChangeWithAllThatIsInThem) {
  const Object outer = New(Group2DClass()), inner = New(Group2DClass()), rect = RectAt(10, 0),
               figure = New(FigureShapeClass());
  FigureShapeAddCubic(figure.get(), 0, 0, 10, 0, 3, 0, 6, 0);
  Group2DAppend(inner.get(), rect.get());
  Group2DAppend(inner.get(), nullptr);
  // The outer group also gets itself as an item. It must still be entered only once, or the
  // changes below would be applied to the contents twice.
  for (RuntimeObject* item : {inner.get(), figure.get(), outer.get()}) Group2DAppend(outer.get(), item);
  const Object curve = Object::Adopt(Group2DGetItem(figure.get(), 0));

  // The group moves from (0, 0) to (5, 5), and the rectangle goes along by the same distance, from
  // (10, 0) to (15, 5).
  As<Object2D>(outer).SetXY({5, 5});
  ExpectPlace(As<Object2D>(rect), 15, 5);
  // Scaling keeps the group's own place fixed: the rectangle was 10 to the right of it and is now
  // 20, so x is 5 + 20 = 25.
  As<Object2D>(outer).SetScale(2);
  ExpectPlace(As<Object2D>(rect), 25, 5);
  EXPECT_EQ(As<Object2D>(rect).scale, 2);
  // A scale that isn't positive and finite is ignored, and the 2 from before remains.
  for (double none : {0.0, -1.0, std::nan(""), std::numeric_limits<double>::infinity()})
    As<Object2D>(outer).SetScale(none);
  EXPECT_EQ(As<Object2D>(outer).scale, 2);
  // A quarter turn with the clock takes the rectangle from 20 to the right of (5, 5) to 20 below
  // it, at (5, 25).
  As<Object2D>(outer).SetRotation(M_PI / 2);
  ExpectPlace(As<Object2D>(rect), 5, 25);
  EXPECT_DOUBLE_EQ(As<Object2D>(rect).rotation, M_PI / 2);
  // The end and control points of a curve in a figure take part too. The second control point
  // began at x = 6, moved to 11, was scaled to 17, which is 12 from the group's place, and is
  // turned to y = 5 + 12.
  EXPECT_NEAR(As<CurveShape>(curve).y2, 25, 1e-9);
  EXPECT_NEAR(CurveGetControlY(curve.get(), 1), 17, 1e-9);
  // The group holds a reference to itself, which would keep it alive for good if it weren't
  // removed.
  Group2DRemoveByObject(outer.get(), outer.get());

  // As deep as a program builds it.
  Object deep = RectAt(1, 1), innermost = deep;
  // Nests 20000 groups, so that a walk through them that called itself for each level would risk
  // running out of stack.
  for (int i = 0; i < 20000; ++i) {
    Object group = New(Group2DClass());
    Group2DAppend(group.get(), deep.get());
    deep = std::move(group);
  }
  As<Object2D>(deep).SetXY({1, 1});
  // Afterwards the groups are taken apart from the outside in. Each item is held before its group
  // is released, so the end of one group doesn't set off the end of all those inside it.
  ExpectPlace(As<Object2D>(innermost), 2, 2);
  while (As<Object2D>(deep).kind == ShapeKind::kGroup) deep = Object::Adopt(Group2DGetItem(deep.get(), 0));
}

TEST(Shapes2D, KeepTheirItemsInOrder) {
  const Object group = New(Group2DClass()), a = RectAt(1, 0), b = RectAt(2, 0), c = RectAt(3, 0);
  // Writes the items as one string, with each shape shown by its x and null as a dash, so that
  // order and gaps can be compared at once.
  auto places = [&] {
    std::string text;
    for (const Object& item : As<Group2D>(group).items)
      text += item ? std::to_string(static_cast<int>(As<Object2D>(item).x)) : "-";
    return text;
  };
  Group2DAppend(group.get(), a.get());
  Group2DInsert(group.get(), 0, b.get());
  Group2DInsert(group.get(), 2, nullptr);
  Group2DAppend(group.get(), a.get());
  EXPECT_EQ(places(), "21-1");
  // Takes out the first of the two entries for a, which leaves "2-1". The next line finds no c and
  // changes nothing, and then c replaces the null.
  Group2DRemoveByObject(group.get(), a.get());
  Group2DRemoveByObject(group.get(), c.get());
  Group2DSetItem(group.get(), 1, c.get());
  EXPECT_EQ(places(), "231");
  // With three items, these are the nearest indexes outside on either side.
  for (int32_t index : {-1, 3}) {
    EXPECT_EQ(Caught([&] { EXPECT_EQ(Group2DGetItem(group.get(), index), nullptr); }), "OutOfBoundsException");
    EXPECT_EQ(Caught([&] { Group2DSetItem(group.get(), index, a.get()); }), "OutOfBoundsException");
    EXPECT_EQ(Caught([&] { Group2DRemoveByIndex(group.get(), index); }), "OutOfBoundsException");
    // Inserting at 3 would be allowed, as it adds at the end, so the upper case is raised to 4
    // while -1 stays.
    EXPECT_EQ(Caught([&] { Group2DInsert(group.get(), index + (index > 0), a.get()); }), "OutOfBoundsException");
  }
  Group2DRemoveByIndex(group.get(), 0);
  EXPECT_EQ(places(), "31");
}

TEST(Shapes2D, RefuseOtherCurves) {
  const Object curve = New(CurveShapeClass());
  // The order goes up to 2 and the index of a control point up to 1, so 3 is too large for both.
  for (int32_t wrong : {-1, 3}) {
    EXPECT_EQ(Caught([&] { CurveOrderSetter(curve.get(), 0, wrong); }), "OutOfBoundsException");
    EXPECT_EQ(Caught([&] { CurveSetControlX(curve.get(), wrong, 1); }), "OutOfBoundsException");
    EXPECT_EQ(Caught([&] { EXPECT_EQ(CurveGetControlY(curve.get(), wrong), 0); }), "OutOfBoundsException");
  }
  EXPECT_EQ(As<CurveShape>(curve).order, 0);
}

TEST(Shapes2D, ContainWhatTheyShow) {
  const Object rect = RectAt(0, 0), oval = RectAt(0, 0, OvalShapeClass()), round = RectAt(0, 0, RoundRectShapeClass()),
               arc = RectAt(0, 0, ArcShapeClass()), imported = RectAt(0, 0, ArcShapeClass()),
               back = RectAt(0, 0, ArcShapeClass()), whole = RectAt(0, 0, ArcShapeClass()), turned = RectAt(50, 50);
  // These are the full sizes of the rounding, so its radius is 20 and its centre near the lower
  // right corner is (30, 30). The point (43, 43) is about 18.4 from there and inside; (46, 46) is
  // about 22.6 away and outside.
  As<RoundRectShape>(round).cornerWidth = As<RoundRectShape>(round).cornerHeight = 40;
  As<ArcShape>(imported).startAngle = -M_PI / 2;  // made without the setter
  // Runs backwards from angle 0, so it covers the same upper right quarter as the one that starts
  // at minus a quarter turn.
  As<ArcShape>(back).arcAngle = -M_PI / 2;
  As<ArcShape>(whole).arcAngle = -2 * M_PI;
  As<RectShape>(turned).height = 10;
  // The bar is 100 long and 10 high, and now points to the lower right. (80, 80) lies about 42
  // along it, within its half length of 50, while (80, 50) is about 21 off its axis, where only 5
  // are allowed.
  As<Object2D>(turned).SetRotation(M_PI / 4);
  const struct {
    const char* name;
    const Object& shape;
    double x, y;
    bool isInside;
  } cases[] = {{"rect", rect, 49.9, 0, true},
               {"its edge", rect, 50, 0, false},
               {"oval", oval, 34, 34, true},
               {"its corner", oval, 37, 37, false},
               {"round", round, 43, 43, true},
               {"its corner", round, 46, 46, false},
               {"arc", arc, 10, 10, true},
               {"above it", arc, 10, -10, false},
               {"imported", imported, 10, -10, true},
               {"below it", imported, 10, 10, false},
               {"back", back, 10, -10, true},
               {"below it", back, 10, 10, false},
               {"whole", whole, -10, 10, true},
               {"turned", turned, 80, 80, true},
               {"beside it", turned, 80, 50, false}};
  for (const auto& each : cases)
    EXPECT_EQ(RectShapeContains(each.shape.get(), each.x, each.y), each.isInside) << each.name;
}

TEST(ShapeOutlines, HaveAsManyPointsAsTheSizeNeeds) {
  const Object oval = New(OvalShapeClass()), round = New(RoundRectShapeClass()), arc = New(ArcShapeClass()),
               curve = New(CurveShapeClass());
  auto count = [](const Object& shape) { return OutlineOf(As<Object2D>(shape)).size(); };
  // The number follows from the size as drawn, border included: a border four times as wide
  // doubles it here. A segment count other than 0 overrides this.
  EXPECT_EQ(count(oval), 40u);
  As<Object2D>(oval).borderWidth = 4;
  EXPECT_EQ(count(oval), 80u);
  As<OvalShape>(oval).segments = 3;
  EXPECT_EQ(count(oval), 3u);
  // Written straight into the record. Even at such a size the outline stops at 1024 points.
  As<Object2D>(oval).scale = 1e300;
  As<OvalShape>(oval).segments = 0;
  EXPECT_EQ(count(oval), 1024u);

  // Corners without a size give a plain rectangle; small ones get two points each.
  EXPECT_EQ(count(round), 4u);
  As<RoundRectShape>(round).cornerWidth = As<RoundRectShape>(round).cornerHeight = 2;
  EXPECT_EQ(count(round), 8u);
  As<RoundRectShape>(round).segments = 5;
  EXPECT_EQ(count(round), 12u);

  // The last point is the centre, so 41 lie on the arc itself.
  EXPECT_EQ(count(arc), 42u);
  EXPECT_EQ(OutlineOf(As<Object2D>(arc)).back(), PointXY());
  // A straight line has its two ends and the middle between them. With 10 segments there are 11
  // points on the curve, and again the middle.
  EXPECT_EQ(count(curve), 3u);
  CurveOrderSetter(curve.get(), 0, 2);
  As<CurveShape>(curve).segments = 10;
  EXPECT_EQ(count(curve), 12u);
}

TEST(ShapeOutlines, JoinCurves) {
  const Object figure = New(FigureShapeClass()), empty = New(FigureShapeClass());
  Group2DAppend(figure.get(), nullptr);  // and the first corner, which is (0, 0), stays one
  // Three lines have six ends, but an end that meets the next start is kept once, and the last one
  // falls on the first point and is dropped. That leaves three corners.
  FigureShapeAddLine(figure.get(), 0, 0, 10, 0);
  FigureShapeAddLine(figure.get(), 10, 0, 10, 10);
  FigureShapeAddLine(figure.get(), 10, 10, 0, 0);
  EXPECT_EQ(OutlineOf(As<Object2D>(figure)), (Outline{{0, 0}, {10, 0}, {10, 10}}));
  EXPECT_TRUE(OutlineOf(As<Object2D>(empty)).empty());
}
}  // namespace
}  // namespace qz
