// What the user of an editor does, with the keyboard and the mouse.
#include <cstdlib>

#include "qzruntime/text/AtsuEditControl.h"
#include "text/AtsuEditControl.h"
#include "text/runEditControl.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/Drag.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr int kTabKey = 48, kDeleteKey = 117;
constexpr Clock::Span kScrollPeriod = std::chrono::milliseconds(40);  // beyond the edge

// The letter of the command that a key gives, as in Control and c; 0: it gives none. The keys of older systems count.
char32_t CommandOf(char32_t character, int modifiers) {
  const int held = modifiers & (kCommandKey | kShiftKey | kOptionKey | kControlKey);
  if (character == keychar::kDelete) return held == kShiftKey ? 'x' : 0;
  if (character == keychar::kHelp) return held == kCommandKey ? 'c' : held == kShiftKey ? 'v' : 0;
  return held & kCommandKey && character >= ' ' ? character : 0;
}
}  // namespace

bool AtsuEditControl::Edit::IsChangeAllowed(uint32_t start, uint32_t count, uint32_t place, const string& text,
                                            bool isDrop) {
  if (!UserEdit::IsChangeAllowed(start, count, place, text, isDrop)) return false;  // the length comes before a mask
  EditControlDelegate* delegate = pane_.delegate_;
  if (delegate && delegate->EditControlTextChanging(&pane_, static_cast<int32_t>(start), static_cast<int32_t>(count),
                                                    static_cast<int32_t>(place), text, isDrop))
    return false;
  return !pane_.IsClosing();
}

// ---- After a change ----

void AtsuEditControl::Act(const std::function<void()>& act) {
  if (!FinishComposing()) return;
  Hold hold(this);
  Reveal();  // what a handler wants to be seen comes first, or the text would go back there
  act();
  if (hold.IsClosing()) return;
  ShowChanges();
  RuntimeControl* const field = GetRunControl();
  if (field && EditHooks.TextChange.HandlerOf(&field->object)) RefreshPane();
  if (!hold.IsClosing()) TellChanges();
  if (!hold.IsClosing()) ShowChanges(), OfferSelection();
}

void AtsuEditControl::TellChanges() {
  Hold hold(this);
  if (toldText_.count != edit_.TextChangeCount()) TellText();
  if (toldSelection_.count != edit_.SelChangeCount() && !hold.IsClosing()) TellSelection();
}

void AtsuEditControl::TellText() {
  areBarsDue_ = true;
  Tell(toldText_, &AtsuEdit::TextChangeCount, &EditControlDelegate::EditControlTextChange);
}
void AtsuEditControl::TellSelection() {
  const Hold hold(this);
  const UserEdit::StylesApart apart(edit_);  // the bracket that belongs to the one beside the caret, say
  Tell(toldSelection_, &AtsuEdit::SelChangeCount, &EditControlDelegate::EditControlSelChange);
}

void AtsuEditControl::Tell(Told& told, uint32_t (AtsuEdit::*count)() const,
                           bool (EditControlDelegate::*tell)(EditControl*)) {
  told.count = (edit_.*count)();
  if (told.isTelling) return void(told.isDue |= userActs_);
  Hold hold(this);
  const bool before = std::exchange(userActs_, false);  // what comes now is the program's
  told.isTelling = true;
  bool hasFailed = false;
  do {
    told.isDue = false;
    if (delegate_ && !IsClosing()) hasFailed = (delegate_->*tell)(this);
    told.count = (edit_.*count)();
  } while (told.isDue && !hasFailed && !IsClosing());
  told.isTelling = false;
  userActs_ = before;
}

// ---- The focus ----

AtsuEditControl* AtsuEditControl::Focused() { return dynamic_cast<AtsuEditControl*>(GetFocusPane()); }

void AtsuEditControl::GainedFocus() {
  edit_.SetFocus(true);
  InvalidatePane();
  if (delegate_) delegate_->EditControlGainedFocus(this);
}

void AtsuEditControl::LostFocus() {
  composedStep_.reset();  // a handler may leave in the midst of what is typed
  if (IsClosing()) return void(ForgetComposed());
  if (!FinishComposing()) return;
  edit_.SetFocus(false);
  InvalidatePane();
  if (delegate_) delegate_->EditControlLostFocus(this);
}

void AtsuEditControl::TabbedInto() {
  Hold hold(this);
  const UserActs acts(*this);
  if (isMultiline_ || (delegate_ && delegate_->EditControlTabbedInto(this)) || hold.IsClosing()) return;
  EditSelectAll();
}

void AtsuEditControl::FocusIdle() {
  areBarsDue_ |= edit_.NextIdle() == Clock::Span{};  // it measures more of a long text
  DrawCaret([&] { edit_.Idle(); });
  AdjustBars();
}

Clock::Span AtsuEditControl::NextIdle() const {
  const Clock::Span wait = edit_.NextIdle();
  return wait == Clock::Span::max() ? wait : Clock::Now() + wait;
}

// ---- The keyboard ----

bool AtsuEditControl::HandleKeyPress(char character, int key, int modifiers) {
  return HandleUnicodeInput(static_cast<unsigned char>(character), key, modifiers);
}

bool AtsuEditControl::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  if (!IsEnabled()) return false;
  if (!FinishComposing()) return true;
  Hold hold(this);
  const UserActs acts(*this);
  const UserEdit::Step step(edit_);
  std::vector<TypedKey> behind;
  std::vector<TypedKey>* const behindOther = std::exchange(keysBehind_, &behind);
  auto isHandledByDelegate = [&] {
    const KeyOnItsWay onItsWay(*this);
    return delegate_ && delegate_->EditControlHandleKeyPress(this, character, key, modifiers);
  };
  const bool isHandled = isHandledByDelegate();
  keysBehind_ = behindOther;
  if (isHandled) Act();
  const bool isTaken = isHandled || hold.IsClosing() || TakeKey({character, key, modifiers});
  for (const TypedKey& each : behind)
    if (!hold.IsClosing()) TakeKey(each);
  return isTaken || hold.IsClosing();
}

bool AtsuEditControl::TakeKey(TypedKey typed) {
  auto& [character, key, modifiers] = typed;
  if (character == keychar::kEnter) character = keychar::kReturn;
  if (key == kTabKey && modifiers & kCommandKey)  // the way out of a field to which Tab alone is a letter, and back
    return GetWindow()->HandleKeyPress(keychar::kTab, key, modifiers & kShiftKey);
  if (character == keychar::kEscape || character == keychar::kFunctionKey ||
      (character == keychar::kReturn && !isMultiline_) || (key == kTabKey && !acceptsTabs_))
    return false;
  if (keysBehind_ && !edit_.IsReadOnly()) return keysBehind_->push_back(typed), true;
  if (const char32_t command = CommandOf(character, modifiers)) return HandleEditKey(command, modifiers);
  bool isTaken = false;
  Act([&] { isTaken = edit_.HandleKey(typed.character, typed.modifiers); });
  return isTaken;
}

// Where a menu has these keys, they don't come here.
bool AtsuEditControl::HandleEditKey(char32_t character, int modifiers) {
  switch (character | 0x20) {
    case 'z':
      return modifiers & kShiftKey ? EditRedo() : EditUndo(), true;
    case 'y':
      return EditRedo(), true;
    case 'x':
      if (CanCut()) EditCut();
      return true;
    case 'c':
      if (CanCopy()) EditCopy();
      return true;
    case 'v':
      return EditPaste(), true;
    case 'a':
      return EditSelectAll(), true;
  }
  return false;
}

QZ_EXPORT uint8_t HandlePumpedUnicodeEvent(uint32_t character, int32_t key, int32_t modifiers) {
  AtsuEditControl* editor = AtsuEditControl::Focused();
  if (character == keychar::kDelete && key == 0) key = kDeleteKey;
  return editor && editor->HandleUnicodeInput(character, key, modifiers);
}

// ---- Menus ----

void AtsuEditControl::EnableMenuOptions() {
  if (!IsEnabled()) return;
  Hold hold(this);
  if (delegate_) delegate_->EditControlEnableMenuOptions(this);
  if (!hold.IsClosing()) EditControl::EnableMenuOptions();
}

bool AtsuEditControl::HandleRuntimeMenuCommand(RuntimeObject* item) {
  Hold hold(this);
  const UserActs acts(*this);
  const bool isHandled = (delegate_ && delegate_->EditControlHandleRuntimeMenuCommand(this, item)) ||
                         hold.IsClosing() || EditControl::HandleRuntimeMenuCommand(item);
  if (!hold.IsClosing()) Act();
  return isHandled;
}

// ---- The mouse ----

bool AtsuEditControl::IsInText(int x, int y) const {
  return PtInRect({ToCoordinate(y), ToCoordinate(x)}, edit_.Bounds());
}

bool AtsuEditControl::HandleClick(int x, int y, int modifiers) {
  if (!IsEnabled()) return false;
  Hold hold(this);
  const UserActs acts(*this);
  for (Scroller* bar : {verticalBar_, horizontalBar_})
    if (bar && bar->IsHit(x, y)) return bar->HandleClick(x, y, modifiers), true;
  press_ = Press::kNone;
  if (delegate_) {
    const bool isTaken = delegate_->EditControlHandleMouseDown(this, x - Bounds().left, y - Bounds().top);
    if (hold.IsClosing()) return true;
    if (isTaken) {
      press_ = Press::kDelegate;
      CaptureMouse(this);
      return Act(), true;
    }
  }
  reveal_.reset();  // the text stays under the mouse
  const bool isPasting = modifiers & kMiddleButton && !edit_.IsReadOnly();
  KeepOffered(isPasting);
  if (isPasting) return PasteSelected(x, y), true;
  pressedAt_ = {ToCoordinate(y), ToCoordinate(x)};
  const Point at = InText(x, y);
  const bool opensMenu = IsContextualClick();  // for the selection, where it is on that
  if (!opensMenu) {
    CaptureMouse(this);
    Act([&] { press_ = edit_.HandleClick(at.h, at.v, modifiers) ? Press::kSelecting : Press::kOnSelection; });
  } else if (!edit_.CouldDrag(at.h, at.v)) {
    Act([&] { edit_.EndClick(at.h, at.v); });
  }
  if (hold.IsClosing()) return true;
  SetFocus();
  if (!hold.IsClosing()) Act();
  return !opensMenu || hold.IsClosing();
}

void AtsuEditControl::HandleMouseDrag(int x, int y) {
  const Point mouse{ToCoordinate(y), ToCoordinate(x)};
  if (press_ == Press::kOnSelection) {
    if (!HasMovedAway(pressedAt_, x, y)) return;
    press_ = Press::kNone;
    return BeginTextDrag();
  }
  if (press_ != Press::kSelecting) return;
  // It is called again and again while the button is down. Beyond the edge the text scrolls on with each time.
  if (IsInText(x, y) ? mouse == pressedAt_ : Clock::Now() - scrolledAt_ < kScrollPeriod) return;
  pressedAt_ = mouse;
  scrolledAt_ = Clock::Now();
  const Point at = InText(x, y);
  const UserActs acts(*this);
  Act([&] { edit_.HandleDrag(at.h, at.v); });
}

void AtsuEditControl::HandleMouseUp(int x, int y) {
  const Press press = std::exchange(press_, Press::kNone);
  if (IsClosing()) return;
  const UserActs acts(*this);
  const Point at = InText(x, y);
  if (press == Press::kOnSelection) return Act([&] { edit_.EndClick(at.h, at.v); });
  OfferSelection();
  if (press == Press::kDelegate) delegate_->EditControlHandleMouseUp(this, x - Bounds().left, y - Bounds().top);
}

bool AtsuEditControl::HandleMouseWheel(int x, int y, int dx, int dy) {
  constexpr int kSteps = 3;  // of a bar, for a notch of the wheel
  return (horizontalBar_ && horizontalBar_->HandleMouseWheel(x, y, dx * kSteps, dy * kSteps)) ||
         (verticalBar_ && verticalBar_->HandleMouseWheel(x, y, dx * kSteps, dy * kSteps));
}

bool AtsuEditControl::ChangeCursor(int x, int y) {
  if (EditControl::ChangeCursor(x, y)) return true;  // the application has chosen one
  const bool isSelecting = press_ == Press::kSelecting;
  if (!IsEnabled() || !IsShown() || !(isSelecting || IsInText(x, y))) return false;
  const Point at = InText(x, y);
  EstablishCursor(GetCursor(!isSelecting && edit_.CouldDrag(at.h, at.v) ? SystemCursor::kArrow : SystemCursor::kIBeam));
  return true;
}
}  // namespace qz
