// Events of the system: typed, with parameters by name, sent to handlers on targets. One queue holds those that wait.
//
//   auto wheel = CreateEvent(kMouseWheel);
//   wheel->Set("mwdl"_type, int32_t{3});
//   PostEventToQueue(std::move(wheel));
//   ...
//   if (event.Is(kMouseWheel)) Scroll(event.Get<int32_t>("mwdl"_type).value_or(0));
#pragma once
#include <any>
#include <bitset>
#include <concepts>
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
#include "qzruntime/keys.h"

namespace qz {
class Frame;
struct Input;

struct EventTypeSpec {
  OSType eventClass;
  uint32_t eventKind;
  bool operator==(const EventTypeSpec&) const = default;
};

// What can happen, and the parameters that tell more of it. Further events are what the managers send each other.
constexpr EventTypeSpec kMousePressed{"mous"_type, 1};      // mloc kmod fram mbtn ccnt acti
constexpr EventTypeSpec kMouseReleased{"mous"_type, 2};     // the same
constexpr EventTypeSpec kMouseMoved{"mous"_type, 5};        // mloc kmod fram
constexpr EventTypeSpec kMouseDragged{"mous"_type, 6};      // the same, while a button is down
constexpr EventTypeSpec kMouseWheel{"mous"_type, 10};       // mloc kmod fram mwax mwdl
constexpr EventTypeSpec kDragMoved{"drag"_type, 1};         // mloc fram: another program's is there
constexpr EventTypeSpec kDragLeft{"drag"_type, 2};          // the same: and no longer
constexpr EventTypeSpec kDragDropped{"drag"_type, 3};       // the same
constexpr EventTypeSpec kTabletPen{"tblt"_type, 1};         // tpen
constexpr EventTypeSpec kKeyPressed{"keyb"_type, 1};        // kcod kchr kuni kmod fram
constexpr EventTypeSpec kKeyRepeated{"keyb"_type, 2};       // the same
constexpr EventTypeSpec kKeyReleased{"keyb"_type, 3};       // the same
constexpr EventTypeSpec kModifiersChanged{"keyb"_type, 4};  // kmod
constexpr EventTypeSpec kComposingChanged{"text"_type, 1};  // tscp fram
constexpr EventTypeSpec kTextEntered{"text"_type, 2};       // tstx tske fram; tscp when that changes at the same time
constexpr EventTypeSpec kApplicationActivated{"appl"_type, 1};    // the user comes to one of its windows
constexpr EventTypeSpec kApplicationDeactivated{"appl"_type, 2};  // and has left them all
constexpr EventTypeSpec kWindowUpdate{"wind"_type, 1};            // fram: something has to be drawn anew
constexpr EventTypeSpec kWindowActivated{"wind"_type, 5};         // fram
constexpr EventTypeSpec kWindowDeactivated{"wind"_type, 6};       // fram
constexpr EventTypeSpec kWindowBoundsChanged{"wind"_type, 27};    // fram attr
constexpr EventTypeSpec kWindowCollapsed{"wind"_type, 66};        // fram
constexpr EventTypeSpec kWindowExpanded{"wind"_type, 70};         // fram
constexpr EventTypeSpec kWindowCloseBox{"wind"_type, 72};         // fram
constexpr EventTypeSpec kWindowZoomBox{"wind"_type, 75};          // fram: the user asks for it, and nobody else does it
constexpr EventTypeSpec kWindowMaximised{"wind"_type, 78};        // fram: by the desktop
constexpr EventTypeSpec kWindowRestored{"wind"_type, 79};         // fram: likewise, it no longer is
constexpr EventTypeSpec kAppleEvent{"eppc"_type, 1};              // one waits for AEProcessAppleEvent: AppleEvents.h
//
// fram  Frame*        of a window: platform/display/Display.h. Null: none, or it has died
// mloc  Point         on the screen
// tpen  Pen           platform/display/Pen.h; also of the mouse, while a pen moves it
// mbtn  uint16_t      1 the main button, 2 the right one, 3 the middle one
// acti  bool          the click has brought its window to the front
// ccnt  uint32_t      2: a double click
// mwax  uint16_t      0 horizontal, 1 vertical
// mwdl  int32_t       lines; above 0: to the left, upwards
// kmod  uint32_t      modifier keys: qzruntime/keys.h
// kcod  uint32_t      the key's place on the old keyboards
// kchr  char          what it types in Mac Roman; of keys like Return as in qzruntime/keys.h; 0: nothing
// kuni  u16string     what it types
// tstx  u16string     a text that no key stands for
// tscp  ComposedText  platform/display/ComposedText.h: what an input method composes from now on
// tske  shared_ptr<SystemEvent>   the key that would stand for the text
// attr  uint32_t      BoundsChange

enum : uint16_t {    // modifiers, besides those in qzruntime/keys.h
  kActiveFlag = 1,   // of kActivateEvent: it is active now; of kMouseDown: the click has made it so
  kMiddleButton = 2  // of kMouseDown and kMouseUp: it was that one
};
namespace keychar {  // the characters in qzruntime/keys.h, as `kchr` has them
enum : char {
  kHome = kCharHome,
  kEnter = kCharEnter,
  kEnd = kCharEnd,
  kHelp = kCharHelp,
  kBackspace = kCharBackspace,
  kTab = kCharTab,
  kPageUp = kCharPageUp,
  kPageDown = kCharPageDown,
  kReturn = kCharReturn,
  kFunctionKey = kCharFunctionKey,
  kEscape = kCharEscape,
  kLeft = kCharLeft,
  kRight = kCharRight,
  kUp = kCharUp,
  kDown = kCharDown,
  kDelete = kCharDelete
};
}
enum BoundsChange : uint32_t {
  kBoundsChangeUserDrag = 1,
  kBoundsChangeUserResize = 2,
  kBoundsChangeSizeChanged = 4,
  kBoundsChangeOriginChanged = 8
};

class SystemEvent {
 public:
  SystemEvent(EventTypeSpec type, Clock::Span time) : type(type), time(time) {}
  const EventTypeSpec type;
  const Clock::Span time;

  // event.Is(kMouseMoved, kMouseDragged): one of these.
  bool Is(std::same_as<EventTypeSpec> auto... types) const { return ((type == types) || ...); }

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
EventRef CreateEvent(EventTypeSpec type);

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
bool DoesInputWait();                 // there, or at the display
bool IsUserThere();                   // in memory nobody is: what was posted is meant as it comes
bool MayInputCome();                  // on a screen always; in memory nobody is there once no posted input is left
bool CheckEventQueueForUserCancel();  // Escape, or Command and a full stop, waits there: it goes on to its window
bool TakeBreakKey();                  // the old Control and c, which call the debugger, waited there

bool IsUserCancel(const SystemEvent& event);  // Escape, or Command and a full stop
bool IsPress(const SystemEvent& event);       // of any key or button

// A classic event record is the older form of an event, without parameters.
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
  kKeyDownEvent = 3,  // kKeyDown is a key of qzruntime/keys.h
  kKeyUpEvent = 4,
  kAutoKey = 5,
  kUpdateEvent = 6,
  kActivateEvent = 8,  // also when the window is active no more
  kSystemEvent = 15,   // the application has come to the front, or left it: message 0x1000001 or 0x1000000
  kHighLevelEvent = 23
};

// Nothing for an event that has no classic form.
std::optional<EventRecord> ConvertEventRefToEventRecord(const SystemEvent& event);

// The state of mouse and keyboard, in step with the events that ReceiveNextEvent gave. Code that asks again and again,
// without taking events, sees what the user does meanwhile; those events wait in the queue. Where nobody is there to do
// anything, as in memory, the button comes up when no posted input is left.
bool Button();
bool ButtonAnywhere();            // also one that is down in another program's window
bool WasReleasedWithMove();       // perhaps elsewhere, before the mouse came there; see Display::Pointer
bool StillDown();                 // takes what the user does next, or waits a moment for it
Point GetGlobalMouse();           // 0, 0 before the display is opened
Point FollowGlobalMouse();        // the same, for code that asks again and again
using KeyMap = std::bitset<128>;  // by kcod
KeyMap GetKeys();
char32_t CharacterOfKey(uint32_t code);  // what the key types on a US keyboard; 0: nothing
Clock::Span LastFollowedInput();         // by such code, on the coarse clock

// A loop that follows a pressed mouse until the button is up:
//   for (HeldMouse mouse; mouse.IsDown();) ShowAt(mouse.Place());
// Meanwhile the application's other work goes on. It may do anything: close the window, or handle events and so take
// the release.
class HeldMouse {
 public:
  HeldMouse() : outer_(std::exchange(innermost_, this)) {}
  ~HeldMouse() { innermost_ = outer_; }
  HeldMouse(const HeldMouse&) = delete;
  HeldMouse& operator=(const HeldMouse&) = delete;
  bool IsDown();
  Point Place() const { return released_ ? *released_ : GetGlobalMouse(); }  // where it is, or was when that came up

  static const HeldMouse* Innermost() { return innermost_; }  // null: there is no such loop
  // The handler of a press asks whether the button is still down, and not for the first time: it waits for the release.
  static bool IsFollowed() {
    return innermost_ && !innermost_->released_ && std::exchange(innermost_->wasAsked_, true);
  }
  static void Follow(const Input& input);  // that the display has told

 private:
  inline static HeldMouse* innermost_;  // null: there is none
  HeldMouse* const outer_;
  std::optional<Point> released_;
  bool wasAsked_ = false;
};

// That work, such as timers: done again and again while the user holds the mouse or has a menu open. Answers until when
// there is nothing to do.
void SetWorkMeanwhile(Clock::Span (*work)());
Clock::Span WorkMeanwhile();

// While the application takes no input, as in the debugger: the user has the mouse, also when one of its menus is open.
void PauseInput(bool paused);

void OutliveDisplay();  // a program without windows goes on when the desktop ends

bool IsFrontProcess();  // the user works in one of the application's windows

inline uint32_t GetDblTime() { return 30; }    // ticks between the clicks of a double click, at most
inline uint32_t GetCaretTime() { return 32; }  // ticks that a caret stays visible, or hidden
}  // namespace qz
