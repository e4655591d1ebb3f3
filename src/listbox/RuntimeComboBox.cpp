#include "listbox/RuntimeComboBox.h"

#include "listbox/CustomComboBox.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/listbox/RuntimeComboBox.h"

namespace qz {
namespace {
ComboBox* Widget(RuntimeObject* comboBox) { return PaneOf<ComboBox>(comboBox); }
}  // namespace

ObjectDefinition* ComboBoxClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "ComboBox",
       .super = PopupMenuClass(),
       .objectSize = sizeof(ComboBoxControl),
       .properties = {Field<RuntimeComboBoxAutoCompleteSetter>("AutoComplete As Boolean",
                                                               QZ_FIELD(ComboBoxControl, autoComplete)),
                      Property<RuntimeComboBoxTextGetter, RuntimeComboBoxTextSetter>("Text As String"),
                      Field("UseFocusRing As Boolean", QZ_FIELD(ComboBoxControl, useFocusRing)),
                      Property<RuntimeComboBoxSelStartGetter, RuntimeComboBoxSelStartSetter>("SelStart As Integer"),
                      Property<RuntimeComboBoxSelLengthGetter, RuntimeComboBoxSelLengthSetter>("SelLength As Integer")},
       .events = Events(ComboBoxHooks),
       .handlers = {Handler<ComboBoxCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void ComboBoxCreatePane(RuntimeObject* object) {
  const PopupMenuControl& menu = Instance<ComboBoxControl>(object)->menu;
  ShowMenuIn(object, new CustomComboBox(menu.font.getFont(), menu.control.parentPane, menu.control.tabPanelIndex,
                                        menu.control.bounds));
}

QZ_EXPORT void RuntimeComboBoxAutoCompleteSetter(RuntimeObject* comboBox, intptr_t, uint8_t completes) {
  Instance<ComboBoxControl>(comboBox)->autoComplete = completes;
}
QZ_EXPORT void RuntimeComboBoxTextSetter(RuntimeObject* comboBox, intptr_t, stringStorage* text) {
  if (ComboBox* widget = Widget(comboBox)) widget->SetText(string(text));
}
QZ_EXPORT int32_t RuntimeComboBoxSelStartGetter(RuntimeObject* comboBox, intptr_t) {
  return Widget(comboBox) ? Widget(comboBox)->GetSelStart() : 0;
}
QZ_EXPORT void RuntimeComboBoxSelStartSetter(RuntimeObject* comboBox, intptr_t, int32_t start) {
  if (ComboBox* widget = Widget(comboBox)) widget->SetSelStart(start);
}
QZ_EXPORT int32_t RuntimeComboBoxSelLengthGetter(RuntimeObject* comboBox, intptr_t) {
  return Widget(comboBox) ? Widget(comboBox)->GetSelLength() : 0;
}
QZ_EXPORT void RuntimeComboBoxSelLengthSetter(RuntimeObject* comboBox, intptr_t, int32_t length) {
  if (ComboBox* widget = Widget(comboBox)) widget->SetSelLength(length);
}
}  // namespace qz
