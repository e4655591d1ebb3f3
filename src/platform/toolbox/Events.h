// Events of the system: typed, with parameters by name, sent to handlers on targets. One queue holds those that wait.
//
//   auto wheel = CreateEvent("mous"_type, 10);
//   wheel->Set("mwdl"_type, int32_t{3});
//   PostEventToQueue(std::move(wheel));
//
// A classic event record is the older form of an input event, without parameters.
//
// What the user does arrives as these events. Further ones are what the managers send each other.
//
//   class, kinds                               parameters
//   "mous" 1 down, 2 up, 5 moved, 6 dragged    mloc kmod fram; of a button: mbtn ccnt acti
//   "mous" 10 wheel                            mloc kmod fram mwax mwdl
//   "tblt" 1 the pen of a tablet               tpen
//   "keyb" 1 down, 2 repeated, 3 up            kcod kchr kuni kmod fram
//   "keyb" 4 modifier keys                     kmod
//   "text" 1 what is being composed            tscp fram
//   "text" 2 text that no key stands for       tstx tske fram; tscp when that changes at the same time
//   "appl" 1 in front, 2 no more
//   "wind" 1 something has to be drawn anew,
//          5 active, 6 no more, 27 bounds, 66 collapsed, 70 expanded,
//          72 close box, 75 zoom box           fram; of bounds: attr
//
//   fram  Frame*       of a window: platform/display/Display.h. Null: none, or it has died
//   mloc  Point        on the screen
//   tpen  Pen          platform/display/Pen.h; also of the mouse, while a pen moves it
//   mbtn  uint16_t     1 the main button, 2 the right one, 3 the middle one
//   acti  bool         the click has brought its window to the front
//   ccnt  uint32_t     2: a double click
//   mwax  uint16_t     0 horizontal, 1 vertical
//   mwdl  int32_t      lines; above 0: to the left, upwards
//   kmod  uint32_t     modifier keys, as below
//   kcod  uint32_t     the key's place on the old keyboards
//   kchr  char         what it types in Mac Roman; a control character for keys like Return; 0: nothing
//   kuni  u16string    what it types
//   tstx  u16string    the text
//   tscp  ComposedText platform/display/ComposedText.h: what an input method composes from now on
//   tske  shared_ptr<SystemEvent>   the key that stands for it
//   attr  uint32_t     BoundsChange
#pragma once
#include <any>
#include <bitset>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "platform/WeakPointer.h"
#include "platform/clock.h"
#include "platform/toolbox/OSType.h"
#include "platform/toolbox/Rect.h"

namespace qz {
class Frame;

struct EventRecord {
  uint16_t what = 0;     // one of the kinds below
  uint32_t message = 0;  // of a key: its code in bits 8 to 15, its character below
  uint32_t when = 0;     // ticks
  Point where{};
  uint16_t modifiers = 0;
  WeakPointer<Frame> frame{};  // the event's window; null: none, or it has died
  std::u16string text{};       // what a key types
  bool isComposed = false;     // an input method types it, and no key
};
enum : uint16_t {
  kNullEvent = 0,
  kMouseDown = 1,
  kMouseUp = 2,
  kKeyDown = 3,
  kKeyUp = 4,
  kAutoKey = 5,
  kUpdateEvent = 6,
  kActivateEvent = 8,  // also when the window is active no more
  kSystemEvent = 15,   // the application has come to the front, or left it: message 0x1000001 or 0x1000000
  kHighLevelEvent = 23
};
enum : uint16_t {  // modifiers
  kCommandKey = 0x100,
  kShiftKey = 0x200,
  kAlphaLock = 0x400,
  kOptionKey = 0x800,
  kControlKey = 0x1000,
  kActiveFlag = 1,   // of kActivateEvent: it is active now; of kMouseDown: the click has made it so
  kMiddleButton = 2  // of kMouseDown and kMouseUp: it was that one
};
enum BoundsChange : uint32_t {
  kBoundsChangeUserDrag = 1,
  kBoundsChangeUserResize = 2,
  kBoundsChangeSizeChanged = 4,
  kBoundsChangeOriginChanged = 8
};

class SystemEvent {
 public:
  SystemEvent(OSType eventClass, uint32_t kind, Clock::Span time) : eventClass(eventClass), kind(kind), time(time) {}
  const OSType eventClass;
  const uint32_t kind;
  const Clock::Span time;

  void Set(OSType name, std::any value);  // of a Frame* it keeps a WeakPointer
  template <class T>
  std::optional<T> Get(OSType name) const {  // nothing also where it has another type
    using Kept = std::conditional_t<std::is_same_v<T, Frame*>, WeakPointer<Frame>, T>;
    const Kept* value = std::any_cast<Kept>(Find(name));
    return value ? std::optional<T>(*value) : std::nullopt;
  }

 private:
  const std::any* Find(OSType name) const;
  std::vector<std::pair<OSType, std::any>> parameters_;
};
using EventRef = std::unique_ptr<SystemEvent>;
EventRef CreateEvent(OSType eventClass, uint32_t kind);

struct EventTypeSpec {
  OSType eventClass;
  uint32_t eventKind;
};
constexpr int32_t kEventHandled = 0;
constexpr int32_t kEventNotHandled = -9874;

class EventTarget {
 public:
  using Handler = std::function<int32_t(SystemEvent&)>;
  using HandlerRef = uint32_t;
  HandlerRef InstallEventHandler(std::initializer_list<EventTypeSpec> types, Handler handler);
  void RemoveEventHandler(HandlerRef handler);  // also while it runs
  int32_t SendEvent(SystemEvent& event);        // to the newest handler of its type, and on until one handles it

 private:
  struct Installed {
    HandlerRef ref;
    std::vector<EventTypeSpec> types;
    Handler handler;
  };
  std::vector<Installed> handlers_;  // the oldest first
  HandlerRef next_ = 1;
};
EventTarget& GetApplicationEventTarget();
EventTarget& GetEventDispatcherTarget();  // sends each event where it belongs

void PostEventToQueue(EventRef event);            // and ends the wait for one
EventRef ReceiveNextEvent(Clock::Span until);     // null when none came; also when something else ended the wait
void ReturnEvents(std::vector<EventRef> events);  // they come next: for a loop that has taken what isn't meant for it
bool HasQueuedEvent();
bool MayInputCome();                  // on a screen always; in memory nobody is there once no posted input is left
bool CheckEventQueueForUserCancel();  // Escape, or Command and a full stop, waits there: it goes on to its window
bool TakeBreakKey();                  // the old Control and c, which call the debugger, waited there

// Nothing for an event that has no classic form.
std::optional<EventRecord> ConvertEventRefToEventRecord(const SystemEvent& event);

// The state of mouse and keyboard, in step with the events that ReceiveNextEvent gave. Code that asks again and again,
// without taking events, sees what the user does meanwhile; those events wait in the queue. Where nobody is there to do
// anything, as in memory, the button comes up when no posted input is left.
bool Button();
bool StillDown();                 // for the loops that follow a pressed mouse: lets others work when nothing happens
Point GetGlobalMouse();           // 0, 0 before the display is opened
using KeyMap = std::bitset<128>;  // by kcod
KeyMap GetKeys();

// While the application answers nobody, as in the debugger: the user has the mouse, also when one of its menus is open.
void PauseInput(bool paused);

bool IsFrontProcess();  // the user works in one of the application's windows

inline uint32_t GetDblTime() { return 30; }    // ticks between the clicks of a double click, at most
inline uint32_t GetCaretTime() { return 32; }  // ticks that a caret stays visible, or hidden
}  // namespace qz
