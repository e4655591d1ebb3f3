// Lets the user choose a colour: with the mouse, or by typing its digits.
#include "qzruntime/ui/ColorDialog.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>

#include "graphics/Graphics.h"
#include "platform/toolbox/Theme.h"
#include "ui/Dialog.h"
#include "ui/TextLine.h"
#include "ui/eventLayer.h"
#include "ui/words.h"

namespace qz {
namespace {
constexpr int kWidth = 380, kMargin = kDialogMargin, kPlane = 200, kGap = 12, kStrip = 20;

// Each from 0 to 1.
struct Tint {
  double hue = 0, strength = 0, light = 0;
};

// A grey has no hue, and black no strength: there the old ones stay.
Tint ToTint(uint32_t color, const Tint& before) {
  const double parts[] = {(color >> 16 & 255) / 255.0, (color >> 8 & 255) / 255.0, (color & 255) / 255.0};
  const double most = *std::ranges::max_element(parts), range = most - *std::ranges::min_element(parts);
  // Strength is the spread of the parts against the largest: 0x804040 has 128 and 64, so 0.5.
  // Black would divide by zero and takes the old strength.
  Tint tint{before.hue, most > 0 ? range / most : before.strength, most};
  if (range <= 0) return tint;
  // The largest part picks a third of the circle, and the other two place the hue around it,
  // counted in sixths. 0xFF8000 gives about 0.5, so hue 0.084; 0xFF0080 gives about -0.5, which
  // the next line turns into 5.5, so hue 0.916.
  const double turn = most == parts[0]   ? (parts[1] - parts[2]) / range
                      : most == parts[1] ? (parts[2] - parts[0]) / range + 2
                                         : (parts[0] - parts[1]) / range + 4;
  tint.hue = (turn < 0 ? turn + 6 : turn) / 6;
  return tint;
}
uint32_t ColorOf(const Tint& tint) {
  // Undoes ToTint for one part; the shifts 5, 3 and 1 set red, green and blue a third of a turn
  // apart. With hue 0, strength 1 and light 1, red has place 5, clamped to 0, and stays 255; green
  // and blue have places 3 and 1, clamped to 1, and drop to 0. Hue 1 wraps to the same red.
  auto part = [&](double shift) {
    const double place = std::fmod(shift + tint.hue * 6, 6);
    const double full = tint.light - tint.light * tint.strength * std::clamp(std::min(place, 4 - place), 0.0, 1.0);
    return static_cast<uint32_t>(std::lround(full * 255));
  };
  return part(5) << 16 | part(3) << 8 | part(1);
}

// A place in a rectangle, both from 0 to 1: the arrow keys move it, with Shift in larger steps, and so does the mouse
// as long as it is down. Outside it is at the edge.
class Pad : public SubPane {
 public:
  Pad(SubPane* owner, const Rect& bounds, std::function<void(double x, double y)> moved)
      : SubPane(owner, 0, bounds), moved_(std::move(moved)) {}
  // Neither calls moved_ nor redraws, so the window can call it while it handles moved_ without
  // starting over.
  void Show(double x, double y) { x_ = x, y_ = y; }
  double X() const { return Bounds().left + x_ * (Width() - 1); }
  double Y() const { return Bounds().top + y_ * (Height() - 1); }

  bool AcceptFocus() const override { return true; }
  void GainedFocus() override { InvalidatePane(); }
  void LostFocus() override { InvalidatePane(); }
  Rect UpdateBounds() const override {  // with the ring around it
    return RectAt(Bounds().left - kFocusRing, Bounds().top - kFocusRing, Width() + 2 * kFocusRing,
                  Height() + 2 * kFocusRing);
  }
  bool HandleClick(int x, int y, int) override {
    CaptureMouse(this);
    HandleMouseDrag(x, y);
    return true;
  }
  void HandleMouseDrag(int x, int y) override {
    MoveTo(double(x - Bounds().left) / (Width() - 1), double(y - Bounds().top) / (Height() - 1));
  }
  bool HandleKeyPress(char character, int, int modifiers) override {
    using namespace keychar;
    const double step = modifiers & kShiftKey ? 0.1 : 0.01;
    const int h = (character == kRight) - (character == kLeft), v = (character == kDown) - (character == kUp);
    if (h || v) MoveTo(x_ + h * step, y_ + v * step);
    return h || v;
  }

 private:
  // Leaves x_ and y_ alone: the owner works out the new tint and calls Show with the place that
  // results. That is how the hue strip keeps its mark in the middle, however far the mouse strays
  // sideways.
  void MoveTo(double x, double y) { moved_(std::clamp(x, 0.0, 1.0), std::clamp(y, 0.0, 1.0)); }
  const std::function<void(double, double)> moved_;
  double x_ = 0.5, y_ = 0.5;
};

// Keeps three forms of one colour in step: tint_ for the marks, color_ for the answer, and the
// typed digits. A moved mark goes through Choose, typing through ReadDigits. tint_ is kept beside
// color_ because a grey or black color_ no longer tells the hue.
class ColorWindow final : public Dialog {
 public:
  ColorWindow(uint32_t color, const string& prompt, int promptHeight)
      : Dialog(nullptr, Localized("Choose a Color"), kWidth, HeightWith(promptHeight)),
        prompt_(prompt),
        promptPlace_(RectAt(kMargin, kMargin, kWidth - 2 * kMargin, promptHeight)),
        plane_(RectAt(kMargin, kMargin + (promptHeight ? promptHeight + kGap : 0), kPlane, kPlane)),
        strip_(RectAt(plane_.right + kGap, plane_.top, kStrip, kPlane)),
        sample_(RectAt(strip_.right + kGap, plane_.top, kWidth - kMargin - strip_.right - kGap, 56)),
        before_(color),
        color_(color),
        tint_(ToTint(color, {})) {
    strengthAndLight_ = new Pad(this, plane_, [this](double x, double y) { Choose({tint_.hue, x, 1 - y}); });
    hue_ = new Pad(this, strip_, [this](double, double y) { Choose({y, tint_.strength, tint_.light}); });
    digits_ = new TextLine(this, RectAt(sample_.left, sample_.bottom + kGap, sample_.right - sample_.left, 24));
    digits_->changed = [this] { ReadDigits(); };
    // Must come before ShowTint, which uses the action_ button made here.
    AddAnswers(Localized("OK"), [this] { Confirm(); });
    ShowTint();
    ShowDigits();
    digits_->SelectAll();
    NoteFocus(digits_);
  }

  uint32_t Color() const { return color_; }

  void Redraw(Graphics& graphics) override {
    graphics.RGBForeColor(GetThemeTextColor(1));
    graphics.TextFont(DialogFont());
    graphics.DrawWrapText(prompt_, promptPlace_, Graphics::Alignment::kLeft);
    // What it was above, what it will be below.
    Rect half = sample_;
    half.bottom = ToCoordinate((sample_.top + sample_.bottom) / 2);
    graphics.RGBForeColor(ToRGBColor(before_));
    graphics.FillRect(half);
    std::swap(half.top, half.bottom), half.bottom = sample_.bottom;
    graphics.RGBForeColor(ToRGBColor(color_));
    graphics.FillRect(half);
    if (!graphics.BeginDrawing()) return;
    DrawThemeColorPlane(plane_, tint_.hue);
    DrawThemeHueStrip(strip_);
    for (const Pad* pad : {strengthAndLight_, hue_}) {
      if (GetFocusPane() == pad) DrawThemeFocusRing(pad->Bounds());
      constexpr int kMark = 14;
      const Rect place = RectAt(std::lround(pad->X()) - kMark / 2, std::lround(pad->Y()) - kMark / 2, kMark, kMark);
      DrawThemeColorMark(place, pad == hue_ ? ColorOf({tint_.hue, 1, 1}) : color_);
    }
  }

 private:
  static int HeightWith(int promptHeight) {
    // Repeats the sum that places plane_, so the two must change together. The buttons are placed
    // from the bottom edge, and the 20 keeps them off the plane.
    return kMargin + (promptHeight ? promptHeight + kGap : 0) + kPlane + 20 + kDialogButtonHeight + kMargin;
  }
  void Choose(const Tint& tint) {
    tint_ = tint;
    color_ = ColorOf(tint);
    ShowDigits();
    ShowTint();
  }
  // Doesn't touch the digits, so typing isn't rewritten while it goes on. Enabling the button
  // undoes what unfinished digits did, also when the user turns to a mark instead of completing
  // them.
  void ShowTint() {
    strengthAndLight_->Show(tint_.strength, 1 - tint_.light);
    hue_->Show(0.5, tint_.hue);
    action_->EnablePane(true);
    InvalidatePane();
  }
  void ShowDigits() {
    char digits[8];
    snprintf(digits, sizeof digits, "#%06X", color_ & 0xFFFFFF);
    digits_->SetText(string(digits, kASCII));
  }
  void ReadDigits() {
    std::string typed(digits_->Text().Bytes());
    std::erase_if(typed, [](char each) { return each == '#' || each == ' '; });
    // Six digits must be left once # and spaces are gone: "#FF 80 00" passes, "#F80" doesn't. This
    // also keeps stoul from throwing. Until it passes, color_ holds the last good colour.
    const bool isColor = typed.size() == 6 && typed.find_first_not_of("0123456789abcdefABCDEF") == typed.npos;
    if (!isColor) return action_->EnablePane(false);
    color_ = static_cast<uint32_t>(std::stoul(typed, nullptr, 16));
    tint_ = ToTint(color_, tint_);
    ShowTint();
  }

  const string prompt_;
  // The order matters, as members are initialised in it: strip_ is placed from plane_, and sample_
  // from both.
  const Rect promptPlace_, plane_, strip_, sample_;
  const uint32_t before_;
  uint32_t color_;
  Tint tint_;
  TextLine* digits_ = nullptr;
  Pad *strengthAndLight_ = nullptr, *hue_ = nullptr;
};
}  // namespace

// Writes to color and answers 1 only after a confirmed choice; otherwise color stays as it was.
// The top byte is masked off first, so a confirmed colour comes back without it.
QZ_EXPORT uint8_t selectColor(uint32_t* color, stringStorage* prompt) {
  if (!color || !Dialog::CanAsk()) return 0;
  const string text(prompt);
  const int height = std::min(DialogTextHeight(text, kWidth - 2 * kMargin), 200);
  auto* window = new ColorWindow(*color & 0xFFFFFF, text, height);
  // Run closes the window before it returns, and Color() is read after that.
  const Hold hold(window);
  if (window->Run() != Dialog::kConfirmed) return 0;
  *color = window->Color();
  return 1;
}
}  // namespace qz
