// The queue of events that the runtime handles itself: keys, clicks, requests to the application. The
// main loop drains it in every pass. Beside it: which pane has the keyboard, and which holds the mouse.
#pragma once
#include <cstdint>

#include "platform/toolbox/Events.h"
#include "ui/SubPane.h"

namespace qz {
struct PumpedEvent {
  EventRecord record;  // when its frame dies, the event goes along
};

void InstallEventQueue();  // and the application's handlers of system events
void PostLayerEvent(const PumpedEvent& event);
bool HandleEvents();  // one event; false: there was none
void PostHandleEvents();
void TellComposingPlace();  // before the next key is taken: an input method may see it first, or must not
bool AnyPendingEvents();

// Every event passes these first, in the order of their registration; plug-ins have them. They may do anything.
using EventFilter = void (*)(EventRecord* event, intptr_t value);
void InstallNativeEventFilter(EventFilter filter, intptr_t value);
void FilterNonpostedEvent(EventRecord& event);  // one that isn't queued

// While one lives, a key is on its way to the text of that pane, and the next ones wait: its handler may let events
// happen, and the text would have them in front of it. A handler that goes on for long perhaps waits for them itself;
// but never in another window, as a message, which they aren't meant for.
class KeyOnItsWay {
 public:
  explicit KeyOnItsWay(SubPane& pane);
  ~KeyOnItsWay();
  KeyOnItsWay(const KeyOnItsWay&) = delete;
  KeyOnItsWay& operator=(const KeyOnItsWay&) = delete;
  bool IsBefore(const EventRecord& event) const;

 private:
  const WeakPointer<SubPane> window_;
  const Clock::Span begun_ = Clock::Now();
};

// A pane that loses the focus may move it elsewhere: then that counts.
void SetFocusPane(SubPane* pane);  // null: none
SubPane* GetFocusPane();
void CaptureMouse(SubPane* pane);  // until the button is up; a pane that held it hears of a mouse-up
SubPane* GetCaptureMouse();
void EndPress();         // whoever holds the mouse, or takes it later with the same press, hears at once that it is up
bool AnyCaptureMouse();  // while the button is down
void DragMouse(Point mouse);  // tells the pane that holds it, unless that is still answering the last time

uint32_t GetCurrentEventTimeInTicks();  // of the event that is being handled
uint16_t LastModifiers();               // the keys that were held at the last event
}  // namespace qz
