/*
 * Drives a display that lives in memory: frames are filled, input is posted by hand, and the
 * outcome is checked as pixels of a snapshot or as a line of text that names each input with its
 * frame. The fixture puts two overlapping frames, a red f and a blue g, on a screen of 400 by 300
 * and takes their first activations out of the queue, so each test begins with g active and in
 * front. Reading the inputs empties the queue, so an expectation covers just what has happened
 * since the last reading.
 */
#include "platform/display/Display.h"

#include <gtest/gtest.h>

#include "platform/display/ThemeDrawing.h"

namespace qz {
namespace {
constexpr uint32_t kRed = 0xFF0000, kBlue = 0x0000FF;

// Without a region the whole frame is presented. With one, all pixels are drawn still, but just
// that part gets to the screen.
void Fill(Frame& frame, uint32_t color, const cairo_region_t* changed = nullptr) {
  theme::Fill(frame.Pixels(), color);
  frame.Present(changed);
}

uint32_t PixelAt(cairo_surface_t* image, int x, int y) {
  // Cairo wants a flush before its pixels are read directly. The stride counts bytes, so the row
  // is found before the cast. The mask drops the highest byte, which lets the result compare with
  // 0xRRGGBB. x and y are pixels of the image, not points.
  cairo_surface_flush(image);
  const unsigned char* row = cairo_image_surface_get_data(image) + y * cairo_image_surface_get_stride(image);
  return reinterpret_cast<const uint32_t*>(row)[x] & 0xFFFFFF;
}

// What comes next, as "kind frame": "f" is the first frame.
std::string Inputs(Display& display, const std::vector<Frame*>& frames) {
  // The kind is the index here, so the order has to follow that of the enum.
  static const char* const kNames[] = {"nothing",   "down",     "up",        "move",     "wheel",    "key",
                                       "keyup",     "text",     "active",    "passive",  "moved",    "sized",
                                       "collapsed", "expanded", "maximised", "restored", "closebox", "zoombox"};
  std::string all;
  for (Input input; display.Next(input);) {
    // An input whose frame isn't in the list gets no letter. Tests with a third frame pass a list
    // of their own, where it becomes "h".
    all += (all.empty() ? "" : ", ") + std::string(kNames[input.kind]);
    for (size_t i = 0; i < frames.size(); ++i)
      if (frames[i] == input.frame) all += " " + std::string(1, static_cast<char>('f' + i));
  }
  return all;
}

void Click(Display& display, int x, int y) {
  display.Post({.kind = Input::kDown, .x = x, .y = y});
  display.Post({.kind = Input::kUp, .x = x, .y = y});
}

// On the screen f covers x 20 to 119 and y 40 to 119, g x 80 to 179 and y 60 to 139. So 90, 70
// lies in both and shows which is in front, while 30, 50 is f's alone and 150, 130 is g's.
struct TwoFrames : testing::Test {
  std::unique_ptr<Display> display = NewMemoryDisplay(400, 300);
  std::unique_ptr<Frame> f = display->MakeFrame({.bounds = {20, 40, 100, 80}, .title = "f"});
  std::unique_ptr<Frame> g = display->MakeFrame({.bounds = {80, 60, 100, 80}, .title = "g"});
  void SetUp() override {
    Fill(*f, kRed), Fill(*g, kBlue);
    f->Show(true), g->Show(true);
    EXPECT_EQ(Next(), "active f, passive f, active g");
  }
  std::string Next() { return Inputs(*display, {f.get(), g.get()}); }
  uint32_t Pixel(int x, int y) { return PixelAt(display->Snapshot().get(), x, y); }
};
using MemoryDisplay = TwoFrames;

TEST_F(MemoryDisplay, ComposesWhatHasBeenPresented) {
  EXPECT_EQ(Pixel(5, 5), theme::kDesktop);
  EXPECT_EQ(Pixel(30, 50), kRed);
  EXPECT_EQ(Pixel(90, 70), kBlue) << "the newer one covers it";
  f->Raise(false);
  EXPECT_EQ(Pixel(90, 70), kRed);
  f->Lower();
  EXPECT_EQ(Pixel(90, 70), kBlue);

  // The region counts from the frame's own corner: its 50 columns are x 80 to 129 on the screen,
  // so 130 is the first that keeps its blue.
  cairo_rectangle_int_t half{0, 0, 50, 80};
  cairo_region_t* changed = cairo_region_create_rectangle(&half);
  Fill(*g, kRed, changed);
  cairo_region_destroy(changed);
  EXPECT_EQ(Pixel(129, 70), kRed);
  EXPECT_EQ(Pixel(130, 70), kBlue) << "drawn, but not presented";

  // The frame grows from 100 to 120 wide. Its old pixels now lie at x 200 to 299, and what is new
  // beyond them has the window's colour until somebody draws there.
  g->SetBounds({200, 100, 120, 90});
  g->Present(nullptr);
  EXPECT_EQ(Pixel(299, 150), kRed) << "what fits stays";
  EXPECT_EQ(Pixel(301, 150), theme::kWindow);
  EXPECT_EQ(Next(), "") << "the application knows what it did";
  g.reset();
  EXPECT_EQ(Pixel(299, 150), theme::kDesktop);
}

TEST_F(MemoryDisplay, ScalesForDenseScreens) {
  auto dense = NewMemoryDisplay(100, 100, 2);
  auto frame = dense->MakeFrame({.kind = FrameKind::kPopup, .bounds = {10, 20, 30, 30}});
  Fill(*frame, kRed);
  frame->Show(true);
  Surface screen = dense->Snapshot();
  EXPECT_EQ(cairo_image_surface_get_width(screen.get()), 200);
  // Two pixels to a point: 10, 20 with 30 by 30 points becomes x 20 to 79 and y 40 to 99, and the
  // four samples lie on both sides of its edges.
  EXPECT_EQ(PixelAt(screen.get(), 19, 40), theme::kDesktop);
  EXPECT_EQ(PixelAt(screen.get(), 20, 40), kRed);
  EXPECT_EQ(PixelAt(screen.get(), 79, 99), kRed);
  EXPECT_EQ(PixelAt(screen.get(), 80, 99), theme::kDesktop);
}

TEST_F(MemoryDisplay, WorksLikeAWindowManager) {
  Click(*display, 30, 50);
  EXPECT_EQ(Next(), "passive g, active f, down f, up f");
  EXPECT_EQ(Pixel(90, 70), kRed) << "it has come to the front";
  display->Post({.kind = Input::kKey, .key = 'a'});
  Click(*display, 5, 5);
  EXPECT_EQ(Next(), "key f") << "the desktop is nobody's";

  // f is in front now and gets the press. The move and the release lie outside both frames and go
  // to f all the same.
  display->Post({.kind = Input::kDown, .x = 100, .y = 70});
  display->Post({.kind = Input::kMove, .x = 300, .y = 200});
  display->Post({.kind = Input::kUp, .x = 300, .y = 200});
  EXPECT_EQ(Next(), "down f, move f, up f") << "a pressed mouse stays with its frame";

  // By their title bars, which lie above the content; the close box is at the right, the collapse box the third.
  display->Post({.kind = Input::kDown, .x = 25, .y = 30});
  display->Post({.kind = Input::kMove, .x = 35, .y = 50});
  display->Post({.kind = Input::kUp, .x = 35, .y = 50});
  EXPECT_EQ(Next(), "moved f");
  // The mouse went 10 to the right and 20 down, and the frame with it, from 20, 40.
  EXPECT_EQ(f->Bounds(), (Box{30, 60, 100, 80}));
  // The content ends at x 130 now. Less the gap of 6 and a width of 28, the close box covers x 96
  // to 123, and the collapse box, two places further left, 40 to 67.
  Click(*display, 116, 48);
  EXPECT_EQ(Next(), "closebox f");
  display->Post({.kind = Input::kDown, .x = 116, .y = 48});
  // This is within the collapse box, yet neither box answers: the press and the release have to be
  // in the same one.
  display->Post({.kind = Input::kUp, .x = 60, .y = 48});
  EXPECT_EQ(Next(), "") << "changed one's mind";
  Click(*display, 54, 48);
  EXPECT_EQ(Next(), "collapsed f, passive f, active g");
  f->Collapse(false);
  EXPECT_EQ(Next(), "expanded f, passive g, active f");

  display->Post({.kind = Input::kDeactivated});
  display->Post({.kind = Input::kActivated});
  EXPECT_EQ(Next(), "passive f, active f") << "another application, and back";
}

TEST_F(MemoryDisplay, KeepsFloatingFramesInFrontAndPassive) {
  auto tools = display->MakeFrame({.kind = FrameKind::kFloating, .bounds = {80, 60, 20, 20}});
  auto dialog = display->MakeFrame({.kind = FrameKind::kDialog, .bounds = {200, 60, 20, 20}});
  dialog->SetOwner(f.get());
  tools->Show(true);
  Fill(*tools, 0x00FF00);
  // Raising g puts it in front of f, but not of the floating frame, which also takes its click
  // without any activation.
  g->Raise(true);
  EXPECT_EQ(Pixel(85, 65), 0x00FF00u);
  Click(*display, 85, 65);
  EXPECT_EQ(Inputs(*display, {f.get(), g.get(), tools.get()}), "down h, up h");
  dialog->Show(true);
  f->Raise(true);
  // g now lies over the dialog's place. The dialog's colour shows there only because raising f has
  // brought the dialog in front of g too.
  g->SetBounds({190, 50, 50, 50});
  Fill(*dialog, 0x00FF00);
  EXPECT_EQ(Pixel(210, 70), 0x00FF00u) << "a dialog comes along with its owner";
}

TEST_F(MemoryDisplay, GivesPopupsTheClicksElsewhere) {
  auto menu = display->MakeFrame({.kind = FrameKind::kPopup, .bounds = {200, 100, 50, 50}});
  menu->Show(true);
  // With the popup open, a click on the desktop goes to the popup, and one on f goes to f but
  // leaves g active. Once it is hidden, the desktop is nobody's again.
  Click(*display, 5, 5);
  Click(*display, 30, 50);
  EXPECT_EQ(Inputs(*display, {f.get(), g.get(), menu.get()}), "down h, up h, down f, up f") << "nothing is activated";
  menu->Show(false);
  Click(*display, 5, 5);
  EXPECT_EQ(Next(), "");

  display->Post({.kind = Input::kDown, .x = 150, .y = 130});  // on a menu strip, which opens the menu
  EXPECT_EQ(Next(), "down g");
  menu->Show(true);
  // The popup was opened while the mouse was down in g. The release goes to the popup under it,
  // not to the frame that got the press.
  display->Post({.kind = Input::kUp, .x = 210, .y = 110});
  EXPECT_EQ(Inputs(*display, {f.get(), g.get(), menu.get()}), "up h");
  menu->Show(false);
  Click(*display, 30, 50);
  EXPECT_EQ(Next(), "passive g, active f, down f, up f") << "the mouse is no longer the strip's";
}

TEST_F(MemoryDisplay, DropsTheInputOfDeadFrames) {
  Click(*display, 150, 130);
  // Runs within Next, without being returned itself, and destroys g halfway through the queue. The
  // second click and g's close box, both behind it, never come out.
  display->Post({.kind = Input::kCall, .call = [&] { g.reset(); }});
  Click(*display, 150, 130);
  display->Post({.kind = Input::kCloseBox, .frame = f.get()});
  Input input;
  EXPECT_TRUE(display->Next(input));
  EXPECT_EQ(input.frame, g.get());
  display->Post({.kind = Input::kCloseBox, .frame = g.get()});
  EXPECT_EQ(Next(), "up g, active f, closebox f") << "news come before what was posted for later";

  display->Post({.kind = Input::kDown, .x = 30, .y = 50});
  EXPECT_TRUE(display->Next(input));
  EXPECT_TRUE(display->Mouse().buttons);
  f.reset();
  EXPECT_FALSE(display->Mouse().buttons) << "nobody will tell of its release";
}
}  // namespace
}  // namespace qz
