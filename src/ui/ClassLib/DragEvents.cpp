/*
 * Turns what a drag does over a pane into events of the window or control that the pane shows.
 * Enter, over and exit look for a handler first, then get the item from the drag and fire at once,
 * inside the call. A drop is instead queued with AddDeferredDrop, and FireDropObject picks the
 * hooks again from the object itself, which may have closed by then.
 */
#include "ui/ClassLib/DragEvents.h"

#include "application/mainloop.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/Drag.h"
#include "ui/DragItem.h"

namespace qz {
struct DragHooks {
  const Event<uint8_t(RuntimeObject*, int32_t)>& enter;
  const Event<uint8_t(int32_t, int32_t, RuntimeObject*, int32_t)>& over;
  const Event<void(RuntimeObject*, int32_t)>&exit, &drop;
};

namespace {
template <class Events>
constexpr DragHooks HooksIn(const Events& events) {
  return {events.DragEnter, events.DragOver, events.DragExit, events.DropObject};
}

const DragHooks* HooksOf(RuntimeObject* object) {  // null: a control without a rectangle, which has none of them
  // DragEvents keeps a pointer to one of these tables, so they are static. They hold references to
  // the global events, not copies.
  static constexpr DragHooks kWindows = HooksIn(WindowHooks), kControls = HooksIn(ComponentHooks);
  return ObjectIsa(object, WindowBaseClass())    ? &kWindows
         : ObjectIsa(object, RectControlClass()) ? &kControls
                                                 : nullptr;
}
}  // namespace

DragEvents::DragEvents(RuntimeObject* object) : object_(object), hooks_(HooksOf(object)) {}

bool DragEvents::PaneDragEnter(SubPane& pane, const Drag& drag) {
  if (!hooks_ || !hooks_->enter.HandlerOf(object_.get())) return false;
  const Object item(drag.ItemFor(pane));
  return item && hooks_->enter.Fire(object_.get(), item.get(), DragActionOf(item.get())).result;
}

bool DragEvents::PaneDragOver(SubPane& pane, int x, int y, const Drag& drag) {
  if (!hooks_ || !hooks_->over.HandlerOf(object_.get())) return false;
  const Object item(drag.ItemFor(pane));
  return item && hooks_->over.Fire(object_.get(), x, y, item.get(), DragActionOf(item.get())).result;
}

void DragEvents::PaneDragExit(SubPane& pane, const Drag& drag) {
  if (!hooks_ || !hooks_->exit.HandlerOf(object_.get())) return;
  const Object item(drag.ItemFor(pane));
  if (item) hooks_->exit.Fire(object_.get(), item.get(), DragActionOf(item.get()));
}

void DragEvents::PaneDropObject(SubPane& pane, const Drag& drag) {
  const RuntimeControl* control = pane.GetRunControl();
  // A control's drop names its window first. A window's own names no control, and FireDropObject
  // then fires at the window.
  if (RuntimeObject* item = drag.ItemFor(pane))
    control ? AddDeferredDrop(control->window.get(), object_.get(), item)
            : AddDeferredDrop(object_.get(), nullptr, item);
}

void FireDropObject(RuntimeObject* window, RuntimeObject* control, RuntimeObject* item) {
  RuntimeObject* const target = control ? control : window;
  const DragHooks* const hooks = HooksOf(target);
  // A handler of the exit event, for one, can close the target after the drop was queued; a closed
  // one gets no event.
  if (hooks && !(target->marks & kClosed)) hooks->drop.Fire(target, item, DragActionOf(item));
}
}  // namespace qz
