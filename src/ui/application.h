// The application object, to which the application-wide events go.
#pragma once
#include "runtime/ObjectModel/Event.h"
#include "ui/MacOSMenu.h"

namespace qz {
struct ApplicationEvents {
  Event<void()> Open{"Open()"};
  Event<void()> Close{"Close()"};
  Event<void()> EnableMenuItems{"EnableMenuItems()"};
  Event<void()> NewDocument{"NewDocument()"};
  Event<void(RuntimeObject*)> OpenDocument{"OpenDocument(item As FolderItem)"};
  Event<uint8_t(RuntimeObject*, stringStorage*, stringStorage*)> HandleAppleEvent{
      "HandleAppleEvent(theEvent As AppleEvent, eventClass As String, eventID As String) As Boolean"};
  Event<void()> Activate{"Activate()"};
  Event<void()> Deactivate{"Deactivate()"};
  Event<uint8_t(RuntimeObject*)> UnhandledException{"UnhandledException(error As RuntimeException) As Boolean"};
  Event<uint8_t()> CancelClose{"CancelClose() As Boolean"};
};
inline ApplicationEvents ApplicationHooks;

ObjectDefinition* ApplicationClass();

bool TestApplicationQuit();  // asks the application and its windows, which close; false: one refused
// With AutoQuit the application ends with its last window, but not before the code on that thread has ended, which may
// open another one; or after a minute, where that isn't the main one.
void NoteLastWindow(int32_t thread);  // it has closed
void NoteCloseBox();                  // that was the user's wish
void QuitAfterLastWindow();           // the main loop asks between its passes
Clock::Span NextLookForWindows();     // and for that it wakes up by then
// DoEvents asks when it returns: a loop that goes on for ten seconds after the user has closed the last window, as a
// game's would for ever, is told to leave.
void QuitLoopWithoutWindows();
bool TryApplicationUnhandledException(RuntimeObject* exception);  // offers it to the application's event: true, handled
RuntimeObject* CurrentMenuBar();                                  // with a reference for the caller; or null
const MenuHandlers* ApplicationMenuHandlers();                    // null: it has none
RuntimeObject* ApplicationMouseCursor();                          // borrowed; null: it has none
void ReleaseApplicationObject();                                  // at the end of the main loop

void FireAppActivate();  // once for each change
void FireAppDeactivate();

bool IsApplicationForeground();  // the user works in one of its windows
bool InBackground();
}  // namespace qz
