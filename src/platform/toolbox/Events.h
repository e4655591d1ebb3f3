// Events of the system: typed, with parameters by name, sent to handlers on targets. One queue holds those that wait.
//
//   auto wheel = CreateEvent("mous"_type, 10);
//   wheel->Set("mwdl"_type, int32_t{3});
//   PostEventToQueue(std::move(wheel));
//
// A classic event record is the older form of an input event, without parameters.
#pragma once
#include <any>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "platform/toolbox/OSType.h"

struct Point {
  int16_t v, h;
};

namespace qz {
struct EventRecord {
  uint16_t what = 0;     // one of the kinds below
  uint32_t message = 0;  // of a key: its code in bits 8 to 15, its character below
  uint32_t when = 0;     // ticks
  Point where{};
  uint16_t modifiers = 0;
};
enum : uint16_t {
  kNullEvent = 0,
  kMouseDown = 1,
  kMouseUp = 2,
  kKeyDown = 3,
  kAutoKey = 5,
  kUpdateEvent = 6,
  kSystemEvent = 15,
  kHighLevelEvent = 23
};
enum : uint16_t { kCommandKey = 0x100, kShiftKey = 0x200, kOptionKey = 0x800, kControlKey = 0x1000 };  // modifiers

class SystemEvent {
 public:
  SystemEvent(OSType eventClass, uint32_t kind, Clock::Span time) : eventClass(eventClass), kind(kind), time(time) {}
  const OSType eventClass;
  const uint32_t kind;
  const Clock::Span time;

  void Set(OSType name, std::any value);
  template <class T>
  std::optional<T> Get(OSType name) const {  // nothing also where it has another type
    const T* value = std::any_cast<T>(Find(name));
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
  void InstallEventHandler(std::initializer_list<EventTypeSpec> types, Handler handler);
  int32_t SendEvent(
      SystemEvent& event);  // to the newest handler of its type, and on to older ones until one handles it

 private:
  std::vector<std::pair<std::vector<EventTypeSpec>, Handler>> handlers_;
};
EventTarget& GetApplicationEventTarget();
EventTarget& GetEventDispatcherTarget();  // sends each event where it belongs

void PostEventToQueue(EventRef event);         // and ends the wait for one
EventRef ReceiveNextEvent(Clock::Span until);  // null when none came; also when something else ended the wait
bool HasQueuedEvent();
bool CheckEventQueueForUserCancel();  // the user pressed Escape, or Command and a full stop; takes that key out

// Nothing for an event that has no classic form.
std::optional<EventRecord> ConvertEventRefToEventRecord(const SystemEvent& event);

bool Button();  // the mouse button is down
Point GetGlobalMouse();
}  // namespace qz
