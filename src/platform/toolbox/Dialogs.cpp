#include "platform/toolbox/Dialogs.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "platform/display/Display.h"
#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/AppleEvents.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/TextBlock.h"
#include "platform/toolbox/Theme.h"
#include "platform/wait.h"

namespace qz {
int (*answerAlerts)(std::string_view, std::string_view);

namespace {
constexpr int kMargin = 24, kSign = 48, kGap = 16, kTextWidth = 380;
constexpr int kButtonHeight = 22, kLeastButton = 84, kBetweenButtons = 12, kBetweenTexts = 8;

TextStyle StyleOf(int16_t size) { return {.size = IntToFixed(size), .color = GetThemeTextColor(1)}; }

std::optional<ThemeSign> SignOf(AlertType type) {
  constexpr ThemeSign kSigns[] = {ThemeSign::kStop, ThemeSign::kNote, ThemeSign::kCaution};
  return type == AlertType::kPlain ? std::nullopt : std::optional(kSigns[static_cast<size_t>(type)]);
}

class Alert {
 public:
  Alert(AlertType type, std::string_view message, std::string_view explanation, const AlertButtons& buttons);
  int Run();

 private:
  struct Button {
    const char* label;
    Rect bounds;
  };
  bool Take(const SystemEvent& event);  // false: it isn't for the alert
  int ButtonAt(const SystemEvent& event) const;
  void Draw();
  void Press(int button);  // shows it pressed; 0: none
  void TakeKey(char key);

  const std::optional<ThemeSign> sign_;
  const TextBlock message_, explanation_;
  std::vector<Button> buttons_;  // the first one is at the right
  std::unique_ptr<Frame> frame_;
  int width_ = 0, height_ = 0;
  int byKey_;                   // the button that has the keys
  int pressed_ = 0, held_ = 0;  // as it looks; on which the mouse went down
  std::optional<int> answer_;
  const Clock::Span begun_ = Clock::Now();
};

Alert::Alert(AlertType type, std::string_view message, std::string_view explanation, const AlertButtons& buttons)
    : sign_(SignOf(type)),
      message_(message, StyleOf(kSystemFontSize), kTextWidth),
      explanation_(explanation, StyleOf(kSmallSystemFontSize), kTextWidth),
      byKey_(buttons.byReturn) {
  const Box screen = TheDisplay().Screens()[0].usable;
  int textHeight = message_.Height() + (explanation_.Height() ? kBetweenTexts + explanation_.Height() : 0);
  // Of a text that is too long for the screen the end is missing, but not the buttons.
  textHeight = std::clamp(textHeight, kSign, std::max(kSign, screen.height - 150));
  width_ = kMargin + kSign + kGap + kTextWidth + kMargin;
  height_ = kMargin + textHeight + 20 + kButtonHeight + 20;
  int right = width_ - kMargin;
  for (const char* label : {buttons.first, buttons.second}) {
    if (!label) continue;
    const int width = std::max(theme::LabelWidth(label, kThemeLabel) + 28, kLeastButton);
    buttons_.push_back({label, RectAt(right - width, height_ - 20 - kButtonHeight, width, kButtonHeight)});
    right -= width + kBetweenButtons;
  }
  frame_ = TheDisplay().MakeFrame(
      {.kind = FrameKind::kDialog,
       .bounds = {screen.x + (screen.width - width_) / 2, screen.y + (screen.height - height_) / 4, width_, height_},
       .closeBox = false,
       .zoomBox = false,
       .collapseBox = false,
       .sizable = false});
}

void Alert::Draw() {
  const GrafPtr before = PortInUse();
  {
    GrafPort port(frame_->Pixels(), {0, 0, ToCoordinate(height_), ToCoordinate(width_)});
    SetPort(&port);
    RGBBackColor(GetThemeBrushColor(1));
    EraseRect(port.Bounds());
    if (sign_) DrawThemeSign(*sign_, kMargin, kMargin, kSign, kSign);
    const int x = kMargin + kSign + kGap;
    port.SetClip(Region({0, 0, ToCoordinate(buttons_[0].bounds.top - 12), ToCoordinate(width_)}));
    message_.Draw(x, kMargin);
    explanation_.Draw(x, kMargin + message_.Height() + kBetweenTexts);
    port.SetClip(Region(kEverywhere));
    for (int i = 0; i < std::ssize(buttons_); ++i) {
      const Button& each = buttons_[static_cast<size_t>(i)];
      DrawThemeButton(each.bounds, each.label,
                      {.pressed = pressed_ == i + 1, .isDefault = byKey_ == i + 1, .focused = byKey_ == i + 1});
    }
  }
  SetPort(before);
  frame_->Present(nullptr);
}

void Alert::Press(int button) {
  if (std::exchange(pressed_, button) != button) Draw();
}

int Alert::ButtonAt(const SystemEvent& event) const {
  const Point at = event.Get<Point>("mloc"_type).value_or(Point{});
  const Box place = frame_->Bounds();
  for (int i = 0; i < std::ssize(buttons_); ++i)
    if (PtInRect({ToCoordinate(at.v - place.y), ToCoordinate(at.h - place.x)}, buttons_[static_cast<size_t>(i)].bounds))
      return i + 1;
  return 0;
}

bool Alert::Take(const SystemEvent& event) {
  if (event.Get<Frame*>("fram"_type).value_or(nullptr) != frame_.get()) {
    // The others hear neither of the mouse nor of keys until this is answered. What came before still waits for them.
    if (event.time < begun_) return false;
    const OSType eventClass = event.type.eventClass;
    return eventClass == "mous"_type || eventClass == "keyb"_type || eventClass == "text"_type;
  }
  if (event.type.eventClass == "mous"_type) {
    const int under = ButtonAt(event);
    if (event.Is(kMousePressed)) held_ = under;
    if (event.Is(kMouseReleased) && held_ && held_ == under) answer_ = held_;
    if (event.Is(kMouseReleased)) held_ = 0;
    Press(held_ == under ? held_ : 0);
  } else if (event.Is(kKeyPressed)) {
    TakeKey(event.Get<char>("kchr"_type).value_or(0));
  } else if (event.Is(kWindowCloseBox)) {
    answer_ = 0;
  }
  return true;
}

// As in other messages.
void Alert::TakeKey(char key) {
  using namespace keychar;
  if (key == ' ' || key == kReturn || key == kEnter) answer_ = byKey_;
  if (key != kTab && (key < kLeft || key > kDown)) return;
  byKey_ = std::ssize(buttons_) - byKey_ + 1;  // there are two at most
  Draw();
}

int Alert::Run() {
  Draw();
  frame_->Show(true);
  std::vector<EventRef> others;
  while (!answer_ && MayInputCome() && !IsQuitPosted())
    if (EventRef event = ReceiveNextEvent(kForever); event && !Take(*event)) others.push_back(std::move(event));
  frame_.reset();
  ReturnEvents(std::move(others));
  return answer_.value_or(0);
}
}  // namespace

static bool opensDisplay;
void LetAlertsOpenDisplay() { opensDisplay = true; }

int StandardAlert(AlertType type, std::string_view message, std::string_view explanation, const AlertButtons& buttons) {
  if (answerAlerts) return answerAlerts(message, explanation);
  static bool isShown;  // what fails while one is shown can't be shown too
  if (isShown || !(opensDisplay ? FindDisplay() : OpenedDisplay())) return 0;
  isShown = true;
  const int answer = Alert(type, message, explanation, buttons).Run();
  isShown = false;
  return answer;
}

void SysBeep() {
  if (Display* display = OpenedDisplay()) display->Beep();
}
}  // namespace qz
