/*
 * Turns clicks, drags and the wheel into values of a scroll bar or slider, and tells a delegate of
 * the changes. The setters and the mouse's paths end in Report, which compares the value with the
 * one last told, so the same value isn't told twice running.
 */
#include "controls/Scroller.h"

#include <algorithm>
#include <utility>

#include "runtime/backgroundTask.h"

namespace qz {
Scroller::Scroller(ScrollerDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds,
                   ControlProc kind, bool isLive)
    : OSControl(owner, tabPanelIndex, bounds, {.procID = kind}), delegate_(delegate), isLive_(isLive) {}

// The new value is noted before the delegate hears of it, so a SetValue from within that call
// compares with the right one.
void Scroller::Report() {
  const int32_t now = GetValue(), before = std::exchange(told_, now);
  if (delegate_ && now != before) delegate_->ScrollerValueChanged(this, before, now);
}
void Scroller::SetValue(int32_t value) {
  OSControl::SetValue(value);
  Report();
}
void Scroller::SetMinimum(int32_t minimum) {
  OSControl::SetMinimum(minimum);
  Report();
}
// A narrower range can move the value: with 70, a maximum of 60 reports 60.
void Scroller::SetMaximum(int32_t maximum) {
  OSControl::SetMaximum(maximum);
  Report();
}
void Scroller::SetPageStep(int32_t step) {
  pageStep_ = step;
  SetControlData(getControlHandle(), kThumbPart, "page"_type, step);
}

void Scroller::Step(int64_t by) {
  // In 64 bits, since the value and a step can add up to more than 32 hold.
  SetValue(static_cast<int32_t>(std::clamp<int64_t>(GetValue() + by, INT32_MIN, INT32_MAX)));
}

// ---- The mouse ----

void Scroller::Press(int x, int y, int) {
  Hold hold(this);
  ControlRef control = getControlHandle();
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  const int part = TestControl(control, mouse);
  const int64_t step = part == kUpPart         ? -int64_t{lineStep_}
                       : part == kDownPart     ? lineStep_
                       : part == kPageUpPart   ? -int64_t{pageStep_}
                       : part == kPageDownPart ? pageStep_
                                               : 0;
  // Called again and again while the button is held. TrackControl itself moves the thumb, so there
  // only the value is reported.
  auto act = [&](int) {
    StaveOffBusyCursor();
    if (!hold.IsClosing()) part == kThumbPart ? Report() : Step(step);
    if (hold.IsClosing()) HiliteControl(control, kDimmed);  // the handler has closed the window: that ends it
  };
  const bool isLive = isLive_ || part != kThumbPart;
  TrackControl(control, mouse, isLive ? ControlAction(act) : nullptr);
  if (!isLive && !hold.IsClosing()) Report();
}

bool Scroller::HandleMouseWheel(int, int, int dx, int dy) {
  const bool isVertical = Height() > Width();
  // With a line step of 5, a dy of -1 takes an upright slider from 40 to 45, but an upright scroll
  // bar to 35.
  const bool isUpwards = isVertical && GetControlProc(getControlHandle()) == kSliderProc;
  const int lines = isVertical ? dy : dx;
  if (lines) Step((isUpwards ? -int64_t{lines} : lines) * lineStep_);  // the thumb goes where the wheel does
  return lines != 0;
}

// ---- Making one ----

Scroller* newScroller(ScrollerDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds,
                      bool isLive) {
  return new Scroller(delegate, owner, tabPanelIndex, bounds, kScrollBarProc, isLive);
}
Scroller* newSlider(ScrollerDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds,
                    bool isLive) {
  return new Scroller(delegate, owner, tabPanelIndex, bounds, kSliderProc, isLive);
}
}  // namespace qz
