// The language's windows: the object that the application holds, and the window on the screen that shows it.
//
// The object comes first and may outlive its window; showing it again builds another one. While there is a window, it
// holds the object.
#pragma once
#include "controls/RuntimeControl.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "ui/ClassLib/WindowMembers.h"
#include "ui/ClassLib/window.h"
#include "ui/MacOSMenu.h"

namespace qz {
class RuntimeViewWindow;

// The fields of an instance. What the window knows itself (its place, whether it is to be seen) is read from there
// while there is one, and kept here for the next one.
struct RuntimeView {
  RuntimeObject object;
  RuntimeViewWindow* window;  // null: not built yet, or closed
  RuntimeObject* graphics;    // for drawing outside Paint; null until somebody asks
  RuntimeObject* dockItem;    // likewise
  Rect bounds;                // of the content, on the screen, when the window is neither maximised nor full screen
  Extent extent;              // whether it is
  stringStorage *title, *balloonHelp, *floaterProcess;
  RuntimeObject *backdrop, *mouseCursor, *menuBar;
  int32_t frame, placement, macProcId;
  uint32_t backColor;
  uint32_t drawnBackdrop;  // the picture's Changes() when it was drawn last
  int16_t limits[4];       // least width and height, greatest width and height; 0 or less: none
  uint64_t declined;       // the running code, by its number plus 1, for which it closed itself while it opened: there
                           // the next call that shows it comes too late. 0: none
  uint8_t visible, closeBox, growIcon, zoomIcon, minimizeButton, composite, liveResize;
  uint8_t hasBackColor, menuBarVisible;
  uint8_t hasControls;         // CreateControls has run
  uint8_t isPlaced;            // it has had a window, and keeps that place
  uint8_t isOpening;           // its Open events are being fired, and it hasn't been shown yet
  WindowMembers* controls;     // and what else it holds
  MenuHandlers* menuHandlers;  // by the names of menu items
  std::shared_ptr<DropTypes> drops;
  // Of a ContainerControl:
  WeakReference shownBy;    // the control that is it in the window around it
  RuntimeObject* unplaced;  // the same, counted, until it is embedded
};

struct WindowEvents {
  Event<void()> Layout{"Layout()"};
  Event<void()> CreateControls{"CreateControls()"};
  Event<void(RuntimeObject*)> AddMenuHandlers{"AddMenuHandlers(MenuHandlerSourceWindow As Window)"};
  Event<void()> SetupBindings{"SetupBindings()"};
  Event<void()> Open{"Open()"};
  Event<void()> Close{"Close()"};
  Event<uint8_t(uint8_t)> CancelClose{"CancelClose(appQuitting As Boolean) As Boolean"};
  Event<uint8_t(stringStorage*)> KeyDown{"KeyDown(Key As String) As Boolean"};
  Event<void(int32_t, int32_t)> MouseMove{"MouseMove(X As Integer, Y As Integer)"};
  Event<void()> MouseEnter{"MouseEnter()"};
  Event<void()> MouseExit{"MouseExit()"};
  Event<void(RuntimeObject*)> Paint{"Paint(g As Graphics)"};
  Event<uint8_t(int32_t, int32_t)> MouseDown{"MouseDown(X As Integer, Y As Integer) As Boolean"};
  Event<void(int32_t, int32_t)> MouseDrag{"MouseDrag(X As Integer, Y As Integer)"};
  Event<void(int32_t, int32_t)> MouseUp{"MouseUp(X As Integer, Y As Integer)"};
  Event<void()> EnableMenuItems{"EnableMenuItems()"};
  Event<void()> Resized{"Resized()"};
  Event<void()> Resizing{"Resizing()"};
  Event<void()> Moved{"Moved()"};
  Event<void(RuntimeObject*, int32_t)> DropObject{"DropObject(obj As DragItem, action As Integer)"};
  Event<void()> Activate{"Activate()"};
  Event<void()> Deactivate{"Deactivate()"};
  Event<void()> Minimize{"Minimize()"};
  Event<void()> Maximize{"Maximize()"};
  Event<void()> Restore{"Restore()"};
  Event<uint8_t(int32_t, int32_t, int32_t, int32_t)> MouseWheel{
      "MouseWheel(X As Integer, Y As Integer, DeltaX As Integer, DeltaY As Integer) As Boolean"};
  Event<uint8_t(RuntimeObject*, int32_t, int32_t)> ConstructContextualMenu{
      "ConstructContextualMenu(base As MenuItem, x As Integer, y As Integer) As Boolean"};
  Event<uint8_t(RuntimeObject*)> ContextualMenuAction{"ContextualMenuAction(hitItem As MenuItem) As Boolean"};
  Event<uint8_t(RuntimeObject*, int32_t)> DragEnter{"DragEnter(obj As DragItem, action As Integer) As Boolean"};
  Event<void(RuntimeObject*, int32_t)> DragExit{"DragExit(obj As DragItem, action As Integer)"};
  Event<uint8_t(int32_t, int32_t, RuntimeObject*, int32_t)> DragOver{
      "DragOver(x As Integer, y As Integer, obj As DragItem, action As Integer) As Boolean"};
};
inline WindowEvents WindowHooks;

ObjectDefinition* WindowBaseClass();
inline RuntimeView* View(RuntimeObject* window) { return Instance<RuntimeView>(window); }

class RuntimeViewWindow : public Window {
 public:
  RuntimeViewWindow(RuntimeObject* view, Type type);

  void Build();  // fills it: the application's handlers make its controls

  RuntimeObject* View() const override { return view_.get(); }
  bool IsOpening() const override { return View() && qz::View(View())->isOpening; }

  bool HidesInBack() const override;
  void Close() override;
  void Moved() override;
  void Resizing() override;
  void Resized() override;
  void Minimize() override;
  void Maximize() override;
  void Restore() override;
  void CloseBoxClicked() override;
  void Activated() override;
  void Deactivated() override;
  void Redraw(Graphics& graphics) override { DrawBackdrop(graphics); }

  // RunViewEvents.cpp
  bool HandleClick(int x, int y, int modifiers) override;
  bool HandleCMMClick(int x, int y, int modifiers) override;
  bool FireContextualMenuEvent(int x, int y, SubPane* clicked) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;
  void HandleMouseMove(int x, int y) override;
  bool HandleMouseWheel(int x, int y, int dx, int dy) override;
  void MouseEnter() override;
  void MouseLeave() override;
  bool HandleKeyPress(char character, int key, int modifiers) override;
  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override;

  void DrawBackdrop(Graphics& graphics);  // the picture, and what the application paints
  SizeLimits Limits() const override;

  UnderWay cancelClose;  // the event

 private:
  void PaneMouseChanged(SubPane& pane, MouseChange change, int x, int y) override;
  bool OfferWheel(SubPane& pane, int x, int y, int dx, int dy) override;

  Object view_;
};

void CreateNewControlPane(RuntimeControl* control);

// Asks the application first. False: it refuses, and the window stays.
bool UnifiedClose(RuntimeObject* view, bool appQuitting);

void FireWindowOpenEvents(RuntimeObject* view);  // of its controls, then its own

// ---- Views within views: a window, and the ContainerControls in it or in each other ----

inline RuntimeControl* ControlShowing(RuntimeObject* view) {  // null: it is no container, or has been closed
  return Instance<RuntimeControl>(View(view)->shownBy.get());
}
RuntimeControl* FocusedControl();                      // that has the keys, perhaps in a part of it; null: none
RuntimeViewWindow* WindowAround(RuntimeObject* view);  // in which it is seen; null: in none
SubPane* PaneShowing(RuntimeObject* view);             // its window, or its control's pane; null: neither

std::vector<Object> FindAllViews(RuntimeObject* view);        // itself first, and each before those in it
std::vector<Object> FindAllViewObjects(RuntimeObject* view);  // what lies in them, that of the last one first
// Itself and those that take part in its keys and menus, in the order in which they are asked.
std::vector<Object> FindViewsWhichShareKeyboard(RuntimeObject* view);
bool FireKeyDown(RuntimeObject* view, const string& key);  // of these, until one handles it: then true
void FireEnableMenuItems(RuntimeObject* view);             // of these

void RemoveFromImplicitWindowList(RuntimeObject* view);  // RuntimeWindow.cpp

// ---- For the running application ----

void CreateStandAloneWindow(RuntimeObject* window);  // unless it is there already
void InvalidateChangedBackdrops();                   // of windows and canvases whose picture has changed
void FireCloseEvents();                              // closes every window, with its Close events

bool BringSheetForward();   // there is one: the application can't quit now
bool CloseWindowsToQuit();  // false: one refused

int32_t CountWindows();                                                 // that aren't closing
RuntimeObject* WindowAt(int32_t index);                                 // borrowed; null: there is none
RuntimeObject* FindControl(RuntimeObject* window, const string& name);  // likewise
RuntimeObject* MenuBarOfFrontWindow();                                  // with a reference; null: it has none
bool FollowMenuBars();  // in all windows: which show the menus. True: one has a bar of its own

bool IsContextualClick();  // the click that is being handled asks for a contextual menu
bool ExchangeContextualClick(bool isOne);
}  // namespace qz
