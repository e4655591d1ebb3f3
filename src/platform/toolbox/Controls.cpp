/*
 * Makes controls, changes them and follows the mouse on them. MakeControl picks the kind, and the
 * caller then holds a plain pointer until DisposeControl. Setters tell the owner through Changed
 * only when something differs, except for the bounds, which are stored silently. A press goes from
 * TrackControl through TestControl to the Track of the kind; the one here hilites the part, has it
 * drawn, calls the action and asks for the mouse again until it is up.
 */
#include "platform/toolbox/Controls.h"

#include <algorithm>
#include <utility>

#include "platform/toolbox/ControlRecord.h"
#include "platform/toolbox/Events.h"

namespace qz {
using namespace std::chrono_literals;

namespace {
// type_identity_t keeps the last parameter out of deduction, so the type comes from the member
// alone and the value converts to it.
template <class Value>
void Change(ControlRecord& control, Value ControlSpec::*which, std::type_identity_t<Value> value) {
  if (control.spec.*which == value) return;
  control.spec.*which = std::move(value);
  control.Changed();
}
void KeepInRange(ControlRecord& control) {
  const ControlSpec& spec = control.spec;
  // The minimum is applied last and so wins when the limits have crossed: value 5 with minimum 10
  // and maximum 3 becomes 3, then 10. std::clamp would be undefined there.
  Change(control, &ControlSpec::value, std::max(std::min(spec.value, spec.maximum), spec.minimum));
}
bool IsSame(const TextStyle& a, const TextStyle& b) {
  return a.font == b.font && a.face == b.face && a.size == b.size;  // the theme chooses the colour
}
}  // namespace

// ---- Life ----

ControlRef NewControl(const ControlSpec& spec) {
  std::unique_ptr<ControlRecord> control = MakeControl(spec);
  if (!control) return nullptr;
  // Without an owner, correcting the value can't call ControlChanged before the caller has the new
  // control in hand.
  control->spec.owner = nullptr;  // who is only just making it
  KeepInRange(*control);
  control->spec.owner = spec.owner;
  return control.release();
}

void DisposeControl(ControlRef control) {
  // Leaving the container first is also what ends the loop below: each embedded control that is
  // disposed of takes itself out of this list.
  EmbedControl(control, nullptr);
  while (!control->embedded.empty()) DisposeControl(control->embedded.back());
  delete control;
}

void EmbedControl(ControlRef control, ControlRef container) {
  if (control->container) std::erase(control->container->embedded, control);
  control->container = container;
  if (container) container->embedded.push_back(control);
}

// ---- What it is ----

int16_t GetControlProc(ControlRef control) { return control->spec.procID; }
const Rect& GetControlBounds(ControlRef control) { return control->spec.bounds; }
void SetControlBounds(ControlRef control, const Rect& bounds) { control->spec.bounds = bounds; }
const std::string& GetControlTitle(ControlRef control) { return control->spec.title; }
void SetControlTitle(ControlRef control, std::string_view title) {
  Change(*control, &ControlSpec::title, std::string(title));
}
void SetControlFontStyle(ControlRef control, const TextStyle& font) {
  // The whole style is stored, its colour too, but a colour alone causes no redraw.
  if (IsSame(std::exchange(control->spec.font, font), font)) return;
  control->Changed();
}

int32_t GetControlValue(ControlRef control) { return control->spec.value; }
int32_t GetControlMinimum(ControlRef control) { return control->spec.minimum; }
int32_t GetControlMaximum(ControlRef control) { return control->spec.maximum; }
void SetControlValue(ControlRef control, int32_t value) {
  const ControlSpec& spec = control->spec;
  Change(*control, &ControlSpec::value, std::max(std::min(value, spec.maximum), spec.minimum));
}
void SetControlMinimum(ControlRef control, int32_t minimum) {
  // The limit is stored before the value is fitted to it. Raising the minimum from 0 to 5 at value
  // 2 makes the value 5 and tells the owner twice.
  Change(*control, &ControlSpec::minimum, minimum);
  KeepInRange(*control);
}
void SetControlMaximum(ControlRef control, int32_t maximum) {
  Change(*control, &ControlSpec::maximum, maximum);
  KeepInRange(*control);
}

bool SetControlData(ControlRef control, int part, OSType name, const std::any& value) {
  return control->SetData(part, name, value);
}

int GetControlHilite(ControlRef control) { return control->hilite; }
void HiliteControl(ControlRef control, int part) {
  if (std::exchange(control->hilite, part) != part) control->Changed();
}
void ActivateControl(ControlRef control, bool activate) {
  if (std::exchange(control->isActive, activate) != activate) control->Changed();
}

void DrawControlInCurrentPort(ControlRef control) { control->Draw(); }

// ---- The mouse ----

int TestControl(ControlRef control, Point point) {
  if (control->hilite == kDimmed || !PtInRect(point, control->spec.bounds)) return kNoPart;
  return control->PartAt(point);
}

int TrackControl(ControlRef control, Point point, const ControlAction& action) {
  const int part = TestControl(control, point);
  if (part == kNoPart) return kNoPart;
  // Set before Track, so that a kind with its own Track finds the place there.
  control->pressedAt = point;
  return control->Track(part, action);
}

int ControlRecord::Track(int part, const ControlAction& action) {
  constexpr Clock::Span kBeforeRepeating = 300ms, kBetween = 50ms;
  ControlOwner* const owner = spec.owner;
  const WeakPointer<ControlRecord> alive(this);  // the action can do anything, and so can what goes on meanwhile
  // The order matters: hilite may be read only once the control is known to exist. Hence this
  // check after each call that may have run other code.
  auto isUsable = [&] { return alive && hilite != kDimmed; };
  Clock::Span next = Clock::Now();
  bool isFirst = true, isDown = true, isOver = true;
  HeldMouse mouse;
  while (isDown) {
    HiliteControl(this, isOver ? part : kNoPart);
    if (owner) owner->ShowControl();
    if (!isUsable()) return kNoPart;
    if (isOver && action && Clock::Now() >= next) {
      action(part);
      if (!isUsable()) return kNoPart;
      // Counted from when the action returns. If it takes 20 ms each time, calls come no sooner
      // than at 0, 320 and 390 ms.
      next = Clock::Now() + (std::exchange(isFirst, false) ? kBeforeRepeating : kBetween);
    }
    isDown = mouse.IsDown();
    if (!isUsable()) return kNoPart;
    // Without an owner nobody can tell where the mouse is; isOver then stays true, and the release
    // counts as over the part.
    if (owner) isOver = TestControl(this, owner->MouseOverControl()) == part;
  }
  // Only the regular end clears the hilite. The early returns must not: the control is gone, or
  // clearing would undo its dimming.
  HiliteControl(this, kNoPart);
  return isOver ? part : kNoPart;
}
}  // namespace qz
