/*
 * Checks how a Graphics puts its state into a port and takes it out again. Offscreen worlds of 32
 * bits serve as ports, mostly behind a WorldPane; the tests change a Graphics and then read the
 * port's fields or pixels directly. The selected Graphics and the current port are shared by the
 * whole process, so several tests switch between panes, ports or Graphics objects to see that
 * nothing leaks across.
 */
#include <gtest/gtest.h>

#include "graphics/Graphics.h"
#include "graphics/fonts.h"
#include "platform/drawing/Port.h"
#include "support/Alerts.h"

namespace qz {
namespace {
constexpr RGBColor kRed{0xFFFF, 0, 0}, kBlue{0, 0, 0xFFFF};
constexpr Rect kBounds{0, 0, 20, 30};

struct WorldPane : Pane {
  WorldPane() : Pane(kBounds) {}
  ~WorldPane() override {
    // The members go after this body, so world still exists while the pane stops being the current
    // one.
    if (CurrentPane() == this) AboutToYield();
  }
  void EstablishDrawingSurface() override { SetPort(world.get()); }
  void ResetDrawingSurface() override { SetPort(nullptr); }
  GWorld world = NewGWorld(32, kBounds);
};

TEST(Graphics, LeavesThePortAsItWas) {
  WorldPane a, b;
  a.SelectPane();
  SetClip(Region({1, 2, 3, 4}));
  RGBForeColor(kBlue);
  RGBBackColor(kBlue);
  // Red alone tells the two colours apart: 0xFFFF in kRed, 0 in kBlue.
  auto seen = [&] {
    const GrafPort& port = *a.world;
    return std::tuple(GetRegionBounds(port.Clip()), port.foreColor.red, port.backColor.red, port.text, port.penWidth);
  };
  const auto before = seen();

  Graphics first(&a), second(&b);
  first.RGBForeColor(kRed);
  // The red fore colour was set before selecting and must arrive with it; the settings below must
  // reach the port at once.
  first.SelectFont();
  first.RGBBackColor(kRed);
  first.PenSize(7, 7);
  first.TextSize(20);
  first.ClipRect({5, 5, 10, 10});
  EXPECT_EQ(seen(), std::tuple(Rect{5, 5, 10, 10}, 0xFFFF, 0xFFFF, (PortText{LookupFont("System"), 20, 0}), 7));
  second.SelectGraphics();
  // Selecting a Graphics on another pane gives the first port everything back.
  EXPECT_EQ(seen(), before);

  first.SelectGraphics();
  // The text is still the port's own: SelectGraphics leaves it alone, and the earlier SelectFont
  // ended with the deselection.
  EXPECT_EQ(seen(), std::tuple(Rect{5, 5, 10, 10}, 0xFFFF, 0xFFFF, std::get<3>(before), 7));
  // On the same pane as first, whose settings must be gone before this one saves the port's.
  // Otherwise the end would bring back red instead of blue.
  std::optional<Graphics> passing(std::in_place, &a);
  passing->SelectFont();
  passing.reset();
  EXPECT_EQ(seen(), before);
}

TEST(Graphics, StaysOnItsPort) {
  WorldPane pane;
  GWorld other = NewGWorld(32, kBounds);
  Graphics graphics(&pane);
  graphics.RGBForeColor(kRed);
  graphics.ClipRect({0, 0, 10, 10});
  graphics.SelectGraphics();
  SetPort(other.get());
  // Setting another port by hand is enough to end the selection and restore the pane's clip.
  EXPECT_EQ(GetRegionBounds(pane.world->Clip()), kEverywhere);
  // These belong to the other port and must neither affect the fill nor be lost through it.
  RGBForeColor(kBlue);
  SetClip(Region({1, 2, 3, 4}));
  graphics.FillRect(kBounds);
  // GetCPixel reads the current port, so this also shows that FillRect went back to the pane's.
  EXPECT_EQ(ToColor(GetCPixel(0, 0)), 0xFF0000u);
  SetPort(other.get());
  EXPECT_EQ(ToColor(GetCPixel(0, 0)), 0xFFFFFFu);
  EXPECT_EQ(ToColor(GetForeColor()), 0x0000FFu);
  EXPECT_EQ(GetRegionBounds(GetClip()), (Rect{1, 2, 3, 4}));
}

TEST(Graphics, ClipsFromItsOrigin) {
  WorldPane pane;
  Graphics graphics(&pane);
  graphics.SelectGraphics();
  auto clip = [] { return GetRegionBounds(GetClip()); };
  const Rect everything = clip();
  EXPECT_TRUE(InRect(pane.Bounds(), everything));
  graphics.SetOrigin(10, 20);
  {
    GraphicsClipSaver saver(graphics);
    graphics.ClipRect({20, 10, 70, 110});
    EXPECT_EQ(clip(), (Rect{0, 0, 50, 100}));
    // The clip was fixed in the port's coordinates when it was set and doesn't follow the origin.
    // Below, it is only cut by the visible region: {0, 0, 50, 100} and {40, 40, 200, 200} share
    // {40, 40, 50, 100}.
    graphics.SetOrigin(0, 0);
    graphics.setVisibleRgn(Region({40, 40, 200, 200}));
    EXPECT_EQ(clip(), (Rect{40, 40, 50, 100}));
    graphics.SetOrigin(-30000, 0);
    // The edges would be 35000 and 36000; both are held to the same outermost place, which leaves
    // no width.
    graphics.ClipRect({0, 5000, 50, 6000});  // beyond what a port can hold
    EXPECT_TRUE(EmptyRgn(GetClip()));
  }
  // The saver brings back "no clip", but the visible region isn't its concern and still limits the
  // port.
  EXPECT_EQ(clip(), (Rect{40, 40, 200, 200}));
}

TEST(Graphics, PatternsStartAtTheOrigin) {
  // Places are h, then v. In the fourth case -1 counts as 7: 0x80 turns into 0x40, and row 0 moves
  // to row 1.
  struct {
    Place origin, align;
    Pattern pattern, want;
  } cases[] = {
      {{0, 0}, {0, 0}, {1, 2, 3, 4, 5, 6, 7, 8}, {1, 2, 3, 4, 5, 6, 7, 8}},
      {{3, 0}, {0, 0}, {0x80}, {0x04}},
      {{0, 9}, {0, 0}, {1, 2, 3, 4, 5, 6, 7, 8}, {2, 3, 4, 5, 6, 7, 8, 1}},
      {{-1, -1}, {0, 0}, {0x80}, {0, 0x40}},
      {{INT32_MAX, 0}, {INT32_MAX, 0}, {0x01}, {0x40}},
  };
  WorldPane pane;
  for (const auto& c : cases) {
    Graphics graphics(&pane);
    graphics.PenPat(c.pattern);
    graphics.SetPatternAlign(c.align.h, c.align.v);
    graphics.SelectGraphics();
    // Set after selecting, so the pattern already in the port has to be aligned anew.
    graphics.SetOrigin(c.origin.h, c.origin.v);
    EXPECT_EQ(pane.world->pattern, c.want) << &c - cases;
  }
  Graphics graphics(&pane);
  graphics.PenPat(PenPattern::kRows);
  graphics.SelectGraphics();
  EXPECT_EQ(pane.world->pattern, (Pattern{255, 0, 255, 0, 255, 0, 255, 0}));
  graphics.PenNormal();
  EXPECT_EQ(pane.world->pattern, kBlackPattern);
}

TEST(Graphics, OutlivesItsPane) {
  // Optional, so that the pane can die before the Graphics does.
  std::optional<WorldPane> pane(std::in_place);
  Graphics graphics(&*pane);
  graphics.SelectGraphics();
  pane.reset();
  EXPECT_EQ(graphics.OwnerPane(), nullptr);
  // Drawing, state changes and measuring without a pane pass quietly; only the direct
  // SelectGraphics below raises an alert.
  graphics.FillRect({0, 0, 10, 10});
  graphics.DrawString("Hello", 0, 10);
  graphics.PenSize(2, 2);
  graphics.Flush();
  EXPECT_EQ(graphics.StringWidth("Hello"), 0);
  EXPECT_TRUE(TakeAlerts().empty());
  EXPECT_FALSE(graphics.SelectGraphics());
  EXPECT_EQ(TakeAlerts().size(), 1u);
}

TEST(Graphics, DrawsOnAPortWithoutAPane) {
  GWorld world = NewGWorld(32, kBounds);
  Graphics graphics(world.get());
  // The pane's fixed size, although the port is just 30 wide.
  EXPECT_EQ(graphics.OwnerPane()->Width(), 128);
  graphics.RGBForeColor(kRed);
  graphics.SelectGraphics();
  // The free function, not the member: the fore colour must be in the port for direct drawing too.
  FillRect({2, 2, 4, 4});
  EXPECT_EQ(GetPort(), world.get());
  EXPECT_EQ(GetCPixel(3, 3).red, 0xFFFF);
  EXPECT_EQ(GetCPixel(3, 3).blue, 0);
}

TEST(Graphics, TakesItsStateBack) {
  WorldPane pane;
  Graphics graphics(&pane);
  // Puts the text into the port, so that the later changes can be seen there.
  graphics.SelectFont();
  const DrawingState before = graphics.State();
  graphics.RGBForeColor(kRed);
  graphics.PenMode(kPatXor);
  graphics.TextFont(FontStructure{string("SmallSystem").storage(), 1, 0, 1, 30});
  EXPECT_EQ(GetPortText(), (PortText{LookupFont("SmallSystem"), 30, kBold | kUnderline}));
  graphics.SetState(before);
  EXPECT_EQ(GetForeColor().red, 0);
  EXPECT_EQ(pane.world->penMode, kPatCopy);
  EXPECT_EQ(GetPortText(), (PortText{LookupFont("System"), 12}));
}
}  // namespace
}  // namespace qz
