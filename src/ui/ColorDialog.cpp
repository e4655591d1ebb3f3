// Lets the user choose a colour: with the mouse, or by typing its digits.
#include "qzruntime/ui/ColorDialog.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>

#include "controls/PushButton.h"
#include "graphics/Graphics.h"
#include "platform/toolbox/Theme.h"
#include "ui/Dialog.h"
#include "ui/TextLine.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr int kWidth = 380, kMargin = 20, kPlane = 200, kGap = 12, kStrip = 20, kButtonHeight = 22, kButton = 84;

// Each from 0 to 1.
struct Tint {
  double hue = 0, strength = 0, light = 0;
};

// A grey has no hue, and black no strength: there the old ones stay.
Tint ToTint(uint32_t color, const Tint& before) {
  const double parts[] = {(color >> 16 & 255) / 255.0, (color >> 8 & 255) / 255.0, (color & 255) / 255.0};
  const double most = *std::ranges::max_element(parts), range = most - *std::ranges::min_element(parts);
  Tint tint{before.hue, most > 0 ? range / most : before.strength, most};
  if (range <= 0) return tint;
  const double turn = most == parts[0]   ? (parts[1] - parts[2]) / range
                      : most == parts[1] ? (parts[2] - parts[0]) / range + 2
                                         : (parts[0] - parts[1]) / range + 4;
  tint.hue = (turn < 0 ? turn + 6 : turn) / 6;
  return tint;
}
uint32_t ColorOf(const Tint& tint) {
  auto part = [&](double shift) {
    const double place = std::fmod(shift + tint.hue * 6, 6);
    const double full = tint.light - tint.light * tint.strength * std::clamp(std::min(place, 4 - place), 0.0, 1.0);
    return static_cast<uint32_t>(std::lround(full * 255));
  };
  return part(5) << 16 | part(3) << 8 | part(1);
}

// Follows the mouse as long as it is down, also outside: then the place is at the edge. Both from 0 to 1.
class Pad : public SubPane {
 public:
  Pad(SubPane* owner, const Rect& bounds, std::function<void(double x, double y)> moved)
      : SubPane(owner, 0, bounds), moved_(std::move(moved)) {}
  bool HandleClick(int x, int y, int) override {
    CaptureMouse(this);
    Follow(x, y);
    return true;
  }
  void HandleMouseDrag(int x, int y) override { Follow(x, y); }

 private:
  void Follow(int x, int y) {
    auto part = [](int at, int from, int to) { return std::clamp(double(at - from) / (to - from - 1), 0.0, 1.0); };
    moved_(part(x, Bounds().left, Bounds().right), part(y, Bounds().top, Bounds().bottom));
  }
  const std::function<void(double, double)> moved_;
};

class ColorWindow final : public Dialog, private PushButtonDelegate {
 public:
  ColorWindow(uint32_t color, const string& prompt, int promptHeight)
      : Dialog(nullptr, "Choose a Color", kWidth, HeightWith(promptHeight)),
        prompt_(prompt),
        promptPlace_(RectAt(kMargin, kMargin, kWidth - 2 * kMargin, promptHeight)),
        plane_(RectAt(kMargin, kMargin + (promptHeight ? promptHeight + kGap : 0), kPlane, kPlane)),
        strip_(RectAt(plane_.right + kGap, plane_.top, kStrip, kPlane)),
        sample_(RectAt(strip_.right + kGap, plane_.top, kWidth - kMargin - strip_.right - kGap, 56)),
        before_(color),
        color_(color),
        tint_(ToTint(color, {})) {
    new Pad(this, plane_, [this](double x, double y) { Choose({tint_.hue, x, 1 - y}); });
    new Pad(this, strip_, [this](double, double y) { Choose({y, tint_.strength, tint_.light}); });
    digits_ = new TextLine(this, RectAt(sample_.left, sample_.bottom + kGap, sample_.right - sample_.left, 24));
    digits_->changed = [this] { ReadDigits(); };
    ShowDigits();
    digits_->SelectAll();
    const int top = plane_.bottom + 20;
    ok_ = newPushButton(this, DialogFont(), this, 0, RectAt(kWidth - kMargin - kButton, top, kButton, kButtonHeight),
                        "OK");
    ok_->setDefault(true);
    cancel_ = newPushButton(this, DialogFont(), this, 0,
                            RectAt(kWidth - kMargin - 2 * kButton - kGap, top, kButton, kButtonHeight), "Cancel");
    cancel_->setCancel(true);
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
    constexpr int kMark = 14;
    DrawThemeColorPlane(plane_, tint_.hue);
    DrawThemeHueStrip(strip_);
    auto mark = [&](double h, double v, uint32_t color) {
      DrawThemeColorMark(RectAt(std::lround(h) - kMark / 2, std::lround(v) - kMark / 2, kMark, kMark), color);
    };
    mark(plane_.left + tint_.strength * (kPlane - 1), plane_.top + (1 - tint_.light) * (kPlane - 1), color_);
    mark((strip_.left + strip_.right) / 2.0, strip_.top + tint_.hue * (kPlane - 1), ColorOf({tint_.hue, 1, 1}));
  }

 private:
  static int HeightWith(int promptHeight) {
    return kMargin + (promptHeight ? promptHeight + kGap : 0) + kPlane + 20 + kButtonHeight + kMargin;
  }
  void Choose(const Tint& tint) {
    tint_ = tint;
    color_ = ColorOf(tint);
    ShowDigits();
    ok_->EnablePane(true);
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
    const bool isColor = typed.size() == 6 && typed.find_first_not_of("0123456789abcdefABCDEF") == typed.npos;
    ok_->EnablePane(isColor);
    if (!isColor) return;
    color_ = static_cast<uint32_t>(std::stoul(typed, nullptr, 16));
    tint_ = ToTint(color_, tint_);
    InvalidatePane();
  }
  void PushButtonClicked(PushButton* button) override { button == ok_ ? Confirm() : Cancel(); }

  const string prompt_;
  const Rect promptPlace_, plane_, strip_, sample_;
  const uint32_t before_;
  uint32_t color_;
  Tint tint_;
  TextLine* digits_ = nullptr;
  PushButton *ok_ = nullptr, *cancel_ = nullptr;
};
}  // namespace

QZ_EXPORT uint8_t selectColor(uint32_t* color, stringStorage* prompt) {
  if (!color || !Dialog::CanAsk()) return 0;
  const string text(prompt);
  const int height = std::min(DialogTextHeight(text, kWidth - 2 * kMargin), 200);
  auto* window = new ColorWindow(*color & 0xFFFFFF, text, height);
  const Hold hold(window);
  if (window->Run() != Dialog::kConfirmed) return 0;
  *color = window->Color();
  return 1;
}
}  // namespace qz
