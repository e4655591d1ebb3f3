#include "platform/toolbox/Events.h"

#include <algorithm>
#include <deque>

#include "platform/display/Display.h"
#include "platform/toolbox/AppleEvents.h"
#include "platform/toolbox/InputEvents.h"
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
bool IsUserCancel(const Input& input) {
  constexpr uint32_t kEscapeKey = 0xFF1B;
  return input.kind == Input::kKey && (input.key == kEscapeKey || (input.text == "." && input.held & Input::kControl));
}

bool IsMove(const SystemEvent& event) { return event.eventClass == kMouse && (event.kind == 5 || event.kind == 6); }

void ForgetFrame(const Frame* frame) {
  ForgetClicks(frame);
  std::erase_if(Queue(), [&](const EventRef& event) { return frame && event->Get<Frame*>("fram"_type) == frame; });
}

// Makes events of the display's inputs, one by one, until there is one. False: there are no more.
bool QueueInput() {
  Display* display = OpenedDisplay();
  if (!display) return false;
  display->whenFrameDies = ForgetFrame;
  for (Input input;;) {
    bool isThere = display->Next(input);
    std::vector<EventRef> events = MakeInputEvents(input);
    for (EventRef& event : events) {
      // Of the moves that nobody has taken yet, the last one tells enough.
      if (IsMove(*event) && !Queue().empty() && IsMove(*Queue().back())) Queue().pop_back();
      Queue().push_back(std::move(event));
    }
    if (!isThere || !events.empty()) return isThere;
  }
}

// How often code has asked for the state of the mouse or the keys since the last event was taken. One pass of the main
// loop asks a few times; a loop that waits for a change asks more often.
int asked;
constexpr int kAsksOfOnePass = 10;

bool FollowInput() {
  if (QueueInput()) return true;
  Display* display = OpenedDisplay();
  if (!display || display->IsAttended()) return false;
  Display::Pointer mouse = display->Mouse();
  for (int button = 1; mouse.buttons >> button; ++button)
    if (mouse.buttons >> button & 1)
      display->Post({.kind = Input::kUp, .x = mouse.x, .y = mouse.y, .button = button, .held = mouse.held});
  return QueueInput();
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
  asked = 0;
  PostQuitIfTerminated();
  if (Queue().empty()) QueueInput();
  WaitUntil(Queue().empty() ? until : Clock::Span(0));  // so that many events keep no socket from being seen
  PostQuitIfTerminated();
  if (Queue().empty()) QueueInput();
  if (Queue().empty()) return nullptr;
  EventRef next = std::move(Queue().front());
  Queue().pop_front();
  return next;
}

bool HasQueuedEvent() { return !Queue().empty(); }

bool CheckEventQueueForUserCancel() {
  if (std::erase_if(Queue(), [](const EventRef& event) { return IsUserCancel(*event); }) > 0) return true;
  return OpenedDisplay() && OpenedDisplay()->Take([](const Input& input) { return IsUserCancel(input); });
}

bool Button() {
  if (++asked > kAsksOfOnePass) FollowInput();
  return OpenedDisplay() && OpenedDisplay()->Mouse().buttons;
}

bool StillDown() {
  constexpr Clock::Span kMoment = std::chrono::milliseconds(5);
  bool hasNews = FollowInput();
  bool isDown = OpenedDisplay() && OpenedDisplay()->Mouse().buttons;
  if (isDown && !hasNews) WaitUntil(Clock::Now() + kMoment);
  return isDown;
}

Point GetGlobalMouse() {
  if (!OpenedDisplay()) return {0, 0};
  Display::Pointer mouse = OpenedDisplay()->Mouse();
  return {static_cast<int16_t>(mouse.y), static_cast<int16_t>(mouse.x)};
}

KeyMap GetKeys() {
  if (++asked > kAsksOfOnePass) FollowInput();
  return KeysDown();
}

std::optional<EventRecord> ConvertEventRefToEventRecord(const SystemEvent& event) {
  EventRecord record;
  record.what = ClassicKind(event);
  if (record.what == kNullEvent) return std::nullopt;
  record.when = Clock::Ticks(event.time);
  record.where = event.Get<Point>("mloc"_type).value_or(GetGlobalMouse());
  record.modifiers = static_cast<uint16_t>(event.Get<uint32_t>("kmod"_type).value_or(0));
  if (event.Get<uint16_t>("mbtn"_type) == 2) record.modifiers |= kControlKey;  // the way to a menu with one button
  auto character = static_cast<unsigned char>(event.Get<char>("kchr"_type).value_or(0));
  record.message = (event.Get<uint32_t>("kcod"_type).value_or(0) & 0xFF) << 8 | character;
  return record;
}
}  // namespace qz
