// A shopping list whose amounts are edited where they stand: click one twice, Return keeps what you type, Escape
// forgets it. Its lines are dragged to the place where you will need them. At the end it prints them.
#include <string>
#include <utility>

#include "qzruntime/listbox/ListboxControl.h"
#include "windows.h"

namespace {
enum Column { kName, kAmount };
constexpr int32_t kEditable = 3, kRight = 3;

RuntimeObject* list;

std::string CellAt(int32_t row, int32_t column) { return Take(listGetCell(list, row, column)); }
std::string Line(int32_t row) { return CellAt(row, kAmount) + " " + CellAt(row, kName); }

RuntimeClass* ListClass() {
  RuntimeClass* made = Subclass("Groceries", "Listbox", 0);
  On(made, "Change", [](RuntimeObject* self) { Print("Selected: " + Line(listSelectionGetter(self, 0))); });
  On(made, "CellGotFocus", [](RuntimeObject*, int32_t row, int32_t) { Print("Edit " + CellAt(row, kName)); });
  On(made, "CellKeyDown", [](RuntimeObject*, int32_t, int32_t, stringStorage* key) -> uint8_t {
    const char typed = *CString(key);
    return typed > ' ' && (typed < '0' || typed > '9');  // an amount has digits alone
  });
  On(made, "CellTextChange", [](RuntimeObject*, int32_t row, int32_t) { Print("So far: " + Line(row)); });
  On(made, "CellAction", [](RuntimeObject*, int32_t row, int32_t) { Print("Buy " + Line(row)); });
  On(made, "DragRow", [](RuntimeObject*, RuntimeObject*, int32_t row) -> uint8_t {
    Print("Take " + Line(row));
    return 0;  // nowhere else: it has nothing for others
  });
  On(made, "DragOver", [](RuntimeObject* self, int32_t x, int32_t y, RuntimeObject*, int32_t) -> uint8_t {
    static int32_t last = -1;  // it is asked again and again
    const int32_t row = listRowFromXY(self, x, y);
    if (row != std::exchange(last, row)) Print(row < 0 ? "To the end" : "To " + CellAt(row, kName));
    return 0;
  });
  On(made, "DragReorderRows", [](RuntimeObject*, int32_t row, int32_t) -> uint8_t {
    Print("Put down as number " + std::to_string(row + 1));
    return 0;  // the list moves them
  });
  On(made, "Open", [](RuntimeObject* self) {
    listSetHeading(self, -1, Text("What\tHow many"));
    listColumnAlignmentSetter(self, kAmount, kRight);
    listColumnTypeSetter(self, kAmount, kEditable);
    listSetCell(self, -1, -1, Text("Apples\t6\rBread\t2\rCheese\t1\rTea\t3"));
  });
  On(made, "CellLostFocus", [](RuntimeObject*, int32_t row, int32_t) { Print("Left " + Line(row)); });
  return made;
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("Shopping", "Window", 0);
    On(windowClass, "CreateControls", [](RuntimeObject* self) {
      list = Add(self, ListClass(), "Groceries", {20, 20, 220, 140},
                 {{"HasHeading", true},
                  {"HeadingIndex", -1},
                  {"DefaultRowHeight", 20},
                  {"ColumnCount", 2},
                  {"EnableDragReorder", true},
                  {"UseFocusRing", true}});
    });
    On(windowClass, "Close", [](RuntimeObject*) {
      for (int32_t row = 0; row < listCountGetter(list, 0); ++row) Print("- " + Line(row));
    });
    OpenWindow(windowClass, "Groceries", {100, 100, 260, 180});
  });
}
