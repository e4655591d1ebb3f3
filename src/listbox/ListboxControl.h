// The language's lists: Listbox, and OldListbox, as older programs know it.
#pragma once
#include "controls/DataControl.h"
#include "controls/RuntimeControl.h"
#include "listbox/Columns.h"
#include "runtime/notifiers.h"

namespace qz {
// Each event pairs a C++ signature with the declaration that a program sees, and the two have to
// agree argument by argument: String is a stringStorage*, Boolean a uint8_t, ByRef Integer an
// int32_t*. Whoever changes one side must change the other.
struct CommonListboxEvents {
  Event<void()> Change{"Change()"};
  Event<void()> DoubleClick{"DoubleClick()"};
  Event<uint8_t(stringStorage*)> KeyDown{"KeyDown(key As String) As Boolean"};
  Event<void()> EnableMenuItems{"EnableMenuItems()"};
  Event<void(int32_t)> ExpandRow{"ExpandRow(row As Integer)"};
  Event<void(int32_t)> CollapseRow{"CollapseRow(row As Integer)"};
  Event<uint8_t(RuntimeObject*, int32_t)> DragRow{"DragRow(drag As DragItem, row As Integer) As Boolean"};
  Event<uint8_t(int32_t)> SortColumn{"SortColumn(column As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> CellAction{"CellAction(row As Integer, column As Integer)"};
  Event<void()> GotFocus{"GotFocus()"};
  Event<void()> LostFocus{"LostFocus()"};
  Event<uint8_t(RuntimeObject*, int32_t, int32_t)> CellBackgroundPaint{
      "CellBackgroundPaint(g As Graphics, row As Integer, column As Integer) As Boolean"};
  Event<uint8_t(RuntimeObject*, int32_t, int32_t, int32_t, int32_t)> CellTextPaint{
      "CellTextPaint(g As Graphics, row As Integer, column As Integer, x As Integer, y As Integer) As Boolean"};
  Event<uint8_t(int32_t, int32_t, int32_t, int32_t)> CellClick{
      "CellClick(row As Integer, column As Integer, x As Integer, y As Integer) As Boolean"};
  Event<uint8_t(int32_t, int32_t, stringStorage*)> CellKeyDown{
      "CellKeyDown(row As Integer, column As Integer, key As String) As Boolean"};
  Event<void(int32_t, int32_t)> CellTextChange{"CellTextChange(row As Integer, column As Integer)"};
  Event<void(int32_t, int32_t)> CellGotFocus{"CellGotFocus(row As Integer, column As Integer)"};
  Event<void(int32_t, int32_t)> CellLostFocus{"CellLostFocus(row As Integer, column As Integer)"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(x As Integer, y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseDrag{"MouseDrag(x As Integer, y As Integer)"};
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(x As Integer, y As Integer)"};
  // A handler that returns true has put its answer into result; after false the texts of the two
  // rows decide.
  Event<uint8_t(int32_t, int32_t, int32_t, int32_t*)> CompareRows{
      "CompareRows(row1 As Integer, row2 As Integer, column As Integer, ByRef result As Integer) As Boolean"};
};
// DragReorderRows carries a second number here, the parent row, and so can't be part of the common
// events.
struct ListboxEvents : CommonListboxEvents {
  Event<uint8_t(int32_t, int32_t)> DragReorderRows{
      "DragReorderRows(newPosition As Integer, parentRow As Integer) As Boolean"};
  Event<uint8_t(int32_t)> HeaderPressed{"HeaderPressed(column As Integer) As Boolean"};
};
// DragReorderRows has one number here: a move to 3 under parent 1 arrives as 3 alone. A handler
// written for one class therefore doesn't fit the other.
struct OldListboxEvents : CommonListboxEvents {
  Event<uint8_t(int32_t)> DragReorderRows{"DragReorderRows(newPosition As Integer) As Boolean"};
  Event<uint8_t(int32_t)> HeaderPressed{"HeaderPressed(column As Integer) As Boolean"};
};
// A class derived from Listbox hooks its handlers in through this object, one derived from
// OldListbox through the next.
inline ListboxEvents ListboxHooks;
inline OldListboxEvents OldListboxHooks;

// What is set before the window opens goes into the pane, which knows better from then on.
struct ListboxControl {
  RuntimeControl control;
  stringStorage *dataSource, *dataField, *initialValue, *columnWidths;
  static const DataAwareControl dataAware;
  uint8_t hierarchical, enableDrag, enableDragReorder, hasHeading, useFocusRing;
  uint8_t scrollBarHorizontal, scrollBarVertical, requiresSelection, autoHideScrollbars, columnsResizable;
  int32_t selectionType;  // its lowest byte is 0 where only one row can be selected
  int32_t headingIndex, columnCount, scrollPosition, scrollPositionX;
  int32_t gridLinesHorizontal, gridLinesVertical;
  int32_t defaultRowHeight;  // 0 or less: the font's
  int32_t scrollWidth, scrollOffset;
  ObjFontStructure font;
  // These are indexed by column, so a column has to be checked against Columns::kMost before it
  // gets here.
  uint8_t columnTypes[Columns::kMost], columnAlignments[Columns::kMost];
  // Sixteen bits hold -32768 to 32767, less than the int32_t with which offsets are set elsewhere.
  int16_t columnAlignmentOffsets[Columns::kMost];
  // It tells where the row landed, not where it was wanted: a row inserted at 999 into a list of
  // four gives 4.
  int32_t lastIndex;  // of the row that was added last; -1: none yet
  ActionNotifierHandler gotFocus, lostFocus;
};
// Drops both focus handlers of the list, which has to be an instance with ListboxControl data. A
// further receiver added to that struct has to be cleared here too, or it stays behind.
inline void ReleaseReceivers(RuntimeObject* list) {
  Instance<ListboxControl>(list)->gotFocus.Clear();
  Instance<ListboxControl>(list)->lostFocus.Clear();
}

ObjectDefinition* ListboxClass();
ObjectDefinition* OldListboxClass();

// What a list has to bind to (ListParts.cpp).
ObjectDefinition* ListboxActionClass();
ObjectDefinition* ListSelectionProviderClass();
ObjectDefinition* ListColumnValueProviderClass();
}  // namespace qz
