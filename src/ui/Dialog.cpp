#include "ui/Dialog.h"

#include <algorithm>

#include "application/ConsoleApplication.h"
#include "application/mainloop.h"
#include "graphics/Graphics.h"
#include "platform/toolbox/Events.h"
#include "strings/captions.h"
#include "ui/ClassLib/placement.h"

namespace qz {
namespace {
// In the upper half of the screen that the user looks at. A window whose opening asks is there by then: it comes to lie
// behind the dialog, which belongs to it, and in front of all others.
Rect PlaceFor(int width, int height) {
  WindowsAboutToYield();
  const Window* front = Window::FrontNonFloating();
  const Rect room = GetScreens()[front ? GetBestScreenNumForRect(front->Place()) : 0].all;
  return ConstrainRectToAvoidDockEtc(RectAt(room.left + (room.right - room.left - width) / 2,
                                            room.top + (room.bottom - room.top - height) / 4, width, height),
                                     Constraint::kMove);
}
}  // namespace

bool Dialog::CanAsk() { return !GetConsoleApplicationObject(); }

Dialog::Dialog(Window* parent, const string& title, int width, int height, WindowBoxes boxes)
    : Window(title, parent ? RectAt(0, 0, width, height) : PlaceFor(width, height), parent ? kSheet : kMovableModal,
             boxes),
      belongsTo_(parent) {}

Dialog::Outcome Dialog::Run() {
  Hold hold(this);
  Window* const behind = belongsTo_;
  SelectWindow(behind ? behind : FrontNonFloating(), kAnyEdge);
  for (bool mayWait = false; !outcome_; mayWait = true) {  // the first pass shows it
    const bool goesOn = ModalEvents(mayWait);
    if (outcome_) break;
    if (!goesOn && !mayWait)
      outcome_ = kUnheard;  // the application had ended before
    else if (!goesOn || IsClosing() || HasLostItsWindow())
      outcome_ = kCancelled;
    else if (!MayInputCome())
      outcome_ = kUnheard;
  }
  if (!IsClosing()) Close();
  return *outcome_;
}

// Its own, or that of the dialog which it lies over: that one can end only after this.
bool Dialog::HasLostItsWindow() const {
  if (GetType() != kSheet) return false;
  const Window* const window = belongsTo_;
  if (!window || window->IsClosing()) return true;
  const auto* dialog = dynamic_cast<const Dialog*>(window);
  return dialog && dialog->HasLostItsWindow();
}

void Dialog::End(Outcome outcome) {
  if (outcome_) return;
  outcome_ = outcome;
  HideWindow();
}

// ---- The answers ----

static constexpr int kBetweenButtons = 12;

void Dialog::AddAnswers(const string& action, std::function<void()> act, const string& cancel) {
  auto add = [&](const string& caption, std::function<void()> pressed) {
    const int most = (Width() - 2 * kDialogMargin - kBetweenButtons) / 2;
    const int width = std::min(DialogButtonWidth(caption, kLeastDialogButton), most);
    return new DialogButton(this, RectAt(0, 0, width, kDialogButtonHeight), caption, std::move(pressed));
  };
  cancel_ = add(cancel, [this] { Cancel(); });  // the Tab key goes from the left to the right
  cancel_->SetCancel();
  action_ = add(action, std::move(act));
  action_->SetDefault();
  Dialog::Arrange();
}

Rect Dialog::BesideAnswers() const {
  Rect room = cancel_->Bounds();
  room.right = ToCoordinate(room.left - kBetweenButtons);
  room.left = kDialogMargin;
  return room;
}

void Dialog::Arrange() {
  int right = Width() - kDialogMargin;
  for (DialogButton* each : {action_, cancel_}) {
    if (!each) continue;
    const int width = each->Width(), top = Height() - kDialogMargin - kDialogButtonHeight;
    each->MovePane(RectAt(right - width, top, width, kDialogButtonHeight));
    right -= width + kBetweenButtons;
  }
}

// ---- The keyboard: what no pane has taken presses the button that is marked with it ----

bool Dialog::PressMarked(char32_t character) {
  return std::ranges::any_of(std::vector(Panes()), [&](SubPane* pane) {
    auto* button = dynamic_cast<DialogButton*>(pane);
    return button && button->PressIfMarked(character);
  });
}
bool Dialog::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  return PressMarked(character) || Window::HandleUnicodeInput(character, key, modifiers);
}
bool Dialog::HandleCmdKeyPress(char character, int key, int modifiers) {
  const bool isForText = std::string_view("acvxz").find(character) != std::string_view::npos;  // which isn't an answer
  return (!isForText && PressMarked(static_cast<unsigned char>(character))) ||
         Window::HandleCmdKeyPress(character, key, modifiers);
}

// ---- Measures ----

const FontStructure& DialogFont() {
  static const auto& font = *new FontStructure{string("System").Detach(), 0, 0, 0, 0};
  return font;
}

namespace {
struct Measuring : Graphics {
  Measuring() : Graphics(std::make_unique<Pane>(Rect{})) { TextFont(DialogFont()); }
};
}  // namespace

int DialogTextHeight(const string& text, int width) { return Measuring().GetWrapHeight(text, width); }
int DialogTextWidth(const string& line) { return Measuring().StringWidth(line); }
int DialogButtonWidth(const string& caption, int least) {
  return std::max(DialogTextWidth(StripAmpersand(caption)) + 28, least);
}
}  // namespace qz
