#include "platform/toolbox/Events.h"

#include <algorithm>
#include <deque>

#include "platform/toolbox/AppleEvents.h"
#include "platform/wait.h"

namespace qz {
namespace {
std::deque<EventRef>& Queue() {
  static auto& queue = *new std::deque<EventRef>;
  return queue;
}

constexpr OSType kMouse = "mous"_type, kKeyboard = "keyb"_type, kAppleEvent = "eppc"_type;
constexpr char kEscape = 27;

uint16_t ClassicKind(const SystemEvent& event) {
  static constexpr uint16_t kMouseKinds[] = {kNullEvent, kMouseDown, kMouseUp};
  static constexpr uint16_t kKeyKinds[] = {kNullEvent, kKeyDown, kAutoKey};
  if (event.eventClass == kMouse && event.kind < std::size(kMouseKinds)) return kMouseKinds[event.kind];
  if (event.eventClass == kKeyboard && event.kind < std::size(kKeyKinds)) return kKeyKinds[event.kind];
  return event.eventClass == kAppleEvent ? kHighLevelEvent : kNullEvent;
}

bool IsUserCancel(const SystemEvent& event) {
  if (ClassicKind(event) != kKeyDown) return false;
  char character = event.Get<char>("kchr"_type).value_or(0);
  return character == kEscape || (character == '.' && event.Get<uint32_t>("kmod"_type).value_or(0) & kCommandKey);
}
}  // namespace

EventRef CreateEvent(OSType eventClass, uint32_t kind) {
  return std::make_unique<SystemEvent>(eventClass, kind, Clock::Now());
}

const std::any* SystemEvent::Find(OSType name) const {
  for (auto& [known, value] : parameters_)
    if (known == name) return &value;
  return nullptr;
}

void SystemEvent::Set(OSType name, std::any value) {
  if (auto* known = const_cast<std::any*>(Find(name)))
    *known = std::move(value);
  else
    parameters_.emplace_back(name, std::move(value));
}

void EventTarget::InstallEventHandler(std::initializer_list<EventTypeSpec> types, Handler handler) {
  handlers_.emplace_back(types, std::move(handler));
}

int32_t EventTarget::SendEvent(SystemEvent& event) {
  auto takes = [&](const EventTypeSpec& type) {
    return type.eventClass == event.eventClass && type.eventKind == event.kind;
  };
  for (size_t i = handlers_.size(); i-- > 0;) {
    auto& types = handlers_[i].first;
    if (!std::any_of(types.begin(), types.end(), takes)) continue;
    Handler handler = handlers_[i].second;  // it may install others
    int32_t answer = handler(event);
    if (answer != kEventNotHandled) return answer;
  }
  return kEventNotHandled;
}

EventTarget& GetApplicationEventTarget() {
  static auto& target = *new EventTarget;
  return target;
}
EventTarget& GetEventDispatcherTarget() { return GetApplicationEventTarget(); }

void PostEventToQueue(EventRef event) {
  Queue().push_back(std::move(event));
  Wake();
}

EventRef ReceiveNextEvent(Clock::Span until) {
  PostQuitIfTerminated();
  WaitUntil(Queue().empty() ? until : Clock::Span(0));  // so that many events keep no socket from being seen
  PostQuitIfTerminated();
  if (Queue().empty()) return nullptr;
  EventRef next = std::move(Queue().front());
  Queue().pop_front();
  return next;
}

bool HasQueuedEvent() { return !Queue().empty(); }

bool CheckEventQueueForUserCancel() {
  return std::erase_if(Queue(), [](const EventRef& event) { return IsUserCancel(*event); }) > 0;
}

std::optional<EventRecord> ConvertEventRefToEventRecord(const SystemEvent& event) {
  EventRecord record;
  record.what = ClassicKind(event);
  if (record.what == kNullEvent) return std::nullopt;
  record.when = static_cast<uint32_t>(event.time.count() * 3 / 50'000'000);
  record.where = event.Get<Point>("mloc"_type).value_or(GetGlobalMouse());
  record.modifiers = static_cast<uint16_t>(event.Get<uint32_t>("kmod"_type).value_or(0));
  auto character = static_cast<unsigned char>(event.Get<char>("kchr"_type).value_or(0));
  record.message = (event.Get<uint32_t>("kcod"_type).value_or(0) & 0xFF) << 8 | character;
  return record;
}
}  // namespace qz
