// Scroll bars and sliders, as windows and other controls see them. The language's classes are RuntimeScrollBar.h.
//
//   struct List : ScrollerDelegate {
//     void ScrollerValueChanged(Scroller*, int32_t, int32_t first) override { ... }
//   };
//   Scroller* bar = newScroller(&list, pane, 0, bounds, true);
//   bar->SetMaximum(rows - shown);
//   bar->SetPageStep(shown);
//
// What is taller than wide is vertical: a scroll bar then grows downwards, a slider upwards. It never takes the keys.
#pragma once
#include "controls/OSControl.h"

namespace qz {
class Scroller;

// Hears what becomes of a scroller, which it may change or close.
class ScrollerDelegate {
 public:
  virtual void ScrollerValueChanged(Scroller*, int32_t /*before*/, int32_t /*now*/) {}

 protected:
  ~ScrollerDelegate() = default;
};

class Scroller final : public OSControl {
 public:
  Scroller(ScrollerDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds, ControlProc kind,
           bool isLive);

  // These tell the delegate when the value has changed. It lies within the range, 0 to 1 at first.
  void SetValue(int32_t value) override;
  void SetMinimum(int32_t minimum) override;
  void SetMaximum(int32_t maximum) override;

  int32_t GetLineStep() const { return lineStep_; }  // of an arrow, and a line of the wheel; 1 at first
  void SetLineStep(int32_t step) { lineStep_ = step; }
  int32_t GetPageStep() const { return pageStep_; }  // of a click beside the thumb, and how large that is; 1 at first
  void SetPageStep(int32_t step);
  void SetLive(bool isLive) { isLive_ = isLive; }  // false: the value changes when the thumb is let go

  bool HandleMouseWheel(int x, int y, int dx, int dy) override;

 private:
  void Press(int x, int y, int modifiers) override;
  void Step(int64_t by);
  void Report();  // if the delegate knows another value

  ScrollerDelegate* const delegate_;
  int32_t lineStep_ = 1, pageStep_ = 1, told_ = 0;
  bool isLive_;
};

// The delegate isn't owned, and outlives the scroller; null: nobody hears of it. Live: it hears of every value while
// the thumb is dragged.
Scroller* newScroller(ScrollerDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds,
                      bool isLive);
Scroller* newSlider(ScrollerDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds, bool isLive);
}  // namespace qz
