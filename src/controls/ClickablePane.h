// The pane of a control whose clicks are the application's: labels, canvases, group boxes and shapes. What its handler
// declines goes to whatever lies below.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
// Part of such a class's events. Places are counted from the control's corner.
struct ClickEvents {
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseDrag{"MouseDrag(X As Integer, Y As Integer)"};  // these two: after True
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer)"};
};

class ClickablePane : public SubPane {
 public:
  ClickablePane(const RuntimeControl& control, const ClickEvents& events)
      : SubPane(control.parentPane, control.tabPanelIndex, control.bounds), events_(events) {}

  bool HandleClick(int x, int y, int modifiers) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;

 protected:
  virtual bool TakesClick(int /*x*/, int /*y*/) const { return IsEnabled(); }
  RuntimeObject* Control() const;  // null: it has none yet, or no more

 private:
  const ClickEvents& events_;
};
}  // namespace qz
