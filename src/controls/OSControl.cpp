#include "controls/OSControl.h"

#include <utility>

#include "graphics/Graphics.h"
#include "graphics/fonts.h"

namespace qz {
namespace {
std::string ToTitle(const string& title) { return std::string(title.GetUTF8String().Bytes()); }

// What the pane tells of its control.
ControlSpec Complete(ControlSpec spec, const Rect& bounds, const string& title, const FontStructure& font,
                     ControlOwner* owner) {
  spec.bounds = bounds;
  spec.title = ToTitle(title);
  spec.font = ToStyle(font);
  spec.owner = owner;
  return spec;
}
}  // namespace

TextStyle ToStyle(const FontStructure& font) {
  const string name(font.name);
  return {.font = LookupFont(name), .face = getMacStyle(font), .size = IntToFixed(LookupFontSize(name, font.size))};
}

const FontStructure& GetDefaultControlFont() {
  static const auto& font = *new FontStructure{string("Geneva").Detach(), 0, 0, 0, 12};
  return font;
}

OSControl::OSControl(SubPane* owner, int32_t tabPanelIndex, const Rect& bounds, ControlSpec spec, const string& title,
                     const FontStructure& font)
    : SubPane(owner, tabPanelIndex, bounds),
      control_(NewControl(Complete(std::move(spec), bounds, title, font, this))) {
  InvalidatePane();
}

OSControl::~OSControl() { DisposeControl(control_); }

ControlRef OSControl::getControlHandle() {
  SetControlBounds(control_, Bounds());
  return control_;
}

string OSControl::getTitle() const { return string(GetControlTitle(control_), kUTF8); }
void OSControl::setTitle(const string& title) { SetControlTitle(control_, ToTitle(title)); }
void OSControl::setFont(const FontStructure& font) { SetControlFontStyle(control_, ToStyle(font)); }

// ---- Drawing ----

void OSControl::Redraw(Graphics& graphics) {
  if (!graphics.BeginDrawing()) return;
  const Place origin = graphics.State().origin;
  SetControlBounds(control_, OffsetRect(Bounds(), -origin.h, -origin.v));
  DrawControlInCurrentPort(control_);
}

void OSControl::ControlChanged() {
  if (IsShown()) InvalidatePane();
}

void OSControl::UpdateControlState() {
  HiliteControl(control_, IsEnabled() ? kNoPart : kDimmed);
  ActivateControl(control_, looksActive_);
}

void OSControl::EnablePane(bool enable) {
  SubPane::EnablePane(enable);
  UpdateControlState();
}

bool OSControl::HandleAction(int32_t action) {
  if (action == kClicked) return Clicked(), true;
  if (action == kActivated || action == kDeactivated) {
    looksActive_ = action == kActivated;
    UpdateControlState();
  }
  return SubPane::HandleAction(action);
}

// ---- The mouse ----

Point OSControl::MouseOverControl() { return ToLocal(GetGlobalMouse()); }

bool OSControl::HandleClick(int x, int y, int modifiers) {
  const int part = TestControl(getControlHandle(), {ToCoordinate(y), ToCoordinate(x)});
  if (part == kNoPart) return false;
  Hold hold(this);
  TrackControl(part, x, y, modifiers);
  return true;
}

void OSControl::TrackControl(int, int x, int y, int) {
  Hold hold(this);
  const bool isTaken = MouseDown(x, y);
  if (hold.IsClosing()) return;
  const int part = qz::TrackControl(getControlHandle(), {ToCoordinate(y), ToCoordinate(x)});
  if (hold.IsClosing()) return;
  if (isTaken) {
    const Point mouse = MouseOverControl();
    MouseUp(mouse.h, mouse.v);
  } else if (part != kNoPart) {
    HandleAction(kClicked);
  }
}
}  // namespace qz
