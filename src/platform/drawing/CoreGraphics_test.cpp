/*
 * Draws through contexts into small offscreen worlds and then reads the pixels back, one by one or
 * as the letters of Drawn. Where the classic port can draw the same shape, the two are compared;
 * elsewhere the expected pixels follow from geometry. The rest is about what surrounds the
 * drawing: the state that is saved and restored, numbers that no shape can have, and the region
 * that a port reports as changed.
 */
#include "platform/toolbox/CoreGraphics.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/drawing/Context.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr double kNoNumber = NAN;

// With the y axis of the port, as most callers draw.
CGContext Turned(GrafPtr port) {
  // The context has turned the axis once already. Moving by the height and turning again gives y =
  // v, so that the port's own coordinates can be used.
  CGContext context = CreateCGContextForPort(port);
  CGContextTranslateCTM(context.get(), 0, port->Bounds().bottom - port->Bounds().top);
  CGContextScaleCTM(context.get(), 1, -1);
  return context;
}

// Without the top byte, which holds no colour.
uint32_t At(GrafPtr port, int h, int v) { return *port->Direct().At(h, v) & 0xFFFFFF; }

// The clip leaves rows 50 to 52 and, further down, columns 106 and 107. The red rectangle covers
// columns from 101 and rows 51 to 54, so two rows show it in full width and two more just at the
// right edge.
TEST(CGContext, KeepsThePortsPlaceAndClip) {
  GWorld world = NewGWorld(32, {0, 0, 6, 8});
  SetPort(world.get());
  SetOrigin(100, 50);
  SetClip(UnionRgn(Region({0, 0, 53, 1000}), Region({0, 106, 1000, 1000})));
  CGContext context = CreateCGContextForPort(world.get());
  // Both changes come after the context was made and must not move or cut what it draws.
  SetOrigin(0, 0);
  SetClip(Region({4, 0, 5, 1000}));
  CGContextSetRGBFillColor(context.get(), 1, 0, 0, 1);
  CGContextFillRect(context.get(), {101, 6 - 55, 9, 4});  // its top is the port's 51
  FillRect({-1000, 0, 1000, 2});                          // the port goes its own way meanwhile
  EXPECT_EQ('\n' + Drawn(world.get()), R"(
........
.rrrrrrr
.rrrrrrr
......rr
##....rr
........
)");

  // With the pen hidden there is still a context, but it has nowhere to draw. It stays like that
  // after ShowPen, and `draw` must not even be called.
  HidePen();
  context = CreateCGContextForPort(world.get());
  ASSERT_TRUE(context);
  CGContextFillRect(context.get(), {0, 0, 8, 6});
  DrawInContext(context.get(), {0, 0, 8, 6}, [](const ContextPainter&) { FAIL(); });
  ShowPen();
  EXPECT_EQ(At(world.get(), 0, 0), 0xFFFFFFu);
  SetPort(nullptr);
  // The port is looked into before anything else, so GetPort has to answer with one even now,
  // whose bounds are empty.
  EXPECT_FALSE(CreateCGContextForPort(GetPort()));
}

TEST(CGContext, FramesRectanglesLikeThePort) {
  for (int width : {1, 2, 3, 7}) {
    for (int pen : {1, 2, 3, 4}) {
      Rect rect{2, 3, 9, static_cast<int16_t>(3 + width)};
      GWorld classic = NewGWorld(32, {0, 0, 12, 12}), smooth = NewGWorld(32, {0, 0, 12, 12});
      SetPort(classic.get());
      PenSize(pen, pen);
      FrameRect(rect);
      CGContext context = Turned(smooth.get());
      CGContextSetLineWidth(context.get(), pen);
      // The port's pen stays inside the rectangle, while a line here lies half on either side of
      // its edge. So the edge moves in by half a pen and the size shrinks by a whole one. Width 1
      // and pen 4 give a width of -3, which still has to fill exactly column 3.
      CGContextStrokeRect(context.get(), {3 + pen / 2.0, 2 + pen / 2.0, 1.0 * width - pen, 7.0 - pen});
      EXPECT_EQ(Drawn(smooth.get()), Drawn(classic.get())) << width << " wide, pen " << pen;
    }
  }
}

TEST(CGContext, MultipliesOpacities) {
  GWorld world = NewGWorld(32, {0, 0, 1, 4});
  CGContext context = CreateCGContextForPort(world.get());
  CGContextSaveGState(context.get());
  CGContextSetAlpha(context.get(), 0.5);
  CGContextSetRGBFillColor(context.get(), 0, 0, 0, 0.5);
  CGContextFillRect(context.get(), {0, 0, 1, 1});
  // Shuts out column 2. The black pixel expected there shows that restoring brings back the clip
  // along with the opacity.
  CGContextClipToRect(context.get(), {0, 0, 2, 1});
  CGContextRestoreGState(context.get());
  // Must do nothing, rather than stop the painter.
  CGContextRestoreGState(context.get());  // one too many
  CGContextFillRect(context.get(), {2, 0, 1, 1});
  CGContextSetAlpha(context.get(), kNoNumber);
  CGContextFillRect(context.get(), {3, 0, 1, 1});
  // Black at 0.5 * 0.5 = 0.25 over white leaves 255 * 0.75 = 191, which is 0xBF.
  EXPECT_EQ(At(world.get(), 0, 0), 0xBFBFBFu);
  EXPECT_EQ(At(world.get(), 2, 0), 0u);
  // An opacity that is no number counts as 0, so the white stays.
  EXPECT_EQ(At(world.get(), 3, 0), 0xFFFFFFu);
  CGContextSetAlpha(context.get(), 1);
  CGContextClearRect(context.get(), {3, 0, 1, 1});
  EXPECT_EQ(At(world.get(), 3, 0), 0u);
}

// The corners of a square, as round as they can be, make a circle.
TEST(CGContext, RoundsCorners) {
  GWorld world = NewGWorld(32, {0, 0, 40, 40});
  for (bool turned : {false, true}) {
    CGContext context = turned ? Turned(world.get()) : CreateCGContextForPort(world.get());
    CGContextRef target = context.get();
    CGContextSetRGBFillColor(target, 1, 1, 1, 1);
    CGContextFillRect(target, {0, 0, 40, 40});
    CGContextSaveGState(target);
    CGContextTranslateCTM(target, 4, 4);
    // The square from 0 to 2 now covers 4 to 36, and the radius of 1 becomes 16 around the centre
    // at 20.
    CGContextScaleCTM(target, 16, 16);
    CGContextBeginPath(target);
    CGContextMoveToPoint(target, 2, 1);
    CGContextAddArcToPoint(target, 2, 2, 1, 2, 1);
    CGContextAddArcToPoint(target, 0, 2, 0, 1, 1);
    CGContextAddArcToPoint(target, 0, 0, 1, 0, 1);
    CGContextAddArcToPoint(target, 2, 0, 2, 1, 1);
    CGContextClosePath(target);
    CGContextRestoreGState(target);
    CGContextSetRGBFillColor(target, 0, 0, 0, 1);
    CGContextFillPath(target);  // it stays where it was made
    for (int v = 0; v < 40; ++v) {
      for (int h = 0; h < 40; ++h) {
        double distance = std::hypot(h + 0.5 - 20, v + 0.5 - 20);
        // Pixels on the edge are partly covered, so a ring of one pixel to each side is left out.
        if (std::abs(distance - 16) < 1) continue;
        EXPECT_EQ(At(world.get(), h, v), distance < 16 ? 0u : 0xFFFFFFu) << h << ", " << v;
      }
    }
  }
}

TEST(CGContext, DrawsAgainAfterImpossibleNumbers) {
  GWorld world = NewGWorld(32, {0, 0, 8, 8});
  // Each round ruins at most its own context. A fresh one on the same port then has to draw as if
  // nothing had happened.
  for (double size : {0.0, -1.0, 1e-300, 1e9, 1e300, HUGE_VAL, kNoNumber}) {
    CGContext context = CreateCGContextForPort(world.get());
    CGContextRef target = context.get();
    CGContextFillRect(target, {size, 0, size, size});
    CGContextStrokeRect(target, {0, size, size, 1});
    CGContextClipToRect(target, {-size, -size, 2 * size, 2 * size});
    CGContextSetLineWidth(target, size);
    CGContextMoveToPoint(target, size, 0);
    CGContextAddLineToPoint(target, 1, -size);
    CGContextAddArcToPoint(target, 1, 1, size, 1, size);
    CGContextAddArc(target, 4, 4, 2, 0, size);
    CGContextStrokePath(target);
    CGContextTranslateCTM(target, size, 1);
    CGContextScaleCTM(target, size, 1);
    CGContextAddArc(target, 0, 0, 1, 0, 6);
    CGContextFillPath(target);

    context = CreateCGContextForPort(world.get());
    CGContextClearRect(context.get(), {0, 0, 8, 8});
    CGContextSetRGBStrokeColor(context.get(), 1, 0, 0, 1);
    // The ends are far beyond what cairo can count to and get pulled in, but the line must still
    // cross the whole port. At y 4.5 of 8 it fills row 3, the middle one of the three that are
    // compared.
    CGContextMoveToPoint(context.get(), -1e9, 4.5);
    CGContextAddLineToPoint(context.get(), 2e9, 4.5);
    CGContextStrokePath(context.get());
    EXPECT_EQ(Drawn(world.get(), {2, 0, 5, 8}), "########\nrrrrrrrr\n########\n") << size;
  }
}

// An oval in a rectangle as small as the pen is a path without size.
TEST(CGContext, StrokesAPointAsADot) {
  GWorld world = NewGWorld(32, {0, 0, 9, 9});
  CGContext context = Turned(world.get());
  CGContextSetLineWidth(context.get(), 5);
  CGContextSaveGState(context.get());
  CGContextTranslateCTM(context.get(), 4.5, 4.5);
  // A scale of 0 becomes a tiny one, and the circle shrinks to less than cairo can tell from a
  // point.
  CGContextScaleCTM(context.get(), 0, 0);
  CGContextMoveToPoint(context.get(), 1, 0);
  CGContextAddArc(context.get(), 0, 0, 1, 0, 6.2831853);
  CGContextClosePath(context.get());
  CGContextRestoreGState(context.get());
  CGContextStrokePath(context.get());
  // The dot is 5 wide, so it reaches 2.5 from the centre at 4.5. Row 5, column 3 is 1.4 away and
  // lies inside; row 1 ends just where the dot begins.
  EXPECT_EQ(At(world.get(), 4, 4), 0u);
  EXPECT_EQ(At(world.get(), 3, 5), 0u);
  EXPECT_EQ(At(world.get(), 4, 1), 0xFFFFFFu);
}

TEST(CGContext, ShowsWhatItDraws) {
  std::function<void(CGContextRef)> drawings[] = {
      [](CGContextRef target) {
        CGContextFillRect(target, {2.5, 3.5, 4, 1});
      },
      [](CGContextRef target) {
        CGContextStrokeRect(target, {10, 10, 5, 5});
      },
      [](CGContextRef target) {
        CGContextClearRect(target, {-5, 10, 7, 50});
      },
      [](CGContextRef target) {
        CGContextMoveToPoint(target, 5, 5);
        CGContextAddLineToPoint(target, 15, 6);
        // The sides meet at about 17 degrees, so the tip of the line sticks out some 3.4 beyond
        // the corner at 15. A region taken from the path alone would miss it.
        CGContextAddLineToPoint(target, 5, 8);
        CGContextStrokePath(target);
      },
      [](CGContextRef target) {
        CGContextAddArc(target, 10, 10, 4, 0, 6);
        CGContextFillPath(target);
      },
  };
  for (auto& draw : drawings) {
    GWorld world = NewGWorld(32, {100, 50, 120, 70});
    Region shown;
    // `show` gets its region counted from the port's corner, and the offset brings it back to the
    // port's coordinates.
    world->show = [&](const Region& part) { shown = OffsetRgn(part, 50, 100); };
    CGContext context = Turned(world.get());
    // Puts the origin at the port's top left corner, so that the drawings needn't know its bounds.
    CGContextTranslateCTM(context.get(), 50, 100);
    draw(context.get());
    QDFlushPortBuffer(world.get());
    Rect bounds = GetRegionBounds(shown);
    // Reporting the whole port would pass the check below without proving anything.
    EXPECT_FALSE(InRect(world->Bounds(), bounds));
    // A pixel that is no longer white was drawn on and has to lie in the region. The reverse isn't
    // asked for, since the region may be larger than the shape.
    for (int16_t v = 100; v < 120; ++v)
      for (int16_t h = 50; h < 70; ++h)
        EXPECT_TRUE(At(world.get(), h, v) == 0xFFFFFF || PtInRgn({v, h}, shown)) << &draw - drawings << ": " << h << v;
  }
}
}  // namespace
}  // namespace qz
