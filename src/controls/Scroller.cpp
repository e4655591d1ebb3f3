#include "controls/Scroller.h"

#include <algorithm>

#include "runtime/backgroundTask.h"

namespace qz {
Scroller::Scroller(ScrollerDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds,
                   ControlProc kind, bool isLive)
    : OSControl(owner, tabPanelIndex, bounds, {.procID = kind}), delegate_(delegate), isLive_(isLive) {}

void Scroller::Report(int32_t before) {
  if (delegate_ && GetValue() != before) delegate_->ScrollerValueChanged(this, before, GetValue());
}
void Scroller::SetValue(int32_t value) {
  const int32_t before = GetValue();
  OSControl::SetValue(value);
  Report(before);
}
void Scroller::SetMinimum(int32_t minimum) {
  const int32_t before = GetValue();
  OSControl::SetMinimum(minimum);
  Report(before);
}
void Scroller::SetMaximum(int32_t maximum) {
  const int32_t before = GetValue();
  OSControl::SetMaximum(maximum);
  Report(before);
}
void Scroller::SetPageStep(int32_t step) {
  pageStep_ = step;
  SetControlData(getControlHandle(), kThumbPart, "page"_type, step);
}

void Scroller::Step(int64_t by) {
  SetValue(static_cast<int32_t>(std::clamp<int64_t>(GetValue() + by, INT32_MIN, INT32_MAX)));
}

// ---- The mouse ----

void Scroller::Press(int x, int y, int) {
  Hold hold(this);
  ControlRef control = getControlHandle();
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  const int part = TestControl(control, mouse);
  int32_t before = GetValue();
  const int64_t step = part == kUpPart         ? -int64_t{lineStep_}
                       : part == kDownPart     ? lineStep_
                       : part == kPageUpPart   ? -int64_t{pageStep_}
                       : part == kPageDownPart ? pageStep_
                                               : 0;
  auto act = [&](int) {
    StaveOffBusyCursor();
    if (!hold.IsClosing()) part == kThumbPart ? Report(before) : Step(step);
    if (hold.IsClosing()) HiliteControl(control, kDimmed);  // the handler has closed the window: that ends it
    before = GetValue();                                    // perhaps it has chosen another one
  };
  const bool isLive = isLive_ || part != kThumbPart;
  TrackControl(control, mouse, isLive ? ControlAction(act) : nullptr);
  if (!isLive && !hold.IsClosing()) Report(before);
}

bool Scroller::HandleMouseWheel(int, int, int dx, int dy) {
  const bool isVertical = Height() > Width();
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
