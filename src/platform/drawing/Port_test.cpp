/*
 * Tests ports by painting on them and reading single pixels back, on plain surfaces and on ones
 * with two pixels to a point. It covers how origin, clip and visible region limit drawing, whether
 * what is reported for showing includes each changed pixel, and what happens to the current port
 * and to memory when worlds are destroyed. Regions are tested at the end, by themselves.
 */
#include "platform/drawing/Port.h"

#include <gtest/gtest.h>

#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/TextLayout.h"
#include "support/ResidentMemory.h"

namespace qz {
namespace {
constexpr uint32_t kRed = 0xFF0000, kBlue = 0xFF, kWhite = 0xFFFFFF;

// Uses the lowest bit of each colour byte, so it suits colours made of 00 and FF. Painting through
// cairo directly, it fills all of Open() and doesn't call Touch().
void Paint(GrafPtr port, uint32_t color) {
  cairo_set_source_rgb(port->Painter(), color >> 16 & 1, color >> 8 & 1, color & 1);
  cairo_paint(port->Painter());
}
uint32_t At(GrafPtr port, int h, int v) { return *port->Direct().At(h, v) & kWhite; }

TEST(Port, DrawsWithinItsClipAtItsOrigin) {
  GWorld world = NewGWorld(8, {10, 20, 60, 120});
  GrafPtr port = world.get();
  SetPort(port);
  // The bounds start at row 10 and column 20, so rows 10 to 19 and columns 20 to 29 remain open.
  SetClip(Region({0, 0, 20, 30}));
  Paint(port, kRed);
  EXPECT_EQ(At(port, 29, 19), kRed);
  EXPECT_EQ(At(port, 30, 19), kWhite);
  EXPECT_EQ(At(port, 29, 20), kWhite);

  SetOrigin(0, 0);  // the clip moves along
  Paint(port, kBlue);
  EXPECT_EQ(At(port, 29, 19), kBlue);
  EXPECT_EQ(At(port, 30, 19), kWhite);

  port->SetVisible(Region({0, 0, 5, 5}));
  EXPECT_EQ(GetRegionBounds(port->Open()), (Rect{0, 0, 5, 5}));
  port->hidden = 1;
  EXPECT_EQ(port->Painter(), nullptr);

  PixMap pixels = GetGWorldPixMap(port);
  EXPECT_EQ(pixels.pixelSize, 8);
  EXPECT_EQ(pixels.baseAddr[19 * pixels.rowBytes / 4 + 29] & kWhite, kBlue);
  EXPECT_EQ(NewGWorld(32, {0, 0, 0, 5}), nullptr);
}

TEST(Port, FindsPixelsOnADenseScreen) {
  Surface surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 40, 40));
  cairo_surface_set_device_scale(surface.get(), 2, 2);
  GrafPort port(surface.get(), {0, 0, 20, 20});
  // Row 1 of the port is now pixel row (5 + 1) * 2 = 12 of the surface.
  port.SetSurface(surface.get(), 0, 5, 20, 15);  // below a menu bar
  port.SetClip(Region({1, 1, 2, 2}));
  Paint(&port, kRed);
  EXPECT_EQ(At(&port, 1, 1), kRed);
  EXPECT_EQ(port.Direct().At(1, 1)[1] & kWhite, kRed);
  // Black, not white: cairo clears a new image surface to zero, and nothing has been painted here.
  EXPECT_EQ(At(&port, 2, 1), 0u);
  EXPECT_EQ(At(&port, 1, 0), 0u);
}

TEST(Port, ShowsWhatHasBeenTouched) {
  GWorld world = NewGWorld(32, {0, 0, 50, 100});
  std::vector<Rect> shown;
  world->show = [&](const Region& part) { shown.push_back(GetRegionBounds(part)); };
  SetPort(world.get());
  SetOrigin(10, 10);
  // With the origin at 10, 10 the bounds are {10, 10, 60, 110}. The part is cut to them and
  // shifted back by 10, which gives {5, 5, 50, 100}. The second flush must find nothing left.
  world->Touch({15, 15, 1000, 1000});
  QDFlushPortBuffer(world.get());
  QDFlushPortBuffer(world.get());
  EXPECT_EQ(shown, (std::vector<Rect>{{5, 5, 50, 100}}));
}

TEST(Port, ShowsAllThatChanges) {
  auto write = [](CGContextRef context) {
    TextLayout layout;
    layout.SetText(u"\u1EA4");  // two accents on a capital letter
    TextStyle style;
    style.size = IntToFixed(40);
    layout.SetRunStyle({0, 1}, style);
    // The same height both ways: a CGContext counts from the bottom, and 20 up in a port of 80 is
    // 60 down.
    layout.DrawText(context, {0, 1}, IntToFixed(10), IntToFixed(context ? 20 : 60));
  };
  const std::function<void(GrafPtr)> drawings[] = {[](GrafPtr) { PenSize(3, 3), MoveTo(10, 10), LineTo(30, 29); },
                                                   [&](GrafPtr) { write(nullptr); },
                                                   [&](GrafPtr port) { write(CreateCGContextForPort(port).get()); },
                                                   [](GrafPtr) {
                                                     TextSize(4);
                                                     TextFace(kUnderline);
                                                     MoveTo(10, 60);
                                                     DrawText("small");
                                                   }};
  for (const auto& draw : drawings)
    for (int scale : {1, 2}) {
      Surface surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 80 * scale, 80 * scale));
      cairo_surface_set_device_scale(surface.get(), scale, scale);
      GrafPort port(surface.get(), {0, 0, 80, 80});
      Region shown;
      port.show = [&](const Region& part) { shown = part; };
      // Goes past Touch(), so the white ground isn't reported and can't hide a part the drawing
      // fails to report.
      Paint(&port, kWhite);
      SetPort(&port);
      draw(&port);
      port.Show();
      int unseen = 0;
      for (int16_t v = 0; v < 80; ++v)
        for (int16_t h = 0; h < 80; ++h)
          for (int i = 0; i < scale * scale; ++i) {
            // Visits each pixel of the point: at scale 2, i = 3 is one row down and one to the
            // right.
            const uint32_t pixel = port.Direct().At(h, v)[i / scale * port.Direct().stride + i % scale];
            unseen += (pixel & kWhite) != kWhite && !PtInRgn({v, h}, shown);
          }
      EXPECT_EQ(unseen, 0) << &draw - drawings << " at " << scale;
    }
}

TEST(Port, GivesWayToOneOfNoSize) {
  GWorld world = NewGWorld(32, {0, 0, 50, 100});
  SetPort(world.get());
  world.reset();
  EXPECT_EQ(GetPort()->Painter(), nullptr);
  EXPECT_EQ(GetPortBounds(GetPort()), Rect{});
}

#ifndef __SANITIZE_ADDRESS__
TEST(GWorld, GivesItsMemoryBack) {
  const int64_t before = ResidentMemory();
  std::vector<GWorld> worlds;
  for (int i = 0; i < 2000; ++i) {
    worlds.push_back(NewGWorld(32, {0, 0, 200, 150}));
    Paint(worlds.back().get(), kRed);
  }
  // 2000 worlds of 200 * 150 pixels, four bytes each, take 240 million bytes. This check shows
  // that the measurement notices them; without it, the one after clear() could pass for no reason.
  EXPECT_GT(ResidentMemory() - before, 200);
  worlds.clear();
  EXPECT_LT(ResidentMemory() - before, 70);
}
#endif

TEST(Region, IsASetOfPoints) {
  Region ring = DiffRgn(Region({0, 0, 10, 10}), Region({2, 2, 8, 8}));
  EXPECT_TRUE(PtInRgn({1, 5}, ring));
  EXPECT_FALSE(PtInRgn({5, 5}, ring));
  // Touching is enough: the rectangle begins in the hole but reaches the ring at row 8 and column
  // 8. The next one fills the hole exactly and touches nothing.
  EXPECT_TRUE(RectInRgn({5, 5, 9, 9}, ring));
  EXPECT_FALSE(RectInRgn({2, 2, 8, 8}, ring));
  // Across first, then down, whereas a Rect begins with its top.
  EXPECT_EQ(GetRegionBounds(OffsetRgn(ring, 5, 1)), (Rect{1, 5, 11, 15}));
  EXPECT_TRUE(EmptyRgn(DiffRgn(ring, ring)));
  EXPECT_TRUE(EmptyRgn(SectRgn(ring, Region())));
  EXPECT_TRUE(PtInRgn({5, 5}, UnionRgn(ring, Region({4, 4, 6, 6}))));

  Region moved = std::move(ring);
  // Gives a moved-from region a value again, which must work like any other assignment.
  ring = moved;
  EXPECT_TRUE(PtInRgn({1, 5}, ring));
}
}  // namespace
}  // namespace qz
