/*
 * Checks labels by what can be seen of them: a test sets properties through the exported setters,
 * lets the window redraw and measures the coloured pixels in a snapshot of the screen. The last
 * test opens displays of its own and counts the pixels sent to the server instead.
 */
#include "controls/StaticText.h"

#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/runtime/accessors.h"
#include "support/ControlWindow.h"
#include "support/DataControls.h"
#include "support/SentPixels.h"
#include "support/XServer.h"

namespace qz {
namespace {
class StaticTexts : public ControlWindow {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    MakeLabel();
  }
  // Apart from SetUp, since the desktop test needs a new label for each display it opens. The
  // fixed size keeps the measurements apart from the default font.
  void MakeLabel() {
    label = Make(LookupObjectDefinition(StaticTextClass()), kPlace);
    staticTextSizeSetter(label.get(), 0, 12);
    Add(label, "Label");
  }
  // The label is let go before its window is torn down.
  void TearDown() override {
    label = {};
    ControlWindow::TearDown();
  }

  struct Ink {  // where something is drawn; left > right: nothing is
    int left = INT16_MAX, top = INT16_MAX, right = 0, bottom = 0;
    uint32_t darkest = 0xFFFFFF;
  };
  Ink Draw(const char* text) {
    staticCaptionSetter(label.get(), 0, string(text).storage());
    return Look();
  }
  // Finds the box around everything that differs from the background, in the window's coordinates.
  // Yield comes first, so that pending redraws are on the screen before the snapshot.
  Ink Look() {
    Yield();
    Surface screen = TheDisplay().Snapshot();
    const unsigned char* pixels = cairo_image_surface_get_data(screen.get());
    const int stride = cairo_image_surface_get_stride(screen.get());
    // The stride is in bytes, so the row is found before the cast to whole pixels. The mask drops
    // the byte that holds no colour.
    auto at = [&](int x, int y) {
      return reinterpret_cast<const uint32_t*>(pixels + (kTop + y) * stride)[kLeft + x] & 0xFFFFFF;
    };
    // This corner lies outside the label at {20, 20, 60, 170}, so it shows the bare window.
    const uint32_t background = at(1, 1);
    Ink ink;
    for (int y = 0; y < 140; ++y)
      for (int x = 0; x < 190; ++x)
        if (const uint32_t color = at(x, y); color != background)
          ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x), std::max(ink.bottom, y),
                 std::min(ink.darkest, color)};
    return ink;
  }
  void Align(int32_t align) { staticTextAlignSetter(label.get(), 0, align); }

  static constexpr Rect kPlace{20, 20, 60, 170};
  Object label;
};

TEST_F(StaticTexts, AreAligned) {
  const Ink left = Draw("HH");
  EXPECT_LE(left.left - kPlace.left, 2);
  EXPECT_NEAR(left.top - kPlace.top, kPlace.bottom - left.bottom, 3) << "in the middle of the height";
  struct {
    int32_t align, moved;  // of the room beside it, in halves
  } cases[] = {{1, 1}, {2, 2}, {0, 0}, {3, 0}, {-1, 0}};
  // What is free at the right less what is free at the left. If the ink runs from 20 to 36, that
  // is 170 - 1 - 36 - 0 = 133, and centring moves it by 66.
  const int room = kPlace.right - 1 - left.right - (left.left - kPlace.left);
  for (auto [align, moved] : cases) {
    Align(align);
    EXPECT_NEAR(Draw("HH").left, left.left + moved * room / 2, 2) << align;
  }
}

TEST_F(StaticTexts, BreakAtTheWidthOnlyWithMultiLine) {
  const char* const kLong = "HH HHHHHHHHHH HHHHHHHHHH HHHHHHHHHH";
  const int height = Draw("HH").bottom - Draw("HH").top;
  EXPECT_EQ(Draw(kLong).bottom - Draw(kLong).top, height);
  EXPECT_EQ(Draw(kLong).right, kPlace.right - 1) << "cut off there";

  // The distance from one baseline to the next, as both texts end in the same letter.
  const int line = Draw("H\rH").bottom - Draw("H").bottom;
  EXPECT_GT(line, height);
  EXPECT_EQ(Draw("H\nH").bottom, Draw("H\rH").bottom);
  EXPECT_EQ(Draw("H\r\nH").bottom, Draw("H\rH").bottom) << "one end";
  EXPECT_EQ(Draw("\n\rH").top, Draw("\r\rH").top) << "two ends";

  StaticTextMultilineSetter(label.get(), 0, 1);
  Align(2);
  // Wrapped text starts at the top of the label, not in the middle of its height.
  const Ink wrapped = Draw(kLong);
  EXPECT_LT(wrapped.top, kPlace.top + 6);
  EXPECT_GE(wrapped.bottom - wrapped.top, height + line);
  EXPECT_GT(wrapped.left, kPlace.left + 5) << "each line ends at the right";
}

// The capital reaches above the control. Afterwards a plain "a", and then closing the label, must
// also clear the strip above it.
TEST_F(StaticTexts, HaveRoomForHighAccents) {
  staticTextSizeSetter(label.get(), 0, 48);
  EXPECT_LT(Draw("Ấ").top, kPlace.top);
  EXPECT_GE(Draw("a").top, kPlace.top) << "nothing of it stays";
  Draw("Ấ");
  ControlClose(label.get());
  EXPECT_EQ(Look().right, 0);
}

TEST_F(StaticTexts, ShowNothingMoreOfALineThatDoesNotFit) {
  for (uint8_t isMultiLine : {0, 1}) {
    StaticTextMultilineSetter(label.get(), 0, isMultiLine);
    // Tries each height from 14 to 43, so that the later lines are cut at many places. "é" widens
    // the area that may be drawn on and "e" doesn't, yet the ink has to end at the same row.
    for (int32_t height = 14; height < 44; ++height) {
      ctlPosSetter(label.get(), 3, height);
      EXPECT_EQ(Draw("é\nH\nH").bottom, Draw("e\nH\nH").bottom) << height;
    }
  }
}

TEST_F(StaticTexts, AreDimWhileTheyCantBeUsed) {
  // Large enough for strokes with pixels of the full colour, not just softened edges.
  staticTextSizeSetter(label.get(), 0, 36);
  EXPECT_EQ(Draw("H").darkest, 0x000000u);
  EXPECT_EQ(Draw("&").right, 0) << "a marker";
  EXPECT_EQ(Draw("&H").darkest, 0x000000u);
  EXPECT_GT(Draw("&&").right, 0);
  controlEnabledSetter(label.get(), 0, 0);
  // Dimming moves a colour towards the middle: black goes from 0 up to 0x60, white from 0xFF down
  // to 0x9F.
  EXPECT_EQ(Draw("H").darkest, 0x606060u);
  staticTextColorSetter(label.get(), 0, 0xFFFFFF);
  EXPECT_EQ(Draw("H").darkest, 0x9F9F9Fu);
}

TEST_F(StaticTexts, ShowWhatTheyAreBoundTo) {
  const Object bills = Make(LookupObjectDefinition(DataControlClass()), {});
  Add(bills, "Bills");
  const OneRow bill{{"Customer", "Jones"}};
  bill.ShowIn(bills);
  EXPECT_EQ(Look().right, 0);
  // The name differs in case from "Bills" and still finds it.
  StaticTextDataSourceSetter(label.get(), 0, string("BILLS").storage());
  StaticTextDataFieldSetter(label.get(), 0, string("Customer").storage());
  EXPECT_GT(Look().right, 0);
  EXPECT_EQ(BoundTimes(bills, label), 1);
  ControlClose(label.get());
  EXPECT_EQ(BoundTimes(bills, label), 0) << "it would be held for ever";
}

// SetUp and TearDown are empty because the test opens a display in each round, and calls the
// inherited TearDown itself.
class StaticTextsOnADesktop : public StaticTexts {
  void SetUp() override {}
  void TearDown() override {}
};

// Over a network, all of the window would take seconds.
TEST_F(StaticTextsOnADesktop, SendNoPixelsButTheirOwn) {
  for (const char* options : {"", "-extension MIT-SHM"}) {
    const XServer server(24, options);
    Open(NewX11Display());
    MakeLabel();
    // Waits until a round of events sends no more pixels, so that the first drawing of the window
    // isn't counted below.
    for (int64_t before = -1; before != CountSentPixels(); RuntimeDoEvents(nullptr, 100)) before = CountSentPixels();
    const int64_t before = CountSentPixels();
    staticCaptionSetter(label.get(), 0, string("Changed").storage());
    Yield();
    // The label is 60 - 20 = 40 high and 170 - 20 = 150 wide. Old and new text are plain ASCII, so
    // no strip for accents is added.
    EXPECT_EQ(CountSentPixels() - before, 40 * 150) << options;
    StaticTexts::TearDown();
  }
}
}  // namespace
}  // namespace qz
