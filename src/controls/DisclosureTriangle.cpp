#include "controls/DisclosureTriangle.h"

#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"
#include "platform/wait.h"
#include "qzruntime/controls/ThreedControl.h"

namespace qz {
namespace {
constexpr int kOpen = 4;  // steps from closed to open
constexpr Clock::Span kBetweenSteps = std::chrono::milliseconds(33);
}  // namespace

DisclosureTriangle::DisclosureTriangle(bool onDemand, SubPane* container, int32_t tabPanelIndex, const Rect& bounds)
    : SubPane(container, tabPanelIndex, bounds),
      onDemand_(onDemand),
      control_(RuntimeThreed() ? nullptr : NewControl({.procID = kTriangleProc})) {
  if (!onDemand) InvalidatePane();
}
DisclosureTriangle::~DisclosureTriangle() {
  if (control_) DisposeControl(control_);
}

void DisclosureTriangle::Redraw(Graphics& graphics) {
  if (!onDemand_) drawTriangle(graphics, Bounds(), value_);
}

void DisclosureTriangle::drawTriangle(Graphics& graphics, const Rect& place, int32_t value, bool isOnAccent) {
  const bool isBusy = place == busyPlace_;
  const int step = (isBusy ? step_ : std::nullopt).value_or(value ? kOpen : 0);
  if (!control_) return DrawThreedTriangle(graphics, place, step);
  if (!graphics.BeginDrawing()) return;
  const Place origin = graphics.State().origin;
  SetControlBounds(control_, OffsetRect(place, -origin.h, -origin.v));
  SetControlData(control_, kButtonPart, "turn"_type, std::optional(step / double{kOpen}));
  SetControlData(control_, kButtonPart, "accn"_type, isOnAccent);
  HiliteControl(control_, !IsEnabled() ? kDimmed : isBusy && isPressed_ ? kButtonPart : kNoPart);
  DrawControlInCurrentPort(control_);
}

void DisclosureTriangle::Show(const Rect& place, bool isPressed, std::optional<int> step) {
  busyPlace_ = place;
  isPressed_ = isPressed;
  step_ = step;
  InvalidatePaneRect(place);
  Refresh();
}

bool DisclosureTriangle::handleTriangleClick(Point mouse, const Rect& place, int32_t value, bool& hasChanged) {
  hasChanged = false;
  if (!IsEnabled() || !PtInRect(mouse, place)) return false;
  Hold hold(this);
  const int toggled = value ? 0 : kOpen;
  bool isOver = true, isShownPressed = false;
  HeldMouse held;
  do {
    if (isOver != isShownPressed) {
      // The older look turns it at once.
      Show(place, isOver, !control_ && isOver ? std::optional(toggled) : std::nullopt);
      isShownPressed = isOver;
    }
    if (hold.IsClosing()) return true;
    const bool isDown = held.IsDown();
    if (hold.IsClosing()) return true;
    isOver = PtInRect(ToLocal(held.Place()), place);
    if (!isDown) break;
  } while (true);
  hasChanged = isOver;
  if (!control_ && isOver) value_ = toggled;
  Show({}, false, std::nullopt);
  InvalidatePaneRect(place);
  return isOver || !control_;
}

void DisclosureTriangle::animateChange(const Rect& place, int32_t newValue) {
  Hold hold(this);
  const Clock::Span start = Clock::Now();
  for (int step = 1; step <= kOpen && !hold.IsClosing(); ++step) {
    if (step > 1) SleepUntil(start + (step - 1) * kBetweenSteps);
    Show(place, false, newValue ? step : kOpen - step);
  }
  if (!hold.IsClosing()) Show({}, false, std::nullopt);
}
}  // namespace qz
