#include "controls/PushButton.h"

#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"
#include "platform/wait.h"
#include "qzruntime/controls/ThreedControl.h"

namespace qz {
PushButton::PushButton(PushButtonDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                       const Rect& bounds, const string& caption)
    : OSControl(owner, tabPanelIndex, bounds, {.procID = kPushButtonProc}, caption, font), delegate_(delegate) {}

void PushButton::setDefault(bool isDefault) {
  isDefault_ = isDefault;
  SetControlData(getControlHandle(), kButtonPart, "dflt"_type, isDefault);
}

void PushButton::PressButton() {
  constexpr Clock::Span kShownPressed = std::chrono::milliseconds(100);
  if (!IsEnabled()) return;
  Hold hold(this);
  const Clock::Span until = Clock::Now() + kShownPressed;
  HiliteControl(getControlHandle(), kButtonPart);
  Refresh();
  SleepUntil(until);
  UpdateControlState();
  Refresh();
  if (!hold.IsClosing()) Clicked();
}

void PushButton::Clicked() {
  const Hold hold(this);
  RefreshPane();  // it has been released
  if (delegate_ && !hold.IsClosing()) delegate_->PushButtonClicked(this);
}

// ---- The older look ----

Rect PushButton::UpdateBounds() const {  // with the ring around a default button
  constexpr int kRing = 4;
  const Rect& inner = Bounds();
  if (!RuntimeThreed()) return inner;
  return {ToCoordinate(inner.top - kRing), ToCoordinate(inner.left - kRing), ToCoordinate(inner.bottom + kRing),
          ToCoordinate(inner.right + kRing)};
}

void PushButton::Redraw(Graphics& graphics) {
  if (!RuntimeThreed()) return OSControl::Redraw(graphics);
  const DrawingState before = graphics.State();
  DrawThreedButton(graphics, Bounds(), {.pressed = IsPressed(), .isDefault = isDefault_, .enabled = IsEnabled()});
  graphics.RGBForeColor(ToRGBColor(IsPressed() ? 0xFFFFFF : IsEnabled() ? 0 : 0x888888));
  DrawTitle(graphics, Bounds(), true);
  graphics.SetState(before);
}

PushButton* newPushButton(PushButtonDelegate* delegate, const FontStructure& font, SubPane* owner,
                          int32_t tabPanelIndex, const Rect& bounds, const string& caption) {
  return new PushButton(delegate, font, owner, tabPanelIndex, bounds, caption);
}
}  // namespace qz
