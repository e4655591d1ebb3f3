// A window with text in several scripts, a picture behind a soft mask, and a button that follows the mouse. The third
// click closes it.
//
//   greetings                                                     on the screen
//   QZ_DISPLAY=memory greetings seen.png 60,190 220,160 300,60    in memory: it clicks by itself at these places
//
// The file shows the window as the third click found it.
#include <cstdio>

#include "platform/drawing/Port.h"
#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/TextLayout.h"
#include "platform/toolbox/Theme.h"
#include "platform/wait.h"
#include "player/screenshot.h"

namespace {
using namespace qz;

constexpr int16_t kWidth = 400, kHeight = 240;

// The sun over the sea, which fades out towards its edges.
struct Picture {
  // Members are destroyed last to first, so the image goes before the worlds it was made from.
  GWorld colors, mask;
  CGImageRef image;  // of both
};

Picture MakePicture() {
  constexpr Rect kAll{0, 0, 600, 800};
  GWorld colors = NewGWorld(32, kAll), mask = NewGWorld(32, kAll);
  SetPort(colors.get());
  RGBForeColor({0xFFFF, 0xC000, 0x6000});
  FillRect(kAll);
  RGBForeColor({0xE000, 0x4000, 0x2000});
  FillOval({150, 250, 450, 550});
  RGBForeColor({0x2000, 0x4000, 0x8000});
  FillRect({350, 0, 600, 800});
  SetPort(mask.get());
  // Each oval lies on the one before and is a point smaller on every side, from white at the edge
  // to black in the middle. The last, at inset 255, is still 290 wide and 90 high.
  for (int16_t inset = 0; inset < 256; ++inset) {  // black shows the picture
    // Repeats one grey value in all three colours: inset 100 gives 155, which is 0x9B9B9B.
    RGBForeColor(ToRGBColor(0x010101 * (255u - inset)));
    FillOval({inset, inset, static_cast<int16_t>(600 - inset), static_cast<int16_t>(800 - inset)});
  }
  CGImageRef image = CreateCGImageForWorld(colors.get(), mask.get());
  return {std::move(colors), std::move(mask), std::move(image)};
}

class Greetings {
 public:
  // Draws before the frame is shown, so that the window never appears empty.
  Greetings() {
    port_.SetSurface(frame_->Pixels(), 0, 0, kWidth, kHeight);
    // Holds this, so the object has to stay where it was made.
    port_.show = [this](const Region& part) { frame_->Present(ToCairo(part)); };
    Draw();
    frame_->Show(true);
  }

  const Frame& frame() const { return *frame_; }
  int Clicks() const { return clicks_; }

  void Take(const Input& input) {
    const bool isDown = input.kind == Input::kDown, isUp = input.kind == Input::kUp;
    if (input.frame != frame_.get() || !(isDown || isUp || input.kind == Input::kMove)) return;
    // A move leaves it alone, so the button stays pressed while it is dragged.
    if (isDown || isUp) isPressed_ = isDown;
    // Counts when the button goes down. The third press therefore ends the loop in main before its
    // release is taken, and the saved window shows the button pressed.
    clicks_ += isDown;
    // Input comes in screen coordinates: 160, 290 with the window at 100, 100 is 60, 190 inside
    // it.
    x_ = input.x - frame_->Bounds().x;
    y_ = input.y - frame_->Bounds().y;
    Draw();
  }

 private:
  void Draw() {
    SetPort(&port_);
    // All is drawn anew each time, which also removes the button from its former place.
    EraseRect(port_.Bounds());
    if (CGContext context = CreateCGContextForPort(&port_))
      CGContextDrawImage(context.get(), {170, 40, 220, 165}, picture_.image);

    int line = 0;
    for (const char16_t* greeting :
         {u"Good morning", u"Καλημέρα", u"Доброе утро", u"בוקר טוב", u"صباح الخير", u"早上好"}) {
      TextLayout layout;
      layout.SetText(greeting);
      TextRange all{0, static_cast<uint32_t>(layout.Text().size())};
      layout.SetRunStyle(all, {.size = IntToFixed(18)});
      // Six lines, 32 apart, from 40 down to 200.
      layout.DrawText(nullptr, all, IntToFixed(20), IntToFixed(40 + 32 * line++));
    }

    std::string label = clicks_ ? std::to_string(clicks_) + " of 3" : "Click me";
    // The button is 90 by 24 with the mouse at its centre: for 60, 190 it begins at 15, 178.
    auto left = static_cast<int16_t>(x_ - 45), top = static_cast<int16_t>(y_ - 12);
    DrawThemeButton({top, left, static_cast<int16_t>(top + 24), static_cast<int16_t>(left + 90)}, label,
                    {.pressed = isPressed_, .isDefault = true});
    QDFlushPortBuffer(&port_);
  }

  // Declared before the port, which draws into its pixels, so it is made first and destroyed last.
  std::unique_ptr<Frame> frame_ =
      TheDisplay().MakeFrame({.bounds = {100, 100, kWidth, kHeight}, .title = "Greetings", .sizable = false});
  GrafPort port_;
  Picture picture_ = MakePicture();
  int x_ = 200, y_ = 120, clicks_ = 0;
  bool isPressed_ = false;
};
}  // namespace

int main(int count, char** arguments) {
  Greetings window;
  const Box place = window.frame().Bounds();
  // All clicks are queued before the loop starts. Places begin at the second argument, and the
  // first one that is not two numbers with a comma ends them.
  for (int i = 2, x, y; i < count && sscanf(arguments[i], "%d,%d", &x, &y) == 2; ++i)
    for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp})
      TheDisplay().Post({.kind = kind, .x = place.x + x, .y = place.y + y});

  Input input;
  while (window.Clicks() < 3) {
    if (TheDisplay().Next(input)) {
      // Closing the window early counts as success, but saves no picture.
      if (input.kind == Input::kCloseBox) return 0;
      window.Take(input);
    } else {
      // Without this, too few places on the command line would leave the program waiting for ever.
      // The picture is still saved.
      if (!TheDisplay().IsAttended()) break;  // nobody will click any more
      WaitUntil(kForever);
    }
  }
  // Without a file name nothing is saved and the result is 0; otherwise it depends on the saving.
  return count < 2 || SaveScreenshot(TheDisplay(), window.frame().Bounds(), arguments[1]) ? 0 : 1;
}
