// Windows, as far as the rest of the library asks for them.
#pragma once
#include "platform/toolbox/Events.h"
#include "qzruntime/abi.h"
#include "strings/KOVAstring.h"
#include "ui/SubPane.h"

namespace qz {
void FireCloseEvents();  // closes every window, with its Close events
void DestroyFloaters();

// For compiled code; the object is the language's window.
void CreateStandAloneWindow(RuntimeObject* window);  // unless it is there already
void SetWindowVisible(RuntimeObject* window, bool visible);
bool IsWindowVisible(RuntimeObject* window);
void CloseWindow(RuntimeObject* window);                                // unless it refuses
RuntimeObject* FindControl(RuntimeObject* window, const string& name);  // borrowed; null: there is none
int32_t CountWindows();                                                 // that aren't closing
RuntimeObject* WindowAt(int32_t index);                                 // borrowed; null: there is none
bool IsContextualClick();  // the click that is being handled asks for a contextual menu
bool ExchangeContextualClick(bool isOne);

// For the main loop.
void WindowsAboutToYield();         // what panes and windows have put off
void InvalidateChangedBackdrops();  // of windows and canvases whose picture has changed
void RefreshWindows();
void ShowFloaters(bool show);        // while the application is in front
bool IsAnyWindowShown();             // or will be when it comes to the front
void HandleMouseMoved(Point mouse);  // what a pane that holds the mouse hears comes from DragMouse
void UpdateMouseCursor();
void FireDropObject(RuntimeObject* window, RuntimeObject* control,
                    RuntimeObject* item);  // control: null for the window

// For the event queue.
void HandleWindowEvent(const SystemEvent& event);  // before the application's handlers
void HandleMouseDown(const EventRecord& event);

// For Quit.
bool BringSheetForward();               // there is one: the application can't quit now
bool CloseWindowsToQuit();              // false: one refused
RuntimeObject* MenuBarOfFrontWindow();  // with a reference for the caller; null: it has none
}  // namespace qz
