/*
 * Defines the Listbox and OldListbox classes and carries out their properties and methods. Tables
 * tie each name of the language to an exported function, which passes the work on to the list's
 * pane, a RuntimeListbox. Before there is a pane, a number of settings wait in the ListboxControl
 * fields; ListboxCreatePane hands them over, and from then on the pane answers for many of them.
 * Calls into the pane may run the program's handlers, and these may close the list, so the pane is
 * held or asked for again after such calls. Access to cells goes through common helpers that check
 * the bounds.
 */
#include "listbox/ListboxControl.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "controls/captionfont.h"
#include "controls/datasource.h"
#include "listbox/panes.h"
#include "platform/toolbox/QuickDrawText.h"
#include "qzruntime/listbox/ListColumn.h"
#include "qzruntime/listbox/ListParts.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "runtime/alert.h"
#include "runtime/notifiers.h"

namespace qz {
namespace {
ListboxControl& Control(RuntimeObject* list) { return *Instance<ListboxControl>(list); }
// Null as long as the list has no pane. Don't keep the pointer across a call that may run the
// program's code; ask again instead.
RuntimeListbox* ListPane(RuntimeObject* list) { return PaneOf<RuntimeListbox>(list); }

// Null where there is no pane, and where it lacks the row or the cell; then that has been raised.
RuntimeListbox* PaneWithRow(RuntimeObject* list, int32_t row) {
  RuntimeListbox* pane = ListPane(list);
  // Raising returns here like any other call, and its result converts to null, 0 or false as the
  // caller needs. With 3 rows, -1 and 3 raise. Without a pane nothing is raised.
  if (pane && (row < 0 || row >= pane->GetRowCount())) return RaiseOutOfBounds();
  return pane;
}
RuntimeListbox* PaneWithCell(RuntimeObject* list, int32_t row, int32_t column) {
  RuntimeListbox* pane = PaneWithRow(list, row);
  // The limit is the number of cells a row can have, not the number of columns shown, so cells
  // behind the last column can be filled before it is shown. A wrong row has already given null,
  // so that only one exception is raised.
  if (pane && (column < 0 || column >= RuntimeListbox::kMostCells)) return RaiseOutOfBounds();
  return pane;
}

bool IsSame(int32_t a, int32_t b) { return a == b; }
// Objects are compared by identity: another object with the same contents counts as a change.
bool IsSame(const Object& a, const Object& b) { return a.get() == b.get(); }

template <class Value>
Value Get(RuntimeObject* list, int32_t row, int32_t column, Value CellEntry::*field) {
  // Reading makes no cell. Where none has been stored, the answer is the empty value of the
  // field's type, 0 or a null object, the same as after a raise.
  RuntimeListbox* pane = PaneWithCell(list, row, column);
  const CellEntry* cell = pane ? pane->FindCell(row, column) : nullptr;
  return cell ? cell->*field : Value();
}
// The same, of a list whose rows are its own: others stay as they are.
RuntimeListbox* PaneToChange(RuntimeObject* list, int32_t row, int32_t column) {
  // The bounds are checked before the binding: a wrong row raises even in a bound list, while a
  // right one is quietly left alone there.
  RuntimeListbox* pane = PaneWithCell(list, row, column);
  return pane && !pane->IsBound() ? pane : nullptr;
}

// What stays as it is isn't drawn again: the handlers that paint cells may set them each time.
template <class Value>
void Set(RuntimeObject* list, int32_t row, int32_t column, Value CellEntry::*field, std::type_identity_t<Value> value) {
  // The type comes from the field alone, and the value is converted to it; that is why callers can
  // pass plain integers.
  RuntimeListbox* pane = PaneToChange(list, row, column);
  if (!pane) return;
  const CellEntry* held = pane->FindCell(row, column);
  // A cell that isn't stored yet is never taken as the same, so even an empty value makes the cell
  // and has it drawn.
  if (held && IsSame(held->*field, value)) return;
  // Must come before the swap: the old value is released on the way out, which may close the list,
  // and pane can't be used after that.
  pane->CellChanged(row, column);
  std::swap(pane->GetItemRow(row).Make(column).*field, value);  // the old one goes last: that may run anything
}

uint8_t HasStyle(RuntimeObject* list, int32_t row, int32_t column, uint8_t style) {
  return (Get(list, row, column, &CellEntry::style) & style) != 0;
}
// Changes one style and keeps the others: a bold and italic cell whose bold is switched off stays
// italic. The new set goes through Set, so a style that was already as wanted draws nothing.
void SetStyle(RuntimeObject* list, int32_t row, int32_t column, uint8_t style, bool on) {
  RuntimeListbox* pane = PaneToChange(list, row, column);
  if (!pane) return;
  const CellEntry* held = pane->FindCell(row, column);
  const uint8_t styles = held ? held->style : 0;
  Set(list, row, column, &CellEntry::style, static_cast<uint8_t>(on ? styles | style : styles & ~style));
}

// The pane's number once it exists, as the stored one then keeps the value that the window began
// with.
int32_t ColumnCount(RuntimeObject* list) {
  return ListPane(list) ? ListPane(list)->ColumnCount() : Control(list).columnCount;
}
bool HasColumn(RuntimeObject* list, int32_t column) { return column >= 0 && column < ColumnCount(list); }

// The properties that both classes share. Field entries are read straight from the instance and
// Property entries through a getter; one without a setter, such as ListCount, can only be read.
// HeadingIndex and SortedColumn share their getter but not their setter: the first goes through
// SetSortColumn, the second only stores the column.
std::vector<ObjectInstanceTemplate> Properties() {
  return {
      QZ_FONT_PROPERTIES(list),
      Property<listCountGetter>("ListCount As Integer"),
      Property<listSelectionGetter, listSelectionSetter>("ListIndex As Integer"),
      Property<listTextGetter, listTextSetter>("Text As String"),
      Property<listColumnCountGetter, listColumnCountSetter>("ColumnCount As Integer"),
      Property<listColumnWidthsGetter, listColumnWidthsSetter>("ColumnWidths As String"),
      Field<listHierarchicalSetter>("Hierarchical As Boolean", QZ_FIELD(ListboxControl, hierarchical)),
      Property<listLastIndexGetter>("LastIndex As Integer"),
      Field<listEnableDragSetter>("EnableDrag As Boolean", QZ_FIELD(ListboxControl, enableDrag)),
      Field<ListEnableDragReorderSetter>("EnableDragReorder As Boolean", QZ_FIELD(ListboxControl, enableDragReorder)),
      Field<listSelectionTypeSetter>("SelectionType As Integer", QZ_FIELD(ListboxControl, selectionType)),
      Property<listSelCountGetter>("SelCount As Integer"),
      Field<RuntimeListInitialValueSetter>("InitialValue As String", QZ_FIELD(ListboxControl, initialValue)),
      Field<listHasHeadingSetter>("HasHeading As Boolean", QZ_FIELD(ListboxControl, hasHeading)),
      Property<listSortedColumnGetter, listHeadingIndexSetter>("HeadingIndex As Integer"),
      Property<listScrollPositionGetter, listScrollPositionSetter>("ScrollPosition As Integer"),
      Property<listScrollPositionXGetter, listScrollPositionXSetter>("ScrollPositionX As Integer"),
      Field<listHScrollBarSetter>("ScrollBarHorizontal As Boolean", QZ_FIELD(ListboxControl, scrollBarHorizontal)),
      Field<listVScrollBarSetter>("ScrollBarVertical As Boolean", QZ_FIELD(ListboxControl, scrollBarVertical)),
      Property<ListboxDataSourceGetter, ListboxDataSourceSetter>("DataSource As String"),
      Field<ListboxDataFieldSetter>("DataField As String", QZ_FIELD(ListboxControl, dataField)),
      Field<listHGridLinesSetter>("GridLinesHorizontal As Integer", QZ_FIELD(ListboxControl, gridLinesHorizontal)),
      Field<listVGridLinesSetter>("GridLinesVertical As Integer", QZ_FIELD(ListboxControl, gridLinesVertical)),
      Field<listDefaultRowHeightSetter>("DefaultRowHeight As Integer", QZ_FIELD(ListboxControl, defaultRowHeight)),
      Property<listActiveCellGetter>("ActiveCell As EditField"),
      Property<listSortedColumnGetter, listSortedColumnSetter>("SortedColumn As Integer"),
      Field("ColumnsResizable As Boolean", QZ_FIELD(ListboxControl, columnsResizable)),
      Field<listRequiresSelectionSetter>("RequiresSelection As Boolean", QZ_FIELD(ListboxControl, requiresSelection))};
}

// The methods that both classes share. An entry with two functions can be read and assigned: the
// first answers the value, and the second takes the same arguments with the new value behind them.
// A declaration must fit the parameters of its function.
std::vector<PropertyMethod> Methods() {
  return {
      Method<RuntimeListEmpty>("DeleteAllRows()"),
      Method<RuntimeListAddRow>("AddRow(Text As String)"),
      Method<RuntimeListInsertRow>("InsertRow(row As Integer, text As String, _indent As Integer = 0)"),
      Method<RuntimeListAddParent>("AddFolder(Text As String)"),
      Method<RuntimeListInsertParent>("InsertFolder(row As Integer, text As String, _indent As Integer = 0)"),
      Method<RuntimeRemoveRow>("RemoveRow(Index As Integer)"),
      Method<RuntimeGetRow, RuntimeSetRow>("List(Index As Integer) As String"),
      Method<listGetCell, listSetCell>("Cell(row As Integer, column As Integer) As String"),
      Method<listGetCellBold, listSetCellBold>("CellBold(row As Integer, column As Integer) As Boolean"),
      Method<listGetCellItalic, listSetCellItalic>("CellItalic(row As Integer, column As Integer) As Boolean"),
      Method<listGetCellUnderline, listSetCellUnderline>("CellUnderline(row As Integer, column As Integer) As Boolean"),
      Method<listInvalidateCell>("InvalidateCell(row As Integer, column As Integer)"),
      Method<listGetRowPicture, listSetRowPicture>("RowPicture(Index As Integer) As Picture"),
      Method<listGetSelected, listSetSelected>("Selected(v As Integer) As Boolean"),
      Method<listGetExpanded, listSetExpanded>("Expanded(v As Integer) As Boolean"),
      Method<listGetHeading, listSetHeading>("Heading(Index As Integer) As String"),
      Method<listAddLSNR>("addListSelectionNotificationReceiver(receiver As listSelectionNotificationReceiver)"),
      Method<listRemoveLSNR>("removeListSelectionNotificationReceiver(receiver As listSelectionNotificationReceiver)"),
      Method<listBind>("BindList(data As listDataProvider)"),
      Method<listListDataInsertedRow>("listDataInsertedRow(v As Integer)"),
      Method<listListDataRemovedRow>("listDataRemovedRow(v As Integer)"),
      Method<listListDataReload>("listDataReload()"),
      Method<listCellCheckGetter, listCellCheckSetter>("CellCheck(row As Integer, column As Integer) As Boolean"),
      Method<listCellTypeGetter, listCellTypeSetter>("CellType(row As Integer, column As Integer) As Integer"),
      Method<listColumnTypeGetter, listColumnTypeSetter>("ColumnType(Index As Integer) As Integer"),
      Method<listCellAlignmentGetter, listCellAlignmentSetter>(
          "CellAlignment(row As Integer, column As Integer) As Integer"),
      Method<listColumnAlignmentGetter, listColumnAlignmentSetter>("ColumnAlignment(Index As Integer) As Integer"),
      Method<listCellAlignmentOffsetGetter, listCellAlignmentOffsetSetter>(
          "CellAlignmentOffset(row As Integer, column As Integer) As Integer"),
      Method<listColumnAlignmentOffsetGetter, listColumnAlignmentOffsetSetter>(
          "ColumnAlignmentOffset(Index As Integer) As Integer"),
      Method<listGetBoundPart>("getBoundPart(Str As String) As Object"),
      Method<listGetCellBorderTop, listSetCellBorderTop>("CellBorderTop(row As Integer, column As Integer) As Integer"),
      Method<listGetCellBorderLeft, listSetCellBorderLeft>(
          "CellBorderLeft(row As Integer, column As Integer) As Integer"),
      Method<listGetCellBorderBottom, listSetCellBorderBottom>(
          "CellBorderBottom(row As Integer, column As Integer) As Integer"),
      Method<listGetCellBorderRight, listSetCellBorderRight>(
          "CellBorderRight(row As Integer, column As Integer) As Integer"),
      Method<listEditCell>("EditCell(row As Integer, column As Integer)"),
      Method<listColumnSortDirectionGetter, listColumnSortDirectionSetter>(
          "ColumnSortDirection(Index As Integer) As Integer"),
      Method<RuntimeListResort>("Sort()"),
      Method<listColumnGetter, listColumnSetter>("Column(Index As Integer) As ListColumn"),
      Method<listColumnPressHeader>("PressHeader(v As Integer)"),
      Method<listGetCellTag, listSetCellTag>("CellTag(row As Integer, column As Integer) As Variant")};
}

// Joins the shared tables with what a class has of its own. Both classes get the same instance
// size, constructor, destructor and pane, which is why each function below works for a list of
// either class.
ObjectDefinition* DefineList(const char* name, std::span<ObjectHookTemplate> events,
                             std::initializer_list<ObjectInstanceTemplate> ownProperties,
                             std::initializer_list<PropertyMethod> ownMethods = {}) {
  std::vector<ObjectInstanceTemplate> properties = Properties();
  properties.insert(properties.end(), ownProperties);
  std::vector<PropertyMethod> methods = Methods();
  methods.insert(methods.end(), ownMethods);
  ObjectDefinition* definition =
      Define({.name = name,
              .super = RectControlClass(),
              .objectSize = sizeof(ListboxControl),
              .initializer = Code<listboxConstructor>(),
              .finalizer = Code<listboxDestructor>(),
              .events = events,
              .handlers = {Handler<ListboxCreatePane>(ControlHooks.CreatePane)},
              .interfaces = {ListSelectionNotifierClass(), ListDataNotificationReceiverClass(),
                             BindingPartInterfaceClass(), ListInterfaceClass()}});
  FillInstances(definition, properties);
  FillMethods(definition, methods);
  return definition;
}
}  // namespace

// Here setting UseFocusRing has the pane drawn again, and there are methods to find a cell from a
// place. Defined once, at the first call.
ObjectDefinition* ListboxClass() {
  static ObjectDefinition* const definition =
      DefineList("Listbox", Events(ListboxHooks),
                 {Property<listboxUseFocusRingGetter, listboxUseFocusRingSetter>("UseFocusRing As Boolean"),
                  Field<listAutoHideScrollbarSetter>("AutoHideScrollbars As Boolean",
                                                     QZ_FIELD(ListboxControl, autoHideScrollbars)),
                  Field<listScrollbarWidthSetter>("_ScrollWidth As Integer", QZ_FIELD(ListboxControl, scrollWidth)),
                  Field<listScrollbarOffsetSetter>("_ScrollOffset As Integer", QZ_FIELD(ListboxControl, scrollOffset))},
                 {Method<listRowFromXY>("RowFromXY(X As Integer, Y As Integer) As Integer"),
                  Method<listColFromXY>("ColumnFromXY(X As Integer, Y As Integer) As Integer")});
  return definition;
}
// Has no properties for the scroll bars' look and no search by place, and its UseFocusRing is a
// plain field without a setter.
ObjectDefinition* OldListboxClass() {
  static ObjectDefinition* const definition =
      DefineList("OldListbox", Events(OldListboxHooks),
                 {Field("UseFocusRing As Boolean", QZ_FIELD(ListboxControl, useFocusRing))});
  return definition;
}

// ---- Life ----

QZ_EXPORT void listboxConstructor(RuntimeObject* list) {
  Control(list).columnCount = 1;
  Control(list).lastIndex = -1;
}
QZ_EXPORT void listboxDestructor(RuntimeObject* list) {
  ListboxControl& stored = Control(list);
  for (stringStorage** text :
       {&stored.dataSource, &stored.dataField, &stored.initialValue, &stored.columnWidths, &stored.font.TextFont})
    RemoveReference(std::exchange(*text, nullptr));
  ReleaseReceivers(list);
}

// Makes the pane and hands it the stored settings. The order counts: columns must be there before
// their widths, rows before the scroll position and the required selection. A new setting belongs
// before the first step that may run the program's code, unless it needs the rows or columns.
QZ_EXPORT void ListboxCreatePane(RuntimeObject* list) {
  ListboxControl& stored = Control(list);
  auto* pane = new RuntimeListbox(stored);
  // Stored at once, since the setters called further down find the pane through this field.
  // Without it they would only write the values back into the fields.
  stored.control.pane = pane;
  Hold hold(pane);
  // A width of 0 or less means that none was asked for, and the pane keeps its own.
  if (stored.scrollWidth > 0) pane->SetScrollerWidth(stored.scrollWidth);
  pane->SetScrollerOffset(stored.scrollOffset);
  pane->setFont(stored.font.getFont());
  pane->SetHierarchical(stored.hierarchical);
  pane->SetHasHeading(stored.hasHeading);
  pane->SetUserResizable(stored.columnsResizable);
  // Only the low byte counts for the pane, while the field keeps the whole number: 257 selects as
  // 1 does.
  pane->SetSelectionType(stored.selectionType & 0xFF);
  pane->SetColumnCount(stored.columnCount);
  pane->ResetInitialContent(string(stored.initialValue));
  listColumnWidthsSetter(list, 0, string(stored.columnWidths).storage());
  // Goes over all the columns there can be, not just those shown, so one that is shown later
  // already has its alignment.
  for (int i = 0; i < Columns::kMost; ++i)
    pane->SetColumnAlignment(i, alignmentOptions{stored.columnAlignments[i]}, stored.columnAlignmentOffsets[i]);
  listHeadingIndexSetter(list, 0, stored.headingIndex);  // the application may hear of it
  // A handler may have closed the list during the step before. The hold keeps the pane object
  // valid up to here, but there is no point in going on.
  if (hold.IsClosing()) return;
  pane->SetAutoHideScrollbars(stored.autoHideScrollbars);
  pane->WantScrollers(stored.scrollBarHorizontal, stored.scrollBarVertical);
  pane->SetScrollRow(stored.scrollPosition);
  pane->SetScrollPositionX(stored.scrollPositionX);
  BindToDataControl<ListboxControl, RuntimeListbox>(list);  // likewise
  if (hold.IsClosing()) return;
  const NuListbox::Quiet quiet(*pane);
  // Comes last, because it selects row 0 only if nothing is selected, and the data control may
  // just have chosen a row.
  listRequiresSelectionSetter(list, 0, stored.requiresSelection);
}

// ---- Rows ----

QZ_EXPORT int32_t listCountGetter(RuntimeObject* list, intptr_t) {
  return ListPane(list) ? ListPane(list)->GetRowCount() : 0;
}
QZ_EXPORT int32_t listLastIndexGetter(RuntimeObject* list, intptr_t) { return Control(list).lastIndex; }

namespace {
// To add rows to: an edit is over before they come. Null: there is no pane, or its rows are a provider's.
RuntimeListbox* PaneToGrow(RuntimeObject* list) {
  // Ending the edit may run handlers that close the list, so the pane is asked for again in the
  // next line instead of being reused.
  if (RuntimeListbox* pane = ListPane(list)) pane->EndEdit(true);
  RuntimeListbox* pane = ListPane(list);
  return pane && !pane->IsBound() ? pane : nullptr;
}
}  // namespace
QZ_EXPORT void RuntimeListAddRow(RuntimeObject* list, stringStorage* text) {
  if (RuntimeListbox* pane = PaneToGrow(list)) pane->AddItem(string(text), RowEntry::kNoFolder);
}
// A folder begins collapsed; its rows come when it is expanded.
QZ_EXPORT void RuntimeListAddParent(RuntimeObject* list, stringStorage* text) {
  if (RuntimeListbox* pane = PaneToGrow(list)) pane->AddItem(string(text), RowEntry::kCollapsed);
}
namespace {
// Common to rows and folders. Unlike removing, it doesn't raise for a row outside but takes the
// nearest place: with 3 rows, -5 inserts at the top and 99 at the end.
void Insert(RuntimeObject* list, int32_t row, stringStorage* text, int32_t indent, RowEntry::State state) {
  RuntimeListbox* pane = PaneToGrow(list);
  if (!pane) return;
  // The level is kept in 16 bits, so the indent is limited first: 40000 becomes 32767 instead of
  // wrapping to a negative level, and -1 becomes 0.
  const auto level = static_cast<int16_t>(std::clamp<int32_t>(indent, 0, INT16_MAX));
  // The rows are counted only now, after the edit has ended, since a handler may have added or
  // removed some.
  pane->InsertItem(std::clamp(row, 0, pane->GetRowCount()), string(text), level, state);
}
}  // namespace
QZ_EXPORT void RuntimeListInsertRow(RuntimeObject* list, int32_t row, stringStorage* text, int32_t indent) {
  Insert(list, row, text, indent, RowEntry::kNoFolder);
}
QZ_EXPORT void RuntimeListInsertParent(RuntimeObject* list, int32_t row, stringStorage* text, int32_t indent) {
  Insert(list, row, text, indent, RowEntry::kCollapsed);
}
// Raises for a row that isn't there. The rows of a provider stay: they go when the provider
// reports them removed.
QZ_EXPORT void RuntimeRemoveRow(RuntimeObject* list, int32_t row) {
  if (RuntimeListbox* pane = PaneWithRow(list, row); pane && !pane->IsBound()) pane->RemoveItem(row);
}
QZ_EXPORT void RuntimeListEmpty(RuntimeObject* list) {
  if (RuntimeListbox* pane = ListPane(list)) pane->ResetContent();
}
// Also works on a list that is already shown: the text is kept and the rows are filled from it at
// once.
QZ_EXPORT void RuntimeListInitialValueSetter(RuntimeObject* list, intptr_t, stringStorage* text) {
  stringSetter(list, offsetof(ListboxControl, initialValue), text);
  if (RuntimeListbox* pane = ListPane(list)) pane->ResetInitialContent(string(text));
}

// False for a plain row, for a collapsed folder and when there is no entry for the row; a row
// outside raises as well.
QZ_EXPORT uint8_t listGetExpanded(RuntimeObject* list, int32_t row) {
  RuntimeListbox* pane = PaneWithRow(list, row);
  const RowEntry* entry = pane ? pane->FindEntry(row) : nullptr;
  return entry && entry->state == RowEntry::kExpanded;
}
QZ_EXPORT void listSetExpanded(RuntimeObject* list, int32_t row, uint8_t expanded) {
  if (RuntimeListbox* pane = PaneWithRow(list, row)) expanded ? pane->ExpandItem(row) : pane->CollapseItem(row);
}
// The field is set in either case, since the property is read from it and a pane made later begins
// with it.
QZ_EXPORT void listHierarchicalSetter(RuntimeObject* list, intptr_t, uint8_t hierarchical) {
  Control(list).hierarchical = hierarchical;
  if (RuntimeListbox* pane = ListPane(list)) pane->SetHierarchical(hierarchical);
}

// ---- Selection ----

QZ_EXPORT int32_t listSelectionGetter(RuntimeObject* list, intptr_t) {
  const RuntimeListbox* pane = ListPane(list);
  const int32_t edited = pane ? pane->EditedRow() : -1;
  return !pane ? -1 : edited >= 0 ? edited : pane->Selected().First();
}
QZ_EXPORT void listSelectionSetter(RuntimeObject* list, intptr_t, int32_t row) {
  if (RuntimeListbox* pane = ListPane(list)) pane->SetSelection(row, true);
}
QZ_EXPORT int32_t listSelCountGetter(RuntimeObject* list, intptr_t) {
  return ListPane(list) ? ListPane(list)->Selected().Count() : 0;
}
// Doesn't raise: the row is only looked up in the selection, without a check against the rows.
QZ_EXPORT uint8_t listGetSelected(RuntimeObject* list, int32_t row) {
  return ListPane(list) && ListPane(list)->Selected().Has(row);
}
QZ_EXPORT void listSetSelected(RuntimeObject* list, int32_t row, uint8_t selected) {
  if (RuntimeListbox* pane = ListPane(list)) pane->setSelected(row, selected);
}
QZ_EXPORT void listSelectionTypeSetter(RuntimeObject* list, intptr_t, int32_t type) {
  Control(list).selectionType = type;
  if (RuntimeListbox* pane = ListPane(list)) pane->SetSelectionType(type & 0xFF);
}
// Switching it on selects the first row if none is selected; switching it off leaves the selection
// alone. Without a pane the getter answers -1 and the setter does nothing, and ListboxCreatePane
// calls this again.
QZ_EXPORT void listRequiresSelectionSetter(RuntimeObject* list, intptr_t, uint8_t isRequired) {
  Control(list).requiresSelection = isRequired;
  if (isRequired && listSelectionGetter(list, 0) == -1) listSelectionSetter(list, 0, 0);
}
QZ_EXPORT void listAddLSNR(RuntimeObject* list, RuntimeObject* receiver) {
  if (RuntimeListbox* pane = ListPane(list)) pane->addLSNR(receiver);
}
QZ_EXPORT void listRemoveLSNR(RuntimeObject* list, RuntimeObject* receiver) {
  if (RuntimeListbox* pane = ListPane(list)) pane->removeLSNR(receiver);
}

// ---- Cells ----

QZ_EXPORT stringStorage* listTextGetter(RuntimeObject* list, intptr_t) {
  // Takes a null list, too, and answers null for it.
  const int32_t row = list ? listSelectionGetter(list, 0) : -1;
  // The pane needs no check here: without one the row would have been -1.
  return row < 0 ? nullptr : ListPane(list)->GetText(row, 0).Detach();
}
// Writes to the row that the getter reads, so to an edited one before a selected one. Without
// either the text is dropped.
QZ_EXPORT void listTextSetter(RuntimeObject* list, intptr_t, stringStorage* text) {
  if (const int32_t row = listSelectionGetter(list, 0); row >= 0) RuntimeSetRow(list, row, text);
}
// List is the first column of Cell. Reading it goes through listGetCell, setting it through Set,
// which raises for a wrong row and leaves a provider's rows as they are.
QZ_EXPORT stringStorage* RuntimeGetRow(RuntimeObject* list, int32_t row) { return listGetCell(list, row, 0); }
QZ_EXPORT void RuntimeSetRow(RuntimeObject* list, int32_t row, stringStorage* text) {
  Set(list, row, 0, &CellEntry::text, string(text));
}
QZ_EXPORT stringStorage* listGetCell(RuntimeObject* list, int32_t row, int32_t column) {
  return ListPane(list) ? ListPane(list)->GetText(row, column).Detach() : nullptr;
}
QZ_EXPORT void listSetCell(RuntimeObject* list, int32_t row, int32_t column, stringStorage* text) {
  // A negative row or column names more than a single cell. Setting that is treated like adding
  // rows: an edit ends first, and a bound list is left alone. For a single cell the edit goes on,
  // and the pane's SetText decides.
  const bool isOneCell = row >= 0 && column >= 0;
  if (RuntimeListbox* pane = isOneCell ? ListPane(list) : PaneToGrow(list)) pane->SetText(row, column, string(text));
}

QZ_EXPORT uint8_t listGetCellBold(RuntimeObject* list, int32_t row, int32_t column) {
  return HasStyle(list, row, column, kBold);
}
QZ_EXPORT void listSetCellBold(RuntimeObject* list, int32_t row, int32_t column, uint8_t bold) {
  SetStyle(list, row, column, kBold, bold);
}
QZ_EXPORT uint8_t listGetCellItalic(RuntimeObject* list, int32_t row, int32_t column) {
  return HasStyle(list, row, column, kItalic);
}
QZ_EXPORT void listSetCellItalic(RuntimeObject* list, int32_t row, int32_t column, uint8_t italic) {
  SetStyle(list, row, column, kItalic, italic);
}
QZ_EXPORT uint8_t listGetCellUnderline(RuntimeObject* list, int32_t row, int32_t column) {
  return HasStyle(list, row, column, kUnderline);
}
QZ_EXPORT void listSetCellUnderline(RuntimeObject* list, int32_t row, int32_t column, uint8_t underline) {
  SetStyle(list, row, column, kUnderline, underline);
}

QZ_EXPORT uint8_t listCellCheckGetter(RuntimeObject* list, int32_t row, int32_t column) {
  return Get(list, row, column, &CellEntry::checked);
}
QZ_EXPORT void listCellCheckSetter(RuntimeObject* list, int32_t row, int32_t column, uint8_t checked) {
  Set(list, row, column, &CellEntry::checked, checked);
}
// A cell being edited answers as editable, whatever type it was given, and has its own type again
// afterwards.
QZ_EXPORT int32_t listCellTypeGetter(RuntimeObject* list, int32_t row, int32_t column) {
  const uint8_t own = Get(list, row, column, &CellEntry::type);
  const RuntimeListbox* pane = ListPane(list);
  // Get has raised for a row outside but returns all the same, so the row is checked once more
  // before the pane is asked about it.
  const bool isThere = pane && row >= 0 && row < pane->GetRowCount();
  return isThere && pane->IsEdited(row, column) ? int32_t{CellEntry::kEditable} : own;
}
QZ_EXPORT void listCellTypeSetter(RuntimeObject* list, int32_t row, int32_t column, int32_t type) {
  // The type is kept in one byte; higher bits of the number are lost.
  Set(list, row, column, &CellEntry::type, static_cast<uint8_t>(type));
}
QZ_EXPORT int32_t listCellAlignmentGetter(RuntimeObject* list, int32_t row, int32_t column) {
  return Get(list, row, column, &CellEntry::alignment);
}
QZ_EXPORT void listCellAlignmentSetter(RuntimeObject* list, int32_t row, int32_t column, int32_t alignment) {
  Set(list, row, column, &CellEntry::alignment, alignment);
}
QZ_EXPORT int32_t listCellAlignmentOffsetGetter(RuntimeObject* list, int32_t row, int32_t column) {
  return Get(list, row, column, &CellEntry::alignmentOffset);
}
QZ_EXPORT void listCellAlignmentOffsetSetter(RuntimeObject* list, int32_t row, int32_t column, int32_t offset) {
  Set(list, row, column, &CellEntry::alignmentOffset, offset);
}

QZ_EXPORT RuntimeObject* listGetCellTag(RuntimeObject* list, int32_t row, int32_t column) {
  // Detach passes the reference on to the caller, who has to release it. The same goes for the row
  // picture below.
  return Get(list, row, column, &CellEntry::tag).Detach();
}
QZ_EXPORT void listSetCellTag(RuntimeObject* list, int32_t row, int32_t column, RuntimeObject* tag) {
  Set(list, row, column, &CellEntry::tag, Object(tag));
}
QZ_EXPORT RuntimeObject* listGetRowPicture(RuntimeObject* list, int32_t row) {
  return Get(list, row, 0, &CellEntry::picture).Detach();
}
// A picture can be given again after a program has drawn into it. The object is the same then, and
// Set would skip it, so the cell is marked as changed here.
QZ_EXPORT void listSetRowPicture(RuntimeObject* list, int32_t row, RuntimeObject* picture) {
  RuntimeListbox* pane = PaneToChange(list, row, 0);
  if (!pane) return;
  const CellEntry* held = pane->FindCell(row, 0);
  const bool isSame = held && held->picture.get() == picture;
  if (!isSame) return Set(list, row, 0, &CellEntry::picture, Object(picture));
  // Not while painting: a handler that sets the picture each time its cell is painted would
  // otherwise ask for the next painting without end.
  if (picture && !pane->IsPainting()) pane->CellChanged(row, 0);  // it may have been drawn into
}
namespace {
// Also for the place behind the last column.
bool HasPlace(RuntimeObject* list, int32_t row, int32_t column) {
  // Also false without a pane, and then nothing is raised. Callers can therefore use the pane
  // without a check once this is true.
  if (!PaneWithRow(list, row)) return false;
  // With 3 columns, 0 to 3 pass. Place 3 has no column, yet its left border can be drawn at the
  // end of the row.
  return (column >= 0 && column <= ColumnCount(list)) || RaiseOutOfBounds();
}
// Answers -1 without a pane, and 0 for a cell that isn't stored or a place outside, which has also
// raised. The check against kMost is for a list with as many columns as there can be: the place
// behind its last one has no cell to look up.
int32_t GetBorder(RuntimeObject* list, int32_t row, int32_t column, CellEntry::Border side) {
  if (!ListPane(list)) return -1;
  const bool isThere = HasPlace(list, row, column) && column < Columns::kMost;
  const CellEntry* cell = isThere ? ListPane(list)->FindCell(row, column) : nullptr;
  return cell ? cell->borders[side] : 0;
}
// Stores the style and has the cell and those around it drawn: for row 2 and column 1 these are
// rows 1 to 3 and columns 0 to 2. The loops begin at 0 at the lowest, because -1 would stand for
// all rows or columns.
void SetBorder(RuntimeObject* list, int32_t row, int32_t column, CellEntry::Border side, int32_t style) {
  if (!HasPlace(list, row, column) || ListPane(list)->IsBound()) return;
  if (std::exchange(ListPane(list)->GetItemRow(row).Make(column).borders[side], style) == style) return;
  // Its neighbours share the edges, and the ends of thick ones reach into the others.
  for (int32_t nearRow = std::max(row - 1, 0); nearRow <= row + 1; ++nearRow)
    for (int32_t near = std::max(column - 1, 0); near <= column + 1; ++near)
      ListPane(list)->InvalidateCell(nearRow, near);
}
}  // namespace
QZ_EXPORT int32_t listGetCellBorderTop(RuntimeObject* list, int32_t row, int32_t column) {
  return GetBorder(list, row, column, CellEntry::kTop);
}
QZ_EXPORT void listSetCellBorderTop(RuntimeObject* list, int32_t row, int32_t column, int32_t style) {
  SetBorder(list, row, column, CellEntry::kTop, style);
}
QZ_EXPORT int32_t listGetCellBorderLeft(RuntimeObject* list, int32_t row, int32_t column) {
  return GetBorder(list, row, column, CellEntry::kLeft);
}
QZ_EXPORT void listSetCellBorderLeft(RuntimeObject* list, int32_t row, int32_t column, int32_t style) {
  SetBorder(list, row, column, CellEntry::kLeft, style);
}
QZ_EXPORT int32_t listGetCellBorderBottom(RuntimeObject* list, int32_t row, int32_t column) {
  return GetBorder(list, row, column, CellEntry::kBottom);
}
QZ_EXPORT void listSetCellBorderBottom(RuntimeObject* list, int32_t row, int32_t column, int32_t style) {
  SetBorder(list, row, column, CellEntry::kBottom, style);
}
QZ_EXPORT int32_t listGetCellBorderRight(RuntimeObject* list, int32_t row, int32_t column) {
  return GetBorder(list, row, column, CellEntry::kRight);
}
QZ_EXPORT void listSetCellBorderRight(RuntimeObject* list, int32_t row, int32_t column, int32_t style) {
  SetBorder(list, row, column, CellEntry::kRight, style);
}

// Here -1 stands for all rows or all columns, so -1 and -1 draw the whole list again; the setters
// of this class use that. Anything below raises, but there is no check at the upper end.
QZ_EXPORT void listInvalidateCell(RuntimeObject* list, int32_t row, int32_t column) {
  RuntimeListbox* pane = ListPane(list);
  if (pane && (row < -1 || column < -1)) return void(RaiseOutOfBounds());
  if (pane) pane->InvalidateCell(row, column);
}

// ---- Editing ----

QZ_EXPORT void listEditCell(RuntimeObject* list, int32_t row, int32_t column) {
  const bool isBound = ListPane(list) && ListPane(list)->IsBound();
  if (!isBound && HasPlace(list, row, column)) ListPane(list)->EditCell(row, column);
}
QZ_EXPORT RuntimeObject* listActiveCellGetter(RuntimeObject* list, intptr_t) {
  return ListPane(list) ? ListPane(list)->ActiveCell().Detach() : nullptr;
}

// ---- Columns ----

QZ_EXPORT int32_t listColumnCountGetter(RuntimeObject* list, intptr_t) { return ColumnCount(list); }
// Takes any number: 0 becomes 1, and a negative one or one too large becomes kMost. So -1 asks for
// as many columns as there can be.
QZ_EXPORT void listColumnCountSetter(RuntimeObject* list, intptr_t, int32_t count) {
  if (count == 0) count = 1;
  if (count < 0 || count > Columns::kMost) count = Columns::kMost;
  // An edit in a column that is about to go ends first, which may run handlers and close the list.
  // That is why the pane is looked up again for the next step.
  if (RuntimeListbox* pane = ListPane(list)) pane->EndEditBehind(count);
  if (RuntimeListbox* pane = ListPane(list)) return pane->SetColumnCount(count);
  // Reached only without a pane. With one the field keeps its old number on purpose; HasAlignment
  // relies on it.
  Control(list).columnCount = count;
}

// Joins the pane's present expressions, as in "50, 2*, 1*", stores the result in the field and
// answers from there. The field may thus be out of date until this is called, for instance after
// the user has resized a column.
QZ_EXPORT stringStorage* listColumnWidthsGetter(RuntimeObject* list, intptr_t) {
  if (!list) return nullptr;
  if (const RuntimeListbox* pane = ListPane(list)) {
    string widths = pane->GetColumns().WidthExpression(0);
    for (int i = 1; i < pane->ColumnCount(); ++i) widths = widths + ", " + pane->GetColumns().WidthExpression(i);
    stringSetter(list, offsetof(ListboxControl, columnWidths), widths.storage());
  }
  return stringGetter(list, offsetof(ListboxControl, columnWidths));
}
QZ_EXPORT void listColumnWidthsSetter(RuntimeObject* list, intptr_t, stringStorage* widths) {
  RuntimeListbox* pane = ListPane(list);
  // Without a pane the text is kept as given, unchecked; ListboxCreatePane passes it through here
  // again, and a wrong expression is noticed then.
  if (!pane) return stringSetter(list, offsetof(ListboxControl, columnWidths), widths);
  string rest = string(widths).GetUTF8String();
  // Takes one expression for each column up to the next comma. With "50, 2*" and three columns:
  // the comma is at 2, so "50" is set and " 2*" remains; that is trimmed to "2*" and nothing
  // remains; the third column gets "1*". Expressions beyond the number of columns are ignored.
  for (int i = 0; i < pane->ColumnCount(); ++i) {
    // Without another comma, find answers a huge number, and min brings it down to the end of the
    // text, so the last expression takes all that is left.
    const size_t end = std::min(rest.Bytes().find(','), size_t{rest.Length()});
    const string expression = rest.empty() ? string("1*") : trim(left(rest, static_cast<int>(end)));
    rest = end < rest.Length() ? mid(rest, static_cast<int>(end) + 1) : string();
    // The first expression that is refused ends the work. The columns before it keep their new
    // expressions, and the widths aren't worked out here.
    if (!pane->SetColWidthExpression(i, expression)) return;
  }
  // Once, after all the expressions are set, because the pixels of a shared column depend on the
  // others.
  pane->ReCalculateColumnWidths();
}

QZ_EXPORT int32_t listColumnTypeGetter(RuntimeObject* list, int32_t column) {
  if (!HasColumn(list, column)) return RaiseOutOfBounds();
  // Types stay in the control's own field, with or without a pane, unlike the alignments below.
  return Control(list).columnTypes[column];
}
QZ_EXPORT void listColumnTypeSetter(RuntimeObject* list, int32_t column, int32_t type) {
  if (!HasColumn(list, column)) return void(RaiseOutOfBounds());
  const auto stored = static_cast<uint8_t>(type);
  // Compares what is stored, the low byte, and draws the column again in all rows only if that has
  // changed.
  if (std::exchange(Control(list).columnTypes[column], stored) != stored) listInvalidateCell(list, -1, column);
}

namespace {
// Those that the window began with keep their alignment while fewer are shown.
bool HasAlignment(RuntimeObject* list, int32_t column) {
  // A list made with 5 columns and later set to 2 still answers for column 4: the pane counts 2,
  // but the stored number is still 5. Columns added later are covered by the first half.
  return HasColumn(list, column) || (column >= 0 && column < Control(list).columnCount);
}
}  // namespace
QZ_EXPORT int32_t listColumnAlignmentGetter(RuntimeObject* list, int32_t column) {
  if (!HasAlignment(list, column)) return RaiseOutOfBounds();
  // The pane was given the stored alignments when it was made, and later changes go to it alone,
  // so it is asked first.
  if (const RuntimeListbox* pane = ListPane(list)) return static_cast<int32_t>(pane->GetColumns()[column].alignment);
  return Control(list).columnAlignments[column];
}
// Alignment and offset are set together in the pane, so each of the two setters reads the other
// value and passes it back unchanged.
QZ_EXPORT void listColumnAlignmentSetter(RuntimeObject* list, int32_t column, int32_t alignment) {
  if (!HasAlignment(list, column)) return void(RaiseOutOfBounds());
  if (RuntimeListbox* pane = ListPane(list))
    return pane->SetColumnAlignment(column, alignmentOptions{alignment}, pane->GetColumns()[column].alignmentOffset);
  Control(list).columnAlignments[column] = static_cast<uint8_t>(alignment);
}
QZ_EXPORT int32_t listColumnAlignmentOffsetGetter(RuntimeObject* list, int32_t column) {
  if (!HasAlignment(list, column)) return RaiseOutOfBounds();
  if (const RuntimeListbox* pane = ListPane(list)) return pane->GetColumns()[column].alignmentOffset;
  return Control(list).columnAlignmentOffsets[column];
}
QZ_EXPORT void listColumnAlignmentOffsetSetter(RuntimeObject* list, int32_t column, int32_t offset) {
  if (!HasAlignment(list, column)) return void(RaiseOutOfBounds());
  if (RuntimeListbox* pane = ListPane(list))
    return pane->SetColumnAlignment(column, pane->GetColumns()[column].alignment, offset);
  // Kept in 16 bits until there is a pane, whereas the pane is given the whole number.
  Control(list).columnAlignmentOffsets[column] = static_cast<int16_t>(offset);
}

namespace {
// The pane, where it has the column, also for the one behind the last one and for -1. Null: as PaneWithRow.
RuntimeListbox* PaneWithHeading(RuntimeObject* list, int32_t column) {
  RuntimeListbox* pane = ListPane(list);
  if (pane && column != -1 && !pane->HasColumn(column)) return RaiseOutOfBounds();
  return pane;
}
}  // namespace
QZ_EXPORT void listHasHeadingSetter(RuntimeObject* list, intptr_t, uint8_t hasHeading) {
  Control(list).hasHeading = hasHeading;
  RuntimeListbox* pane = ListPane(list);
  if (!pane) return;
  pane->SetHasHeading(hasHeading);
  // Takes the stored column through SetSortColumn, as a press on the heading does, since it may
  // have been set by StoreSortedColumn alone while there was no heading.
  if (hasHeading) pane->SetSortColumn(pane->SortedColumn());
}
QZ_EXPORT stringStorage* listGetHeading(RuntimeObject* list, int32_t column) {
  const RuntimeListbox* pane = PaneWithHeading(list, column);
  return pane ? pane->GetColumns().Heading(column).Detach() : nullptr;
}
QZ_EXPORT void listSetHeading(RuntimeObject* list, int32_t column, stringStorage* text) {
  if (RuntimeListbox* pane = PaneWithHeading(list, column)) pane->SetHeadingNames(column, string(text));
}

// ---- Sorting ----

QZ_EXPORT void RuntimeListResort(RuntimeObject* list) {
  if (RuntimeListbox* pane = ListPane(list)) pane->ListboxResort(pane->SortedColumn());
}
// Serves HeadingIndex and SortedColumn. Before there is a pane both share one field, so the one
// set last counts for both.
QZ_EXPORT int32_t listSortedColumnGetter(RuntimeObject* list, intptr_t) {
  return ListPane(list) ? ListPane(list)->SortedColumn() : Control(list).headingIndex;
}
// Only notes the column, with no check of its range here; HeadingIndex and PressHeader go through
// SetSortColumn instead.
QZ_EXPORT void listSortedColumnSetter(RuntimeObject* list, intptr_t, int32_t column) {
  if (RuntimeListbox* pane = ListPane(list)) return pane->StoreSortedColumn(column);
  Control(list).headingIndex = column;
}
QZ_EXPORT void listHeadingIndexSetter(RuntimeObject* list, intptr_t, int32_t column) {
  RuntimeListbox* pane = ListPane(list);
  if (!pane) {
    // Stored unchecked, as the number of columns may still change. ListboxCreatePane calls this
    // again with the pane there, and a column that doesn't exist raises then.
    Control(list).headingIndex = column;
    return;
  }
  // -1 is allowed and stands for no column. With 3 columns, -2 and 3 raise.
  if (column < -1 || column >= pane->ColumnCount()) return void(RaiseOutOfBounds());
  pane->SetSortColumn(column);
}
// Does from the program what HeadingIndex does, but needs a real column: -1 raises here. Without a
// pane nothing happens.
QZ_EXPORT void listColumnPressHeader(RuntimeObject* list, int32_t column) {
  RuntimeListbox* pane = ListPane(list);
  if (!pane) return;
  if (!HasColumn(list, column)) return void(RaiseOutOfBounds());
  pane->SetSortColumn(column);
}

QZ_EXPORT int32_t listColumnSortDirectionGetter(RuntimeObject* list, int32_t column) {
  if (!ListPane(list)) return static_cast<int32_t>(sortDirection::kAscending);
  // The getter refuses -1, which PaneWithHeading would let pass, because there is no single
  // direction for all the columns.
  const RuntimeListbox* pane = column < 0 ? RaiseOutOfBounds() : PaneWithHeading(list, column);
  return pane ? static_cast<int32_t>(pane->GetColumns()[column].direction) : 0;
}
QZ_EXPORT void listColumnSortDirectionSetter(RuntimeObject* list, int32_t column, int32_t direction) {
  RuntimeListbox* pane = PaneWithHeading(list, column);
  if (!pane) return;
  // -1 sets the direction of all columns: with 3 of them the loop runs from 0 up to 3, and for
  // column 2 alone from 2 up to 3. The direction is only stored here; rows move with the next
  // sort.
  const int first = std::max(column, 0), end = column < 0 ? pane->ColumnCount() : column + 1;
  for (int i = first; i < end; ++i) pane->SetSortColumnDirection(i, sortDirection{direction});
}

// ---- Scrolling ----

QZ_EXPORT int32_t listScrollPositionGetter(RuntimeObject* list, intptr_t) {
  return ListPane(list) ? ListPane(list)->GetScrollRow() : Control(list).scrollPosition;
}
QZ_EXPORT void listScrollPositionSetter(RuntimeObject* list, intptr_t, int32_t row) {
  // Limited for both ways, so that the field never holds a negative row for ListboxCreatePane to
  // pass on.
  row = std::max(row, 0);
  if (RuntimeListbox* pane = ListPane(list)) return pane->SetScrollRow(row);
  Control(list).scrollPosition = row;
}
QZ_EXPORT int32_t listScrollPositionXGetter(RuntimeObject* list, intptr_t) {
  return ListPane(list) ? ListPane(list)->ScrollX() : Control(list).scrollPositionX;
}
QZ_EXPORT void listScrollPositionXSetter(RuntimeObject* list, intptr_t, int32_t x) {
  if (RuntimeListbox* pane = ListPane(list)) return pane->SetScrollPositionX(x);
  Control(list).scrollPositionX = x;
}
QZ_EXPORT void listHScrollBarSetter(RuntimeObject* list, intptr_t, uint8_t wanted) {
  Control(list).scrollBarHorizontal = wanted;
  // The pane takes both wishes in one call, so the other bar's is read from it and handed back
  // unchanged.
  if (RuntimeListbox* pane = ListPane(list)) pane->WantScrollers(wanted, pane->WantsVScroller());
}
QZ_EXPORT void listVScrollBarSetter(RuntimeObject* list, intptr_t, uint8_t wanted) {
  Control(list).scrollBarVertical = wanted;
  if (RuntimeListbox* pane = ListPane(list)) pane->WantScrollers(pane->WantsHScroller(), wanted);
}
QZ_EXPORT void listAutoHideScrollbarSetter(RuntimeObject* list, intptr_t, uint8_t hide) {
  Control(list).autoHideScrollbars = hide;
  if (RuntimeListbox* pane = ListPane(list)) pane->SetAutoHideScrollbars(hide);
}
QZ_EXPORT void listScrollbarWidthSetter(RuntimeObject* list, intptr_t, int32_t width) {
  Control(list).scrollWidth = width;
  if (RuntimeListbox* pane = ListPane(list)) pane->SetScrollerWidth(width);
}
QZ_EXPORT void listScrollbarOffsetSetter(RuntimeObject* list, intptr_t, int32_t offset) {
  Control(list).scrollOffset = offset;
  if (RuntimeListbox* pane = ListPane(list)) pane->SetScrollerOffset(offset);
}

namespace {
// Answers row and column together, each -1 where the place is on no cell. Without a pane an
// assertion is reported, and -1 is still the answer should the program go on.
NuListbox::Place PlaceAt(RuntimeObject* list, int32_t x, int32_t y) {
  const RuntimeListbox* pane = ListPane(list);
  if (!pane) FailedAssertion("ListboxControl", 0, "lb");
  return (pane ? pane->GetRowColFromXY(x, y) : std::nullopt).value_or(NuListbox::Place{-1, -1});
}
}  // namespace
QZ_EXPORT int32_t listRowFromXY(RuntimeObject* list, int32_t x, int32_t y) { return PlaceAt(list, x, y).row; }
QZ_EXPORT int32_t listColFromXY(RuntimeObject* list, int32_t x, int32_t y) { return PlaceAt(list, x, y).column; }

// ---- Data ----

QZ_DATA_ACCESSORS(Listbox, ListboxControl, RuntimeListbox)

const DataAwareControl ListboxControl::dataAware{
    .dataField = offsetof(ListboxControl, dataField),
    .show =
        [](RuntimeObject* list, const string& value) {
          // A provider that is asked may remove the others, or close the list.
          auto textOf = [&](int32_t row) {
            // The row is compared with a fresh count at each call, as the search began with an
            // older one. A row that has gone gives an empty text, and a closed list counts 0 rows,
            // so its missing pane is never used.
            return row < listCountGetter(list, 0) ? ListPane(list)->GetText(row, 0) : string();
          };
          // Selects the row whose text matches the value from the data control. The texts are
          // fetched one by one through textOf, as a bound list may have to ask its provider for
          // them.
          listSelectionSetter(list, 0, FindShownRow(value, listCountGetter(list, 0), textOf));
        },
    .read = [](RuntimeObject* list) { return TextChosen(string::Adopt(listTextGetter(list, 0))); },
    .setWritable = EnableBoundControl};

// From here on the rows are the provider's, and the functions that add, remove or set rows leave
// them alone. The three functions below are how the provider reports its changes.
QZ_EXPORT void listBind(RuntimeObject* list, RuntimeObject* provider) {
  if (RuntimeListbox* pane = ListPane(list)) pane->Bind(provider);
}
QZ_EXPORT void listListDataInsertedRow(RuntimeObject* list, int32_t row) {
  if (RuntimeListbox* pane = ListPane(list)) pane->BoundRowInserted(row);
}
QZ_EXPORT void listListDataRemovedRow(RuntimeObject* list, int32_t row) {
  if (RuntimeListbox* pane = ListPane(list)) pane->BoundRowRemoved(row);
}
QZ_EXPORT void listListDataReload(RuntimeObject* list) {
  if (RuntimeListbox* pane = ListPane(list)) pane->ReloadBoundRows();
}

// ---- Look ----

namespace {
template <class Value>
void Store(RuntimeObject* list, Value ListboxControl::*field, std::type_identity_t<Value> value) {
  // Swaps the value in and has the whole list drawn again only if it differs, so setting the same
  // grid lines again costs nothing.
  if (std::exchange(Control(list).*field, value) != value) listInvalidateCell(list, -1, -1);
}
}  // namespace
// Sets the field alone: nothing that is drawn depends on it, so the pane isn't told.
QZ_EXPORT void listEnableDragSetter(RuntimeObject* list, intptr_t, uint8_t enable) {
  Control(list).enableDrag = enable;
}
QZ_EXPORT void ListEnableDragReorderSetter(RuntimeObject* list, intptr_t, uint8_t enable) {
  Control(list).enableDragReorder = enable;
}
QZ_EXPORT uint8_t listboxUseFocusRingGetter(RuntimeObject* list, intptr_t) { return Control(list).useFocusRing; }
QZ_EXPORT void listboxUseFocusRingSetter(RuntimeObject* list, intptr_t, uint8_t use) {
  Control(list).useFocusRing = use;
  if (RuntimeListbox* pane = ListPane(list)) pane->InvalidatePane();  // it lies around the list
}
QZ_EXPORT void listHGridLinesSetter(RuntimeObject* list, intptr_t, int32_t border) {
  Store(list, &ListboxControl::gridLinesHorizontal, border);
}
QZ_EXPORT void listVGridLinesSetter(RuntimeObject* list, intptr_t, int32_t border) {
  Store(list, &ListboxControl::gridLinesVertical, border);
}

QZ_FONT_GETTERS(list, ListboxControl)
QZ_FONT_SETTERS(list, ListboxControl, RuntimeListbox)
QZ_EXPORT void listDefaultRowHeightSetter(RuntimeObject* list, intptr_t, int32_t height) {
  // The same height is left at once, since a new one makes the pane work out its rows again.
  if (std::exchange(Control(list).defaultRowHeight, height) == height) return;
  if (RuntimeListbox* pane = ListPane(list)) pane->InvalidateRowHeight();
}
}  // namespace qz
