// Menus, and who handles what the user chooses from them: the control with the keyboard, the window, the application,
// or the item itself. The right mouse button shows a menu of the window's own.
//
//   menus                           for the user to try
//   menus script                    does by itself what the script below says
//   QZ_DISPLAY=memory menus a.png   leaves a picture of an open menu
#include <cstring>
#include <string>

#include "compiled.h"
#include "controls/RuntimeControl.h"
#include "graphics/Graphics.h"
#include "graphics/runPicture.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/menubar.h"
#include "screenshot.h"
#include "script.h"
#include "ui/SubPane.h"

namespace {
using namespace qz;
using script::Print;

RuntimeObject* New(const char* itsClass) {
  stringStorage* name = Literal(itsClass);
  RuntimeObject* made = RuntimeNewObject(RuntimeLookupClass(name));
  RuntimeUnlockString(name);
  return made;
}
template <auto set, class... Arguments>
void SetText(const char* text, Arguments... arguments) {
  stringStorage* made = Literal(text);
  set(arguments..., made);
  RuntimeUnlockString(made);
}
template <auto add>
void AddHandler(RuntimeObject* owner, const char* name, MenuHandler handler) {
  stringStorage* text = Literal(name);
  add(owner, text, reinterpret_cast<void*>(handler));
  RuntimeUnlockString(text);
}
std::string TextOf(RuntimeObject* item) {
  stringStorage* text = RuntimeMenuItemTextGetter(item, 0);
  std::string copy = CString(text);
  RuntimeUnlockString(text);
  return copy;
}

// ---- The menus ----

// The item joins the menu, which keeps it.
RuntimeObject* Add(RuntimeObject* menu, const char* text, const char* name = "", const char* key = "",
                   RuntimeObject* item = New("MenuItem")) {
  SetText<RuntimeMenuItemTextSetter>(text, item, 0);
  SetText<RuntimeMenuItemNameSetter>(name, item, 0);
  SetText<RuntimeMenuItemCommandKeySetter>(key, item, 0);
  RuntimeMenuItemAppend(menu, item);
  RuntimeUnlockObject(item);
  return item;
}

void AddIcon(RuntimeObject* item) {
  DrawableRef image = NewDrawablePane(16, 16, 32);
  auto graphics = image->getGraphics();
  graphics->RGBForeColor(ToRGBColor(0xE07020));
  graphics->FillOval({2, 2, 14, 14});
  graphics.reset();
  RuntimeObject* picture = NewPicture(std::move(image));
  RuntimeMenuItemEnabledIconSetter(item, 0, picture);
  RuntimeUnlockObject(picture);
}

RuntimeClass* LetterItemClass() {  // an item that acts by itself
  static RuntimeClass* const made = Subclass("LetterItem", "MenuItem", 0);
  On(made, "Action", [](RuntimeObject* self) -> uint8_t {
    Print("Item: " + TextOf(self));
    return 1;
  });
  return made;
}
RuntimeClass* QuitClass() {
  static RuntimeClass* const made = Subclass("Quit", "QuitMenuItem", 0);
  On(made, "Action", [](RuntimeObject*) -> uint8_t {
    Print("Item: Quit");
    return 0;  // so that it quits
  });
  return made;
}

RuntimeObject* MakeMenuBar() {
  RuntimeObject* bar = New("MenuBar");
  RuntimeObject* file = Add(bar, "&File");
  AddIcon(Add(file, "&New", "FileNew", "N"));
  Add(file, "&Open...", "FileOpen", "O");
  RuntimeObject* recent = Add(file, "Recent");
  Add(recent, "Letter to Anna", "", "", RuntimeNewObject(LetterItemClass()));
  Add(recent, "Invitation", "", "", RuntimeNewObject(LetterItemClass()));
  Add(file, "-");
  Add(file, "Print...", "FilePrint", "P");  // nobody serves it
  Add(file, "Close", "FileClose", "W");
  Add(file, "-");
  Add(file, "Quit", "FileQuit", "", RuntimeNewObject(QuitClass()));
  RuntimeObject* view = Add(bar, "&View");
  RuntimeMenuItemCheckedSetter(Add(view, "Grid", "ViewGrid", "Shift+Cmd+G"), 0, 1);
  Add(view, "Refresh", "ViewRefresh", "F5");
  return bar;
}

// ---- A control that can have the keyboard, and a window ----

class Sheet : public SubPane {
 public:
  using SubPane::SubPane;
  bool AcceptFocus() const override { return true; }
  void Redraw(Graphics& graphics) override {
    graphics.RGBForeColor(ToRGBColor(0xFFFFFF));
    graphics.FillRect(Bounds());
  }
};

RuntimeClass* SheetClass() {
  RuntimeClass* made = Subclass("Sheet", "RectControl", 0);
  On(made, "CreatePane", [](RuntimeObject* self) {
    auto* control = Instance<RuntimeControl>(self);
    control->pane = new Sheet(control->parentPane, 0, control->bounds);
  });
  return made;
}

uint8_t ToggleGrid(RuntimeObject*, int32_t) {
  Print("Window: Grid");
  stringStorage* name = Literal("ViewGrid");
  RuntimeObject* grid = RuntimeMenuReference(name);
  RuntimeMenuItemCheckedSetter(grid, 0, !RuntimeMenuItemCheckedGetter(grid, 0));
  RuntimeUnlockObject(grid);
  RuntimeUnlockString(name);
  return 1;
}
uint8_t CloseWindow(RuntimeObject* window, int32_t) {
  Print("Window: Close");
  RuntimeCloseWindow(window);
  return 1;
}

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Letter", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 100, 100, 360, 240);
    windowMenusVisibleSetter(self, 0, 1);
    WindowVisibleSetter(self, 0, 1);
  });
  On(made, "AddMenuHandlers", [](RuntimeObject* self, RuntimeObject*) {
    AddHandler<WindowAddMenuHandler>(self, "ViewGrid", ToggleGrid);
    AddHandler<WindowAddMenuHandler>(self, "FileClose", CloseWindow);
  });
  On(made, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  On(made, "ConstructContextualMenu", [](RuntimeObject*, RuntimeObject* base, int32_t, int32_t) -> uint8_t {
    Add(base, "Bigger");
    Add(base, "Smaller");
    return 1;
  });
  On(made, "ContextualMenuAction", [](RuntimeObject*, RuntimeObject* item) -> uint8_t {
    Print("Window: " + TextOf(item));
    return 1;
  });
  return made;
}

void OpenWindow() {
  RuntimeObject* window = RuntimeNewObject(WindowClass());
  SetText<windowTitleSetter>("Letter", window, 0);
  WindowDefaultConstructor(window);
  windowPosSetter(window, 0, 100);  // now that it has been placed by itself
  windowPosSetter(window, 1, 100);
  RuntimeObject* sheet = WindowAllocateObject(window, SheetClass());
  auto* control = Instance<RuntimeControl>(sheet);
  control->bounds = {20, 20, 220, 340};
  control->visible = control->enabled = 1;
  control->menuHandlers = new MenuHandlers;
  control->menuHandlers->Add("ViewRefresh", [](RuntimeObject*, int32_t) -> uint8_t {
    Print("Control: Refresh");
    return 1;
  });
  stringStorage* name = Literal("Sheet");
  WindowAddControl(window, name, sheet);
  RuntimeUnlockString(name);
  control->pane->SetFocus();
  RuntimeUnlockObject(sheet);
  RuntimeUnlockObject(window);
}

// ---- The application ----

template <const char* name>
uint8_t Tell(RuntimeObject*, int32_t) {
  Print(std::string("Application: ") + name);
  return 1;
}
constexpr char kNew[] = "New", kOpen[] = "Open";

// ---- The script ----

const std::vector<script::Step> kScript = {
    {"mousemove 190 86 click 1 mousemove 200 138 click 1", "Window: activate"},
    {"mousemove 190 86 mousedown 1 mousemove 200 116 mouseup 1", "Application: Open"},
    {"mousemove 190 86 click 1 mousemove 200 160 click 1 mousemove 430 182 click 1", "Application: New"},
    {"key F10 key Right key Right key Return", "Item: Invitation"},
    {"key F5", "Window: Grid"},
    {"key ctrl+p key ctrl+n", "Control: Refresh"},  // nobody prints
    {"mousemove 250 220 click 3 mousemove 270 256 click 1", "Application: New"},
    {"key ctrl+w", "Window: Smaller"},
    // The window is gone, and the menus have one of their own.
    {"search --sync --onlyvisible --name ^menus$ mousemove 90 72 click 1 mousemove 100 98 click 1", "Window: Close"}};

const char* argument;

void AppOpen(RuntimeObject* self) {
  RuntimeObject* bar = MakeMenuBar();
  AppMenuBarSetter(self, 0, bar);
  RuntimeUnlockObject(bar);
  AddHandler<ApplicationAddMenuHandler>(self, "FileNew", Tell<kNew>);
  AddHandler<ApplicationAddMenuHandler>(self, "FileOpen", Tell<kOpen>);
  OpenWindow();
  if (!argument) return;
  if (!strcmp(argument, "script")) return script::Play(kScript);
  script::Play({{"mousemove 190 90 click 1 mousemove 200 166", "Window: activate", [] {
                   script::Post("mousemove 190 90 click 1 mousemove 200 166");
                   TheDisplay().Post({.kind = Input::kCall, .call = [] {
                                        SaveScreenshot(TheDisplay(), {60, 40, 560, 320}, argument);
                                        MT_ApplicationQuit(0);
                                      }});
                 }}});
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) argument = arguments[1];
  script::Run(AppOpen);
  return RuntimeExit();
}
