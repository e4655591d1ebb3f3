#include "controls/RuntimeControl.h"

#include <utility>

#include "controls/OSControl.h"
#include "graphics/RuntimeGraphics.h"
#include "platform/Handles.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/runtime/accessors.h"
#include "runtime/alert.h"
#include "ui/DragItem.h"
#include "ui/mouseCursor.h"

namespace qz {
namespace {
constexpr char kFile[] = "Common/RuntimeControl";
constexpr char kHandles = 0;  // its address tells them apart from other numbers

RuntimeControl* Control(RuntimeObject* object) { return Instance<RuntimeControl>(object); }
}  // namespace

ObjectDefinition* ControlClass() {
  static ObjectDefinition* const definition = Define({
      .name = "Control",
      .objectSize = sizeof(RuntimeControl),
      .initializer = Code<RuntimeControlInitializer>(),
      .finalizer = Code<RuntimeControlFinalizer>(),
      .properties = {Field("Name As String", QZ_FIELD(RuntimeControl, name)),
                     Field("Index As Integer", QZ_FIELD(RuntimeControl, index)),
                     Field<ControlTabPanelIndexSetter>("TabPanelIndex As Integer",
                                                       QZ_FIELD(RuntimeControl, tabPanelIndex)),
                     Property<ControlPanelIndexGetter, ControlPanelIndexSetter>("PanelIndex As Integer"),
                     Property<controlMouseXGetter>("MouseX As Integer"),
                     Property<controlMouseYGetter>("MouseY As Integer"),
                     Property<controlWindowGetter>("Window As Window"),
                     Property<controlMacControlHandleGetter>("Handle As Integer")},
      .methods = {Method<ControlClose>("Close()")},
      .events = Events(ControlHooks),
      .entryPoints = {Code<NilCreatePane>()},
  });
  return definition;
}

ObjectDefinition* RectControlClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "RectControl",
       .super = ControlClass(),
       .properties = {Field<controlHelpTagSetter>("HelpTag As String", QZ_FIELD(RuntimeControl, helpTag)),
                      Field<controlBalloonHelpSetter>("BalloonHelp As String", QZ_FIELD(RuntimeControl, balloonHelp)),
                      Field<controlDisabledBalloonHelpSetter>("DisabledBalloonHelp As String",
                                                              QZ_FIELD(RuntimeControl, disabledBalloonHelp)),
                      Field<controlMouseCursorSetter>("MouseCursor As MouseCursor",
                                                      QZ_FIELD(RuntimeControl, mouseCursor)),
                      Property<controlVisibleGetter, ControlVisibleSetter>("Visible As Boolean"),
                      Property<ctlPosGetter, ctlPosSetter>("Left As Integer", kBoundsLeft),
                      Property<ctlPosGetter, ctlPosSetter>("Top As Integer", kBoundsTop),
                      Property<ctlPosGetter, ctlPosSetter>("Width As Integer", kBoundsWidth),
                      Property<ctlPosGetter, ctlPosSetter>("Height As Integer", kBoundsHeight),
                      Property<controlEnabledGetter, controlEnabledSetter>("Enabled As Boolean"),
                      Property<controlActiveGetter>("Active As Boolean"),
                      Property<controlAutoDeactivateGetter, controlAutoDeactivateSetter>("AutoDeactivate As Boolean"),
                      Property<controlLockLeftGetter, controlLockLeftSetter>("LockLeft As Boolean"),
                      Property<controlLockTopGetter, controlLockTopSetter>("LockTop As Boolean"),
                      Property<controlLockRightGetter, controlLockRightSetter>("LockRight As Boolean"),
                      Property<controlLockBottomGetter, controlLockBottomSetter>("LockBottom As Boolean"),
                      Property<ControlParentGetter, ControlParentSetter>("Parent As RectControl"),
                      Property<nullptr, ControlInitialParentSetter>("InitialParent As String")},
       .methods = {Method<RuntimeControlDrawInto>("DrawInto(graphics As Graphics, left As Integer, top As Integer)"),
                   Method<RuntimeControlRefresh>("Refresh(eraseBackground As Boolean = True)"),
                   Method<RuntimeControlRefreshRect>("RefreshRect(x As Integer, y As Integer, width As Integer, "
                                                     "height As Integer, eraseBackground As Boolean = True)"),
                   Method<RuntimeControlInvalidate>("Invalidate(eraseBackground As Boolean = True)"),
                   Method<RuntimeControlInvalidateRect>("InvalidateRect(x As Integer, y As Integer, width As Integer, "
                                                        "height As Integer, eraseBackground As Boolean = True)"),
                   Method<RuntimeSetFocus>("SetFocus()"), Method<controlAcceptTextDrop>("AcceptTextDrop()"),
                   Method<controlAcceptPictureDrop>("AcceptPictureDrop()"),
                   Method<controlAcceptFileDrop>("AcceptFileDrop(type As String)"),
                   Method<controlAcceptMacDataDrop>("AcceptMacDataDrop(type As String)"),
                   Method<controlAcceptMacDataDrop>("AcceptRawDataDrop(type As String)"),
                   Method<controlNewDragItem>(
                       "NewDragItem(x As Integer, y As Integer, width As Integer, height As Integer) As DragItem"),
                   Method<ControlAddMenuHandler>("_AddMenuHandler(name As String, handler As Ptr)"),
                   Method<RectControlDefaultConstructor>("RectControl()"),
                   Method<RuntimeControlMove>(
                       "_Move(left As Integer, top As Integer, width As Integer, height As Integer)"),
                   Method<RuntimeControlDefaultHeight>("_DefaultHeight() As Integer")},
       .events = Events(ComponentHooks)});
  return definition;
}

ObjectDefinition* PaneChildInterface() {
  static ObjectDefinition* const definition =
      Define({.name = "_PaneChild",
              .isAnInterface = true,
              .methods = {Method("_SetWindow(owner As Window)"), Method("Window() As Window"),
                          Method("_Index() As Integer"), Method("_SetIndex(index As Integer)")}});
  return definition;
}

QZ_EXPORT void RuntimeControlInitializer(RuntimeObject* control) { Control(control)->index = kNoIndex; }
QZ_EXPORT void RectControlDefaultConstructor(RuntimeObject*) {}
QZ_EXPORT void NilCreatePane(RuntimeObject*) {}

QZ_EXPORT void RuntimeControlFinalizer(RuntimeObject* object) {
  RuntimeControl* control = Control(object);
  for (stringStorage** text : {&control->name, &control->balloonHelp, &control->disabledBalloonHelp, &control->helpTag})
    RemoveReference(std::exchange(*text, nullptr));
  RuntimeUnlockObject(std::exchange(control->mouseCursor, nullptr));
  delete std::exchange(control->menuHandlers, nullptr);
  if (control->handle) handles::Remove(std::exchange(control->handle, 0));
  control->window = control->initialParent = {};
  control->drops = {};
}

// ---- What the pane knows ----

QZ_EXPORT RuntimeObject* controlWindowGetter(RuntimeObject* control, intptr_t) {
  return control ? RuntimeLockObject(Control(control)->window.get()) : nullptr;
}
QZ_EXPORT int32_t controlMacControlHandleGetter(RuntimeObject* control, intptr_t) {
  auto* pane = dynamic_cast<OSControl*>(PaneOf(control));
  if (!pane || !pane->getControlHandle()) return 0;
  int32_t& handle = Control(control)->handle;
  return handle ? handle : handle = handles::Add(&kHandles, control);
}
QZ_EXPORT uint8_t controlActiveGetter(RuntimeObject* control, intptr_t) {
  return PaneOf(control) && PaneOf(control)->IsActive();
}
namespace {
Point MouseAt(RuntimeObject* control) { return PaneOf(control) ? PaneOf(control)->ToLocal(GetGlobalMouse()) : Point{}; }
}  // namespace
QZ_EXPORT int32_t controlMouseXGetter(RuntimeObject* control, intptr_t) { return MouseAt(control).h; }
QZ_EXPORT int32_t controlMouseYGetter(RuntimeObject* control, intptr_t) { return MouseAt(control).v; }

// ---- What is stored, and told to the pane ----

QZ_EXPORT uint8_t controlAutoDeactivateGetter(RuntimeObject* control, intptr_t) {
  return Control(control)->autoDeactivate;
}
QZ_EXPORT void controlAutoDeactivateSetter(RuntimeObject* control, intptr_t, uint8_t follows) {
  Control(control)->autoDeactivate = follows;
  if (SubPane* pane = PaneOf(control)) pane->SetNotifyDeactivate(follows);
}

#define QZ_LOCK(getter, setter, edge)                                                           \
  QZ_EXPORT uint8_t getter(RuntimeObject* control, intptr_t) { return Control(control)->edge; } \
  QZ_EXPORT void setter(RuntimeObject* control, intptr_t, uint8_t locked) { Control(control)->edge = locked; }
QZ_LOCK(controlLockLeftGetter, controlLockLeftSetter, lockLeft)
QZ_LOCK(controlLockTopGetter, controlLockTopSetter, lockTop)
QZ_LOCK(controlLockRightGetter, controlLockRightSetter, lockRight)
QZ_LOCK(controlLockBottomGetter, controlLockBottomSetter, lockBottom)
#undef QZ_LOCK

QZ_EXPORT void controlMouseCursorSetter(RuntimeObject* control, intptr_t, RuntimeObject* cursor) {
  if (!control) return;
  objSetter(control, offsetof(RuntimeControl, mouseCursor), cursor);
  if (SubPane* pane = PaneOf(control)) pane->setMouseCursor(CursorOf(cursor));
}
QZ_EXPORT void controlHelpTagSetter(RuntimeObject* control, intptr_t, stringStorage* text) {
  stringSetter(control, offsetof(RuntimeControl, helpTag), text);
  if (SubPane* pane = PaneOf(control)) pane->SetHelpTag(string(text));
}
QZ_EXPORT void controlBalloonHelpSetter(RuntimeObject*, intptr_t, stringStorage*) {}
QZ_EXPORT void controlDisabledBalloonHelpSetter(RuntimeObject*, intptr_t, stringStorage*) {}

QZ_EXPORT void ControlAddMenuHandler(RuntimeObject* control, stringStorage* name, void* handler) {
  if (!control) return FailedAssertion(kFile, 0, "self");
  if (!name) return FailedAssertion(kFile, 0, "name");
  if (!handler) return;
  MenuHandlers*& handlers = Control(control)->menuHandlers;
  if (!handlers) handlers = new MenuHandlers;
  handlers->Add(string(name), reinterpret_cast<MenuHandler>(handler));
}

QZ_EXPORT void RuntimeSetFocus(RuntimeObject* control) {
  if (SubPane* pane = PaneOf(control)) pane->SetFocus();
}

// ---- Drawing ----

QZ_EXPORT void RuntimeControlDrawInto(RuntimeObject* control, RuntimeObject* graphics, int32_t left, int32_t top) {
  const auto context = graphics ? HoldContextOf(graphics) : nullptr;
  SubPane* pane = PaneOf(control);
  if (!pane || !context) return;
  const Place corner = OffsetOf(graphics);
  const Rect there = RectAt(int64_t{corner.h} + left, int64_t{corner.v} + top, pane->Width(), pane->Height());
  pane->DrawIntoOffscreen(*context, there.left, there.top);
}

QZ_EXPORT void RuntimeControlInvalidate(RuntimeObject* control, uint8_t) {
  SubPane* pane = PaneOf(control);
  if (!pane || !pane->IsShown()) return;
  pane->ForgetDrawing();
  pane->InvalidatePane();
}
QZ_EXPORT void RuntimeControlRefresh(RuntimeObject* control, uint8_t) {
  RuntimeControlInvalidate(control, 0);
  if (SubPane* pane = PaneOf(control); pane && pane->IsShown()) pane->ShowNow();
}
QZ_EXPORT void RuntimeControlInvalidateRect(RuntimeObject* control, int32_t x, int32_t y, int32_t width, int32_t height,
                                            uint8_t) {
  SubPane* pane = PaneOf(control);
  if (!pane) return;
  pane->ForgetDrawing();
  pane->InvalidatePaneRect(ToRect(int64_t{x} + pane->Bounds().left, int64_t{y} + pane->Bounds().top, width, height));
}
QZ_EXPORT void RuntimeControlRefreshRect(RuntimeObject* control, int32_t x, int32_t y, int32_t width, int32_t height,
                                         uint8_t) {
  RuntimeControlInvalidateRect(control, x, y, width, height, 0);
  if (SubPane* pane = PaneOf(control)) pane->ShowNow();
}

// ---- Drops ----

QZ_EXPORT void controlAcceptTextDrop(RuntimeObject* control) {
  if (SubPane* pane = PaneOf(control)) pane->AcceptDrop("utxt"), pane->AcceptDrop("TEXT");
}
QZ_EXPORT void controlAcceptPictureDrop(RuntimeObject* control) {
  if (SubPane* pane = PaneOf(control)) pane->AcceptDrop("PICT");
}
QZ_EXPORT void controlAcceptFileDrop(RuntimeObject* control, stringStorage* type) {
  if (SubPane* pane = PaneOf(control)) pane->AcceptFileDrop(string(type));
}
QZ_EXPORT void controlAcceptMacDataDrop(RuntimeObject* control, stringStorage* type) {
  if (SubPane* pane = PaneOf(control)) pane->AcceptDrop(string(type));
}
QZ_EXPORT RuntimeObject* controlNewDragItem(RuntimeObject* control, int32_t x, int32_t y, int32_t width,
                                            int32_t height) {
  return NewDragItem(PaneOf(control), OriginOf(*Control(control)), x, y, width, height);
}
}  // namespace qz
