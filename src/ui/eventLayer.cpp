#include "ui/eventLayer.h"

#include <algorithm>
#include <deque>
#include <utility>
#include <vector>

#include "platform/display/ComposedText.h"
#include "platform/toolbox/AppleEvents.h"
#include "platform/toolbox/Menus.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "runtime/SimpleVector.h"
#include "runtime/alert.h"
#include "ui/ClassLib/window.h"
#include "ui/Drag.h"
#include "ui/MacOSMenu.h"
#include "ui/application.h"

namespace qz {
namespace {
constexpr char kFile[] = "eventLayer";

struct QueuedEvent : PumpedEvent {
  bool hasWaited = false;  // for a key on its way
};

struct Layer {
  std::deque<QueuedEvent> events;
  std::vector<const KeyOnItsWay*> keysOnTheirWay;  // the innermost last
  WeakPointer<SubPane> focus, capture;
  std::vector<WeakPointer<SubPane>> dragged;  // panes that are answering a drag, the innermost last
  uint32_t focusGeneration = 0;
  bool isPressOver = false;  // whether or not the button is up
};
Layer* layer;  // null until start-up

const PumpedEvent* current;  // being handled
uint16_t lastModifiers;
constexpr uint16_t kMenuModifiers = kCommandKey | kShiftKey | kOptionKey | kControlKey;

struct Filter {
  EventFilter filter;
  intptr_t value;
};
SimpleVector<Filter>& Filters() {
  static auto& filters = *new SimpleVector<Filter>;
  return filters;
}

bool HasToWait(QueuedEvent& event) {
  auto isBefore = [&](const KeyOnItsWay* key) { return key->IsBefore(event.record); };
  if (std::ranges::any_of(layer->keysOnTheirWay, isBefore)) return event.hasWaited = true;
  // A message has closed, and its window isn't active again yet.
  const WindowRef typedInto = event.hasWaited ? WindowWith(event.record.frame) : nullptr;
  return typedInto && !Window::Of(typedInto)->HasKeys();
}
bool IsForNobody(const QueuedEvent& event) {  // its window has gone meanwhile
  const WindowRef typedInto = event.hasWaited ? WindowWith(event.record.frame) : nullptr;
  return event.record.frame.HasDied() || (typedInto && !IsWindowVisible(typedInto));
}

void NoteModifiers(uint16_t modifiers) {  // menus can depend on them
  if ((modifiers ^ lastModifiers) & kMenuModifiers) gUpdateMenus = true;
  lastModifiers = modifiers;
}

void MouseUp(SubPane* pane) {
  if (!pane) return;
  Point at = pane->ToLocal(GetGlobalMouse());
  pane->HandleMouseUp(at.h, at.v);
}

// F1 to F4 are Undo, Cut, Copy and Paste, where no item of the menus has them.
void TranslateFunctionKey(EventRecord& key) {
  constexpr struct {
    uint32_t code, letter, letterCode;
  } kEditingKeys[] = {{122, 'z', 6}, {120, 'x', 7}, {99, 'c', 8}, {118, 'v', 9}};
  for (auto& each : kEditingKeys) {
    if ((key.message >> 8 & 0xFF) != each.code || key.modifiers & kMenuModifiers || IsMenuKey(key)) continue;
    key.modifiers |= kCommandKey;
    key.message = each.letterCode << 8 | each.letter;
    return;
  }
}

// Offers it to the focus pane, then to the front window where the pane lies in another one.
bool OfferKey(auto handle) {
  SubPane* focus = layer->focus;
  Window* window = focus ? focus->GetWindow() : nullptr;
  if (focus) {
    Hold hold(focus);
    if (handle(focus) || hold.IsClosing()) return true;
  }
  Window* front = Window::FrontNonFloating();
  if (!front || front == window || !front->HeedsKey(current->record)) return false;
  Hold hold(front);
  return handle(front);
}

// A pane hands on to its parent what it declines.
bool OfferUpwards(auto handle) {
  return OfferKey([&](SubPane* pane) {
    for (; pane; pane = pane->GetParent())
      if (pane->IsClosing() || handle(pane)) return true;
    return false;
  });
}

void HandleText(std::u16string_view text, int key, int modifiers) {
  while (!text.empty()) {
    const char32_t character = TakeCharacter(text);
    OfferUpwards([&](SubPane* pane) { return pane->HandleUnicodeInput(character, key, modifiers); });
  }
}

void HandleComposedText(const std::u16string& text) {
  SubPane* writer = layer->focus;
  Hold hold(writer);
  if (writer) writer->TypingComposed(true);
  HandleText(text, 0, 0);
  if (writer && !hold.IsClosing()) writer->TypingComposed(false);
}

Window* WindowWithFocus() {
  SubPane* focus = layer->focus;
  return focus ? focus->GetWindow() : Window::FrontNonFloating();
}

void HandleKeyDown(EventRecord& record) {
  if (Window* window = WindowWithFocus(); window && !window->HeedsKey(record)) return;
  if (record.isComposed) return HandleComposedText(record.text);
  TranslateFunctionKey(record);
  const auto character = static_cast<char>(record.message);
  if (character == keychar::kEscape && CancelDrag()) return;
  const int key = record.message >> 8 & 0xFF, modifiers = record.modifiers;
  const bool isCommand = modifiers & kCommandKey;
  auto handleCommand = [&](SubPane* pane) { return pane->HandleCmdKeyPress(character, key, modifiers); };
  if (isCommand && character && OfferKey(handleCommand)) return;
  if (HandleMenuKey(record)) return;
  if (!isCommand && !record.text.empty()) return HandleText(record.text, key, modifiers);
  if (!character) return;  // a dead or a media key: nobody could tell it from others
  OfferUpwards([&](SubPane* pane) { return pane->HandleKeyPress(character, key, modifiers); });
}

bool IsOtherButton(const EventRecord& press) {
  return press.modifiers & kControlKey || press.modifiers & kMiddleButton;
}

void HandleRecord(EventRecord& record) {
  FilterNonpostedEvent(record);
  NoteModifiers(record.modifiers);
  switch (record.what) {
    case kMouseDown:
      layer->isPressOver = false;
      // The other buttons are for nobody while the first one drags something. A filter may have closed the window.
      if (record.frame && !(IsDragging() && IsOtherButton(record))) HandleMouseDown(record);
      return;
    case kKeyDownEvent:
    case kAutoKey:
      return HandleKeyDown(record);
    case kHighLevelEvent:
      AEProcessAppleEvent();
  }
}

// The pane with the keys shows it. What is typed with the same event follows.
int32_t TakeComposed(SystemEvent& event) {
  const auto composed = event.Get<ComposedText>("tscp"_type);
  SubPane* focus = layer->focus;
  Hold hold(focus);
  if (composed && focus) focus->HandleComposing(*composed);
  return kEventNotHandled;
}

int32_t ModifiersChanged(SystemEvent& event) {
  NoteModifiers(static_cast<uint16_t>(event.Get<uint32_t>("kmod"_type).value_or(0)));
  return kEventHandled;
}
}  // namespace

void InstallEventQueue() {
  if (layer) return;
  layer = new Layer;
  InstallMenuHandlers();
  InstallDragHandlers();
  EventTarget& application = GetApplicationEventTarget();
  application.InstallEventHandler({kModifiersChanged}, ModifiersChanged);
  application.InstallEventHandler({kComposingChanged, kTextEntered}, TakeComposed);
  application.InstallEventHandler({kApplicationActivated, kApplicationDeactivated}, [](SystemEvent& event) {
    const bool isInFront = event.Is(kApplicationActivated);
    ShowFloaters(isInFront);
    isInFront ? FireAppActivate() : FireAppDeactivate();
    return kEventNotHandled;
  });
}

void PostLayerEvent(const PumpedEvent& event) {
  if (layer) layer->events.push_back({event});
}
bool AnyPendingEvents() {
  if (!layer) return false;
  std::erase_if(layer->events, IsForNobody);
  return !layer->events.empty();
}

bool HandleEvents() {
  if (layer->capture && (layer->isPressOver || !Button())) MouseUp(std::exchange(layer->capture, nullptr));
  const auto next = AnyPendingEvents() ? std::ranges::find_if_not(layer->events, HasToWait) : layer->events.end();
  if (next == layer->events.end()) {
    if (Filters().empty()) return false;
    EventRecord none{.when = Clock::Ticks(), .where = GetGlobalMouse(), .modifiers = lastModifiers};
    FilterNonpostedEvent(none);
    return false;
  }
  PumpedEvent event = *next;
  layer->events.erase(next);
  const PumpedEvent* outer = std::exchange(current, &event);
  HandleRecord(event.record);
  current = outer;
  return true;
}

void PostHandleEvents() {
  if (layer->focus) layer->focus->FocusIdle();
  WindowsAboutToYield();
}

void TellComposingPlace() {
  if (!layer) return;
  SubPane* focus = layer->focus;
  Window* window = WindowWithFocus();
  if (window && !window->IsClosing()) SetComposingPlace(window->Ref(), focus ? focus->ComposingPlace() : std::nullopt);
}

void InstallNativeEventFilter(EventFilter filter, intptr_t value) { Filters().Append({filter, value}); }
void FilterNonpostedEvent(EventRecord& event) {
  const uint32_t count = Filters().mQtyItems;  // one that is installed meanwhile begins with the next event
  for (uint32_t i = 0; i < count; ++i) Filters()[i].filter(&event, Filters()[i].value);
}

KeyOnItsWay::KeyOnItsWay(SubPane& pane) : window_(pane.GetWindow()) {
  if (layer) layer->keysOnTheirWay.push_back(this);
}
KeyOnItsWay::~KeyOnItsWay() {
  if (layer) std::erase(layer->keysOnTheirWay, this);
}

bool KeyOnItsWay::IsBefore(const EventRecord& event) const {
  constexpr Clock::Span kPatience = std::chrono::milliseconds(500);
  if (event.what != kKeyDownEvent && event.what != kAutoKey) return false;
  const WindowRef typedInto = WindowWith(event.frame);
  if (!window_ || !typedInto || Window::Of(typedInto) != window_) return false;
  const bool isUserElsewhere = layer->focus && layer->focus->GetWindow() != window_;
  return isUserElsewhere || Clock::Now() - begun_ < kPatience;
}

SubPane* GetFocusPane() { return layer ? layer->focus : nullptr; }
void SetFocusPane(SubPane* pane) {
  if (!layer) return FailedAssertion(kFile, 1332, "target");
  uint32_t generation = ++layer->focusGeneration;
  if (pane == layer->focus) return;
  WeakPointer<SubPane> next = pane;
  // Before the handler of the old one: when that shows a dialog, the window gives the keys to the new one afterwards,
  // or to the one that the handler asks for.
  Window* const window = pane ? pane->GetWindow() : nullptr;
  if (window) window->NoteFocus(pane);
  const bool hadKeys = window && window->HasKeys();
  const bool accepts = pane && pane->AcceptFocus();
  if (SubPane* before = std::exchange(layer->focus, nullptr)) before->LostFocus();
  auto isStillNext = [&] {
    if (layer->focus || !next || generation != layer->focusGeneration) return false;
    if (accepts && !next->AcceptFocus()) return false;  // the handler has disabled it
    const Window* const its = next->GetWindow();
    return !(hadKeys && its && !its->HasKeys());  // after that dialog
  };
  if (!isStillNext()) return;
  if (Window* its = next->GetWindow(); its && its->TakeTabbedInto()) {
    next->TabbedInto();
    if (!isStillNext()) return;
  }
  layer->focus = next;
  next->GainedFocus();
}

SubPane* GetCaptureMouse() { return layer ? layer->capture : nullptr; }
void CaptureMouse(SubPane* pane) {
  WeakPointer<SubPane> next = pane;
  while (layer->capture && layer->capture != next)  // another one may take it meanwhile
    MouseUp(std::exchange(layer->capture, nullptr));
  layer->capture = next;
}
void EndPress() { layer->isPressOver = true; }
bool AnyCaptureMouse() { return GetCaptureMouse() && Button(); }

void DragMouse(Point mouse) {
  SubPane* pane = GetCaptureMouse();
  if (!pane || layer->isPressOver ||
      std::find(layer->dragged.begin(), layer->dragged.end(), pane) != layer->dragged.end())
    return;
  layer->dragged.emplace_back(pane);
  const HeldMouse press;  // which its handler may follow by itself
  Point at = pane->ToLocal(mouse);
  pane->HandleMouseDrag(at.h, at.v);
  layer->dragged.pop_back();
}

uint32_t GetCurrentEventTimeInTicks() { return current ? current->record.when : Clock::Ticks(); }
uint16_t LastModifiers() { return lastModifiers; }
}  // namespace qz
