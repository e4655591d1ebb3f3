// The Window Manager: the application's windows from the front to the back, and what of each has to be drawn anew.
//
//   WindowRef window = CreateNewWindow({.bounds = {100, 100, 300, 500}, .title = "Letter"});
//   ShowWindow(window);
//   ...
//   BeginUpdate(window);  // its port draws only what needs it
//   ...
//   EndUpdate(window);
//
// Places are those of the screen, in points. The content is what the application draws on: title bar, border and the
// strips for menus and tools lie around it. What happens to a window comes as an event with its `fram` (Events.h).
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/display/FrameState.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/QuickDraw.h"

namespace qz {
struct MenuStrip;  // MenuStrip.h
struct HIToolbar;  // Toolbars.h
using HIToolbarRef = std::shared_ptr<HIToolbar>;
struct WindowRecord;  // Windows.cpp
using WindowRef = WindowRecord*;

enum class WindowClass : uint8_t {
  kDocument,
  kDialog,
  kPlain,           // without a title bar
  kSheet,           // over another window
  kDrawer,          // beside another window
  kFloating,        // lies above all those, as do the next two
  kGlobalFloating,  // also above the windows of other applications
  kPopup
};

struct WindowSpec {
  WindowClass windowClass = WindowClass::kDocument;
  Rect bounds{};  // of the content
  std::string title{};
  bool closeBox = true, zoomBox = true, collapseBox = true, growBox = true;
  bool showsMenus = false;  // in a strip above the content, while there is a menu bar
  bool isModal = false;
  void* owner = nullptr;  // whatever the window shows
};

// ---- Life ----

WindowRef CreateNewWindow(const WindowSpec& spec);  // hidden, in front of its like
void DisposeWindow(WindowRef window);
void* GetWindowOwner(WindowRef window);
int32_t GetWindowNumber(WindowRef window);  // stands for it where the language has an Integer

// The window that the event belongs to; null: none. The list below follows what the event tells.
WindowRef FollowEvent(const SystemEvent& event);
WindowRef WindowWith(const Frame* frame);  // null: none
Frame* GetWindowFrame(WindowRef window);   // null for null
WindowRef WindowUnderMouse();       // or under its title bar; null: none of ours. One that has the mouse keeps it
WindowRef FindWindow(Point place);  // that is seen there, whoever has the mouse; null: none of ours

// ---- Order ----

const std::vector<WindowRef>& GetWindowList();  // from the front to the back, hidden ones too
WindowRef FrontNonFloatingWindow();             // that can be seen; null: there is none
void SelectWindow(WindowRef window);            // in front of its like, and active unless it is hidden or floats

// ---- Showing ----

void ShowWindow(WindowRef window);        // and selects it
void AwaitShownWindow(WindowRef window);  // until the desktop has done so: for who won't take events for long
void HideWindow(WindowRef window);        // when it was active, the next one becomes it
bool IsWindowVisible(WindowRef window);
void CollapseWindow(WindowRef window, bool collapse);
bool IsWindowCollapsed(WindowRef window);

// What a sheet or a drawer belongs to: it moves along, and stays in front. A floating window then lies over that one
// alone, and not over all. Null: nothing any more.
void SetWindowParent(WindowRef window, WindowRef parent);
WindowRef GetWindowParent(WindowRef window);

// ---- Place and look ----

enum class WindowRegion : uint8_t {
  kContent,
  kStructure  // with all that lies around it
};
Rect GetWindowBounds(WindowRef window, WindowRegion region = WindowRegion::kContent);
void SetWindowBounds(WindowRef window, const Rect& content);  // a desktop may choose another place, and tells it later
Rect GetNormalWindowBounds(WindowRef window);                 // while it is larger, those to which it will return
const Extent& GetWindowExtent(WindowRef window);
// A desktop that knows such windows places it by itself, and tells it later; otherwise the content lies there.
void SetWindowExtent(WindowRef window, const Extent& extent, const Rect& content);
bool IsWindowBeingSized(WindowRef window);  // by the user, who hasn't finished
struct SizeLimits {
  int minWidth = 64, minHeight = 64, maxWidth = 32000, maxHeight = 32000;
};
void SetWindowSizeLimits(WindowRef window, const SizeLimits& limits);  // for the user
void SetWindowTitle(WindowRef window, const std::string& title);
void SetWindowCloseBox(WindowRef window, bool has);

struct ScreenArea {
  Rect all, available;  // available: without panels and docks
};
std::vector<ScreenArea> GetScreens();  // the main one first
uint32_t GetScreenColor(Point place);  // 0x00RRGGBB; black where the desktop shows it to nobody

// ---- Input methods: what they compose comes as an event (Events.h) ----

// Where the caret is, in the content, while the window has the keys. Nothing, as at first: a method composes in a
// window of its own. An empty place: none hears of the keys; dead keys still work.
void SetComposingPlace(WindowRef window, const std::optional<Rect>& caret);
std::u16string EndComposing(WindowRef window);  // at once. What the user keeps of it: who asks types that

// ---- The strip for menus: Menus.h ----

MenuStrip GetWindowStrip(WindowRef window);
void SetWindowShowsMenus(WindowRef window, bool shows);  // the content keeps its place
void FollowMenuBar();  // its titles have changed, or whether it is there. The contents of the windows keep their places

// ---- The strip for a toolbar, below that: Toolbars.h. The content keeps its place here too ----

void SetWindowToolbar(WindowRef window, const HIToolbarRef& toolbar);  // hidden at first; null: none
void ShowHideWindowToolbar(WindowRef window, bool show);
const HIToolbarRef& GetWindowToolbar(WindowRef window);
MenuStrip GetToolbarStrip(WindowRef window);

// ---- Drawing ----

GrafPtr GetWindowPort(WindowRef window);  // (0, 0) is the content's top left corner
void InvalWindowRgn(WindowRef window, const Region& region);
void ValidWindowRgn(WindowRef window, const Region& region);
const Region& GetInvalidRgn(WindowRef window);  // what the next update will draw
bool NeedsUpdate(WindowRef window);             // it can be seen, and some of it is invalid
bool AnyWindowNeedsUpdate();                    // then no wait may sleep
void BeginUpdate(WindowRef window);             // until EndUpdate the port's visible region is what was invalid
void EndUpdate(WindowRef window);               // shows it
// Marks a part of the content over all that is drawn there, whose pixels stay as they are. Empty, as at first: none.
void SetWindowHighlight(WindowRef window, const Region& part);
}  // namespace qz
