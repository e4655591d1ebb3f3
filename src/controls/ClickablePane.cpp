#include "controls/ClickablePane.h"

#include "ui/eventLayer.h"

namespace qz {
RuntimeObject* ClickablePane::Control() const {
  RuntimeControl* control = GetRunControl();
  return control ? &control->object : nullptr;
}

bool ClickablePane::HandleClick(int x, int y, int) {
  if (!Control() || !TakesClick(x, y)) return false;
  Hold hold(this);
  const bool isTaken = events_.MouseDown.Fire(Control(), x - Bounds().left, y - Bounds().top).result;
  if (hold.IsClosing()) return true;
  if (isTaken) CaptureMouse(this);
  return isTaken;
}

void ClickablePane::HandleMouseDrag(int x, int y) {
  if (Control()) events_.MouseDrag.Fire(Control(), x - Bounds().left, y - Bounds().top);
}

void ClickablePane::HandleMouseUp(int x, int y) {
  if (Control()) events_.MouseUp.Fire(Control(), x - Bounds().left, y - Bounds().top);
}
}  // namespace qz
