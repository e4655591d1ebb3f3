// What the panes of all shapes have in common: others lie in one only where the program says so, however large it is.
#pragma once
#include "controls/ClickablePane.h"
#include "graphics/Graphics.h"

namespace qz {
class ShapePane : public ClickablePane {
 public:
  using ClickablePane::ClickablePane;
  bool HoldsOthers() const override { return true; }
  bool IsFrame() const override { return true; }
  bool CanContain(const SubPane*, bool, bool) const override { return false; }

  void Redraw(Graphics& graphics) override {
    if (!Control()) return;
    const DrawingState before = graphics.State();
    graphics.PenNormal();
    DrawShape(graphics, Control());
    graphics.SetState(before);
  }

 private:
  virtual void DrawShape(Graphics& graphics, RuntimeObject* shape) const = 0;  // as the object is now
};
}  // namespace qz
