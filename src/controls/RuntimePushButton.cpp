/*
 * Ties the language's push button object to its pane. Caption, font and the default and cancel
 * flags live in the object, so they can be set before a pane exists, and PushButtonCreatePane
 * applies them. A click comes back from the pane through RuntimeButtonRouter, which tells the
 * registered receivers first and then fires Action. The router belongs to the object, not to the
 * pane, and goes in PushButtonDestructor.
 */
#include "controls/RuntimePushButton.h"

#include <utility>

#include "controls/PushButton.h"
#include "controls/captionfont.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "runtime/notifiers.h"

namespace qz {
namespace {
class RuntimeButtonRouter;

struct PushButtonControl {
  RuntimeControl control;
  stringStorage* caption;
  RuntimeButtonRouter* router;  // owned; null before the first pane
  uint8_t isDefault, isCancel;
  ObjFontStructure font;
  ActionNotifierHandler receivers;
};
PushButtonControl* Button(RuntimeObject* button) { return Instance<PushButtonControl>(button); }

// Turns what the pane tells into events of the object.
class RuntimeButtonRouter final : public PushButtonDelegate {
 public:
  explicit RuntimeButtonRouter(RuntimeObject* button) : button_(button) {}

  void PushButtonClicked(PushButton* pane) override {
    // A receiver or handler may let go of the last other reference to the button. Its destructor
    // deletes this router, so a reference is held until the method is done.
    const Object held(button_);
    Hold hold(pane);
    Button(held.get())->receivers.PerformAction();
    // A receiver may have closed the pane; then the object's own Action is left out.
    if (!hold.IsClosing()) PushButtonHooks.Action.Fire(held.get());
  }

 private:
  RuntimeObject* const button_;  // which owns this
};
}  // namespace

ObjectDefinition* PushButtonClass() {
  static ObjectDefinition* const definition =
      Define({.name = "PushButton",
              .super = RectControlClass(),
              .objectSize = sizeof(PushButtonControl),
              .finalizer = Code<PushButtonDestructor>(),
              .properties = {Property<pushButtonTitleGetter, pushButtonTitleSetter>("Caption As String"),
                             Property<pushButtonDefaultGetter, pushButtonDefaultSetter>("Default As Boolean"),
                             Property<pushButtonCancelGetter, pushButtonCancelSetter>("Cancel As Boolean"),
                             QZ_FONT_PROPERTIES(pushButton)},
              .methods = {Method<pbAddActionNotificationReceiver>(
                              "addActionNotificationReceiver(receiver As actionNotificationReceiver)"),
                          Method<pbRemoveActionNotificationReceiver>(
                              "removeActionNotificationReceiver(receiver As actionNotificationReceiver)"),
                          Method<pushButtonPush>("Push()")},
              .events = Events(PushButtonHooks),
              .handlers = {Handler<PushButtonCreatePane>(ControlHooks.CreatePane)},
              .interfaces = {ActionSourceClass()}});
  return definition;
}

QZ_EXPORT void PushButtonCreatePane(RuntimeObject* object) {
  PushButtonControl& button = *Button(object);
  // A second pane of the same object gets the same router, as nothing in it depends on a
  // particular pane.
  if (!button.router) button.router = new RuntimeButtonRouter(object);
  PushButton* pane = newPushButton(button.router, button.font.getFont(), button.control.parentPane,
                                   button.control.tabPanelIndex, button.control.bounds, string(button.caption));
  button.control.pane = pane;
  // The middle place is for dragging, for which this class passes no event.
  pane->SetMouseEvents({&PushButtonHooks.MouseDown, nullptr, &PushButtonHooks.MouseUp});
  // The factory takes neither flag, so they are applied afterwards.
  pane->setDefault(button.isDefault);
  pane->setCancel(button.isCancel);
}

QZ_EXPORT void PushButtonDestructor(RuntimeObject* object) {
  PushButtonControl* button = Button(object);
  button->receivers.Clear();
  // The fields are set to null before what they held is released, so nothing reached from the
  // release finds a stale pointer.
  RemoveReference(std::exchange(button->caption, nullptr));
  RemoveReference(std::exchange(button->font.TextFont, nullptr));
  delete std::exchange(button->router, nullptr);
}

QZ_EXPORT stringStorage* pushButtonTitleGetter(RuntimeObject* button, intptr_t) {
  // Asked of no object, it gives the null string instead of reading at an offset from null.
  return button ? stringGetter(button, offsetof(PushButtonControl, caption)) : nullptr;
}
QZ_EXPORT void pushButtonTitleSetter(RuntimeObject* button, intptr_t, stringStorage* caption) {
  // Stored even when there is a pane, since the next pane takes its caption from here.
  stringSetter(button, offsetof(PushButtonControl, caption), caption);
  if (auto* pane = PaneOf<PushButton>(button)) pane->setTitle(string(caption));
}

QZ_EXPORT uint8_t pushButtonDefaultGetter(RuntimeObject* button, intptr_t) { return Button(button)->isDefault; }
QZ_EXPORT void pushButtonDefaultSetter(RuntimeObject* button, intptr_t, uint8_t isDefault) {
  Button(button)->isDefault = isDefault;
  if (auto* pane = PaneOf<PushButton>(button)) pane->setDefault(isDefault);
}
QZ_EXPORT uint8_t pushButtonCancelGetter(RuntimeObject* button, intptr_t) { return Button(button)->isCancel; }
QZ_EXPORT void pushButtonCancelSetter(RuntimeObject* button, intptr_t, uint8_t isCancel) {
  Button(button)->isCancel = isCancel;
  if (auto* pane = PaneOf<PushButton>(button)) pane->setCancel(isCancel);
}

// The prefix has to match the one given to QZ_FONT_PROPERTIES in PushButtonClass.
QZ_FONT_GETTERS(pushButton, PushButtonControl)
QZ_FONT_SETTERS(pushButton, PushButtonControl, PushButton)

QZ_EXPORT void pbAddActionNotificationReceiver(RuntimeObject* button, RuntimeObject* receiver) {
  Button(button)->receivers.AddHandler(receiver);
}
QZ_EXPORT void pbRemoveActionNotificationReceiver(RuntimeObject* button, RuntimeObject* receiver) {
  Button(button)->receivers.RemoveHandler(receiver);
}

QZ_EXPORT void pushButtonPush(RuntimeObject* button) {
  // Without a pane nothing happens: neither the receivers nor Action are reached from here.
  if (auto* pane = PaneOf<PushButton>(button)) pane->PressButton();
}
}  // namespace qz
