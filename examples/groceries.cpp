// A shopping list whose amounts are edited where they stand: click one twice, Return keeps what you type, Escape
// forgets it. Its lines are dragged to the place where you will need them.
//
//   groceries                                     for the user to try
//   groceries edited.png dragged.png done.png     does by itself what the script below says, and leaves pictures
#include <string>
#include <utility>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"
#include "strings/KOVAstring.h"

namespace {
using namespace qz;
using script::Print;

string Text(const std::string& text) { return {text, kUTF8}; }

enum Column { kName, kAmount };
constexpr int32_t kEditable = 3, kRight = 3;

RuntimeObject* list;

std::string CellAt(int32_t row, int32_t column) { return script::Take(listGetCell(list, row, column)); }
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
  On(made, "CellLostFocus", [](RuntimeObject*, int32_t row, int32_t) { Print("Left " + Line(row)); });
  return made;
}

// ---- The window ----

const char *edited, *dragged, *done;

void LeavePicture(const char* file) {
  if (!SaveScreenshot(TheDisplay(), {100, 100, 260, 180}, file)) MT_ApplicationQuit(1);
}

const std::vector<script::Step> kScript = {
    {"mousemove 290 170 click 1", "Window: activate"},
    {"sleep 0.7 mousemove 290 170 click 1", "Selected: 2 Bread"},
    {"key 1 key x key 2", "Edit Bread"},
    {"", "So far: 12 Bread",
     [] {
       LeavePicture(edited);
       Print("A picture");
     }},
    {"key Return", "A picture"},
    {"sleep 0.7 mousemove 290 190 click 1 sleep 0.7 click 1", "Selected: 12 Bread"},
    {"key 9 key Escape", "Edit Cheese"},
    {"mousemove 150 210 mousedown 1 mousemove 150 200 mousemove 150 163", "Selected: 1 Cheese"},
    {"", "To Bread",
     [] {
       LeavePicture(dragged);
       Print("A picture");
     }},
    {"mousemove 150 164 mouseup 1", "A picture"},
    {"", "Selected: 3 Tea", [] {
       for (int32_t row = 0; row < listCountGetter(list, 0); ++row) Print("- " + Line(row));
       LeavePicture(done);
       MT_ApplicationQuit(0);
     }}};

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Shopping", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(made, "CreateControls", [](RuntimeObject* self) {
    RuntimeClass* itsClass = ListClass();
    list = WindowAllocateObject(self, itsClass);
    RuntimeControlMove(list, 20, 20, 220, 140);
    ControlVisibleSetter(list, 0, 1);
    controlEnabledSetter(list, 0, 1);
    listHasHeadingSetter(list, 0, 1);
    listHeadingIndexSetter(list, 0, -1);
    listDefaultRowHeightSetter(list, 0, 20);
    listColumnCountSetter(list, 0, 2);
    ListEnableDragReorderSetter(list, 0, 1);
    Set(list, "UseFocusRing", uint8_t{1});
    WindowAddControl(self, itsClass->name, list);
    RuntimeUnlockObject(list);  // the window holds it
  });
  On(made, "Open", [](RuntimeObject*) {
    listSetHeading(list, -1, Text("What\tHow many").storage());
    listColumnAlignmentSetter(list, kAmount, kRight);
    listColumnTypeSetter(list, kAmount, kEditable);
    listSetCell(list, -1, -1, Text("Apples\t6\rBread\t2\rCheese\t1\rTea\t3").storage());
  });
  On(made, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  return made;
}

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* window = RuntimeNewObject(WindowClass());
  WindowMove(window, 100, 100, 260, 180);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 260, 180);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (done) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 3) edited = arguments[1], dragged = arguments[2], done = arguments[3];
  script::Run(AppOpen);
  return RuntimeExit();
}
