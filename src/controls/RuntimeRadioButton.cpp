/*
 * Ties the language's radio button object to a CheckBox pane made by newRadioButton. The pane
 * reports a change to RuntimeRadioRouter, which copies the new state into the object, then fires
 * Action and performs the bound actions; a button that goes off performs the actions alone.
 * Objects handed out by radioGetBoundPart let receivers join in. The flag isReporting keeps a
 * change made by a handler from being reported inside the first report.
 */
#include "controls/RuntimeRadioButton.h"

#include <utility>

#include "controls/CheckBox.h"
#include "controls/captionfont.h"
#include "controls/checkedactions.h"
#include "qzruntime/controls/RuntimeRadioButton.h"

namespace qz {
namespace {
class RuntimeRadioRouter;

struct RadioControl {
  RuntimeControl control;
  stringStorage* caption;
  RuntimeRadioRouter* router;  // owned; null before the first pane
  ObjFontStructure font;
  uint8_t value;
  uint8_t isReporting;  // what is set meanwhile isn't reported
  CheckedActions actions;
};
RadioControl* Radio(RuntimeObject* button) { return Instance<RadioControl>(button); }

void RefreshGroup(const SubPane& radio) {  // with those that it has turned off
  const SubPane* parent = radio.GetParent();
  // The list is copied and its panes held, so the loop doesn't lean on the parent's own list while
  // they refresh. Radio buttons are CheckBox panes, so any sibling of that type is refreshed,
  // whether or not it belongs to the change; without a parent the list is empty.
  const std::vector<SubPane*> siblings = parent ? parent->Children() : std::vector<SubPane*>();
  const Hold hold(siblings);
  for (SubPane* each : siblings)
    if (dynamic_cast<CheckBox*>(each)) each->RefreshPane();
}

// Turns what the pane tells into events of the object.
class RuntimeRadioRouter final : public CheckBoxDelegate {
 public:
  explicit RuntimeRadioRouter(RuntimeObject* button) : button_(button) {}

  void CheckBoxChanged(CheckBox* pane) override {
    RadioControl& radio = *Radio(button_);
    // Stored before the early returns, so the object agrees with its pane even when the change
    // isn't reported.
    radio.value = pane->getValue() != 0;
    const Object held(button_);
    Hold hold(pane);
    if (radio.isReporting || hold.IsClosing()) return;
    // Going off fires no Action; the bound actions are performed with false.
    if (!radio.value) return radio.actions.Perform(false);
    // If the Action handler sets Value to False, radio.value becomes 0 and a nested report returns
    // early. The actions below read radio.value anew, so they are performed with 0 and not with
    // the 1 that started the report.
    radio.isReporting = true;
    if (RadioHooks.Action.HandlerOf(button_)) RefreshGroup(*pane);
    if (!hold.IsClosing()) RadioHooks.Action.Fire(held.get());
    if (!hold.IsClosing()) radio.actions.Perform(radio.value);
    // The flag can still be written, because held keeps the object, and with it this router, until
    // the return.
    radio.isReporting = false;
  }

 private:
  RuntimeObject* const button_;  // which owns this
};

// The class of the objects that radioGetBoundPart returns. It is an action source, so receivers
// are added to the part and not to the button.
ObjectDefinition* RadioButtonActionClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Sys$RadioButtonAction",
              .objectSize = sizeof(CheckedActionPart),
              .finalizer = Code<radioButtonActionDestructor>(),
              .methods = {Method<rbaAddActionNotificationReceiver>(
                              "addActionNotificationReceiver(receiver As actionNotificationReceiver)"),
                          Method<rbaRemoveActionNotificationReceiver>(
                              "removeActionNotificationReceiver(receiver As actionNotificationReceiver)")},
              .interfaces = {ActionSourceClass()}});
  return definition;
}
}  // namespace

ObjectDefinition* RadioButtonClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "RadioButton",
       .super = RectControlClass(),
       .objectSize = sizeof(RadioControl),
       .finalizer = Code<radioDestructor>(),
       .properties = {Property<radioTitleGetter, radioTitleSetter>("Caption As String"),
                      Property<radioValueGetter, radioValueSetter>("Value As Boolean"), QZ_FONT_PROPERTIES(radio)},
       .methods = {Method<radioGetBoundPart>("getBoundPart(v As String) As Object")},
       .events = Events(RadioHooks),
       .handlers = {Handler<RadioCreatePane>(ControlHooks.CreatePane)},
       .interfaces = {BindingPartInterfaceClass()}});
  return definition;
}

QZ_EXPORT void RadioCreatePane(RuntimeObject* object) {
  RadioControl& radio = *Radio(object);
  if (!radio.router) radio.router = new RuntimeRadioRouter(object);
  CheckBox* pane =
      newRadioButton(radio.router, radio.font.getFont(), radio.control.parentPane, radio.control.tabPanelIndex,
                     radio.control.bounds, string(radio.caption), radio.value);
  radio.control.pane = pane;
  pane->SetMouseEvents({&RadioHooks.MouseDown, nullptr, &RadioHooks.MouseUp});
}

QZ_EXPORT void radioDestructor(RuntimeObject* object) {
  RadioControl* radio = Radio(object);
  radio->actions.Clear();
  for (stringStorage** text : {&radio->caption, &radio->font.TextFont}) RemoveReference(std::exchange(*text, nullptr));
  delete std::exchange(radio->router, nullptr);
}

QZ_EXPORT stringStorage* radioTitleGetter(RuntimeObject* button, intptr_t) {
  return button ? stringGetter(button, offsetof(RadioControl, caption)) : nullptr;
}
QZ_EXPORT void radioTitleSetter(RuntimeObject* button, intptr_t, stringStorage* caption) {
  stringSetter(button, offsetof(RadioControl, caption), caption);
  if (auto* pane = PaneOf<CheckBox>(button)) pane->setTitle(string(caption));
}

QZ_EXPORT uint8_t radioValueGetter(RuntimeObject* button, intptr_t) { return Radio(button)->value; }
// A 5 is stored as 1 and reaches the pane as true, so object and pane agree.
QZ_EXPORT void radioValueSetter(RuntimeObject* button, intptr_t, uint8_t isOn) {
  Radio(button)->value = isOn != 0;  // first: a handler may set it to another one
  if (auto* pane = PaneOf<CheckBox>(button)) pane->setValue(isOn != 0);
}

QZ_FONT_GETTERS(radio, RadioControl)
QZ_FONT_SETTERS(radio, RadioControl, CheckBox)

QZ_EXPORT RuntimeObject* radioGetBoundPart(RuntimeObject* button, stringStorage* name) {
  // The part is tied to this button's actions, which the router performs.
  return NewCheckedActionPart(RadioButtonActionClass(), name, button, Radio(button)->actions);
}
QZ_EXPORT void rbaAddActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  ReceiversOf(part).AddHandler(receiver);
}
QZ_EXPORT void rbaRemoveActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  ReceiversOf(part).RemoveHandler(receiver);
}
QZ_EXPORT void radioButtonActionDestructor(RuntimeObject* part) { ReleaseCheckedActionPart(part); }
}  // namespace qz
