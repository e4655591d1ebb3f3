#include "plugins/CustomControlPane.h"

#include <algorithm>
#include <utility>

#include "graphics/RuntimeGraphics.h"
#include "platform/toolbox/Theme.h"
#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"
#include "ui/ClassLib/window.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
const KOVAcontrolBehaviour& BehaviourOf(const KOVAcontrol& record) {
  static constexpr KOVAcontrolBehaviour kNone{};
  return record.behaviour ? *record.behaviour : kNone;
}

// Keys that type nothing come as single letters of the system's encoding.
char32_t ToUnicode(char character) {
  const auto code = static_cast<unsigned char>(character);
  if (code < 0x80) return code;
  const std::u16string units =
      ToUTF16(string(std::string_view(&character, 1), GetSystemEncoding()).GetUTF8String().Bytes());
  return units.empty() ? code : units[0];
}
}  // namespace

CustomControlPane::CustomControlPane(RuntimeControl& control, const KOVAcontrol& record)
    : SubPane(control.parentPane, control.tabPanelIndex, control.bounds),
      record_(record),
      plugin_(BehaviourOf(record)) {}

void CustomControlPane::Open() {
  if (plugin_.idle) idler_ = std::make_unique<Idler>(*this);
  Tell(plugin_.open);
}

void CustomControlPane::Close() {
  const Hold hold(this);
  if (!IsClosing()) {
    BeginClosing();
    idler_.reset();
    if (plugin_.close && GetRunControl()) CallApplication(plugin_.close, &GetRunControl()->object);
  }
  SubPane::Close();
}

void CustomControlPane::Idle() {
  if (idle_.Begin() && Tell(plugin_.idle)) idle_.End();
}

// ---- Drawing ----

Rect CustomControlPane::UpdateBounds() const {
  constexpr int kAround = 4;
  return RectAt(Bounds().left - kAround, Bounds().top - kAround, Width() + 2 * kAround, Height() + 2 * kAround);
}

void CustomControlPane::Redraw(Graphics& graphics) {
  const Hold hold(this);
  const bool isOnWindow = graphics.OwnerPane() == this;
  const DrawingState state = graphics.State();
  DrawingState usual;
  usual.origin = state.origin;
  graphics.SetState(usual);
  LendGraphics(graphics, Bounds(), [&](RuntimeObject* lent) {
    RuntimeObject* const before = std::exchange(drawn_, lent);
    SelectGraphics(lent);
    if (plugin_.drawOffscreen && !isOnWindow)
      Tell(plugin_.drawOffscreen, lent);
    else
      Tell(plugin_.redraw);
    SelectGraphics(before);
    drawn_ = before;
  });
  graphics.SetState(state);
  if (isOnWindow && !hold.IsClosing() && showsFocus_.value_or(false) && GetFocusPane() == this &&
      graphics.BeginDrawing())
    DrawThemeFocusRing(RectAt(Bounds().left + 1, Bounds().top + 1, Width() - 2, Height() - 2));
}

void* CustomControlPane::ControlHandle() {
  const Hold hold(this);
  return plugin_.controlHandle && GetRunControl() && !IsClosing()
             ? CallApplication(plugin_.controlHandle, &GetRunControl()->object).result
             : nullptr;
}

// ---- The mouse ----

bool CustomControlPane::HandleClick(int x, int y, int modifiers) {
  if (!IsEnabled()) return false;
  const Hold hold(this);
  const bool isTaken = Ask(plugin_.click, x, y, modifiers);
  if (isTaken && !hold.IsClosing()) CaptureMouse(this);
  return isTaken;
}

void CustomControlPane::HandleMouseMove(int x, int y) {
  const Hold hold(this);
  if (Tell(plugin_.mouseMove, x + Bounds().left, y + Bounds().top)) SubPane::HandleMouseMove(x, y);
}

bool CustomControlPane::ChangeCursor(int x, int y) {
  return record_.flags & kControlSetsCursor || SubPane::ChangeCursor(x, y);
}

// ---- The keyboard ----

bool CustomControlPane::AcceptFocus() const {
  if (!IsShown() || !IsEnabled() || IsClosing()) return false;
  if (record_.flags & kControlTakesFocus) return true;
  constexpr int32_t kFirstThatAsks = 8;
  if (record_.version < kFirstThatAsks) return false;
  auto& self = const_cast<CustomControlPane&>(*this);
  const Hold hold(&self);
  return self.Ask(plugin_.acceptFocus) && !hold.IsClosing();
}

bool CustomControlPane::HasRival() {
  Window* window = GetWindow();
  if (!window) return false;
  const std::vector<SubPane*> panes = window->Panes();
  const Hold hold(panes);
  return std::ranges::any_of(panes, [&](SubPane* pane) {
    return pane != this && !pane->IsClosing() && pane->IsShown() && pane->AcceptFocus();
  });
}

void CustomControlPane::DecideFocusRing() {
  const Hold hold(this);
  if (!(record_.flags & kControlShowsFocusRing)) {
    showsFocus_ = false;
  } else if (AcceptFocus()) {
    const bool hasRival = HasRival();
    if (!hold.IsClosing()) showsFocus_ = hasRival;
  }
}

void CustomControlPane::GainedFocus() {
  const Hold hold(this);
  if (!showsFocus_) DecideFocusRing();  // it was active from the beginning
  if (hold.IsClosing()) return;
  if (showsFocus_.value_or(false)) InvalidatePane();
  Tell(plugin_.gainedFocus);
}
void CustomControlPane::LostFocus() {
  if (showsFocus_.value_or(false)) InvalidatePane();
  Tell(plugin_.lostFocus);
}

bool CustomControlPane::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  return Ask(plugin_.keyPress, static_cast<int32_t>(character), key, modifiers);
}
// With the Command key it comes once more after the menus, when the plug-in has heard of it.
bool CustomControlPane::HandleKeyPress(char character, int key, int modifiers) {
  return !(modifiers & kCommandKey) && HandleUnicodeInput(ToUnicode(character), key, modifiers);
}
bool CustomControlPane::HandleCmdKeyPress(char character, int key, int modifiers) {
  return HandleUnicodeInput(ToUnicode(character), key, modifiers | kCommandKey) ||
         SubPane::HandleCmdKeyPress(character, key, modifiers);
}

void CustomControlPane::EnableMenuOptions() {
  const Hold hold(this);
  if (Tell(plugin_.enableMenuItems)) SubPane::EnableMenuOptions();
}
bool CustomControlPane::HandleRuntimeMenuCommand(RuntimeObject* item) {
  return Ask(plugin_.menuCommand, item) || SubPane::HandleRuntimeMenuCommand(item);
}

// ---- What others change ----

void CustomControlPane::EnablePane(bool enable) {
  const Hold hold(this);
  const bool before = IsEnabled();
  SubPane::EnablePane(enable);
  if (IsEnabled() != before) Tell(plugin_.stateChanged, kControlEnabledChanged);
}
void CustomControlPane::VisibilityChanged(bool visible) {
  const Hold hold(this);
  SubPane::VisibilityChanged(visible);
  Tell(plugin_.stateChanged, kControlVisibleChanged);
}
void CustomControlPane::MovePane(const Rect& bounds) {
  const Hold hold(this);
  const Rect before = Bounds();
  SubPane::MovePane(bounds);
  if (Bounds() != before) Tell(plugin_.stateChanged, kControlBoundsChanged);
}

bool CustomControlPane::HandleAction(int32_t action) {
  const Hold hold(this);
  if (action == kClicked && plugin_.action) return Tell(plugin_.action, 0), true;
  if (action == kActivated) DecideFocusRing();
  if (hold.IsClosing() || SubPane::HandleAction(action)) return true;
  const bool looksActive = LooksActive();
  if (std::exchange(lookedActive_, looksActive) != looksActive && Tell(plugin_.stateChanged, kControlActiveChanged))
    InvalidatePane();
  return hold.IsClosing();
}

// ---- The classes ----

const KOVAcontrol* ControlRecordOf(RuntimeObject* control) {
  for (const ObjectDefinition* each = DefinitionOf(control); each; each = each->super) {
    LoadedClass* loaded = nullptr;
    if (Registered().classesByName.Lookup(each->className, loaded) && loaded->definition == each && loaded->control)
      return loaded->control;
  }
  return nullptr;
}

namespace {
const KOVAcontrol* Expected(RuntimeObject* control) {
  const KOVAcontrol* record = ControlRecordOf(control);
  if (!record) FailedAssertion("PluginControl", 0, "pdefn");
  return record;
}
}  // namespace

QZ_EXPORT void CustomControlConstructor(RuntimeObject* control) {
  const KOVAcontrol* record = Expected(control);
  if (!record) return;
  Instance<RuntimeControl>(control)->enabled = 1;
  if (auto* construct = BehaviourOf(*record).construct) CallApplication(construct, control);
}

QZ_EXPORT void CustomControlDestructor(RuntimeObject* control) {
  const KOVAcontrol* record = Expected(control);
  if (!record) return;
  if (SubPane* pane = PaneOf(control)) pane->Close();
  if (auto* destruct = BehaviourOf(*record).destruct) CallApplication(destruct, control);
}

QZ_EXPORT void CustomControlCreatePane(RuntimeObject* object) {
  const KOVAcontrol* record = Expected(object);
  if (!record) return;
  auto& control = *Instance<RuntimeControl>(object);
  auto* pane = new CustomControlPane(control, *record);
  control.pane = pane;
  pane->SetRunControl(&control);  // who makes the others does that later, but the plug-in asks about it now
  pane->Open();
}
}  // namespace qz
