// Tells a window or a control what the user drags over the pane that shows it. A DragItem is made only for a handler.
#pragma once
#include "runtime/ObjectModel/Event.h"
#include "ui/ClassLib/pane.h"

namespace qz {
struct DragHooks;  // its events

class DragEvents : public PaneDelegate {
 public:
  explicit DragEvents(RuntimeObject* object);
  void PaneClosing(Pane*) override { delete this; }
  bool PaneDragEnter(SubPane& pane, const Drag& drag) override;
  bool PaneDragOver(SubPane& pane, int x, int y, const Drag& drag) override;
  void PaneDragExit(SubPane& pane, const Drag& drag) override;
  void PaneDropObject(SubPane& pane, const Drag& drag) override;  // the event comes from the main loop

 private:
  const Object object_;
  const DragHooks* const hooks_;
};
}  // namespace qz
