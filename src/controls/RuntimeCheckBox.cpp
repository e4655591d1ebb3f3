#include "controls/RuntimeCheckBox.h"

#include <utility>

#include "controls/CheckBox.h"
#include "controls/captionfont.h"
#include "controls/checkedactions.h"
#include "controls/datasource.h"
#include "database/values.h"
#include "qzruntime/controls/RuntimeCheckBox.h"

namespace qz {
namespace {
class RuntimeCheckBoxRouter;

struct CheckBoxControl {
  RuntimeControl control;
  stringStorage *dataSource, *dataField, *caption;
  static const DataAwareControl dataAware;
  RuntimeCheckBoxRouter* router;  // owned; null before the first pane
  ObjFontStructure font;
  uint8_t value;
  uint8_t isReporting;  // what is set meanwhile isn't reported
  DataNotifierHandler receivers;
  CheckedActions actions;
};
CheckBoxControl* Box(RuntimeObject* box) { return Instance<CheckBoxControl>(box); }

// Turns what the pane tells into events of the object.
class RuntimeCheckBoxRouter final : public CheckBoxDelegate {
 public:
  explicit RuntimeCheckBoxRouter(RuntimeObject* box) : box_(box) {}

  void CheckBoxChanged(CheckBox* pane) override {
    CheckBoxControl& box = *Box(box_);
    box.value = pane->getValue() != 0;
    const Object held(box_);
    Hold hold(pane);
    if (box.isReporting || hold.IsClosing()) return;
    box.isReporting = true;
    if (CheckBoxHooks.Action.HandlerOf(box_)) pane->RefreshPane();
    box.receivers.DataChanged();
    if (!hold.IsClosing()) CheckBoxHooks.Action.Fire(held.get());
    if (!hold.IsClosing()) box.actions.Perform(box.value);
    box.isReporting = false;
  }

 private:
  RuntimeObject* const box_;  // which owns this
};

ObjectDefinition* CheckBoxActionClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Sys$CheckBoxAction",
              .objectSize = sizeof(CheckedActionPart),
              .finalizer = Code<checkBoxActionDestructor>(),
              .methods = {Method<cbaAddActionNotificationReceiver>(
                              "addActionNotificationReceiver(receiver As actionNotificationReceiver)"),
                          Method<cbaRemoveActionNotificationReceiver>(
                              "removeActionNotificationReceiver(receiver As actionNotificationReceiver)")},
              .interfaces = {ActionSourceClass()}});
  return definition;
}
}  // namespace

ObjectDefinition* CheckBoxClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "CheckBox",
       .super = RectControlClass(),
       .objectSize = sizeof(CheckBoxControl),
       .finalizer = Code<checkBoxDestructor>(),
       .properties = {Property<checkBoxTitleGetter, checkBoxTitleSetter>("Caption As String"),
                      Property<checkBoxValueGetter, checkBoxValueSetter>("Value As Boolean"),
                      Property<checkBoxValueGetter, checkBoxValueSetter>("State As Boolean"),
                      QZ_FONT_PROPERTIES(checkBox),
                      Property<CheckBoxDataSourceGetter, CheckBoxDataSourceSetter>("DataSource As String"),
                      Field<CheckBoxDataFieldSetter>("DataField As String", QZ_FIELD(CheckBoxControl, dataField))},
       .methods = {Method<checkBoxGetBoolean>("getBoolean() As Boolean"),
                   Method<checkBoxSetBoolean>("setBoolean(value As Boolean)"),
                   Method<checkBoxAddDataNotificationReceiver>(
                       "addDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<checkBoxRemoveDataNotificationReceiver>(
                       "removeDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<checkBoxGetBoundPart>("getBoundPart(v As String) As Object")},
       .events = Events(CheckBoxHooks),
       .handlers = {Handler<CheckBoxCreatePane>(ControlHooks.CreatePane)},
       .interfaces = {BooleanProviderClass(), DataNotifierClass(), BindingPartInterfaceClass()}});
  return definition;
}

QZ_EXPORT void CheckBoxCreatePane(RuntimeObject* object) {
  CheckBoxControl& box = *Box(object);
  if (!box.router) box.router = new RuntimeCheckBoxRouter(object);
  CheckBox* pane = newCheckBox(box.router, box.font.getFont(), box.control.parentPane, box.control.tabPanelIndex,
                               box.control.bounds, string(box.caption), box.value);
  box.control.pane = pane;
  pane->SetMouseEvents({&CheckBoxHooks.MouseDown, nullptr, &CheckBoxHooks.MouseUp});
  BindToDataControl<CheckBoxControl, CheckBox>(object);
}

QZ_EXPORT void checkBoxDestructor(RuntimeObject* object) {
  CheckBoxControl* box = Box(object);
  box->receivers.Clear();
  box->actions.Clear();
  for (stringStorage** text : {&box->dataSource, &box->dataField, &box->caption, &box->font.TextFont})
    RemoveReference(std::exchange(*text, nullptr));
  delete std::exchange(box->router, nullptr);
}

QZ_EXPORT stringStorage* checkBoxTitleGetter(RuntimeObject* box, intptr_t) {
  return box ? stringGetter(box, offsetof(CheckBoxControl, caption)) : nullptr;
}
QZ_EXPORT void checkBoxTitleSetter(RuntimeObject* box, intptr_t, stringStorage* caption) {
  stringSetter(box, offsetof(CheckBoxControl, caption), caption);
  if (auto* pane = PaneOf<CheckBox>(box)) pane->setTitle(string(caption));
}

QZ_EXPORT uint8_t checkBoxValueGetter(RuntimeObject* box, intptr_t) { return Box(box)->value; }
QZ_EXPORT void checkBoxValueSetter(RuntimeObject* box, intptr_t, uint8_t isChecked) {
  Box(box)->value = isChecked != 0;  // first: a handler may set it to another one
  if (auto* pane = PaneOf<CheckBox>(box)) pane->setValue(isChecked != 0);
}
QZ_EXPORT uint8_t checkBoxGetBoolean(RuntimeObject* box) { return checkBoxValueGetter(box, 0); }
QZ_EXPORT void checkBoxSetBoolean(RuntimeObject* box, uint8_t isChecked) { checkBoxValueSetter(box, 0, isChecked); }

QZ_FONT_GETTERS(checkBox, CheckBoxControl)
QZ_FONT_SETTERS(checkBox, CheckBoxControl, CheckBox)

QZ_DATA_ACCESSORS(CheckBox, CheckBoxControl, CheckBox)

const DataAwareControl CheckBoxControl::dataAware{
    .dataField = offsetof(CheckBoxControl, dataField),
    .show = [](RuntimeObject* box, const string& value) { checkBoxValueSetter(box, 0, IsTrue(value)); },
    .read = [](RuntimeObject* box) -> std::optional<string> { return checkBoxGetBoolean(box) ? "true" : "false"; },
    .setWritable = EnableBoundControl};

QZ_EXPORT void checkBoxAddDataNotificationReceiver(RuntimeObject* box, RuntimeObject* receiver) {
  Box(box)->receivers.AddHandler(receiver);
}
QZ_EXPORT void checkBoxRemoveDataNotificationReceiver(RuntimeObject* box, RuntimeObject* receiver) {
  Box(box)->receivers.RemoveHandler(receiver);
}

QZ_EXPORT RuntimeObject* checkBoxGetBoundPart(RuntimeObject* box, stringStorage* name) {
  return NewCheckedActionPart(CheckBoxActionClass(), name, box, Box(box)->actions);
}
QZ_EXPORT void cbaAddActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  ReceiversOf(part).AddHandler(receiver);
}
QZ_EXPORT void cbaRemoveActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  ReceiversOf(part).RemoveHandler(receiver);
}
QZ_EXPORT void checkBoxActionDestructor(RuntimeObject* part) { ReleaseCheckedActionPart(part); }
}  // namespace qz
