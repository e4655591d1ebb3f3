/*
 * Tests shapes, lines and group boxes through the same setters, getters and click calls that the
 * language uses. The fixture makes a control, adds it to the window and then looks at it in one of
 * three ways: drawn offscreen as rows of letters, read back as positions, or as colours in the
 * window after Yield. Bounds are written top, left, bottom, right, but points and the ends of a
 * line have x first.
 */
#include "controls/shapes.h"

#include "controls/Canvas.h"
#include "controls/GroupBox.h"
#include "controls/OSControl.h"
#include "controls/ThreedControl.h"
#include "graphics/Drawable.h"
#include "graphics/Graphics.h"
#include "platform/toolbox/Palette.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/GroupBox.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/shapes.h"
#include "support/ControlWindow.h"
#include "support/Drawn.h"
#include "support/Subclass.h"

namespace qz {
namespace {
class ShapeControls : public ControlWindow {
 protected:
  void TearDown() override {
    drawsControlsItself = false;
    ControlWindow::TearDown();
  }
  Object New(ObjectDefinition* definition, const Rect& bounds, const char* name = "Shape") {
    Object made = Make(LookupObjectDefinition(definition), bounds);
    Add(made, name);
    return made;
  }
  // As the language sets it.
  void Set(const Object& shape, const char* property, int32_t value) {
    // A key has to begin with the name and a percent sign, so a longer name with the same
    // beginning doesn't match. An unknown property changes nothing and reports nothing. The cast
    // fits setters of 32-bit values.
    const RuntimeClass* itsClass = shape->runtimeClass;
    for (const RuntimePropertyEntry& each : std::span(itsClass->properties, itsClass->propertyCount))
      if (Bytes(each.key).starts_with(property + std::string("%")))
        reinterpret_cast<void (*)(RuntimeObject*, intptr_t, int32_t)>(each.setter)(shape.get(), each.parameter, value);
  }
  Object NewLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2) {
    // MouseDown returns 1 so that HandleClick can tell a click that was taken. Being static, the
    // class is made once and reused.
    static RuntimeClass* const lines =
        Subclass("TakingLine", LineClass(),
                 {On(LineHooks.MouseDown, [](RuntimeObject*, int32_t, int32_t) -> uint8_t { return 1; })});
    Object line = Make(lines, {});
    // linePosSetter counts x1, x2, y1, y2 as 0 to 3, so the arguments are reordered here. Ends
    // reads 0, 2, 1, 3 to get them back as x1 y1 x2 y2.
    const int32_t ends[] = {x1, x2, y1, y2};
    for (int i = 0; i < 4; ++i) linePosSetter(line.get(), i, ends[i]);
    Add(line, "Line");
    return line;
  }
  static std::string Ends(const Object& line) {
    std::string text;
    for (int i : {0, 2, 1, 3}) text += std::to_string(linePosGetter(line.get(), i)) + " ";
    return text;
  }
  static std::string DrawnBy(const Object& shape) {
    // At 1, 1 in a picture of 8 by 7, a shape of 6 by 5 keeps a ring of one empty pixel, where
    // drawing outside its bounds would show.
    DrawableRef picture = NewDrawablePane(8, 7, 32);
    PaneOf(shape.get())->DrawIntoOffscreen(*picture->getGraphics(), 1, 1);
    return Drawn(picture->World());
  }
};

TEST_F(ShapeControls, RectanglesHaveTheirBorderInside) {
  const Object shape = New(RectangleClass(), {20, 20, 25, 26});
  Set(shape, "FillColor", 0x0000FF);
  Set(shape, "TopLeftColor", 0xFF0000);
  // A border of 1 leaves 4 by 3 pixels of the fill. The top row and left column have TopLeftColor,
  // and the rest of the border another colour.
  const char* const kBorder1 = "........\n.rrrrrr.\n.rbbbb#.\n.rbbbb#.\n.rbbbb#.\n.r#####.\n........\n";
  const char* const kPlain = "........\n.bbbbbb.\n.bbbbbb.\n.bbbbbb.\n.bbbbbb.\n.bbbbbb.\n........\n";
  EXPECT_EQ(DrawnBy(shape), kPlain);
  Set(shape, "BorderWidth", 1);
  EXPECT_EQ(DrawnBy(shape), kBorder1);
  Set(shape, "BorderWidth", -1);
  EXPECT_EQ(DrawnBy(shape), kBorder1);
  Set(shape, "BorderWidth", 30000);
  EXPECT_EQ(DrawnBy(shape).find('b'), std::string::npos) << "all of it is border";
}

TEST_F(ShapeControls, HoldNoOtherControls) {
  // The oval lies wholly inside the rectangle, yet hiding and disabling the rectangle mustn't
  // reach it. A group box does pass on being disabled, as tested below.
  const Object behind = New(RectangleClass(), {0, 0, 100, 150});
  const Object button = New(OvalClass(), {10, 10, 30, 110});
  ControlVisibleSetter(behind.get(), 0, 0);
  controlEnabledSetter(behind.get(), 0, 0);
  EXPECT_TRUE(PaneOf(button.get())->IsShown() && PaneOf(button.get())->IsEnabled());
}

TEST_F(ShapeControls, LinesTakeClicksBesideThem) {
  struct {
    int32_t ends[4];
    int x, y;
    bool isTaken;
  } cases[] = {{{10, 10, 110, 10}, 60, 15, true},      {{10, 10, 110, 10}, 60, 16, false},
               {{10, 10, 110, 10}, 60, 5, true},       {{10, 10, 110, 10}, 60, 4, false},
               {{0, 0, 100, 100}, 50, 58, true},       {{0, 0, 100, 100}, 50, 59, false},
               {{50, 50, 50, 50}, 53, 52, true},       {{50, 50, 50, 50}, 57, 50, false},
               {{0, 0, 100000, 100000}, 50, 50, true}, {{0, 0, 100000, 100000}, 50, 60, false}};
  for (const auto& [ends, x, y, isTaken] : cases) {
    const Object line = NewLine(ends[0], ends[1], ends[2], ends[3]);
    SubPane* pane = PaneOf(line.get());
    EXPECT_EQ(pane->IsHit(x, y) && pane->HandleClick(x, y, 0), isTaken) << x << ", " << y;
    ControlClose(line.get());
  }
}

// Each end stays as far from the nearer edge, so that a level line stays level.
TEST_F(ShapeControls, LinesFollowTheirSize) {
  const struct {
    std::array<int32_t, 4> ends;
    int32_t wider, higher;
    const char* want;
  } cases[] = {{{10, 20, 60, 20}, 30, 0, "10 20 90 20 "},
               {{10, 20, 10, 60}, 0, 20, "10 20 10 80 "},
               {{60, 20, 10, 60}, 30, 20, "90 20 10 80 "}};
  for (const auto& each : cases) {
    const Object line = NewLine(each.ends[0], each.ends[1], each.ends[2], each.ends[3]);
    const std::string before = Ends(line);
    auto grow = [&](int32_t wider, int32_t higher) {
      // Index 2 is the width and 3 the height. In the third case x1 is the right end, so it goes
      // from 60 to 90 while x2 stays at 10.
      ctlPosSetter(line.get(), 2, ctlPosGetter(line.get(), 2) + wider);
      ctlPosSetter(line.get(), 3, ctlPosGetter(line.get(), 3) + higher);
    };
    grow(each.wider, each.higher);
    EXPECT_EQ(Ends(line), each.want);
    grow(-each.wider, -each.higher);
    EXPECT_EQ(Ends(line), before);
  }
}

TEST_F(ShapeControls, LinesMoveWithAllThatMovesThem) {
  const Object canvas = New(CanvasClass(), {0, 0, 140, 190}, "Canvas");
  const Object line = NewLine(10, 20, 60, 20);
  EXPECT_EQ(Ends(line), "10 20 60 20 ");
  ctlPosSetter(line.get(), 0, 30);
  EXPECT_EQ(Ends(line), "30 20 80 20 ");
  canvasScroll(canvas.get(), 5, 7, 0, 0, -10000, -10000, 1);
  EXPECT_EQ(Ends(line), "35 27 85 27 ");

  Set(line, "BorderWidth", 4);
  linePosSetter(line.get(), 1, 100);
  EXPECT_EQ(Ends(line), "35 27 100 27 ");
  // Half of the width of 4 is added around the ends: 27 - 2 to 27 + 2 down, and 35 - 2 to 100 + 2
  // across.
  EXPECT_EQ(Instance<RuntimeControl>(line.get())->bounds, (Rect{25, 33, 29, 102}));
  Yield();
  EXPECT_EQ(ColorAt(50, 25), 0u);
  Set(line, "BorderWidth", 1);
  Yield();
  EXPECT_EQ(ColorAt(50, 25), theme::kWindow) << "nothing is left of the broad one";

  // The window is a ContainerControl, shown by a control in another one.
  const Object host = Make(LookupObjectDefinition(RectControlClass()), {10, 5, 140, 190});
  // From here positions count from the host's corner, at left 5 and top 10: 35 becomes 30 and 27
  // becomes 17. The setter below has to use the same coordinates.
  View(window)->shownBy = WeakReference(host.get());
  EXPECT_EQ(Ends(line), "30 17 95 17 ");
  linePosSetter(line.get(), 0, 40);
  EXPECT_EQ(Ends(line), "40 17 95 17 ");
}

TEST_F(ShapeControls, GroupBoxesHoldWhatLiesInThem) {
  for (bool drawsItself : {false, true}) {
    drawsControlsItself = drawsItself;
    const Object box = Make(LookupObjectDefinition(GroupBoxClass()), {10, 10, 100, 150});
    groupCaptionSetter(box.get(), 0, string("&Look").storage());
    Add(box, "Box");
    const Object inside = New(OvalClass(), {40, 20, 60, 110});
    controlEnabledSetter(box.get(), 0, 0);
    EXPECT_FALSE(PaneOf(inside.get())->IsEnabled());
    ctlPosSetter(box.get(), 0, 15);
    EXPECT_EQ(ctlPosGetter(inside.get(), 0), 25);
    EXPECT_EQ(string::Adopt(groupCaptionGetter(box.get(), 0)).Bytes(), "&Look");
    Yield();
    // The box now begins at 15, so column 12 shows whether its old place was cleared. Column 18 is
    // inside the frame but before the oval, which begins at 25.
    EXPECT_EQ(ColorAt(12, 60), theme::kWindow);
    EXPECT_NE(ColorAt(15, 60), theme::kWindow) << "its frame";
    EXPECT_EQ(ColorAt(18, 60), theme::kWindow) << "nothing inside";
    ControlClose(box.get());
  }
}
}  // namespace
}  // namespace qz
