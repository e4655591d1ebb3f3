// Menus, and who handles what the user chooses from them: the control with the keyboard, the window, the application,
// or the item itself. The right mouse button shows a menu of the window's own.
#include <string>

#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "windows.h"

namespace {
using MenuHandler = uint8_t(RuntimeObject* self, int32_t index);
using AddHandler = void(RuntimeObject* owner, stringStorage* itemName, void* handler);

// The typed parameter is the last place where the compiler checks a handler's signature, for the
// engine takes a plain pointer. Lambdas without captures convert to it, so main can pass its
// handlers inline.
void Handle(AddHandler* add, RuntimeObject* owner, const char* itemName, MenuHandler* handler) {
  add(owner, Text(itemName), reinterpret_cast<void*>(handler));
}
std::string TextOf(RuntimeObject* item) { return Take(RuntimeMenuItemTextGetter(item, 0)); }

// ---- The menus ----

void SetIcon(RuntimeObject* item) {
  // The oval starts at 2 and is 12 wide, which leaves a margin of 2 on each side of the 16 pixels.
  // Both references taken here are given back at the end, the picture's only after the item has
  // received it.
  RuntimeObject *icon = newPicture(16, 16, 32), *graphics = pictureGraphicsGetter(icon, 0);
  graphicsForeColorSetter(graphics, 0, 0xE07020);
  RuntimeGraphicsFillOval(graphics, 2, 2, 12, 12);
  Set(item, "Icon", icon);
  RuntimeUnlockObject(graphics);
  RuntimeUnlockObject(icon);
}

RuntimeClass* LetterItemClass() {  // items that act by themselves
  RuntimeClass* made = Subclass("LetterItem", "MenuItem", 0);
  On(made, "Action", [](RuntimeObject* self) -> uint8_t {
    Print("Item: " + TextOf(self));
    // Reports the action as handled, where the Quit item returns 0 to let the built-in action
    // follow.
    return 1;
  });
  return made;
}
RuntimeClass* QuitClass() {
  RuntimeClass* made = Subclass("Quit", "QuitMenuItem", 0);
  On(made, "Action", [](RuntimeObject*) -> uint8_t {
    Print("Item: Quit");
    return 0;  // so that it quits
  });
  return made;
}

RuntimeObject* NewMenuBar() {
  RuntimeObject* bar = New("MenuBar");
  RuntimeObject* file = AddItem(bar, "&File");
  // The third argument is the name under which handlers are registered, so it has to match the
  // Handle calls exactly: FileNew and FileOpen at the application, FileClose and ViewGrid at the
  // window, ViewRefresh at the sheet.
  SetIcon(AddItem(file, "&New", "FileNew", "N"));
  AddItem(file, "&Open...", "FileOpen", "O");
  RuntimeObject* recent = AddItem(file, "Recent");
  // Each call of LetterItemClass makes a new class, so one is made here and shared by both items.
  RuntimeClass* letters = LetterItemClass();
  AddItem(recent, "Letter to Anna", "", "", letters);
  AddItem(recent, "Invitation", "", "", letters);
  AddItem(file, "-");
  AddItem(file, "Print...", "FilePrint", "P");  // nobody serves it
  AddItem(file, "Close", "FileClose", "W");
  AddItem(file, "-");
  AddItem(file, "Quit", "FileQuit", "", QuitClass());
  RuntimeObject* view = AddItem(bar, "&View");
  Set(AddItem(view, "Grid", "ViewGrid", "Shift+Cmd+G"), "Checked", true);
  AddItem(view, "Refresh", "ViewRefresh", "F5");
  return bar;
}

// ---- The window, with a control that can have the keyboard ----

uint8_t ToggleGrid(RuntimeObject*, int32_t) {
  Print("Window: Grid");
  // The item is looked up by name at each choice, so no pointer to it has to be kept; the
  // reference obtained is released below. As the item starts out checked, the first choice clears
  // the mark.
  RuntimeObject* grid = RuntimeMenuReference(Text("ViewGrid"));
  Set(grid, "Checked", !RuntimeMenuItemCheckedGetter(grid, 0));
  RuntimeUnlockObject(grid);
  return 1;
}
uint8_t CloseWindow(RuntimeObject* window, int32_t) {
  Print("Window: Close");
  RuntimeCloseWindow(window);
  return 1;
}
uint8_t Refresh(RuntimeObject*, int32_t) {
  Print("Control: Refresh");
  return 1;
}

RuntimeClass* SheetClass() {
  RuntimeClass* made = Subclass("Sheet", "Canvas", 0);
  On(made, "Paint", [](RuntimeObject* self, RuntimeObject* graphics) {
    graphicsForeColorSetter(graphics, 0, 0xFFFFFF);
    // Positions 2 and 3 are the control's current width and height, so the fill covers the whole
    // sheet at whatever size it has.
    RuntimeGraphicsFillRect(graphics, 0, 0, ctlPosGetter(self, 2), ctlPosGetter(self, 3));
  });
  return made;
}

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Letter", "Window", 0);
  On(made, "CreateControls", [](RuntimeObject* self) {
    // AcceptFocus is what lets the sheet have the keyboard, and with it a turn at handling
    // ViewRefresh.
    RuntimeObject* sheet = Add(self, SheetClass(), "Sheet", {20, 20, 320, 200}, {{"AcceptFocus", true}});
    Handle(ControlAddMenuHandler, sheet, "ViewRefresh", Refresh);
  });
  On(made, "AddMenuHandlers", [](RuntimeObject* self, RuntimeObject*) {
    // Registered on self, so the handler receives this very window; CloseWindow relies on that to
    // know what to close.
    Handle(WindowAddMenuHandler, self, "ViewGrid", ToggleGrid);
    Handle(WindowAddMenuHandler, self, "FileClose", CloseWindow);
  });
  // The items go into the menu passed as base, and 1 asks for it to be shown. They need no handler
  // names, since the chosen item itself arrives in ContextualMenuAction: "Bigger" prints "Window:
  // Bigger".
  On(made, "ConstructContextualMenu", [](RuntimeObject*, RuntimeObject* base, int32_t, int32_t) -> uint8_t {
    AddItem(base, "Bigger");
    AddItem(base, "Smaller");
    return 1;
  });
  On(made, "ContextualMenuAction", [](RuntimeObject*, RuntimeObject* item) -> uint8_t {
    Print("Window: " + TextOf(item));
    return 1;
  });
  return made;
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject* application) {
    AppAutoCloseSetter(application, 0, 0);  // without a window, its menus have one of their own
    // NewMenuBar hands its reference to the caller, who releases it once the application has the
    // bar.
    RuntimeObject* bar = NewMenuBar();
    AppMenuBarSetter(application, 0, bar);
    RuntimeUnlockObject(bar);
    Handle(ApplicationAddMenuHandler, application, "FileNew", [](RuntimeObject*, int32_t) -> uint8_t {
      Print("Application: New");
      return 1;
    });
    Handle(ApplicationAddMenuHandler, application, "FileOpen", [](RuntimeObject*, int32_t) -> uint8_t {
      Print("Application: Open");
      return 1;
    });
    OpenWindow(WindowClass(), "Letter", {100, 100, 360, 240}, {{"MenuBarVisible", true}});
  });
}
