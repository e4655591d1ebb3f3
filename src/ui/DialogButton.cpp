/*
 * With the mouse, the button captures the pointer, looks pressed while that is over it, and runs
 * its callback at a release there. The keys and the marked character go through TriggerPane, which
 * shows the press for a moment and then runs the same callback. Changes of look just invalidate
 * the pane, and Redraw takes the state from the flags and the focus.
 */
#include "ui/DialogButton.h"

#include <utility>

#include "graphics/Graphics.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "platform/toolbox/Theme.h"
#include "platform/wait.h"
#include "strings/captions.h"
#include "strings/unicode.h"
#include "ui/ClassLib/window.h"
#include "ui/eventLayer.h"

namespace qz {
DialogButton::DialogButton(SubPane* owner, const Rect& bounds, const string& caption, std::function<void()> pressed)
    : SubPane(owner, 0, bounds), pressed_(std::move(pressed)) {
  SetCaption(caption);
}

void DialogButton::SetCaption(const string& caption) {
  label_ = StripAmpersand(caption.GetUTF8String(), &mark_);
  InvalidatePane();
}

// ---- Drawing ----

void DialogButton::Redraw(Graphics& graphics) {
  if (!graphics.BeginDrawing()) return;
  // The place of the line is counted in UTF-16 units: x in "Exit" gives 1. Without a mark, or when
  // it isn't found, -1 is passed.
  const size_t marked = mark_ ? ToUTF16(label_.Bytes()).find(UnitsOf(mark_)) : std::u16string::npos;
  DrawThemeButton(Bounds(), label_.Bytes(),
                  {.pressed = isShownPressed_,
                   .isDefault = IsPressedByReturn(),
                   .enabled = IsEnabled(),
                   .focused = GetFocusPane() == this,
                   .active = IsActive()},
                  kThemeLabel, marked == std::u16string::npos ? -1 : static_cast<int>(marked));
}

// Any focused button of this class takes Return away from the default one, which has it while some
// other kind of pane has the keys.
bool DialogButton::IsPressedByReturn() const {
  const auto* focused = dynamic_cast<const DialogButton*>(GetFocusPane());
  return focused ? focused == this : isDefault_;
}
void DialogButton::ShowWhatReturnPresses() {
  Window* const window = GetWindow();  // null while it closes
  // The default button gains or loses its look when the focus moves between others, so it is
  // redrawn too.
  if (SubPane* usual = window ? window->GetDefaultPane() : nullptr) usual->InvalidatePane();
  InvalidatePane();
}

void DialogButton::ShowPressed(bool isPressed) {
  if (std::exchange(isShownPressed_, isPressed) != isPressed) InvalidatePane();
}

// ---- The mouse ----

bool DialogButton::HandleClick(int x, int y, int) {
  if (!IsEnabled()) return true;
  CaptureMouse(this);
  HandleMouseDrag(x, y);
  return true;
}
void DialogButton::HandleMouseDrag(int x, int y) { ShowPressed(IsHit(x, y)); }
void DialogButton::HandleMouseUp(int x, int y) {
  // Before the callback, since that may close the dialog and this button with it.
  ShowPressed(false);
  if (IsEnabled() && IsHit(x, y)) pressed_();
}

// ---- The keyboard ----

bool DialogButton::HandleKeyPress(char character, int key, int modifiers) {
  using namespace keychar;
  switch (character) {
    case ' ':
    case kReturn:
    case kEnter:
      return TriggerPane(), true;
    case kLeft:
    case kUp:
      // The arrows become Tab and Shift-Tab for the window, so they follow its order of panes.
      return GetWindow()->HandleKeyPress(kTab, key, kShiftKey);
    case kRight:
    case kDown:
      return GetWindow()->HandleKeyPress(kTab, key, 0);
    default:
      return SubPane::HandleKeyPress(character, key, modifiers);
  }
}

void DialogButton::TriggerPane() {
  if (!IsEnabled()) return;
  constexpr Clock::Span kShownPressed = std::chrono::milliseconds(100);
  Hold hold(this);
  ShowPressed(true);
  Refresh();
  SleepUntil(Clock::Now() + kShownPressed);
  ShowPressed(false);
  Refresh();
  // The hold tells whether the button has been closed since the press was shown; then nothing is
  // called.
  if (!hold.IsClosing()) pressed_();
}

bool DialogButton::PressIfMarked(char32_t character) {
  if (!mark_ || !IsShown() || !IsEnabled() || CompareUnicodeChars(character, mark_, true) != 0) return false;
  TriggerPane();
  return true;
}
}  // namespace qz
