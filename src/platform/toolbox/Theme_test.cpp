/*
 * Checks the theme's controls by drawing them into small offscreen worlds and reading the pixels
 * back. The tests for buttons compare single pixels with the palette, and look through Colors for
 * anything drawn outside the button. The last test draws whole controls in many sizes. They count
 * white as untouched, so each drawing needs a fresh world.
 */
#include "platform/toolbox/Theme.h"

#include <gtest/gtest.h>

#include <set>

#include "platform/drawing/Port.h"
#include "platform/toolbox/Controls.h"
#include "platform/toolbox/Palette.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr Rect kAround{0, 0, 40, 120}, kButton{8, 10, 32, 110};
// On the button's face, 6 from its left edge and 4 below its top, where the short label doesn't
// reach.
constexpr Point kFace{12, 16};

// The colours that are seen, after a look at what lies outside the button.
std::set<uint32_t> Colors(GrafPtr port) {
  std::set<uint32_t> colors;
  for (int16_t v = 0; v < kAround.bottom; ++v)
    for (int16_t h = 0; h < kAround.right; ++h) {
      const uint32_t color = *port->Direct().At(h, v) & 0xFFFFFF;
      // Checked while collecting, so a call to Colors is a test in itself, even where its result
      // is ignored.
      EXPECT_TRUE(color == 0xFFFFFF || PtInRect({v, h}, kButton)) << v << ", " << h;
      colors.insert(color);
    }
  return colors;
}

TEST(DrawThemeButton, ShowsEachState) {
  // The later cases show which state wins: disabled hides pressed and default, and in an inactive
  // window neither default nor focus is seen.
  struct {
    const char* name;
    ThemeState state;
    uint32_t face, line;
  } cases[] = {
      {"normal", {}, theme::kButton, theme::kLine},
      {"pressed", {.pressed = true}, theme::kPressedButton, theme::kLine},
      {"default", {.isDefault = true}, theme::kAccent, theme::kAccentLine},
      {"default and pressed", {.pressed = true, .isDefault = true}, theme::kPressedAccent, theme::kAccentLine},
      {"disabled", {.pressed = true, .isDefault = true, .enabled = false}, theme::kWindow, theme::kDimLine},
      {"focused", {.focused = true}, theme::kButton, theme::kAccent},
      {"in another window", {.isDefault = true, .focused = true, .active = false}, theme::kButton, theme::kLine}};
  for (auto& c : cases) {
    GWorld world = NewGWorld(32, kAround);
    SetPort(world.get());
    DrawThemeButton(kButton, "Größe", c.state);
    EXPECT_EQ(ToColor(GetCPixel(kFace.h, kFace.v)), c.face) << c.name;
    // 60 is the middle of the button's top side, away from its corners.
    EXPECT_EQ(ToColor(GetCPixel(60, kButton.top)), c.line) << c.name;
    // Face, line and white are just a few colors; more than 8 need the blended shades at the edges
    // of letters.
    EXPECT_GT(Colors(world.get()).size(), 8u) << c.name << ": the label has smooth edges";
  }
}

TEST(DrawThemeButton, KeepsLongLabelsInside) {
  // Latin, Hebrew, which runs from right to left, and letters followed by a combining accent.
  for (const char* label :
       {"A label that is much too long", "שלום עולם, שלום עולם, שלום",
        "e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301e\u0301"}) {
    GWorld world = NewGWorld(32, kAround);
    SetPort(world.get());
    DrawThemeButton(kButton, label, {}, {.face = kBold, .size = IntToFixed(14)});
    EXPECT_GT(Colors(world.get()).size(), 8u) << label;
    // The columns just inside the left edge at 10 and the right edge at 110 must keep the plain
    // face, so a cut label leaves a margin on both sides.
    for (int16_t v = kButton.top + 6; v < kButton.bottom - 6; ++v)
      for (int16_t h : {11, 12, 13, 106, 107, 108}) EXPECT_EQ(ToColor(GetCPixel(h, v)), theme::kButton) << label;
  }
  GWorld world = NewGWorld(32, kAround);
  SetPort(world.get());
  // Widths of 2 and 0 leave no room for a label; nothing may be drawn outside even then.
  DrawThemeButton({8, 10, 32, 12}, "narrow");
  DrawThemeButton({8, 10, 32, 10}, "nothing");
  Colors(world.get());
}

TEST(DrawThemeButton, PutsLabelsOnOneLine) {
  auto drawn = [](const char* label) {
    GWorld world = NewGWorld(32, kAround);
    SetPort(world.get());
    DrawThemeButton(kButton, label);
    return Drawn(world.get());
  };
  // A carriage return, a line feed or both together count as one space.
  for (const char* label : {"Save\rall", "Save\nall", "Save\r\nall"}) EXPECT_EQ(drawn(label), drawn("Save all"));
}

TEST(Theme, DrawsSmallControlsWhole) {
  for (int16_t proc : {kCheckBoxProc, kRadioButtonProc, kSliderProc, kProgressBarProc})
    for (int width : {7, 10, 13, 60})
      for (int height : {7, 10, 13, 60}) {
        const Rect bounds = RectAt(10, 10, width, height);
        GWorld world = NewGWorld(32, {0, 0, 80, 80});
        SetPort(world.get());
        // Half of the maximum, so that sliders and progress bars have a filled and an empty part.
        const ControlRef control = NewControl({.procID = proc, .bounds = bounds, .value = 5, .maximum = 10});
        DrawControlInCurrentPort(control);
        DisposeControl(control);
        bool isSeen = false;
        for (int16_t v = 0; v < 80; ++v)
          for (int16_t h = 0; h < 80; ++h) {
            if ((*world->Direct().At(h, v) & 0xFFFFFF) == 0xFFFFFF) continue;
            isSeen = true;
            // Stops the test at the first stray pixel, instead of reporting each one in all the
            // sizes.
            ASSERT_TRUE(PtInRect({v, h}, bounds)) << proc << " in " << width << " x " << height;
          }
        EXPECT_TRUE(isSeen) << proc << " in " << width << " x " << height;
      }
}
}  // namespace
}  // namespace qz
