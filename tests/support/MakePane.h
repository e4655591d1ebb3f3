// What a test's controls answer to CreatePane: On(ControlHooks.CreatePane, MakePane<SubPane>).
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
template <class PaneType>
void MakePane(RuntimeObject* self) {
  auto* control = Instance<RuntimeControl>(self);
  control->pane = new PaneType(control->parentPane, control->tabPanelIndex, control->bounds);
}
}  // namespace qz
