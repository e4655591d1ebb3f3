// Controls lie in each other as their panes do. So what one does to those inside it happens along its pane's children,
// and what encloses it is found by climbing.
#include <utility>
#include <vector>

#include "controls/ContainerControl.h"
#include "controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
RuntimeControl& Control(RuntimeObject* object) { return *Instance<RuntimeControl>(object); }

// Of a control whose window is a ContainerControl: that which shows it in the window around it. Else null.
RuntimeControl* ContainerControlOf(const RuntimeControl& control) {
  RuntimeObject* window = control.window.get();
  return window ? ControlShowing(window) : nullptr;
}
}  // namespace

// ---- Parents ----

RuntimeControl* ParentOf(const RuntimeControl& control) {
  for (SubPane* each = control.pane ? control.pane->GetParent() : nullptr; each; each = each->GetParent())
    if (RuntimeControl* found = each->GetRunControl())
      return found->window.get() == control.window.get() ? found : nullptr;
  return nullptr;
}

QZ_EXPORT RuntimeObject* ControlParentGetter(RuntimeObject* control, intptr_t) {
  RuntimeControl* parent = control ? ParentOf(Control(control)) : nullptr;
  return parent ? RuntimeLockObject(&parent->object) : nullptr;
}

QZ_EXPORT void ControlParentSetter(RuntimeObject* object, intptr_t, RuntimeObject* parent) {
  const RuntimeControl& control = Control(object);
  SubPane* pane = control.pane;
  Window* window = pane ? pane->GetWindow() : nullptr;
  if (!window) return;
  SubPane* target = parent ? PaneOf(parent) : nullptr;
  if (!target) {
    const RuntimeControl* container = ContainerControlOf(control);
    target = container && container->pane ? container->pane : window;
  }
  if (target->IsOrLiesIn(pane) || target->GetWindow() != window)
    return void(RaiseExceptionClass(InvalidParentExceptionClass()));
  pane->NoteSetParent(target);
  if (pane->GetParent() == target) return;
  Hold hold(std::vector{pane, target});
  if (target->ShownPage() < 0) pane->StoreTabPanelIndex(target->TabPanelIndex());
  pane->ReassignParent(target);
}

SubPane* HomeOf(const RuntimeControl& control, SubPane* found) {
  const RuntimeControl* container = ContainerControlOf(control);
  SubPane* home = found ? found->GetWindow() : nullptr;
  if (container && container->pane && container->pane->GetWindow() == home) home = container->pane;
  for (SubPane* each = found; each && each != home; each = each->GetParent()) {
    const RuntimeControl* other = each->GetRunControl();
    if (!other || other->window.get() == control.window.get()) return each;
  }
  return home;
}

Object ControlNamed(RuntimeObject* window, const string& name) {
  WindowMembers* members = window ? View(window)->controls : nullptr;
  if (name.empty() || !members) return {};
  auto isIt = [&](RuntimeObject* each) { return AsControl(each) && !string(Control(each).name).Compare(name); };
  Object found;
  if (members->Lookup(name, found) && isIt(found.get())) return found;
  for (RuntimeObject* each : members->Controls())  // one of an array, or one that was renamed
    if (isIt(each)) return Object(each);
  return {};
}

QZ_EXPORT void ControlInitialParentSetter(RuntimeObject* control, intptr_t, stringStorage* name) {
  const Object found = ControlNamed(Control(control).window.get(), string(name));
  if (found) Control(control).initialParent = WeakReference(found.get());
}

QZ_EXPORT void ControlTabPanelIndexSetter(RuntimeObject* control, intptr_t, int32_t index) {
  Control(control).tabPanelIndex = index;
  if (SubPane* pane = PaneOf(control)) pane->SetTabPanelIndex(index);
}
QZ_EXPORT int32_t ControlPanelIndexGetter(RuntimeObject* control, intptr_t) {
  return static_cast<int32_t>(int64_t{Control(control).tabPanelIndex} - 1);
}
QZ_EXPORT void ControlPanelIndexSetter(RuntimeObject* control, intptr_t, int32_t index) {
  ControlTabPanelIndexSetter(control, 0, static_cast<int32_t>(int64_t{index} + 1));
}

// ---- Showing and enabling. A pane knows of its control's own wish, and its container's ----

QZ_EXPORT uint8_t controlVisibleGetter(RuntimeObject* control, intptr_t) { return Control(control).visible; }
QZ_EXPORT void ControlVisibleSetter(RuntimeObject* control, intptr_t, uint8_t visible) {
  Control(control).visible = visible;
  if (SubPane* pane = PaneOf(control)) pane->HandleAction(visible ? SubPane::kShow : SubPane::kHide);
}
QZ_EXPORT uint8_t controlEnabledGetter(RuntimeObject* control, intptr_t) { return Control(control).enabled; }
QZ_EXPORT void controlEnabledSetter(RuntimeObject* control, intptr_t, uint8_t enabled) {
  Control(control).enabled = enabled;
  if (SubPane* pane = PaneOf(control)) pane->HandleAction(enabled ? SubPane::kEnable : SubPane::kDisable);
}

// ---- Place ----

Point OriginOf(const RuntimeControl& control) {
  const RuntimeControl* container = ContainerControlOf(control);
  return container ? Point{container->bounds.top, container->bounds.left} : Point{};
}

namespace {
// Where 16 bits can't hold the place, it lies at the outermost one and keeps its size.
void Slide(int16_t& near, int16_t& far, int64_t place) {
  const int64_t size = far - near;
  near = ToCoordinate(
      std::clamp<int64_t>(place, INT16_MIN - std::min<int64_t>(size, 0), INT16_MAX - std::max<int64_t>(size, 0)));
  far = ToCoordinate(near + size);
}

void MoveInside(const RuntimeControl& control, int dh, int dv) {
  RuntimeObject* container = ContainerOf(const_cast<RuntimeObject*>(&control.object));
  WindowMembers* members = container ? View(container)->controls : nullptr;
  if (!members) return;
  for (RuntimeObject* each : members->Controls()) MoveUnshown(Control(each), dh, dv);
}

void Place(RuntimeControl& control, const Rect& bounds) {
  const Rect before = std::exchange(control.bounds, bounds);
  if (bounds == before) return;
  if (!control.pane) return MoveInside(control, bounds.left - before.left, bounds.top - before.top);
  const Hold hold(std::vector{control.pane});  // containers in it tell the application
  const bool keepsSize = bounds.right - bounds.left == before.right - before.left &&
                         bounds.bottom - bounds.top == before.bottom - before.top;
  keepsSize ? control.pane->MovePane(bounds) : control.pane->ResizePane(bounds);
  if (!hold.IsClosing()) control.pane->FindPage();
}
}  // namespace

void MoveUnshown(RuntimeControl& control, int dh, int dv) {
  control.bounds = OffsetRect(control.bounds, dh, dv);
  MoveInside(control, dh, dv);
}

QZ_EXPORT int32_t ctlPosGetter(RuntimeObject* object, intptr_t which) {
  if (!object) return 0;
  const RuntimeControl& control = Control(object);
  const Rect& bounds = control.bounds;
  if (which == kBoundsLeft) return bounds.left - OriginOf(control).h;
  if (which == kBoundsTop) return bounds.top - OriginOf(control).v;
  return which == kBoundsWidth ? bounds.right - bounds.left : bounds.bottom - bounds.top;
}

QZ_EXPORT void ctlPosSetter(RuntimeObject* object, intptr_t which, int32_t value) {
  RuntimeControl& control = Control(object);
  Rect bounds = control.bounds;
  if (which == kBoundsLeft) Slide(bounds.left, bounds.right, int64_t{value} + OriginOf(control).h);
  if (which == kBoundsTop) Slide(bounds.top, bounds.bottom, int64_t{value} + OriginOf(control).v);
  if (which == kBoundsWidth) bounds.right = ToCoordinate(int64_t{bounds.left} + value);
  if (which == kBoundsHeight) bounds.bottom = ToCoordinate(int64_t{bounds.top} + value);
  Place(control, bounds);
}

QZ_EXPORT void RuntimeControlMove(RuntimeObject* object, int32_t left, int32_t top, int32_t width, int32_t height) {
  RuntimeControl& control = Control(object);
  const Point origin = OriginOf(control);
  Place(control, RectAt(int64_t{left} + origin.h, int64_t{top} + origin.v, width, height));
}

QZ_EXPORT int32_t RuntimeControlDefaultHeight(RuntimeObject* control) { return ctlPosGetter(control, 3); }

// ---- Closing ----

namespace {
void CollectInside(const SubPane& pane, std::vector<Object>& found) {  // the inner ones first
  RuntimeControl* itself = pane.GetRunControl();
  if (RuntimeObject* container = itself ? ContainerOf(&itself->object) : nullptr)
    for (RuntimeObject* each : View(container)->controls->Controls())
      if (!PaneOf(each)) found.emplace_back(each);  // it is never seen, and has no place among the panes
  for (const SubPane* child : pane.Children()) {
    CollectInside(*child, found);
    if (RuntimeControl* control = child->GetRunControl()) found.emplace_back(&control->object);
  }
}

void CloseAlone(RuntimeObject* object) {
  RuntimeControl& control = Control(object);
  const Object window(control.window.get());
  if (!(object->marks & kClosed)) {
    if (control.pane && GetFocusPane() == control.pane) InvalidateFocus();
    SetClosed(object);
    ControlHooks.Close.Fire(object);
  } else if (window && WindowAround(window.get())) {
    return;  // it is closing already, or its window is
  }
  if (SubPane* pane = std::exchange(control.pane, nullptr)) {
    pane->OrphanChildren();
    Hold hold(std::vector{pane});  // which may have the keys again, and tells the application that it loses them
    pane->ShowPane(false);
    if (!hold.IsClosing()) pane->Close();
  }
  RuntimeObject* const container = ContainerOf(object);
  if (container) DropEmbeddedControl(container);
  control.window = {};
  if (window && View(window.get())->controls) View(window.get())->controls->Remove(control, container);
}
}  // namespace

QZ_EXPORT void ControlClose(RuntimeObject* control) {
  std::vector<Object> closing;  // held: a handler may close or release any of them
  if (SubPane* pane = PaneOf(control)) CollectInside(*pane, closing);
  closing.emplace_back(control);
  for (const Object& each : closing) CloseAlone(each.get());
}
}  // namespace qz
