#include "controls/RuntimePopupMenu.h"

#include <utility>
#include <vector>

#include "controls/PopupMenu.h"
#include "controls/captionfont.h"
#include "controls/datasource.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/strings/lineendings.h"
#include "strings/fields.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
PopupMenuControl* Menu(RuntimeObject* object) { return Instance<PopupMenuControl>(object); }
ComboBox* Widget(RuntimeObject* menu) { return PaneOf<ComboBox>(menu); }

// Null where there is no pane, and where it lacks the row; then that has been raised.
ComboBox* WidgetWithRow(RuntimeObject* menu, int32_t row) {
  ComboBox* widget = Widget(menu);
  if (widget && (row < 0 || row >= widget->GetCount())) return RaiseOutOfBounds();
  return widget;
}

// One row for each line. What the last line ending leaves isn't one.
void AddInitialRows(ComboBox& widget, const string& text) {
  SimpleVector<string> rows;
  SplitString(string::Adopt(RuntimeReplaceLineEndings(text.storage(), string("\r").storage())), '\r', rows);
  std::vector<stringStorage*> texts;
  for (const string& row : rows) texts.push_back(row.storage());
  widget.AddItems(texts);
}
}  // namespace

ObjectDefinition* PopupMenuClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "PopupMenu",
       .super = RectControlClass(),
       .objectSize = sizeof(PopupMenuControl),
       .finalizer = Code<popupMenuDestructor>(),
       .properties = {QZ_FONT_PROPERTIES(RuntimeComboBox), Property<RuntimeComboBoxCountGetter>("ListCount As Integer"),
                      Property<RuntimeComboBoxSelectionGetter, RuntimeComboBoxSelectionSetter>("ListIndex As Integer"),
                      Property<RuntimeComboBoxTextGetter>("Text As String"),
                      Field("InitialValue As String", QZ_FIELD(PopupMenuControl, initialValue)),
                      Property<PopupDataSourceGetter, PopupDataSourceSetter>("DataSource As String"),
                      Field<PopupDataFieldSetter>("DataField As String", QZ_FIELD(PopupMenuControl, dataField))},
       .methods = {Method<RuntimeComboBoxEmpty>("DeleteAllRows()"),
                   Method<RuntimeComboBoxAddRow>("AddRow(Text As String)"),
                   Method<RuntimeComboBoxAddRows>("AddRows(items() As String)"),
                   Method<RuntimeComboBoxAddSeparator>("AddSeparator()"),
                   Method<RuntimeComboBoxRemoveRow>("RemoveRow(Index As Integer)"),
                   Method<RuntimeComboBoxGetRow>("List(Index As Integer) As String"),
                   Method<RuntimeComboBoxInsertRow>("InsertRow(row As Integer, str As String)"),
                   Method<RuntimeComboBoxGetString>("getString() As String"),
                   Method<popupAddDNR>("addDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<popupRemoveDNR>("removeDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<popupDataAvailable>("dataAvailable() As Boolean"),
                   Method<popupBindList>("BindList(data As listDataProvider)"),
                   Method<getPopupRowTag, setPopupRowTag>("RowTag(Index As Integer) As Variant"),
                   Method<popupGetBoundPart>("getBoundPart(v As String) As Object")},
       .events = Events(PopupMenuHooks),
       .handlers = {Handler<PopupMenuCreatePane>(ControlHooks.CreatePane)},
       .interfaces = {StringProviderClass(), DataNotifierClass(), DataAvailableProviderClass(), ListInterfaceClass(),
                      BindingPartInterfaceClass()},
       .entryPoints = {Code<RuntimeComboBoxSetRow>(), Code<RuntimeComboBoxGetRowTag>(),
                       Code<RuntimeComboBoxSetRowTag>()}});
  return definition;
}

QZ_EXPORT void PopupMenuCreatePane(RuntimeObject* object) {
  const PopupMenuControl& menu = *Menu(object);
  ShowMenuIn(object, NewPopupMenu(menu.font.getFont(), menu.control.parentPane, menu.control.tabPanelIndex,
                                  menu.control.bounds));
}

void ShowMenuIn(RuntimeObject* object, ComboBox* widget) {
  PopupMenuControl& menu = *Menu(object);
  menu.control.pane = widget;
  widget->SetMouseEvents({&PopupMenuHooks.MouseDown, nullptr, &PopupMenuHooks.MouseUp});
  const string added = string::Adopt(std::exchange(menu.addedRows, nullptr));
  AddInitialRows(*widget, string(menu.initialValue));
  AddInitialRows(*widget, added);
  if (widget->GetCount()) widget->SetSelection(menu.listIndex, false);
  BindToDataControl<PopupMenuControl, ComboBox>(object);
}

QZ_EXPORT void popupMenuDestructor(RuntimeObject* object) {
  PopupMenuControl* menu = Menu(object);
  menu->receivers.Clear();
  for (stringStorage** text :
       {&menu->dataSource, &menu->dataField, &menu->initialValue, &menu->addedRows, &menu->font.TextFont})
    RemoveReference(std::exchange(*text, nullptr));
  RuntimeUnlockObject(std::exchange(menu->boundList, nullptr));
}

// ---- Rows ----

QZ_EXPORT int32_t RuntimeComboBoxCountGetter(RuntimeObject* menu, intptr_t) {
  ComboBox* widget = Widget(menu);
  return widget ? widget->GetCount() : 0;
}

QZ_EXPORT void RuntimeComboBoxAddRow(RuntimeObject* menu, stringStorage* text) {
  if (ComboBox* widget = Widget(menu)) return widget->AddItems({&text, 1});
  string rows = string::Adopt(std::exchange(Menu(menu)->addedRows, nullptr)).GetUTF8String();
  rows += string(text);
  rows += string("\r");  // behind the last row, too: it may be empty
  Menu(menu)->addedRows = rows.Detach();
}
QZ_EXPORT void RuntimeComboBoxAddRows(RuntimeObject* menu, RuntimeArray* texts) {
  if (ComboBox* widget = Widget(menu)) widget->AddItems(Elements<stringStorage*>(texts));
}
QZ_EXPORT void RuntimeComboBoxAddSeparator(RuntimeObject* menu) {
  if (Widget(menu)) RuntimeComboBoxAddRow(menu, string("-").storage());
}

QZ_EXPORT void RuntimeComboBoxInsertRow(RuntimeObject* menu, int32_t row, stringStorage* text) {
  ComboBox* widget = Widget(menu);
  if (!widget) return;
  if (row < 0 || row > widget->GetCount()) return void(RaiseOutOfBounds());
  widget->InsertItem(row, string(text));
}
QZ_EXPORT void RuntimeComboBoxRemoveRow(RuntimeObject* menu, int32_t row) {
  if (ComboBox* widget = WidgetWithRow(menu, row)) widget->RemoveItem(row);
}
QZ_EXPORT void RuntimeComboBoxEmpty(RuntimeObject* menu) {
  if (ComboBox* widget = Widget(menu)) return widget->ResetContent();
  for (stringStorage** rows : {&Menu(menu)->initialValue, &Menu(menu)->addedRows})
    RemoveReference(std::exchange(*rows, nullptr));
}

QZ_EXPORT stringStorage* RuntimeComboBoxGetRow(RuntimeObject* menu, int32_t row) {
  ComboBox* widget = WidgetWithRow(menu, row);
  return widget ? widget->GetPopupItem(row).Detach() : nullptr;
}
QZ_EXPORT void RuntimeComboBoxSetRow(stringStorage* text, RuntimeObject* menu, int32_t row) {
  if (ComboBox* widget = WidgetWithRow(menu, row)) widget->ChangeItem(row, string(text));
}

QZ_EXPORT RuntimeObject* getPopupRowTag(RuntimeObject* menu, int32_t row) {
  ComboBox* widget = WidgetWithRow(menu, row);
  return widget ? widget->GetItemData(row).Detach() : nullptr;
}
QZ_EXPORT void setPopupRowTag(RuntimeObject* menu, int32_t row, RuntimeObject* tag) {
  if (ComboBox* widget = WidgetWithRow(menu, row)) widget->SetItemData(row, tag);
}
QZ_EXPORT RuntimeObject* RuntimeComboBoxGetRowTag(RuntimeObject* menu, int32_t row) {
  return getPopupRowTag(menu, row);
}
QZ_EXPORT void RuntimeComboBoxSetRowTag(RuntimeObject* tag, RuntimeObject* menu, int32_t row) {
  setPopupRowTag(menu, row, tag);
}

// ---- The chosen one ----

QZ_EXPORT int32_t RuntimeComboBoxSelectionGetter(RuntimeObject* menu, intptr_t) {
  ComboBox* widget = Widget(menu);
  return widget ? widget->Selection() : -1;
}
QZ_EXPORT void RuntimeComboBoxSelectionSetter(RuntimeObject* menu, intptr_t, int32_t row) {
  if (ComboBox* widget = Widget(menu)) return widget->SetSelection(row, true);
  Menu(menu)->listIndex = row;
}
QZ_EXPORT stringStorage* RuntimeComboBoxTextGetter(RuntimeObject* menu, intptr_t) {
  ComboBox* widget = menu ? Widget(menu) : nullptr;
  return widget ? widget->GetText().Detach() : nullptr;
}
QZ_EXPORT stringStorage* RuntimeComboBoxGetString(RuntimeObject* menu) { return RuntimeComboBoxTextGetter(menu, 0); }

QZ_FONT_GETTERS(RuntimeComboBox, PopupMenuControl)
QZ_FONT_SETTERS(RuntimeComboBox, PopupMenuControl, ComboBox)
}  // namespace qz
